#include "core/addresses.h"
#include "core/chrono.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Addresses, HaveTheirParts)
{
    const struct {
        const char* address;
        const char* server;
        const char* shown;
    } cases[] = {
        {"http://server/goods/tea.qmo", "http://server", "http://server/goods/tea.qmo"},
        {"https://anna:secret@server:80/tea.qmo", "https://anna:secret@server:80",
         "https://server:80/tea.qmo"},
        {"http://anna:s@cret@server?a=/b@c", "http://anna:s@cret@server", "http://server?a=/b@c"},
        {"http://server#a@b", "http://server", "http://server#a@b"},
        {"http://server/tea@home.qmo", "http://server", "http://server/tea@home.qmo"},
        {"file:///tea@home.qmo", "file://", "file:///tea@home.qmo"},
        {"/models/http://anna@home", "", "/models/http://anna@home"},
        {"C:/anna@home", "", "C:/anna@home"},
        {"", "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(serverOf(c.address), c.server) << c.address;
        EXPECT_EQ(withoutUser(c.address), c.shown) << c.address;
    }
}

// People write passwords as they are, in addresses, too.
TEST(Addresses, AreShownWithoutLogins)
{
    const struct {
        const char *address, *shown;
    } cases[] = {
        {"http://anna:s/ecr/et@server/tea.qmo", "http://server/tea.qmo"},
        {"http://anna:s ecr et@server/tea.qmo", "http://server/tea.qmo"},
        {"http://anna:s?ecr#et@server:80/tea@home.qmo", "http://server:80/tea@home.qmo"},
        {"http://anna:secret@[::1]:80/tea@home.qmo", "http://[::1]:80/tea@home.qmo"},
        {"http://[::1]:80/tea@home.qmo", "http://[::1]:80/tea@home.qmo"},
        {"http://server:8080/tea@home.qmo", "http://server:8080/tea@home.qmo"},
    };
    for (const auto& [address, shown] : cases) {
        EXPECT_EQ(withoutUser(address), shown);
        EXPECT_EQ(withoutUsers(Str("The file '") + address + "' is missing.\nAsk tea@home"),
                  Str("The file '") + shown + "' is missing.\nAsk tea@home");
    }
    EXPECT_EQ(withoutUsers("'http://a:b@c/d' is not HTTPS://e:f@g, but a@b"),
              "'http://c/d' is not HTTPS://g, but a@b");
    EXPECT_EQ(withoutUsers("/models/\"http:/anna:s/ecret@server/tea.qmo in D:/a:b@c"),
              "/models/\"http:/server/tea.qmo in D:/a:b@c")
        << "what was taken for a path";
}

// The log gets whatever a model's script says, and the window waits for it.
TEST(Addresses, AreSoonFoundInALongText)
{
    constexpr double Patience = 5000; // milliseconds
    Str text;
    for (int i = 0; i < 400'000; ++i)
        text += "://a:b/";
    text += "\n@";
    const StopWatch watch;
    EXPECT_TRUE(withoutUsers(text) == text);
    EXPECT_LT(watch.elapsed(), Patience);
}

TEST(Addresses, HoldNamesWithAnyMark)
{
    Str all;
    for (int mark = 1; mark < 256; ++mark)
        all += static_cast<char>(mark);
    EXPECT_EQ(escaped(all).find_first_of(" %#?&+\\\"", 0), escaped(all).find('%'));
    EXPECT_EQ(unescaped(escaped(all)), all);
    EXPECT_EQ(escaped("Küche/50% off?.qmo"), "K%C3%BCche/50%25%20off%3F.qmo");
    for (const char* const part : {"50%", "5%4", "%zz", "%-1", "%00", "%%"})
        EXPECT_EQ(unescaped(part), part);
}

TEST(Addresses, MayBeSpeltInManyWays)
{
    EXPECT_EQ(inOneSpelling("http://anna:secret@server/my goods/K%c3%bcche(1)+%41.png?a=%2f/#b"),
              inOneSpelling("http://server/my%20goods/K\xC3\xBC"
                            "che%281%29%2BA.png?a=%2F/#b"));
    for (const char* const other : {"http://server/a%2Fb", "http://server/a%3Fb", "http://server/a?b"})
        EXPECT_NE(inOneSpelling("http://server/a/b"), inOneSpelling(other));
}

TEST(Addresses, MayNameFilesOfThisMachine)
{
    for (const char* const address : {"file:///goods/Nr%20%235.png", "file:/goods/Nr%20%235.png?size=1",
                                      "FILE://localhost/goods/Nr%20%235.png"})
        EXPECT_EQ(fileOfAddress(address), "/goods/Nr #5.png") << address;
    for (const char* const other : {"file://server/a.png", "http://server/a.png", "/a.png", ""})
        EXPECT_EQ(fileOfAddress(other), "") << other;
}

} // namespace
} // namespace qorin
