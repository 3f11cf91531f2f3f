#include "files/fetched_file.h"

#include "core/base64.h"
#include "core/exceptions.h"
#include "files/dxf_import.h"
#include "files/load_session.h"
#include "files/model_import.h"
#include "files/model_stream.h"
#include "files/three_ds_import.h"
#include "os/files.h"

#include <atomic>
#include <filesystem>
#include <utility>

namespace qorin {

namespace {

void checkModel(std::string_view file)
{
    if (!isModelFile(file) && !isForeignModel(file))
        throw Exception("The server has sent something else than a model");
}

// Whether its end is missing, since the connection has broken off and nobody has told the length.
bool isCut(std::string_view file)
{
    if (is3DS(file))
        return isCut3DS(file);
    if (!isModelFile(file))
        return isCutDXF(file);
    const Str text = isBase64(file) ? base64DecodeStart(file).value_or("") : Str();
    const std::string_view bytes = text.empty() ? file : text;
    LoadSession session;
    const auto stream =
        ModelStream::open({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, session);
    return !stream || stream->isCut();
}

// Threads read faster than models are made. What finds no room is read again when its model is, and the
// system still has it in memory then. Null where there is none.
std::shared_ptr<void> takeRoomFor(const Str& path)
{
    constexpr std::size_t Most = std::size_t{256} << 20;
    static std::atomic<std::size_t> taken = 0;
    std::error_code isMissing;
    const std::uintmax_t size = std::filesystem::file_size(path, isMissing), bytes = isMissing ? 0 : size;
    const std::size_t before = taken.fetch_add(bytes);
    std::shared_ptr<void> room(&taken, [bytes](void*) { taken -= bytes; });
    return before > 0 && before + bytes > Most ? nullptr : room;
}

} // namespace

void FetchedFile::read(const Str& path, bool isFromServer)
{
    constexpr std::size_t Start = 1 << 16;
    room_ = takeRoomFor(path);
    std::optional<Str> bytes = room_ ? readWholeFile(path, LoadSession::MaxFileSize) : readStart(path, Start);
    if (isFromServer)
        checkModel(bytes.value_or(""));
    if (!room_)
        return bytes_.reset();
    bytes_ = std::move(bytes);
    if (isFromServer && isCut(*bytes_))
        throw Exception("The model breaks off");
}

bool FetchedFile::load(const Str& path)
{
    if (!bytes_ && !path.empty())
        bytes_ = readWholeFile(path, LoadSession::MaxFileSize);
    return bytes_.has_value();
}

} // namespace qorin
