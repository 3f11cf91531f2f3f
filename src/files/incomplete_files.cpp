#include "files/incomplete_files.h"

#include "core/crc32.h"
#include "core/exceptions.h"
#include "core/new_file_names.h"
#include "core/trace.h"
#include "files/model_stream.h"
#include "os/files.h"

#include <filesystem>
#include <map>

namespace qorin {

namespace {

namespace fs = std::filesystem;

struct Content {
    std::uintmax_t size;
    std::uint32_t sum;
    auto operator<=>(const Content&) const = default;
};

std::map<Content, Loss>& knownFiles()
{
    static std::map<Content, Loss> files;
    return files;
}

Content contentOf(std::string_view file)
{
    return {file.size(), crc32({reinterpret_cast<const std::uint8_t*>(file.data()), file.size()})};
}

// Reads the file only when a known one is as long.
Loss findKnownLoss(const Str& path, std::uintmax_t size)
{
    const auto first = knownFiles().lower_bound({size, 0});
    if (first == knownFiles().end() || first->first.size != size)
        return Loss::None;
    const auto file = readWholeFile(path, size);
    return file ? findLoss(std::string_view(*file)) : Loss::None;
}

Loss findLossAt(const Str& path)
{
    std::error_code isMissing;
    const std::uintmax_t size = fs::file_size(path, isMissing);
    if (isMissing || size == 0)
        return Loss::None;
    const Loss loss = findKnownLoss(path, size);
    return loss == Loss::None && !isModelFile(readStart(path, ModelStart)) ? Loss::OtherFormat : loss;
}

std::string_view wordFor(Loss loss)
{
    if (loss == Loss::OtherFormat)
        return ".original";
    if (loss == Loss::Protection)
        return ".protected";
    return loss == Loss::Memory ? ".complete" : ".damaged";
}

// Answers the second name that the file has from now on.
Str keep(const fs::path& file, Loss loss)
{
    const Str name = file.stem().string().append(wordFor(loss));
    NewFileNames names;
    for (;;) {
        Str kept = (file.parent_path() / names.make(name)).string() + file.extension().string();
        std::error_code error;
        fs::create_hard_link(file, kept, error);
        if (error == std::errc::file_exists)
            continue;
        if (error && !copyFile(file.native(), kept)) // on some disks a file has one name only
            throw Exception("The file there has what the scene lacks, and cannot be kept as " + kept);
        return kept;
    }
}

} // namespace

void rememberIncomplete(std::string_view file, Loss loss)
{
    if (!file.empty())
        knownFiles().emplace(contentOf(file), loss);
}

Loss findLoss(std::string_view file)
{
    const auto known = knownFiles().find(contentOf(file));
    return known == knownFiles().end() ? Loss::None : known->second;
}

void tellDamage(std::string_view model)
{
    traceMessage(Str(model) + " is damaged, and a part of it is missing");
}

bool replaceModelFile(const Str& path, std::string_view bytes, bool ofThisFile)
{
    const Loss loss = findLossAt(path);
    if (loss == Loss::None || (loss == Loss::Protection && ofThisFile))
        return writeWholeFile(path, bytes);
    const Str kept = keep(fs::canonical(path), loss);
    const bool isWritten = writeWholeFile(path, bytes);
    if (isWritten)
        traceMessage("The file that was replaced has more than the scene, and is kept as " + kept);
    else
        fs::remove(kept);
    return isWritten;
}

} // namespace qorin
