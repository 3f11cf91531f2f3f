// Pictures that a host asks for: exact colours of a wall, as text and in files.
#include "tests/host/wall.h"
#include "tests/os/local_server.h"

#include <QClipboard>
#include <QImage>

#include <cstdlib>

namespace {

using Statements = std::vector<std::string>;

// A player that looks at the wall, which is a little larger than the picture.
class WallWindow : public PlayerWindow {
public:
    WallWindow()
    {
        buildWall(*this);
        runAll({"Camera Position 9.9,0,0", "Camera FieldOfView 11", "Renderer Shading Realistic",
                "RealisticLighting AmbientIntensity 0", "Color[0] RGB 0,0,1", "Snapshot Dimensions 101,101"});
    }

    void runAll(const Statements& statements)
    {
        for (const std::string& statement : statements)
            run(statement);
    }
};

class Snapshot : public HostTest {
protected:
    QString pathOf(const char* name) const { return folder.filePath(name); }

    const QTemporaryDir folder;
};

bool isNear(const QColor& a, const QColor& b)
{
    return std::abs(a.red() - b.red()) <= 1 && std::abs(a.green() - b.green()) <= 1 &&
           std::abs(a.blue() - b.blue()) <= 1;
}

// One colour is that of the middle. Four are those of the quarters: on the left and right below, then above.
TEST_F(Snapshot, TellsTheColorsOfAWall)
{
    QImage texels(2, 2, QImage::Format_RGB32);
    texels.setPixelColor(0, 1, Qt::red);
    texels.setPixelColor(1, 1, Qt::green);
    texels.setPixelColor(0, 0, Qt::blue);
    texels.setPixelColor(1, 0, Qt::white);
    ASSERT_TRUE(texels.save(pathOf("texels.png")));

    const Statements texture = {
        "Picture New", "Picture[0] FileName '" + pathOf("texels.png").toStdString() + "'",
        "Material[0] Texture 0", "Material[0] TextureInterpolation 0", "Material[0] TextureProjection UV"};
    const Statements projected = {"Material[0] TextureProjection X", "Material[0] TextureScales 2,2",
                                  "Material[0] TextureTiling 0"};
    const Statements glass = {"Material New",
                              "Material[1] Ambient 0",
                              "Material[1] Diffuse 0",
                              "Material[1] Transparency 0.8",
                              "Color New",
                              "Color[2] RGB 1,0.5,0",
                              "Material[1] DiffuseColor 2",
                              "Instance New 'Wall'",
                              "Instance[1] Material 1",
                              "Instance[1] Position 3,0,0"};
    const Statements behind = {"Camera Position -9.9,0,0", "Camera Orientation 180,0,0"};
    // Five away from the middle of the wall, which gets 0.8 of its light.
    const Statements lamp = {"Material[0] Emissive 0",
                             "Material[0] Diffuse 1",
                             "LightSource New",
                             "LightSource[0] CastShadows 1",
                             "LightSource[0] Softening 0",
                             "Object New",
                             "Object[2] Light 0",
                             "Instance New 2",
                             "Instance[1] Position 4,0,3"};
    const Statements glassBeforeLamp = {"Material New",
                                        "Material[1] Transparency 0.5",
                                        "Material[1] EdgesOpacity 0",
                                        "Color New",
                                        "Color[2] RGB 1,0.5,0",
                                        "Material[1] DiffuseColor 2",
                                        "Instance New 'Wall'",
                                        "Instance[2] Material 1",
                                        "Instance[2] Scales 0.4,0.4,0.4",
                                        "Instance[2] Position 2,0,1.5"};
    const Statements fog = {"Color New", "Color[2] RGB 0,1,0", "RealisticLighting Fog 1",
                            "RealisticLighting FogColor 2", "RealisticLighting FogDistance 39.6"};

    const struct {
        const char* what;
        std::vector<Statements> statements;
        std::vector<QColor> colors;
    } cases[] = {
        {"alone", {}, {Qt::white}},
        {"behind glass", {glass}, {{204, 102, 0}}},
        {"behind glass with clear edges",
         {glass, {"Instance[1] Orientation 60,0,0", "Material[1] TwoSided 1", "Material[1] EdgesOpacity 0"}},
         {{204, 102, 0}}},
        {"behind glass with solid edges",
         {glass, {"Instance[1] Orientation 60,0,0", "Material[1] TwoSided 1", "Material[1] EdgesOpacity 1"}},
         {{153, 77, 0}}},
        {"with a texture", {texture}, {Qt::red, Qt::green, Qt::blue, Qt::white}},
        {"with a projected texture", {texture, projected}, {Qt::red, Qt::green, Qt::blue, Qt::white}},
        {"with a texture in tiles",
         {texture, projected, {"Material[0] TextureTiling 1"}},
         {Qt::white, Qt::blue, Qt::green, Qt::red}},
        {"mirrored", {texture, {"Instance[0] Scales 1,-1,1"}}, {Qt::green, Qt::red, Qt::white, Qt::blue}},
        {"from behind", {behind}, {Qt::blue}},
        {"from behind, with two sides",
         {texture, behind, {"Material[0] TwoSided 1"}},
         {Qt::green, Qt::red, Qt::white, Qt::blue}},
        {"under a lamp", {lamp}, {{204, 204, 204}}},
        {"out of the lamp's range", {lamp, {"LightSource[0] Range 4"}}, {Qt::black}},
        {"under a lamp behind glass", {lamp, glassBeforeLamp}, {{102, 51, 0}}},
        {"in fog", {fog}, {{191, 255, 191}}},
    };
    const auto expectPixel = [](const QString& digits, int x, int y, const QColor& color, const char* what) {
        const QColor seen('#' + digits.mid(6 * (101 * y + x), 6));
        EXPECT_TRUE(isNear(seen, color))
            << what << ": " << seen.name().toStdString() << " at " << x << ',' << y;
    };
    for (const auto& c : cases) {
        WallWindow window;
        for (const Statements& statements : c.statements)
            window.runAll(statements);
        const QString text = QString::fromStdString(window.run("Snapshot RenderToString"));
        ASSERT_TRUE(text.startsWith("101/101/")) << c.what;
        const QString digits = text.mid(8);
        ASSERT_EQ(digits.size(), 6 * 101 * 101);
        if (c.colors.size() == 1)
            expectPixel(digits, 50, 50, c.colors[0], c.what);
        else
            for (int quarter = 0; quarter < 4; ++quarter)
                expectPixel(digits, quarter % 2 ? 75 : 25, quarter / 2 ? 75 : 25,
                            c.colors[static_cast<std::size_t>(quarter)], c.what);
    }
}

// A file is there as a whole, or the answer is 0 and nothing has changed.
TEST_F(Snapshot, GoesIntoFiles)
{
    WallWindow window;
    const auto render = [&](const QString& path) {
        return window.run("Snapshot RenderToPath '" + path.toStdString() + "'");
    };
    for (const char* name : {"a.png", "a.BMP", "a.gif", "a.tif", "a.jpg", "a"}) {
        EXPECT_EQ(render(pathOf(name)), "1") << name;
        const QImage picture(pathOf(name));
        ASSERT_EQ(picture.size(), QSize(101, 101)) << name;
        EXPECT_TRUE(isNear(picture.pixelColor(50, 50), Qt::white)) << name;
    }
    EXPECT_EQ(render(pathOf("nowhere/a.png")), "0");
    window.run("Renderer Shading Wireframe");
    EXPECT_EQ(render(pathOf("b.png")), "0");
    EXPECT_EQ(window.run("Snapshot RenderToString"), "");
    window.run("Renderer Shading Textured");
    window.run("Snapshot Dimensions 20000,20000");
    EXPECT_EQ(render(pathOf("b.png")), "0");
    EXPECT_EQ(window.run("Snapshot RenderToString"), "");
    EXPECT_FALSE(QFile::exists(pathOf("b.png")));
}

TEST_F(Snapshot, GoesToTheClipboard)
{
    WallWindow window;
    EXPECT_EQ(window.run("Snapshot RenderToClipboard"), "1");
    EXPECT_EQ(QApplication::clipboard()->image().size(), QSize(101, 101));
}

TEST_F(Snapshot, ShowsPicturesThatAreStillOnTheirWay)
{
    qputenv("XDG_CACHE_HOME", folder.path().toUtf8());
    QImage red(2, 2, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(pathOf("red.png")));
    QFile file(pathOf("red.png"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const std::string bytes = file.readAll().toStdString();
    qorin::Server server([&](const std::string&) { return "HTTP/1.1 200 OK\r\n\r\n" + bytes; });
    WallWindow window;
    window.runAll({"Picture New", "Picture[0] FileName '" + server.address() + "/red.png'",
                   "Material[0] Texture 0", "Material[0] TextureProjection UV"});
    ASSERT_EQ(window.run("Snapshot RenderToPath '" + pathOf("a.png").toStdString() + "'"), "1");
    EXPECT_EQ(QImage(pathOf("a.png")).pixelColor(50, 50), QColor(Qt::red));
}

// The camera of a recorded animation moves with what it shows. So the picture stays, or what it shows would
// look otherwise than before.
TEST_F(Snapshot, StaysTheSameWhenTheWholeSceneIsMoved)
{
    WallWindow window;
    QImage texels(2, 1, QImage::Format_RGB32);
    texels.setPixelColor(0, 0, Qt::red);
    texels.setPixelColor(1, 0, Qt::yellow);
    ASSERT_TRUE(texels.save(pathOf("texels.png")));
    window.runAll({"Picture New", "Picture[0] FileName '" + pathOf("texels.png").toStdString() + "'",
                   "Material[0] Texture 0", "Material[0] TextureProjection X", "Material[0] Emissive 0.3",
                   "Material[0] Diffuse 0.7", "LightSource New", "LightSource[0] Range 5", "Object New",
                   "Object[2] Light 0", "Instance New 2", "Instance[1] Position 3,1,1",
                   "Animation Recording 1", "Animation CurrentFrame 10", "Instance[0] Position 0,0.3,0.2",
                   "Instance[0] Orientation 0,20,10", "Camera Position 9,0.5,0.5",
                   "Camera Orientation 2,1,0"});
    const auto render = [&] {
        EXPECT_EQ(window.run("Snapshot RenderToPath '" + pathOf("a.png").toStdString() + "'"), "1");
        return QImage(pathOf("a.png"));
    };
    const QImage before = render();
    for (const char* statement :
         {"Object Scale 0.01", "Object Center", "Object Rotate X", "Object Scale 1000", "Object Rotate Y",
          "View RunCommand 'CenterSceneCmd'", "View RunCommand 'RotateZSceneCmd'"}) {
        window.run(statement);
        const QImage after = render();
        int differences = 0;
        for (int y = 0; y < before.height(); ++y)
            for (int x = 0; x < before.width(); ++x)
                differences += !isNear(before.pixelColor(x, y), after.pixelColor(x, y));
        EXPECT_LT(differences, 30) << statement; // at edges
    }
}

// Without perspective the scale counts pixels of the window.
TEST_F(Snapshot, ShowsThePartOfTheSceneThatTheWindowShows)
{
    WallWindow window;
    window.resize(200, 200);
    window.show();
    window.runAll({"Camera Perspective 0", "Camera Scale 50"}); // the wall takes half of the window's width
    const QString digits = QString::fromStdString(window.run("Snapshot RenderToString")).mid(8);
    EXPECT_EQ(digits.mid(6 * (101 * 50 + 23), 6), "0000FF");
    EXPECT_EQ(digits.mid(6 * (101 * 50 + 27), 6), "FFFFFF");
}

} // namespace
