// The models inside this one. A file has their names only: what they hold is in files of their own.
#include "core/file_names.h"
#include "files/model_reader.h"
#include "files/model_writer.h"
#include "files/node_records.h"
#include "os/download.h"
#include "scene/multiverse.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <unordered_map>
#include <unordered_set>

namespace qorin {

namespace {

enum : std::uint16_t { ModelList = 0x804B, ModelRecord = 0x804C };

constexpr ItemEntry FileName{0x801A, "its file", holds::a<Str>};

// Nobody would find one again that has no file, as the one with the names of bays. What shows it is not
// written either.
bool hasFile(const QorUniRef& model)
{
    return !model.name.empty() || !model.universe->getRemoteFileName().empty();
}

// An object that is written alone brings along the models that it needs.
std::vector<const QorUniRef*> modelsToWrite(const ModelWriter& writer)
{
    std::unordered_set<const QorUniverse*> needed;
    if (writer.object)
        for (const QorObject* object : writer.object->withContents())
            needed.insert(object->getUniverse());
    std::vector<const QorUniRef*> models;
    for (const QorUniRef& model : writer.universe.multiverse.getUniRefs())
        if (hasFile(model) && (!writer.object || needed.contains(model.universe.get())))
            models.push_back(&model);
    return models;
}

// As the scene names it, unless that is another file from where the scene will be.
Str storedNameOf(const ModelWriter& writer, const QorUniRef& model)
{
    const Str& file = model.universe->getRemoteFileName();
    const auto findsIt = [&](const Str& folder) {
        return isSameFile(findModelInside(model.name, writer.places, folder), file);
    };
    const bool keepsName = file.empty() || !writer.places.forcedRemotePath.empty() ||
                           findsIt(writer.places.folder) || findsIt(writer.folder);
    return keepsName ? model.name : withoutUser(absoluteStoredPath(file, {}));
}

// See QorUniRef::isMissing.
std::shared_ptr<QorUniverse> makeStandIn(const ModelReader& reader, std::string_view name)
{
    constexpr std::size_t Size = 10'000; // bytes, of a universe with one object
    reader.spend(Size);
    auto universe = std::make_shared<QorUniverse>();
    universe->objects.add(name);
    // The scene may be saved on this machine before the server is back.
    if (const Str place = reader.session.findInside(name, reader.universe); isAddress(place))
        universe->setRemoteFileName(place);
    return universe;
}

void writeSubUniverses(ModelWriter& writer)
{
    if (writer.form == ModelForm::Snapshot) // which keeps them as they are
        return;
    const std::vector<const QorUniRef*> models = modelsToWrite(writer);
    if (models.empty())
        return;
    const auto list = writer.open(ModelList);
    std::int32_t place = 0;
    for (const QorUniRef* model : models) {
        const auto record = writer.open(ModelRecord);
        writer.text(FileName, storedNameOf(writer, *model));
        writer.modelPlaces.try_emplace(model->universe.get(), place++);
    }
}

void readSubUniverses(ModelReader& reader, const StreamItem& list)
{
    std::unordered_map<const QorUniverse*, QorObject*> shown; // a file may name one model thousands of times
    reader.records(list, ModelRecord, [&](const StreamItem& record) {
        reader.records(record, FileName, [&](const StreamItem& name) {
            auto model = reader.session.readInside(name.text(), reader.universe);
            const bool isMissing = !model;
            if (isMissing)
                model = makeStandIn(reader, name.text());
            const auto [top, isNew] = shown.try_emplace(model.get());
            if (isNew)
                top->second = model->firstTopObject();
            reader.modelsInside.push_back({model.get(), top->second, isMissing});
            reader.universe.multiverse.add(std::move(model), name.text(), 0).isMissing = isMissing;
        });
    });
}

} // namespace

ModelPart parts::modelsInside()
{
    return makePart(
        {ModelList, "other models whose objects this one shows", holds::records<ModelRecord, FileName>},
        writeSubUniverses, readSubUniverses);
}

} // namespace qorin
