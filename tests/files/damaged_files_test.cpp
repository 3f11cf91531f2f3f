// What files tell of damage, and how saves treat those that the scene has only a part of.
#include "core/base64.h"
#include "files/lznib.h"
#include "files/model_files.h"
#include "files/packing.h"
#include "os/files.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "tests/files/made_by_hand.h"
#include "tests/files/read_player.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/trace_recorder.h"

#include <gmock/gmock.h>

#include <numeric>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

std::unique_ptr<QorUniverse> open(const Str& file)
{
    LoadSession session;
    return session.readText(base64Encode(file));
}

TEST(DamagedFiles, TellOfEachBitThatHasFlipped)
{
    FakePlayer player;
    for (const char* const statement :
         {"Color New", "Color[0] Name 'Red'", "Material New", "Mesh New", "Mesh SetCurrent 0", "Vertex New",
          "Object New", "Object New", "Object SetCurrent 1", "Instance New 0", "Model Tooltip 'Shop'"})
        player.run(statement);
    ModelWriter writer(player.universe, nullptr, ModelForm::File);
    writeModel(writer);
    const std::vector<std::uint8_t> body = writer.finish(), packed = packModelStream(writer);
    for (const Str& whole : {file({body.begin(), body.end()}), Str(packed.begin(), packed.end())}) {
        const TraceRecorder trace;
        const auto before = stored(*open(whole));
        ASSERT_THAT(trace.messages, IsEmpty());
        std::size_t opened = 0;
        constexpr std::size_t HeaderSize = 64;
        for (std::size_t place = HeaderSize; place < whole.size(); ++place) {
            Str damaged = whole;
            damaged[place] = static_cast<char>(damaged[place] ^ 1 << place % 8);
            const std::size_t told = trace.messages.size();
            const auto universe = open(damaged);
            opened += universe != nullptr;
            if (universe && trace.messages.size() == told) {
                EXPECT_EQ(stored(*universe), before) << "flipped in silence at " << place;
            }
        }
        EXPECT_GT(opened, whole.size() / 4);
    }
}

// A room of many chairs, packed in every way and as text. Each of its files ends at any byte.
TEST(DamagedFiles, ShowMoreTheLaterTheyEnd)
{
    constexpr int ChairCount = 40;
    FakePlayer player;
    for (const char* const statement : {"Object New", "Object[0] Name 'Chair'", "Object New",
                                        "Object[1] Name 'Room'", "Object SetCurrent 1"})
        player.run(statement);
    for (int i = 0; i < ChairCount; ++i) {
        const Str number = std::to_string(i);
        player.run("Instance New 0");
        player.run("Instance[" + number + "] Position " + number + ",7,8");
    }
    ModelWriter writer(player.universe, nullptr, ModelForm::File);
    writeModel(writer);
    const std::vector<std::uint8_t> body = writer.finish(), lzo = packLzo(body), lznib = packLznib(body);
    const auto textOf = [](const std::vector<std::uint8_t>& bytes) {
        return Str(bytes.begin(), bytes.end());
    };
    const auto lengthOf = [](const std::vector<std::uint8_t>& bytes) {
        return bytesOf(static_cast<std::uint32_t>(bytes.size()));
    };
    const auto sum = std::accumulate(body.begin(), body.end(), std::uint64_t{0});
    const Str files[] = {file(textOf(body)), file(lengthOf(body) + textOf(lzo), 1),
                         file(lengthOf(body) + lengthOf(lzo) + textOf(lzo) + bytesOf(sum), 2),
                         file(lengthOf(body) + textOf(lznib), 3)};
    for (const Str& whole : files) {
        SCOPED_TRACE("packing " + std::to_string(whole[36]));
        const Str text = base64Encode(whole);
        int most = -1; // none opens yet
        for (std::size_t length = 0; length <= text.size(); ++length) {
            const TraceRecorder trace;
            LoadSession session;
            const Str start = text.substr(0, length); // in memory of its own, for the sanitizers
            const auto universe = session.readText(start);
            const QorObject* const room = universe ? universe->objects.findName("Room") : nullptr;
            int count = universe ? 0 : -1;
            if (room) {
                for (const SO& chair : room->getSOs())
                    EXPECT_EQ(chair.getPosition(), Vect3({static_cast<float>(count++), 7, 8}));
            }
            EXPECT_GE(count, most) << length;
            EXPECT_EQ(trace.messages.size(), universe && length < text.size() ? 1u : 0u) << length;
            most = count;
        }
        EXPECT_EQ(most, ChairCount);
    }
}

// Files of other programs have no sum.
TEST(DamagedFiles, TellByWhatIsLeftOver)
{
    const Str red = chunk(0x8002, name("Red")), colors = chunk(0x800B, red + red),
              tooLong = bytesOf<std::uint16_t, std::uint32_t>(0x8002, 1000) + name("Blue");
    const struct {
        const char* what;
        Str body;
        bool isDamaged;
    } cases[] = {
        {"nothing", chunk(0x803B, colors), false},
        {"what nobody knows", chunk(0x803B, chunk(0x8FFF, "???") + colors), false},
        {"zeros that fill up", chunk(0x803B, colors + Str(3, '\0')), false},
        {"something behind it all", chunk(0x803B, colors) + "???", false},
        {"a record that is longer than its list", chunk(0x803B, chunk(0x800B, red + tooLong)), true},
        {"the end of a list that is too short",
         chunk(0x803B, chunk(0x800B, red).replace(2, 1, 1, '\7') + colors), true},
        {"a value that has no size", chunk(0x803B, colors + value(1000, 1)), true},
        {"a mesh without its numbers",
         chunk(0x803B, chunk(0x8011, chunk(0x8008, chunk(0x801B, value(18, 3))))), true},
    };
    for (const auto& each : cases) {
        const TraceRecorder trace;
        EXPECT_TRUE(open(file(sizes() + each.body))) << each.what;
        EXPECT_EQ(trace.messages.size(), each.isDamaged) << each.what;
    }
}

class IncompleteFilesTest : public testing::Test {
protected:
    // One of two colours is missing when it is opened.
    void writeDamaged(const char* name)
    {
        const Str red = chunk(0x8002, {});
        ASSERT_TRUE(writeWholeFile(folder / name, fileOf(chunk(0x800B, red + red.substr(0, 3)))));
        damaged = *readWholeFile(folder / name, 1000);
    }
    bool save(const char* name) { return saveModelFile(universe, folder / name); }
    Str read(const char* name) const { return readWholeFile(folder / name, 1000000).value_or("nothing"); }
    std::size_t countFiles() const
    {
        return static_cast<std::size_t>(
            std::distance(std::filesystem::directory_iterator(folder.path()), {}));
    }

    const ScratchFolder folder;
    QorUniverse universe;
    Str damaged;
};

TEST_F(IncompleteFilesTest, AreKeptOnceBesideWhatReplacesThem)
{
    writeDamaged("shop.qmo");
    ASSERT_TRUE(writeWholeFile(folder / "shop.damaged.qmo", "somebody's"));
    TraceRecorder trace;
    ASSERT_TRUE(openModelFile(folder / "shop.qmo", {}));
    EXPECT_THAT(trace.messages, ElementsAre(HasSubstr(folder / "shop.qmo")));
    EXPECT_TRUE(save("elsewhere.qmo"));
    EXPECT_EQ(read("shop.qmo"), damaged);
    EXPECT_EQ(countFiles(), 3u);

    trace.messages.clear();
    EXPECT_TRUE(save("shop.qmo"));
    EXPECT_THAT(trace.messages, ElementsAre(HasSubstr(folder / "shop.damaged 2.qmo")));
    EXPECT_EQ(read("shop.qmo"), read("elsewhere.qmo"));
    EXPECT_EQ(read("shop.damaged.qmo"), "somebody's");
    EXPECT_EQ(read("shop.damaged 2.qmo"), damaged);
    EXPECT_TRUE(save("shop.qmo"));
    EXPECT_EQ(countFiles(), 4u);
}

TEST_F(IncompleteFilesTest, AreKnownByWhatTheyHold)
{
    writeDamaged("shop.qmo");
    openModelFile(folder / "shop.qmo", {});
    std::filesystem::create_symlink("shop.qmo", folder / "link.qmo");
    EXPECT_TRUE(save("link.qmo"));
    EXPECT_EQ(read("shop.damaged.qmo"), damaged);

    writeDamaged("moved.qmo");
    EXPECT_TRUE(saveToFile(universe.objects.add("Shop"), folder / "moved.qmo"));
    EXPECT_EQ(read("moved.damaged.qmo"), damaged);

    writeDamaged("mended.qmo");
    openModelFile(folder / "mended.qmo", {});
    Str other = damaged;
    other.back() = 'x';
    ASSERT_TRUE(writeWholeFile(folder / "mended.qmo", other));
    EXPECT_TRUE(save("mended.qmo"));
    EXPECT_EQ(read("mended.damaged.qmo"), "nothing");
}

TEST_F(IncompleteFilesTest, AreThoseOfOtherPrograms)
{
    ASSERT_TRUE(writeWholeFile(folder / "plan.dxf", "a drawing that somebody works on"));
    for (const char* const file : {"plan.dxf", "plan.dxf", "text.qmo_b64", "text.qmo_b64"})
        EXPECT_TRUE(save(file));
    EXPECT_EQ(read("plan.original.dxf"), "a drawing that somebody works on");
    EXPECT_TRUE(openModelFile(folder / "plan.dxf", {}));
    EXPECT_EQ(countFiles(), 3u) << "models are no one else's";
}

// The new name would be longer than names may be.
TEST_F(IncompleteFilesTest, AreNotReplacedWhenTheyCannotBeKept)
{
    const Str file = "shop." + Str(245, 'q');
    writeDamaged(file.c_str());
    openModelFile(folder / file.c_str(), {});
    EXPECT_FALSE(save(file.c_str()));
    EXPECT_EQ(read(file.c_str()), damaged);
    EXPECT_EQ(countFiles(), 1u);
}

TEST_F(IncompleteFilesTest, HavePicturesThatDoNotFitIntoMemory)
{
    universe.pictures.add("Swatch").setPicture(std::make_unique<TruePicture>(PictureSize{1000, 1000}));
    ASSERT_TRUE(save("shop.qmo"));
    const Str whole = read("shop.qmo");
    HostWait wait;
    LoadSession session({}, &wait.files(), 3'000'000);
    const auto opened = session.readFile(folder / "shop.qmo");
    ASSERT_TRUE(opened);
    EXPECT_TRUE(saveModelFile(*opened, folder / "shop.qmo"));
    EXPECT_EQ(read("shop.complete.qmo"), whole);
}

} // namespace
} // namespace qorin
