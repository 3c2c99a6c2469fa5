#include "Foundation/NString.h"

#include "Foundation/Text/CharacterTable.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

std::string text(NString const& string)
{
    return string.toUTF8();
}

}

TEST(NString, TakesTextInEveryForm)
{
    EXPECT_EQ(NString("a\\:03b1\351"), u"a\u03B1\u00E9");
    EXPECT_EQ(NString(u"a\u03B1\u00E9\\").getCString(), "a\\:03B1\351\\:005C");
    EXPECT_EQ(NString("\351\\:03b1", -1, true), u"\u00E9\u03B1");
    EXPECT_EQ(NString("\351\\:03b1", 1, true), u"\u00E9");
    EXPECT_STREQ(NString(u"x").getInternedCString(), "x");

    EXPECT_EQ(text(NString(-255, 16)), "-FF");
    EXPECT_EQ(text(NString(0, 2)), "0");
    EXPECT_EQ(text(NString(std::numeric_limits<int>::min(), 2)), "-1" + std::string(31, '0'));
    EXPECT_EQ(text(NString(40, 41)), "14");
}

TEST(NString, EditsInPlace)
{
    NString string(u"abcde");
    EXPECT_EQ(text(string.insert(u"xy", 2)), "abxycde");
    EXPECT_EQ(text(string.insert(string.view().substr(2, 2), 0)), "xyabxycde");
    EXPECT_EQ(text(string.append(string)), "xyabxycdexyabxycde");
    string.setLength(3, false);
    EXPECT_EQ(string.length(), 18);
    string.setLength(3);
    EXPECT_EQ(text(string), "xya");
}

TEST(NString, ReplacesAllOccurrences)
{
    EXPECT_EQ(text(NString(u"aaaa").replaceAll(u"a", u"xyz")), "xyzxyzxyzxyz");
    EXPECT_EQ(text(NString(u"abab").replaceAll(u"ab", u"")), "");
    EXPECT_EQ(text(NString(u"aXbx").replaceAll(u"x", u"-", false)), "a-b-");
    EXPECT_EQ(text(NString(u"abc").replaceAll(u"", u"-")), "abc");
}

TEST(NString, Compares)
{
    EXPECT_LT(NString(u"abc").compare(u"ABD", false), 0);
    EXPECT_GT(NString(u"abc").compare(u"ab"), 0);
}

TEST(NString, FindsLongPatterns)
{
    // Long enough for the skipping search, ending in letters that also stand in the middle.
    std::u16string pattern;
    for (int i = 0; i < 300; ++i)
        pattern += char16_t(u'a' + i * i % 7);
    NString haystack;
    for (int i = 0; i < 3; ++i)
        haystack.append(pattern.substr(0, 299));
    const std::u16string before(haystack.view());
    haystack.append(pattern).append(u"tail");
    EXPECT_EQ(haystack.replaceAll(pattern, u"-"), before + u"-tail");
}

TEST(NString, ForgivesBadIndices)
{
    EXPECT_EQ(text(NString(u"abcde").insert(u"x", 9)), "abcdex");
}
