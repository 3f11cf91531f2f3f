#include "core/encoding.h"

#include <gtest/gtest.h>

#include <set>

namespace qorin {
namespace {

TEST(Encoding, TakesUtf8AsItIsAndTheRestAsWindows1252)
{
    EXPECT_EQ(textFromOutside("caf\xC3\xA9"), "caf\xC3\xA9");
    EXPECT_EQ(textFromOutside("caf\xE9 \x80"), "caf\xC3\xA9 \xE2\x82\xAC");
    EXPECT_EQ(textFromOutside("\x81"), "\xC2\x81");
}

TEST(Encoding, RefusesWhatOnlyLooksLikeUtf8)
{
    for (const char* bytes : {"\xC0\x80", "\xE0\x80\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80",
                              "\xF5\x80\x80\x80", "\xC3", "\xE2\x82", "\xBF"})
        EXPECT_FALSE(isUtf8(bytes)) << bytes;
    EXPECT_TRUE(isUtf8("\xF0\x9F\x98\x80"));
}

TEST(Encoding, BringsEveryTextBackFromAFile)
{
    for (int first = 0; first < 256; ++first) {
        for (int second = 0; second < 256; ++second) {
            const Str text = textFromOutside(Str{static_cast<char>(first), static_cast<char>(second)});
            ASSERT_EQ(textFromOutside(textForFile(text)), text);
        }
    }
    EXPECT_EQ(textForFile("caf\xC3\xA9"), "caf\xE9");
    // These two characters, written as Windows-1252, would come back as one.
    EXPECT_EQ(textForFile("\xC3\x83\xC2\xA9"), "\xC3\x83\xC2\xA9");
    EXPECT_EQ(textForFile("\xE6\x97\xA5"), "\xE6\x97\xA5");
}

TEST(Encoding, ReadsFilesByTheirMarks)
{
    using namespace std::string_view_literals;
    EXPECT_EQ(textFromFile("caf\xE9"), "caf\xC3\xA9");
    EXPECT_EQ(textFromFile("\xEF\xBB\xBF\xC3\xA9"), "\xC3\xA9");
    EXPECT_EQ(textFromFile("\xFF\xFE\xE9\0\x3D\xD8\0\xDEz\0"sv), "\xC3\xA9\xF0\x9F\x98\x80z");
    EXPECT_EQ(textFromFile("\xFE\xFF\0\xE9\xD8\x3D\xDE\0\0z"sv), "\xC3\xA9\xF0\x9F\x98\x80z");
    EXPECT_EQ(textFromFile("\xFF\xFE\x3D\xD8z\0\0\xDE\t"sv), "\xEF\xBF\xBDz\xEF\xBF\xBD") << "broken ones";
    EXPECT_EQ(textFromFile("a\0b"sv), "a b");
    EXPECT_EQ(textFromFile("\xFF\xFE\0\0z\0"sv), " z");
}

TEST(Encoding, MakesCapitalsOfAllLetters)
{
    EXPECT_EQ(toUpperEverywhere("müller žito чай τσάι 1\xFF"), "MÜLLER ŽITO ЧАЙ ΤΣΆΙ 1\xFF");
}

TEST(Encoding, KnowsAllSpellingsOfOneReference)
{
    const std::set<Str, LessIgnoringCase> references{"t2", "T1", "t1", "ÉT-1a", "ét-1A", "ET-1a", "t", "T12"};
    EXPECT_EQ(references, (std::set<Str, LessIgnoringCase>{"ET-1a", "t", "T1", "T12", "t2", "ÉT-1a"}));
}

TEST(Encoding, MakesUtf16)
{
    // Long enough that some of it is taken in runs.
    const Str text = "before the first \xC3\xA9\xF0\x9F\x98\x80 and behind it\xFF";
    std::u16string result(text.size(), u'?');
    result.resize(toUtf16(text, result.data()));
    EXPECT_EQ(result, u"before the first \u00E9\U0001F600 and behind it\uFFFD");
}

TEST(Encoding, NeverCutsInsideACharacter)
{
    EXPECT_EQ(cutToLength("ab\xC3\xA9", 3), "ab");
    EXPECT_EQ(cutToLength("ab\xC3\xA9", 4), "ab\xC3\xA9");
    EXPECT_EQ(cutToLength("\xF0\x9F\x98\x80", 3), "");
    EXPECT_EQ(cutToLength("abcd", 0), "");
}

} // namespace
} // namespace qorin
