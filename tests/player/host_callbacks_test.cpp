#include "player/host_callbacks.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(HostCallbacks, TakeTextsInAnyEncoding)
{
    HostCallbacks answering(
        nullptr, nullptr, [](void*, void*) { return "Gr\xFCn"; }, "/h\xF4te");
    EXPECT_EQ(answering.askText(), "Gr\xC3\xBCn");
    EXPECT_EQ(answering.getInitText(), "/h\xC3\xB4te");

    HostCallbacks silent(
        nullptr, nullptr, [](void*, void*) -> const char* { return nullptr; }, nullptr);
    EXPECT_EQ(silent.askText(), "");
    HostCallbacks none(nullptr, nullptr, nullptr, nullptr);
    none.signal("Ready");
    EXPECT_EQ(none.askText(), "");
}

} // namespace
} // namespace qorin
