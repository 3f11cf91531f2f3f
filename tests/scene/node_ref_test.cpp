#include "scene/qor_color.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

struct Listener : Refresher {
    Listener(QorUniverse& universe, bool quiet) : isQuiet(quiet) { setParent(&universe); }
    bool isQuietUser() const override { return isQuiet; }
    void refresh(std::uint32_t) override { ++heard; }

    const bool isQuiet;
    int heard = 0;
    NodeRef<QorColor> color{*this};
};

TEST(NodeRef, AQuietUserHearsOfChangesElsewhereAndOfTheEnd)
{
    QorUniverse shop, library;
    QorColor& red = shop.colors.add("Red");
    Listener quiet(shop, true), other(shop, true), abroad(library, true), loud(shop, false);
    const auto heard = [&] { return std::array{quiet.heard, other.heard, abroad.heard, loud.heard}; };
    // Whoever comes and goes, the others hear what they did before.
    for (Listener* listener : {&quiet, &loud, &other, &abroad})
        listener->color = &red;
    loud.color = nullptr;
    loud.color = &red;

    red.setRGB({1, 0, 0});
    EXPECT_EQ(heard(), (std::array{0, 0, 1, 1}));
    other.color = nullptr; // the one that came last of the quiet ones
    red.setRGB({0, 1, 0});
    EXPECT_EQ(heard(), (std::array{0, 0, 2, 2}));
    other.color = &red;
    shop.colors.removeNode(red);
    EXPECT_EQ(heard(), (std::array{1, 1, 3, 3}));
}

} // namespace
} // namespace qorin
