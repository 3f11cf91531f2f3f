#include "scene/selection_box.h"
#include "tests/tools/tool_test.h"

namespace qorin {
namespace {

class SelectionBoxToolTest : public ToolTest {
protected:
    // The corner squares come last, and are black where they have been used.
    int blackCorner() const
    {
        const std::vector<Figure>& shown = player.pane->figures;
        for (std::size_t i = 0; i < 4 && shown.size() == 8; ++i)
            if (shown[4 + i].color == Color24())
                return static_cast<int>(i);
        return -1;
    }
};

// The pane is 400 x 300, so that the new box has its lower left corner at 80, 240.
TEST_F(SelectionBoxToolTest, MovesTheCornerThatIsPressed)
{
    const SelectionBox& frame = universe.makeSelectionBox();
    choose(ToolId::PlanoEditSelBox);
    tick();
    ASSERT_EQ(player.pane->figures.size(), 8u);
    EXPECT_EQ(player.pane->figures[0].from, (PixelPoint{80, 240}));
    EXPECT_EQ(player.pane->figures[0].to, (PixelPoint{320, 240}));
    EXPECT_EQ(blackCorner(), -1);

    drag({80, 220}, {40, 150}); // too far away
    EXPECT_EQ(frame.getCorner(0), (Vect2{0.2f, 0.2f}));
    drag({80, 221}, {40, 270});
    EXPECT_TRUE(vectorsNear({frame.getCorner(0).x, frame.getCorner(0).y, 0}, {0.1f, 0.1f, 0}, 1e-6f));
    EXPECT_EQ(blackCorner(), 0);
    click({320, 60});
    tick();
    EXPECT_EQ(blackCorner(), 2);

    // Never inside out.
    const Vect2 corner = frame.getCorner(1);
    press({320, 240});
    move({60, 60});
    tick();
    EXPECT_EQ(frame.getCorner(1), corner);
    move({360, 240});
    tick();
    EXPECT_NE(frame.getCorner(1), corner);
    pressKey(key::Escape);
    EXPECT_EQ(frame.getCorner(1), corner);
    release({360, 240});

    choose(ToolId::CameraOrbit);
    EXPECT_TRUE(player.pane->figures.empty());
}

} // namespace
} // namespace qorin
