// Opens the files of other programs as a player does, and compares the scene with what the files were made
// of.
#include "files/host_wait.h"
#include "files/model_import.h"
#include "os/files.h"
#include "platform/desktop.h"
#include "platform/picture_files.h"
#include "scene/qor_animation.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "tests/files/read_player.h"
#include "tests/files/seen_faces.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/player/user.h"
#include "tests/trace_recorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace qorin {
namespace {

class ForeignModels : public testing::Test {
protected:
    std::unique_ptr<QorUniverse> open(const Str& bytes, const char* name)
    {
        const Str path = folder / name;
        EXPECT_TRUE(writeWholeFile(path, bytes));
        return importModelFile(*HostWait().files().find(path), host.settings.threeDSImport,
                               host.settings.dxfImport);
    }

    // As it is in the file: nothing merged, turned round or smoothed.
    std::unique_ptr<QorUniverse> openUnchanged(const Str& bytes, const char* name)
    {
        for (const Str importer : {"DXFImporter ", "3DSImporter "})
            for (const char* const option : {"MergeTriangles 0", "UnifyNormals 0", "AutoSmoothing 0"})
                host.run(importer + option);
        return open(bytes, name);
    }

    ScratchFolder folder;
    FakePlayer host; // with the options
};

void expectAnswers(FakePlayer& player, const SampleAnswers& answers)
{
    for (const auto& [statement, answer] : answers)
        EXPECT_EQ(player.run(statement), answer) << statement;
}

TEST_F(ForeignModels, ShowAFloorPlan)
{
    const ForeignSample plan = floorPlan();
    ReadPlayer player(openUnchanged(plan.file, "plan.dxf"));
    ASSERT_TRUE(player.getUniverse());
    expectSameFaces(facesOf(*player.getUniverse()), plan.faces, 1e-4f);
    expectAnswers(player, plan.answers);
}

TEST_F(ForeignModels, ShowAShelfWhoseDoorOpens)
{
    ASSERT_TRUE(savePicture(TruePicture({4, 4}).pixels(), folder / "Label.png", ImageFormat::Png, 0));
    const ForeignSample shelf = supplierShelf();
    ReadPlayer player(openUnchanged(shelf.file, "shelf.3ds"));
    ASSERT_TRUE(player.getUniverse());
    QorUniverse& scene = *player.getUniverse();
    expectAnswers(player, shelf.answers);
    expectSameFaces(facesOf(scene), shelf.faces, 1e-3f);

    scene.animation.setRecording(true);
    scene.animation.setCurrentFrame(30);
    expectSameFaces(facesOf(scene), shelf.lastFaces, 1e-3f);

    const SO* const spot = scene.objects.findName("Spot")->getSOsShowingThis().front();
    EXPECT_TRUE(vectorsNear(normalised(spot->getMatrix().linear.z), {0, 1, 0}, 1e-5f));
    QorPicture* const label = scene.materials.findName("Label")->getSlot(QorMaterial::Texture).picture;
    ASSERT_TRUE(label);
    label->load(false, false);
    EXPECT_TRUE(label->getPicture());
}

template <class Count>
float sumOverMeshes(const QorUniverse& scene, Count count)
{
    float sum = 0;
    for (const QorShape& mesh : scene.shapes)
        sum += static_cast<float>(count(mesh));
    return sum;
}

float countFaces(QorUniverse& scene) { return static_cast<float>(facesOf(scene).size()); }

float countTwoSided(QorUniverse& scene)
{
    return sumOverMeshes(scene, [](const QorShape& mesh) { return mesh.isTwoSided(); });
}

float countSmoothedFaces(QorUniverse& scene)
{
    return sumOverMeshes(scene, [](const QorShape& mesh) {
        return std::ranges::count_if(mesh.getFaces(),
                                     [](const ShapeFace& face) { return !face.neighbours.empty(); });
    });
}

// Edges that two faces go along in the same direction.
float countWrongEdges(QorUniverse& scene)
{
    return sumOverMeshes(scene, [](const QorShape& mesh) {
        std::set<std::pair<std::uint32_t, std::uint32_t>> edges;
        std::size_t wrong = 0;
        for (const ShapeFace& face : mesh.getFaces())
            for (std::size_t i = 0; i < face.count; ++i)
                wrong += !edges.emplace(face.vertices[i], face.vertexAfter(i)).second;
        return wrong;
    });
}

float isCentered(QorUniverse& scene) { return length(scene.firstTopObject()->getBox().center()) < 1e-4f; }

float frontOfSign(QorUniverse& scene) { return scene.objects.findName("Sign")->getBox().center().x; }

float sizeOfLight(QorUniverse& scene)
{
    return scene.objects.findName("Bulb")->getSOsShowingThis().front()->getSize() /
           scene.firstTopObject()->getBox().largestExtent();
}

struct Option {
    const char* statements;
    float (*measure)(QorUniverse&);
    float usual, changed;
};
constexpr Option DrawingOptions[] = {
    {"DXFImporter TwoSidedFaces 0", countTwoSided, 10, 0},
    {"DXFImporter AutoSmoothing 0", countSmoothedFaces, 89, 0},
    {"DXFImporter SmoothingAngle 5", countSmoothedFaces, 89, 2},
    {"DXFImporter CenterScene 1", isCentered, 0, 1},
    {"DXFImporter MergeTriangles 0", countFaces, 252, 253},
    {"DXFImporter UnifyNormals 0", countWrongEdges, 0, 1},
    {"DXFImporter ArcsAngle 90", countFaces, 252, 179},
};
constexpr Option MeshOptions[] = {
    {"3DSImporter TwoSidedFaces 1", countTwoSided, 2, 6},
    {"3DSImporter AutoSmoothing 1", countSmoothedFaces, 7, 8},
    {"3DSImporter AutoSmoothing 1; 3DSImporter SmoothingAngle 30", countSmoothedFaces, 7, 0},
    {"3DSImporter CenterScene 1", isCentered, 0, 1},
    {"3DSImporter MergeTriangles 0", countFaces, 38, 74},
    {"3DSImporter UnifyNormals 1", countWrongEdges, 3, 0},
    {"3DSImporter FixBadParity 0", frontOfSign, 0.5f, -0.5f},
    {"3DSImporter LightsSize 0.1", sizeOfLight, 0.05f, 0.1f},
};

TEST_F(ForeignModels, ObeyTheImporters)
{
    const auto check = [&](const Str& file, const char* name, std::span<const Option> options) {
        const auto usual = open(file, name);
        ASSERT_TRUE(usual) << name;
        for (const Option& option : options) {
            SCOPED_TRACE(option.statements);
            host.settings = {};
            host.runScript(option.statements);
            const auto changed = open(file, name);
            ASSERT_TRUE(changed);
            EXPECT_NEAR(option.measure(*usual), option.usual, 1e-4f);
            EXPECT_NEAR(option.measure(*changed), option.changed, 1e-4f);
        }
    };
    check(floorPlan().file, "plan.dxf", DrawingOptions);
    check(supplierShelf().file, "shelf.3ds", MeshOptions);
}

TEST_F(ForeignModels, OpenInAPlayer)
{
    ASSERT_TRUE(joinDesktop());
    ASSERT_TRUE(writeWholeFile(folder / "Plan.DXF", floorPlan().file));
    ASSERT_TRUE(writeWholeFile(folder / "shelf.3ds", supplierShelf().file));
    ASSERT_TRUE(writeWholeFile(folder / "no.3ds", "no such thing"));
    User user(folder.path());
    const SampleAnswers answers{{"DXFImporter TwoSidedFaces 0", "1"},
                                {"Model Open 'Plan.DXF'", "OK"},
                                {"Object GetCount", "12"},
                                {"Mesh[0] TwoSided", "0"},
                                {"Model Add 'shelf.3ds'", "OK"},
                                {"Object GetCount", "26"},
                                {"Model Open 'no.3ds'", "UnknownError"},
                                {"Object GetCount", "26"}};
    for (const auto& [statement, answer] : answers)
        EXPECT_EQ(user.run(statement), answer) << statement;
}

TEST_F(ForeignModels, ShowFlatPlansFromAbove)
{
    ASSERT_TRUE(joinDesktop());
    const DXFPairs lines{{0, "LINE"}, {11, "8"}, {0, "ARC"}, {40, "5"}, {51, "90"}};
    ASSERT_TRUE(writeWholeFile(folder / "flat.dxf", dxfSection("ENTITIES", lines)));
    ASSERT_TRUE(writeWholeFile(folder / "empty.dxf", dxfSection("ENTITIES", {{0, "TEXT"}})));
    User user(folder.path());
    const SampleAnswers answers{{"Model Open 'flat.dxf'", "OK"},
                                {"Camera Orientation", "-90,90,0"},
                                {"Camera Orientation 0,0,0", "-90,90,0"},
                                {"Camera DefaultView", "1"},
                                {"Camera Orientation", "-90,90,0"},
                                {"Model Save 'flat.qmo'", "1"},
                                {"Model New", "1"},
                                {"Camera Orientation", "0,0,0"},
                                {"Model Open 'flat.qmo'", "OK"},
                                {"Camera Orientation", "-90,90,0"},
                                {"Model Open 'empty.dxf'", "UnknownError"},
                                {"Object Name", "flat"}};
    for (const auto& [statement, answer] : answers)
        EXPECT_EQ(user.run(statement), answer) << statement;
}

TEST_F(ForeignModels, ComeBackFromAModelFile)
{
    const ForeignSample plan = floorPlan(), shelf = supplierShelf();
    for (const auto& [sample, name] : {std::pair{&plan, "plan.dxf"}, {&shelf, "shelf.3ds"}}) {
        SCOPED_TRACE(name);
        const auto imported = openUnchanged(sample->file, name);
        ASSERT_TRUE(imported);
        ReadPlayer player(stored(*imported));
        ASSERT_TRUE(player.getUniverse());
        expectAnswers(player, sample->answers);
        expectSameFaces(facesOf(*player.getUniverse()), sample->faces, 0.01f); // places are stored in steps
    }
}

// What is left is shown, and the log tells of the rest. An empty scene would look like a success.
TEST_F(ForeignModels, AreRefusedWhenTheyEndBeforeThereIsAnythingToSee)
{
    for (const auto& [name, whole] :
         {std::pair("plan.dxf", floorPlan().file), {"shelf.3ds", supplierShelf().file}}) {
        int opened = 0;
        for (int part = 0; part <= 40; ++part) {
            SCOPED_TRACE(Str(name) + ", cut at " + std::to_string(part) + "/40");
            const TraceRecorder trace;
            const auto scene = open(whole.substr(0, whole.size() * part / 40), name);
            const auto told = std::ranges::count_if(
                trace.messages, [](const Str& message) { return message.find("damaged") != Str::npos; });
            EXPECT_EQ(told, scene && part < 40);
            EXPECT_TRUE(!scene || countFaces(*scene) > 0);
            opened += scene != nullptr;
        }
        EXPECT_GT(opened, 5);
        EXPECT_LT(opened, 40);
    }
}

} // namespace
} // namespace qorin
