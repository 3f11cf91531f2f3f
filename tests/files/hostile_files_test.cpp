#include "core/chrono.h"
#include "core/numbers.h"
#include "files/lznib.h"
#include "files/model_files.h"
#include "os/files.h"
#include "platform/desktop.h"
#include "platform/picture_files.h"
#include "render/render_options.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/preparation.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"
#include "tests/files/made_by_hand.h"
#include "tests/files/read_player.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/trace_recorder.h"
#include "tests/view/screen.h"
#include "view/fit_view.h"
#include "view/frames.h"
#include "workspace/visu_params_x.h"

#include <gtest/gtest.h>

#include <fstream>
#include <stdexcept>

namespace qorin {
namespace {

// Bits that are all 1, with their number before them.
Str ones(std::uint32_t count) { return bytesOf(count) + Str((count + 7) / 8, '\xFF'); }

Str packedFileOf(const Str& records)
{
    const Str body = sizes() + chunk(0x803B, records);
    const auto packed = packLznib(spanOf(body));
    return file(bytesOf(static_cast<std::uint32_t>(body.size())) + Str(packed.begin(), packed.end()), 3);
}

// A black picture takes three bits for each of its blocks. They are packed to almost nothing.
Str blackPicture(std::int16_t side)
{
    const auto blocks = static_cast<std::uint32_t>((side / 8) * (side / 8));
    const Str plane = ones(blocks) + ones(0) + ones(0) + ones(0) + ones(0);
    return chunk(0x8006, chunk(0x803D, bytesOf(side, side, 1.0f) + plane + plane + plane));
}

TEST(HostileFiles, TakeNoMoreMemoryThanTheMachineCanSpare)
{
    const Str bytes =
        packedFileOf(chunk(0x800F, blackPicture(16368)) + chunk(0x8012, chunk(0x8009, name("Chair"))));
    EXPECT_LT(bytes.size(), 1000u);
    const TraceRecorder trace;
    const auto universe = readUniverse(spanOf(bytes), std::size_t{1} << 28);
    ASSERT_TRUE(universe);
    EXPECT_FALSE(universe->pictures.getFirst()->getPicture());
    EXPECT_TRUE(universe->objects.findName("Chair"));
    EXPECT_EQ(trace.messages.size(), 1u);
    EXPECT_THROW(readUniverse(spanOf(bytes), 1'000'000), std::length_error);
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
Str makeLongChain(const Str& evenInstance, const Str& oddInstance)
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
    return packedFileOf(chunk(0x8012, objects) + chunk(0x8039, associations + again));
}

// Told of every move of those above them, the instances would take minutes.
TEST(HostileFiles, MayHangInstancesOnInstancesForLong)
{
    const Str box = value(20, 0), nothing;
    const auto universe = readUniverse(spanOf(makeLongChain(box, box)));
    ASSERT_TRUE(universe);
    QorObject& object = *universe->objects.getLast();
    const List<SO>& copies = universe->objects.add("Copy", &object).getSOs();
    EXPECT_TRUE(copies.getFirst()->hangsOn(*copies.getLast()));
    object.releaseAllSOs();
    EXPECT_TRUE(object.getSOs().isEmpty());

    const auto halfEmpty = readUniverse(spanOf(makeLongChain(box, nothing)));
    ASSERT_TRUE(halfEmpty);
    EXPECT_EQ(halfEmpty->objects.getLast()->getSOs().count(), copies.count() / 2);
}

QorObject& addObject(QorUniverse& universe, QorShape* shape = nullptr)
{
    QorObject& object = universe.objects.add("Object");
    object.setShape(shape);
    return object;
}

QorObject& addSphere(QorUniverse& universe, int steps = 8)
{
    return addObject(universe, buildSphereShape(universe, 1, steps));
}

void holdEachOther(QorUniverse& universe)
{
    QorObject* held = &addSphere(universe);
    for (int i = 0; i < 22; ++i) {
        QorObject& holder = addObject(universe);
        for (const float side : {-1.0f, 1.0f})
            holder.createSO(held)->setPosition({0, side, 0});
        held = &holder;
    }
}

void useManyWaves(QorUniverse& universe)
{
    QorSolidTexture& texture = universe.solidTextures.add("Waves");
    for (int i = 0; i < 200'000; ++i)
        texture.addComponent();
    QorMaterial& material = universe.materials.add("Waves");
    material.setSolidTexture(&texture);
    QorObject& sphere = addSphere(universe);
    addObject(universe).createSO(&sphere)->setMaterial(&material);
}

void showLargeMesh(QorUniverse& universe)
{
    QorObject &sphere = addSphere(universe, 245), &holder = addObject(universe);
    for (int i = 0; i < 9000; ++i)
        holder.createSO(&sphere);
}

void namePicture(QorUniverse& universe, const Str& file, int times)
{
    for (int i = 0; i < times; ++i)
        universe.pictures.add("Photo").setFileName(file);
    addSphere(universe);
}

void nameProducts(QorUniverse& universe)
{
    const Str name(100'000, 'M');
    for (int i = 0; i < 2000; ++i)
        universe.pictures.add({}).setText(PictureText{
            .words = intToText(i) + name, .fontName = "Sans", .width = 100, .height = 100, .fontSize = 20});
    addSphere(universe);
}

template <class Build>
Str save(const Build& build)
{
    QorUniverse universe;
    universe.setSavePictures(false);
    build(universe);
    const std::vector<std::uint8_t> bytes = stored(universe);
    return {bytes.begin(), bytes.end()};
}

// What a user does first: he opens the file, sees all of it, and gets a frame.
void look(const Str& path)
{
    const auto universe = openModelFile(path, {});
    ASSERT_TRUE(universe);
    VisuParamsX camera;
    camera.setObject(universe->objects.getLast());
    Screen screen;
    screen.size = {640, 480};
    fitView(camera, *camera.getObject(), screen.size, {});
    finishUniverseLoad(*universe);
    const QorPicture* const picture = universe->pictures.getFirst();
    EXPECT_TRUE(!picture || picture->getPicture());
    Frames frames;
    frames.update(screen, {*universe, camera, {}, {}});
    EXPECT_EQ(frames.getCount(), 1);
}

// Of the process, as the system calls them: "VmRSS" for now, "VmHWM" for the most since the last reset.
int megabytes(const Str& what)
{
    std::ifstream status("/proc/self/status");
    for (Str word; status >> word;)
        if (int kilobytes = 0; word == what + ":" && status >> kilobytes)
            return kilobytes / 1024;
    return 0;
}

#ifdef __SANITIZE_THREAD__
constexpr double Slowness = 8; // of a program that has each access to its memory checked
#else
constexpr double Slowness = 1;
#endif

// Such files have taken minutes or gigabytes. The limits leave room for a busy machine.
TEST(HostileFiles, CostSecondsAndMegabytesAtMost)
{
    ASSERT_TRUE(joinDesktop());
    const ScratchFolder folder;
    const Str photo = folder / "photo.png", path = folder / "hostile.qmo";
    ASSERT_TRUE(savePicture(TruePicture({6000, 4000}).pixels(), photo, ImageFormat::Png, 0));
    const Str black = blackPicture(16368), box = value(20, 0);
    const struct {
        const char* what;
        Str file;
        std::size_t bytes;
        double seconds;
        int megabytes;
    } cases[] = {
        {"objects that hold the one before them twice", save(holdEachOther), 1300, 20, 2000},
        {"a texture of 200,000 waves", save(useManyWaves), 2500, 20, 1000},
        {"a mesh of 60,000 vertices, 9,000 times", save(showLargeMesh), 300'000, 20, 2000},
        {"100,000 instances that hang on each other", makeLongChain(box, box), 2'000'000, 20, 2000},
        {"a picture of 24 megapixels", save([&](auto& universe) { namePicture(universe, photo, 1); }), 1100,
         20, 1000},
        {"the same picture 400 times", save([&](auto& universe) { namePicture(universe, photo, 400); }), 2500,
         20, 1000},
        {"names of 100,000 letters, on 2000 products", save(nameProducts), 40'000, 20, 1000},
        {"black pictures of 268 megapixels",
         packedFileOf(chunk(0x800F, black + black + black + black) + chunk(0x8012, chunk(0x8009, {}))), 2500,
         20, 1000},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_LT(c.file.size(), c.bytes);
        ASSERT_TRUE(writeWholeFile(path, c.file));
        std::ofstream("/proc/self/clear_refs") << 5; // the reset
        const int before = megabytes("VmRSS");
        const StopWatch watch;
        look(path);
        EXPECT_LT(watch.elapsed() / 1000, c.seconds * Slowness);
        EXPECT_LT(megabytes("VmHWM") - before, c.megabytes);
    }
}

} // namespace
} // namespace qorin
