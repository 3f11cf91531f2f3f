// Files go to other programs, so what is written is held against bytes that stand here.
#include "core/crc32.h"
#include "files/value_sizes.h"
#include "scene/qor_color.h"
#include "scene/qor_color_map.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_script.h"
#include "scene/qor_solid_texture.h"
#include "tests/files/read_player.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Bytes = std::span<const std::uint8_t>;

// "0880" for the tag 0x8008.
std::string hex(Bytes bytes)
{
    std::string text;
    for (const std::uint8_t byte : bytes)
        for (const int digit : {byte / 16, byte % 16})
            text += "0123456789ABCDEF"[digit];
    return text;
}

std::string withoutBlanks(std::string text)
{
    std::erase(text, ' ');
    return text;
}

std::vector<std::uint8_t> bodyOf(QorUniverse& universe)
{
    ModelWriter writer(universe, nullptr, ModelForm::File);
    writeModel(writer);
    return writer.finish();
}

template <class Number>
Number numberAt(Bytes bytes, std::size_t place)
{
    Number number;
    std::memcpy(&number, bytes.subspan(place, sizeof number).data(), sizeof number);
    return number;
}

constexpr std::size_t TableSize = 4 + ValueSizes.size(), SumSize = 10, UniverseAt = TableSize + SumSize;

TEST(FileFormat, HasASumOfAllOtherBytes)
{
    QorUniverse universe;
    auto body = bodyOf(universe);
    EXPECT_EQ(hex(Bytes(body).subspan(TableSize, 6)), "088F08000000");
    const auto sum = numberAt<std::uint32_t>(body, UniverseAt - 4);
    body.erase(body.begin() + UniverseAt - 4, body.begin() + UniverseAt);
    EXPECT_EQ(sum, crc32(body));
}

// Of the records of the universe, which is one chunk behind the table and the sum.
std::vector<int> tagsIn(Bytes body)
{
    EXPECT_EQ(numberAt<std::uint16_t>(body, UniverseAt), 0x803B);
    EXPECT_EQ(numberAt<std::uint32_t>(body, UniverseAt + 2), body.size() - UniverseAt - 2);
    std::vector<int> tags;
    for (std::size_t place = UniverseAt + 6; place < body.size();
         place += 2 + numberAt<std::uint32_t>(body, place + 2))
        tags.push_back(numberAt<std::uint16_t>(body, place));
    return tags;
}

TEST(FileFormat, BeginsWithItsHeaderAndTheSizesOfValues)
{
    QorUniverse universe;
    const auto file = stored(universe);
    const auto body = bodyOf(universe);
    EXPECT_EQ(hex(Bytes(file).first(64)),
              withoutBlanks("3F205641524E4F2046494C45 00000000 " // ? VARNO FILE
                            "5153545245414D 000000000000000000 " // QSTREAM
                            "01000000 03 0000000000000000000000 "
                            "514D4F32 000000000000000000000000")); // QMO2
    EXPECT_EQ(numberAt<std::uint32_t>(file, 64), body.size());

    // A digit for each id: 4 bytes, 1, 8, or C for 12. Files that exist have these, and new fields come
    // behind them.
    EXPECT_EQ(numberAt<std::uint32_t>(body, 0), ValueSizes.size());
    std::string sizes;
    for (const std::uint8_t size : Bytes(body).subspan(4, ValueSizes.size()))
        sizes += "0123456789ABC"[size];
    EXPECT_THAT(sizes, testing::StartsWith("4CCC4444444444444444444444444448CC811184C441444444"
                                           "44411444111144444411444CC1144444444CCCCCC44411CC88"
                                           "88444414C4444414418111CC44414C4C44C444444144144444"
                                           "4441141411411814144418141144414844444444"));
}

TEST(FileFormat, HasItsRecordsInOrder)
{
    QorUniverse universe;
    EXPECT_THAT(tagsIn(bodyOf(universe)), ElementsAre(0x804F, 0x8045, 0x802E, 0x802F, 0x8044, 0x8011, 0x807B,
                                                      0x8075, 0x8012, 0x8039, 0x803C, 0x8050));
    universe.colors.add("");
    universe.scripts.add("");
    universe.colorMaps.add("");
    universe.noiseGenerators.add("");
    universe.solidTextures.add("");
    universe.pictures.add("");
    universe.materials.add("");
    universe.lightSources.add("");
    universe.makeSelectionBox();
    EXPECT_THAT(tagsIn(bodyOf(universe)),
                ElementsAre(0x804F, 0x8045, 0x800B, 0x806C, 0x800C, 0x800D, 0x800E, 0x800F, 0x8010, 0x8013,
                            0x802E, 0x802F, 0x8044, 0x8011, 0x807B, 0x8075, 0x8012, 0x8039, 0x803C, 0x8059,
                            0x8050));
}

TEST(FileFormat, HoldsAMesh)
{
    QorUniverse universe;
    QorShape& triangle = universe.shapes.add("T");
    for (const Vect3& corner : {Vect3{0, 0, 0}, Vect3{1, 0, 0}, Vect3{0, 1, 0}})
        triangle.addVertex(corner);
    triangle.addFace(std::vector<std::uint32_t>{0, 1, 2});
    EXPECT_THAT(hex(bodyOf(universe)),
                HasSubstr(withoutBlanks("0880 7E000000 "
                                        "0080 05000000 54 " // its name
                                        "3A00 00 "          // not two-sided
                                        "1B80 5E000000 1200 03000000 "
                                        "2180 1A000000 1F00 00000000 80008037 0180 0A000000 0000 FFFF 0000 "
                                        "2280 1A000000 1F00 00000000 80008037 0180 0A000000 0000 0000 FFFF "
                                        "2380 1A000000 1F00 00000000 00000000 0180 0A000000 0000 0000 0000 "
                                        "1C80 0E000000 04000000 0000 00 01 01 00")));
}

TEST(FileFormat, LeavesOutWhatInstancesHaveFromTheBeginning)
{
    QorUniverse universe;
    QorObject& shown = universe.objects.add("Tin");
    SO& instance = *universe.objects.add("Shelf").createSO(&shown);
    instance.setName("i");
    instance.setPosition({0, 0, 0.5f});
    instance.setFrozen(true);
    EXPECT_THAT(hex(bodyOf(universe)),
                HasSubstr(withoutBlanks("1E80 28000000 "
                                        "1D80 22000000 0080 05000000 69 "
                                        "1400 00000000 "                   // the first object
                                        "0100 00000000 00000000 0000003F " // where it stands
                                        "A200 01")));                      // frozen
}

} // namespace
} // namespace qorin
