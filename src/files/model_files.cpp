#include "files/model_files.h"

#include "core/attempt.h"
#include "core/base64.h"
#include "core/chrono.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/incomplete_files.h"
#include "files/model_records.h"
#include "files/model_stream.h"
#include "platform/cursor.h"
#include "scene/preparation.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

template <class Read>
std::unique_ptr<QorUniverse> open(const ModelPlaces& inside, ModelDownloads& files, Read read)
{
    const AutoWaitCursor cursor;
    std::unique_ptr<QorUniverse> universe;
    const bool isWhole = attempt("Reading a model", [&] {
        try {
            LoadSession session(inside, &files);
            universe = read(session);
        } catch (const FileOnItsWay&) {
        }
    });
    return isWhole ? std::move(universe) : nullptr;
}

Str bytesOf(ModelWriter& writer)
{
    // What a file holds must not depend on how fast a server or a disk is.
    if (writer.universe.getSavePictures() && !writer.isPlanogram &&
        waitForOwnPictures(writer.universe, HostWait::LongestWait) != PictureWait::Finished)
        traceMessage("A model is saved without pictures that have not come yet");
    writeModel(writer);
    const auto stream = packModelStream(writer);
    return {stream.begin(), stream.end()};
}

bool save(QorUniverse& universe, QorObject* object, const QorObject* shown, const Str& path)
{
    const AutoWaitCursor cursor;
    bool isSaved = false;
    attempt("Writing a model", [&] {
        ModelWriter writer(universe, object, ModelForm::File);
        writer.shown = shown;
        writer.folder = directoryOf(absolutePath(path));
        const Str bytes = bytesOf(writer);
        const bool isText = hasExtension(path, "qmo_b64");
        isSaved =
            replaceModelFile(path, isText ? base64Encode(bytes) : bytes, universe.hasFile(path, object));
        if (isSaved)
            universe.addFile(path, object);
    });
    return isSaved;
}

Str saveText(QorUniverse& universe, const QorObject* shown, bool isPlanogram, const Str& folder)
{
    Str text;
    attempt("Writing a model", [&] {
        ModelWriter writer(universe, nullptr, ModelForm::File);
        writer.shown = shown;
        writer.isPlanogram = isPlanogram;
        writer.folder = folder;
        text = base64Encode(bytesOf(writer));
    });
    return text;
}

} // namespace

std::unique_ptr<QorUniverse> openModelFile(const Str& address, const ModelPlaces& inside,
                                           ModelDownloads& files)
{
    return open(inside, files, [&](LoadSession& session) { return session.readFile(address); });
}

bool readAhead(const ModelPlaces& inside, ModelDownloads& files)
{
    constexpr double LongestStep = 15; // milliseconds
    if (files.models.empty())          // the scene itself comes first
        return false;
    const StopWatch watch;
    LoadSession session(inside, &files);
    while (const std::optional<Str> address = files.takeUnread()) {
        session.readInside({*address});
        if (watch.elapsed() > LongestStep)
            return true;
    }
    return false;
}

std::unique_ptr<QorUniverse> openModelFile(const Str& address, const ModelPlaces& inside)
{
    return readAndWait(inside, [&](ModelDownloads& files) { return openModelFile(address, inside, files); });
}

std::unique_ptr<QorUniverse> loadModelFromBase64(std::string_view text, const ModelPlaces& inside,
                                                 const ShowProgress& showProgress)
{
    return readAndWait(
        inside,
        [&](ModelDownloads& files) {
            return open(inside, files, [&](LoadSession& session) { return session.readText(text); });
        },
        showProgress);
}

bool saveModelFile(QorUniverse& universe, const Str& path, const QorObject* shown)
{
    return save(universe, nullptr, shown, path);
}

bool saveToFile(QorObject& object, const Str& path)
{
    return save(*object.getUniverse(), &object, nullptr, path);
}

Str saveModelToBase64(QorUniverse& universe, const Str& folder, const QorObject* shown)
{
    return saveText(universe, shown, false, folder);
}

Str savePlanogramToBase64(const QorObject& planogram, const Str& folder)
{
    return saveText(*planogram.getUniverse(), &planogram, true, folder);
}

} // namespace qorin
