#include "Foundation/String.h"

#include "Foundation/Text/CharacterTable.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

std::string text(String const& string)
{
    return string.toUTF8();
}

}

TEST(String, TakesTextInEveryForm)
{
    EXPECT_EQ(String("a\\:03b1\351"), u"a\u03B1\u00E9");
    EXPECT_EQ(String(u"a\u03B1\u00E9\\").toLinkText(), "a\\:03B1\351\\:005C");
    EXPECT_EQ(String("\351\\:03b1", -1, true), u"\u00E9\u03B1");
    EXPECT_EQ(String("\351\\:03b1", 1, true), u"\u00E9");
    EXPECT_STREQ(String(u"x").toInternedLinkText(), "x");

    EXPECT_EQ(text(String(-255, 16)), "-FF");
    EXPECT_EQ(text(String(0, 2)), "0");
    EXPECT_EQ(text(String(std::numeric_limits<int>::min(), 2)), "-1" + std::string(31, '0'));
    EXPECT_EQ(text(String(40, 41)), "14");
}

TEST(String, EditsInPlace)
{
    String string(u"abcde");
    EXPECT_EQ(text(string.insert(u"xy", 2)), "abxycde");
    EXPECT_EQ(text(string.insert(string.view().substr(2, 2), 0)), "xyabxycde");
    EXPECT_EQ(text(string.append(string)), "xyabxycdexyabxycde");
    string.setLength(3, false);
    EXPECT_EQ(string.length(), 18);
    string.setLength(3);
    EXPECT_EQ(text(string), "xya");
}

TEST(String, ReplacesAllOccurrences)
{
    EXPECT_EQ(text(String(u"aaaa").replaceAll(u"a", u"xyz")), "xyzxyzxyzxyz");
    EXPECT_EQ(text(String(u"abab").replaceAll(u"ab", u"")), "");
    EXPECT_EQ(text(String(u"aXbx").replaceAll(u"x", u"-", false)), "a-b-");
    EXPECT_EQ(text(String(u"abc").replaceAll(u"", u"-")), "abc");
}

TEST(String, Compares)
{
    EXPECT_LT(String(u"abc").compare(u"ABD", false), 0);
    EXPECT_GT(String(u"abc").compare(u"ab"), 0);
}

TEST(String, FindsLongPatterns)
{
    // Long enough for the skipping search, ending in letters that also stand in the middle.
    std::u16string pattern;
    for (int i = 0; i < 300; ++i)
        pattern += char16_t(u'a' + i * i % 7);
    String haystack;
    for (int i = 0; i < 3; ++i)
        haystack.append(pattern.substr(0, 299));
    const std::u16string before(haystack.view());
    haystack.append(pattern).append(u"tail");
    EXPECT_EQ(haystack.replaceAll(pattern, u"-"), before + u"-tail");
}

TEST(String, ForgivesBadIndices)
{
    EXPECT_EQ(text(String(u"abcde").insert(u"x", 9)), "abcdex");
}
