#include "files/file_reference.h"

#include "core/addresses.h"
#include "core/file_names.h"
#include "files/stream_items.h"
#include "os/files.h"

namespace qorin {

void writeFileReference(ModelWriter& writer, std::string_view name, std::string_view folder)
{
    const Str place = absoluteStoredPath(name, folder);
    if (place.empty() || isAddress(place))
        return writer.text(FileName, withoutUser(movedStoredPath(name, folder, writer.folder)));
    const Str way = wayToStoredPath(name, folder, writer.folder);
    writer.text(FileName, way.empty() ? place : way);
    // Beside the scene also of a file that is away: it may be there again when all has been moved.
    if (!leadsDown(way) || fileExists(resolveStoredPath(place)))
        writer.text(FilePlace, place);
}

Str readFileReference(const StreamItem& fileName, const StreamItem& record, std::string_view folder)
{
    Str name = fileName.text(), place = record.find(FilePlace).text();
    if (place.empty())
        return name;
    const Str near = resolveStoredPath(name, folder);
    if (isAddress(near) || fileExists(near))
        return name.starts_with("..") ? absoluteStoredPath(name, folder) : name;
    return place;
}

} // namespace qorin
