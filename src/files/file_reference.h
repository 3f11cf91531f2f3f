// How the record of a picture, a video or a model inside names its file. What belongs together is moved, sent
// and copied together, so the way from the folder of the model counts first. Where nothing is there, since
// the model has gone elsewhere alone, the place counts in which the file was when the model was saved.
//
//     writeFileReference(writer, "wood.jpg", "/shop/");
//     Str name = readFileReference(record.find(FileName), record, folder);   // "wood.jpg"
#pragma once

#include "files/model_writer.h"

namespace qorin {

struct StreamItem;

inline constexpr ItemEntry FileName{0x801A, "its file", holds::a<Str>},
    FilePlace{0x8F09, "where that was when the model was saved, for a model that has been moved without it",
              holds::a<Str>};

// The name starts from the folder, unless it is absolute.
void writeFileReference(ModelWriter& writer, std::string_view name, std::string_view folder);

// From the folder in which the model is now.
Str readFileReference(const StreamItem& fileName, const StreamItem& record, std::string_view folder);

} // namespace qorin
