#include "files/lznib.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "tests/files/made_by_hand.h"
#include "tests/files/read_player.h"
#include "tests/trace_recorder.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace qorin {
namespace {

// Bits that are all 0, with their number before them.
Str noBits(std::uint32_t count) { return bytesOf(count) + Str((count + 7) / 8, '\0'); }

// A picture of one colour takes three bits for each of its blocks. They are packed to almost nothing.
TEST(HostileFiles, TakeNoMoreMemoryThanTheMachineCanSpare)
{
    constexpr std::int16_t Side = 16368;
    constexpr std::uint32_t Blocks = (Side / 8) * (Side / 8);
    const Str plane = noBits(Blocks) + noBits(0) + noBits(0) + noBits(0) + noBits(0);
    const Str picture = chunk(0x8006, chunk(0x803D, bytesOf(Side, Side, 1.0f) + plane + plane + plane));
    const Str body =
        sizes() + chunk(0x803B, chunk(0x800F, picture) + chunk(0x8012, chunk(0x8009, name("Chair"))));
    const auto packed = packLznib(spanOf(body));
    const Str bytes =
        file(bytesOf(static_cast<std::uint32_t>(body.size())) + Str(packed.begin(), packed.end()), 3);
    EXPECT_LT(bytes.size(), 1000u);
    const TraceRecorder trace;
    const auto universe = readUniverse(spanOf(bytes), std::size_t{1} << 28);
    ASSERT_TRUE(universe);
    EXPECT_FALSE(universe->pictures.getFirst()->getPicture());
    EXPECT_TRUE(universe->objects.findName("Chair"));
    EXPECT_EQ(trace.messages.size(), 1u);
    EXPECT_THROW(readUniverse(spanOf(bytes), body.size() - 1), std::length_error);
}

// One track of many keys, and many instances that move along it.
TEST(HostileFiles, CannotCopyLongTracksForNothing)
{
    Str keys, instances;
    for (int frame = 0; frame < 10000; ++frame)
        keys += chunk(0x8047, value(130, frame));
    for (int i = 0; i < 10000; ++i)
        instances += chunk(0x801D, value(126, 1));
    const Str bytes = fileOf(chunk(0x8045, chunk(0x8048, chunk(0x8046, chunk(0x8049, keys)))) +
                             chunk(0x8012, chunk(0x8009, chunk(0x801E, instances))));
    EXPECT_THROW(readUniverse(spanOf(bytes)), std::length_error);
}

// In the second object each instance hangs on the next one, by hooks of the first one. The lowest is hung up
// first, and the highest one again and again.
std::unique_ptr<QorUniverse> readLongChain(const Str& evenInstance, const Str& oddInstance)
{
    constexpr int Count = 100000;
    const auto hang = [](int child, int parent) {
        return chunk(0x803A,
                     value(98, 1, parent) + value(99, 1, child) + value(100, 0, 0) + value(101, 0, 0));
    };
    Str instances = chunk(0x801D, evenInstance), associations, again;
    for (int i = 1; i < Count; ++i) {
        instances += chunk(0x801D, i % 2 ? oddInstance : evenInstance);
        associations += hang(i - 1, i);
        again += hang(Count - 2, Count - 1);
    }
    const Str objects = chunk(0x8009, chunk(0x8035, chunk(0x8031, {})) + chunk(0x8036, chunk(0x8032, {}))) +
                        chunk(0x8009, chunk(0x801E, instances));
    return readUniverse(spanOf(fileOf(chunk(0x8012, objects) + chunk(0x8039, associations + again))));
}

// Told of every move of those above them, the instances would take minutes.
TEST(HostileFiles, MayHangInstancesOnInstancesForLong)
{
    const Str box = value(20, 0), nothing;
    const auto universe = readLongChain(box, box);
    ASSERT_TRUE(universe);
    QorObject& object = *universe->objects.getLast();
    const List<SO>& copies = universe->objects.add("Copy", &object).getSOs();
    EXPECT_TRUE(copies.getFirst()->hangsOn(*copies.getLast()));
    object.releaseAllSOs();
    EXPECT_TRUE(object.getSOs().isEmpty());

    const auto halfEmpty = readLongChain(box, nothing);
    ASSERT_TRUE(halfEmpty);
    EXPECT_EQ(halfEmpty->objects.getLast()->getSOs().count(), copies.count() / 2);
}

TEST(HostileFiles, MayEndAnywhere)
{
    FakePlayer player;
    for (const char* const statement :
         {"Color New", "Material New", "Mesh New", "Mesh SetCurrent 0", "Vertex New", "Object New",
          "Object New", "Object SetCurrent 1", "Instance New 0"})
        player.run(statement);
    ModelWriter writer(player.universe, nullptr, ModelForm::File);
    writeModel(writer);
    const auto& body = writer.bytes().bytes();
    const Str whole = file({body.begin(), body.end()});
    for (std::size_t length = 0; length <= whole.size(); ++length) {
        const Str bytes = whole.substr(0, length); // in memory of its own, for the sanitizers
        const auto universe = readUniverse(spanOf(bytes));
        EXPECT_EQ(universe && universe->objects.count() == 2, length == whole.size()) << length;
    }
}

} // namespace
} // namespace qorin
