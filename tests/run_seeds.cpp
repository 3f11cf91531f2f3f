// Feeds a fuzz target the files of a folder, once each. Fuzzing needs clang; this shows with every run of the
// tests that what was found before does not come back.
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

// Few targets have it.
extern "C" __attribute__((weak)) int LLVMFuzzerInitialize(int* count, char*** arguments);

int main(int argumentCount, char** arguments)
{
    if (LLVMFuzzerInitialize)
        LLVMFuzzerInitialize(&argumentCount, &arguments);
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(arguments[1])) {
        std::puts(entry.path().c_str());
        std::fflush(stdout); // in case that this one ends the program
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(file), {});
        LLVMFuzzerTestOneInput(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
        ++count;
    }
    return count == 0; // a folder without seeds tries nothing
}
