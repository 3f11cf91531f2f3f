// Whole files: read with a limit, written so that nobody ever sees half of one.
//
// Paths are the platform's own; core/file_names.h finds them for stored names. A failure is an answer here,
// not an exception.
#pragma once

#include "core/str.h"

#include <optional>

namespace qorin {

bool fileExists(std::string_view path);
bool canReadFile(std::string_view path);

// Whether there is such a folder, and new files may come into it.
bool canWriteInto(const Str& folder);

// The bytes of a file; nothing when it cannot be read, is larger than `limit` bytes, or is no ordinary file:
// a model may name a device or a pipe that never ends.
std::optional<Str> readWholeFile(std::string_view path, std::size_t limit);

// No more than the first `count` bytes; empty when the file cannot be read.
Str readStart(std::string_view path, std::size_t count);

// Writes the file, or leaves everything as it was and answers false. An existing file is replaced in one
// step, keeps its permissions, and must be writable; a link is followed.
bool writeWholeFile(std::string_view path, std::string_view bytes);

// Never overwrites.
bool copyFile(std::string_view from, std::string_view to);

// Replaces what is there. Works within one file system only.
bool moveFile(std::string_view from, std::string_view to);

// Whether a file holds Base64 text and nothing else, an empty one included. Stops reading at the first other
// byte.
bool isBase64File(std::string_view path);

} // namespace qorin
