// Files as older programs have written them, and other programs may: made by hand, since none are written
// here.
#include "tests/bit_text.h"
#include "tests/files/made_by_hand.h"
#include "tests/files/read_player.h"

#include <gtest/gtest.h>

#include <numeric>

namespace qorin {
namespace {

using namespace std::string_literals;

Str bits(std::string_view text)
{
    ByteWriter bytes;
    storeBits(bytes, text);
    return {bytes.bytes().begin(), bytes.bytes().end()};
}

// One number of all vertices, in steps of 0.5 from 1 on.
Str codedRow(std::uint16_t tag, std::string_view differences)
{
    return chunk(tag, value(31, 1.0f, 0.5f) + chunk(0x8001, bits(differences)));
}

struct OlderForm {
    const char* what;
    Str records;
    std::vector<std::pair<const char*, const char*>> answers;
};

const Str Colors = chunk(0x800B, chunk(0x8002, name("Red") + value(33, 1.0f, 0.0f, 0.0f)) +
                                     chunk(0x8002, name("Blue") + value(33, 0.0f, 0.0f, 1.0f)));

// Of intensity 1, with a constant, a linear and a quadratic part.
Str light(const Str& more)
{
    return chunk(0x800A, value(169, 1.0f) + value(64, 2.0f) + value(65, 1.0f) + value(66, 1.0f) + more);
}

const OlderForm Forms[] = {
    {"the parts of a light add up to more than the light",
     chunk(0x8013, light({}) + light(value(183, 1))),
     {{"LightSource[0] Intensity", "4"},
      {"LightSource[0] Attenuation0", "0.5"},
      {"LightSource[0] Attenuation2", "0.25"},
      {"LightSource[1] Intensity", "1"},
      {"LightSource[1] Attenuation0", "2"}}},

    {"a work light is one vector, away from the sun",
     chunk(0x802E, chunk(0x802D, chunk(0x8019, value(32, 0.0f, -2.0f, 0.0f)) +
                                     chunk(0x8019, value(32, 0.0f, 0.0f, 0.0f)))),
     {{"WorkLight GetCount", "2"},
      {"WorkLight[0] Intensity", "2"},
      {"WorkLight[0] SunDirection", "0,100,0"},
      {"WorkLight[1] Intensity", "0"}}},

    {"all strips of a colour map have a colour in common",
     Colors + chunk(0x800C,
                    chunk(0x8003, chunk(0x8014, chunk(0x8015, value(7, 1.0f) + value(8, 1))) + value(5, 0))),
     {{"ColorMap SetCurrent 0", "1"},
      {"ColorMapStrip[0] Range", "0,1"},
      {"ColorMapStrip[0] MinColor", "1"},
      {"ColorMapStrip[0] MaxColor", "0"}}},

    {"an object says how strong its light is, and in what colour",
     Colors + chunk(0x8013, light({})) +
         chunk(0x8012, chunk(0x8009, chunk(0x802C, value(28, 0) + value(77, 3.0f) + value(29, 1)))),
     {{"Object[0] Light", "0"}, {"LightSource[0] Intensity", "3"}, {"LightSource[0] Color", "1"}}},

    {"the numbers of a mesh are coded by their differences",
     chunk(0x8011, chunk(0x8008, chunk(0x801B, value(18, 3) + codedRow(0x8021, "00 01  0 00  1 0  1 1") +
                                                   codedRow(0x8022, "00 01  0 00  0 00  1 0") +
                                                   codedRow(0x8023, "00 01  0 00  0 00  0 00")) +
                                     chunk(0x801C, bits("00 01  0 00  1 0  1 0  0 00")))),
     {{"Mesh SetCurrent 0", "1"},
      {"Vertex[0] Position", "1,1,1"},
      {"Vertex[1] Position", "1.5,1,1"},
      {"Vertex[2] Position", "1,1.5,1"},
      {"Face[0] A", "0"},
      {"Face[0] B", "1"},
      {"Face[0] C", "2"},
      {"Face[0] D", "null"}}},

    {"a texture has its scales for each pixel",
     chunk(0x800F, chunk(0x8006, {})) +
         chunk(0x8010,
               chunk(0x8007, chunk(0x8020, value(22, 0) + value(34, 0.5f, 1.5f) + value(181, 9.0f, 9.0f) +
                                               chunk(0x8029, "PerpZ") + value(38, 4.0f, 2.0f)))),
     {{"Material[0] Texture", "0"},
      {"Material[0] TextureScales", "2,3"},
      {"Material[0] TextureProjection", "WrapZ"}}},

    {"texts are in Windows-1252, and some end early",
     chunk(0x800B, chunk(0x8002, name("Caf\xE9 \x80")) + chunk(0x8002, name("Tin\0rest"s))),
     {{"Color[0] Name", "Caf\u00e9 \u20ac"}, {"Color[1] Name", "Tin"}, {"Color[0] RGB", "0,0,0"}}},

    {"what nobody knows stands between the rest",
     value(137, 1) + chunk(0x803E, "??") + chunk(0x8FFF, "") +
         chunk(0x800B, value(137, 1) +
                           chunk(0x8002, chunk(0x8FFF, "?") + value(137, 1) + value(33, 0.5f, 0.5f, 0.5f))),
     {{"Color GetCount", "1"}, {"Color[0] RGB", "0.5,0.5,0.5"}}},
};

TEST(OlderFiles, AreUnderstood)
{
    for (const OlderForm& form : Forms) {
        SCOPED_TRACE(form.what);
        const Str bytes = fileOf(form.records);
        ReadPlayer player(spanOf(bytes));
        ASSERT_TRUE(player.getUniverse());
        for (const auto& [statement, answer] : form.answers)
            EXPECT_EQ(player.run(statement), answer) << statement;
    }
}

// All bytes in one run, as they are.
Str packLzo(const Str& plain) { return static_cast<char>(17 + plain.size()) + plain + "\x11\0\0"s; }

Str packLznib(const Str& plain)
{
    Str packed = plain.substr(0, 1);
    for (std::size_t i = 1; i < plain.size(); i += 8) {
        const Str bytes = plain.substr(i, 8);
        packed += static_cast<char>(0xFF >> bytes.size());
        packed += bytes;
    }
    return packed;
}

// A body so short that it fits into one run. The table has just the sizes up to that of a colour.
Str shortBody()
{
    const Str all = sizes();
    return bytesOf(34u) + all.substr(4, 34) + chunk(0x803B, Colors);
}

TEST(OlderFiles, ArePackedInFourWays)
{
    const Str plain = shortBody(), lzo = packLzo(plain), lznib = packLznib(plain);
    const auto size = static_cast<std::uint32_t>(plain.size());
    const auto bytes = spanOf(plain);
    const auto sum = std::accumulate(bytes.begin(), bytes.end(), std::uint64_t{0});
    const Str block = bytesOf(static_cast<std::uint32_t>(lzo.size())) + lzo;

    struct Case {
        const char* what;
        Str file;
        bool isModel;
    };
    const Case cases[] = {
        {"not at all", file(plain), true},
        {"whole", file(bytesOf(size) + lzo, 1), true},
        {"in pieces", file(bytesOf(size) + block + bytesOf(sum), 2), true},
        {"by repetitions", file(bytesOf(size) + lznib, 3), true},
        {"of the first kind", file(plain, 0, "QMO"), true},
        {"of a kind to come", file(plain, 0, "QMO3"), false},
        {"in a way to come", file(bytesOf(size) + lznib, 4), false},
        {"whole, with another size", file(bytesOf(size + 1) + lzo, 1), true},
        {"in pieces, with another size", file(bytesOf(size + 1) + block + bytesOf(sum), 2), true},
        {"in pieces, with another sum", file(bytesOf(size) + block + bytesOf(sum + 1), 2), true},
        {"by repetitions, with another size", file(bytesOf(size - 1) + lznib, 3), false},
        {"without a universe", file(sizes()), false},
        {"cut in the header", file({}).substr(0, 63), false},
        {"nothing", {}, false},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        ReadPlayer player(spanOf(each.file));
        ASSERT_EQ(player.getUniverse() != nullptr, each.isModel);
        if (each.isModel) {
            EXPECT_EQ(player.run("Color['Blue'] RGB"), "0,0,1");
        }
    }
}

} // namespace
} // namespace qorin
