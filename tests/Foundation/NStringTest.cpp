#include "Foundation/NString.h"

#include "Foundation/NData.h"
#include "Foundation/Text/CharacterTable.h"
#include "Synaptor/Handles.h"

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

    EXPECT_EQ(NString(static_cast<NData*>(nullptr), true), u"");

    EXPECT_EQ(text(NString(-255, 16)), "-FF");
    EXPECT_EQ(text(NString(0, 2)), "0");
    EXPECT_EQ(text(NString(std::numeric_limits<int>::min(), 2)), "-1" + std::string(31, '0'));
    EXPECT_EQ(text(NString(40, 41)), "14");
}

TEST(NString, ReadsStringsOfALink)
{
    SYEnvironment* const environment = SYInitialize();
    SYLink* const link = SYLoopbackOpen(environment);
    std::u16string longText(1000, u'x');
    longText += u'\u03B1';
    SYPutUnicodeString(link, longText.data(), int(longText.size()));
    SYPutInteger(link, 5);
    EXPECT_EQ(NString(link), longText);
    EXPECT_EQ(NString(link), u"5");
    EXPECT_EQ(NString(link), u"");
    SYDeinitialize(environment);
}

TEST(NString, EditsInPlace)
{
    NString string(u"abcde");
    EXPECT_EQ(text(string.insert(u"xy", 2)), "abxycde");
    EXPECT_EQ(text(string.insert(string.view().substr(2, 2), 0)), "xyabxycde");
    EXPECT_EQ(text(string.remove(2, 100)), "xy");
    EXPECT_EQ(text(string.append(string)), "xyxy");
    EXPECT_EQ(text(string.padTo('0', 6)), "xyxy00");
    EXPECT_EQ(text(string.padTo('0', 2)), "xyxy00");
    string.setLength(3, false);
    EXPECT_EQ(string.length(), 6);
    string.setLength(3);
    EXPECT_EQ(text(string), "xyx");
}

TEST(NString, ReplacesAllOccurrences)
{
    EXPECT_EQ(text(NString(u"aaaa").replaceAll(u"a", u"xyz")), "xyzxyzxyzxyz");
    EXPECT_EQ(text(NString(u"abab").replaceAll(u"ab", u"")), "");
    EXPECT_EQ(text(NString(u"aXbx").replaceAll(u"x", u"-", false)), "a-b-");
    EXPECT_EQ(text(NString(u"abc").replaceAll(u"", u"-")), "abc");
}

TEST(NString, ComparesAndFinds)
{
    EXPECT_LT(NString(u"abc").compare(u"ABD", false), 0);
    EXPECT_GT(NString(u"abc").compare(u"ab"), 0);
    EXPECT_TRUE(NString(u"Title").startsWith(u"ti", false));
    EXPECT_FALSE(NString(u"Title").endsWith(u"LE"));
    EXPECT_FALSE(NString(u"T").startsWith(u"Ti"));

    int found = -1;
    EXPECT_TRUE(NString(u"aBc").find(u"b", &found, 0, false));
    EXPECT_EQ(found, 1);
    EXPECT_FALSE(NString(u"aBc").find(u"b", &found));
    EXPECT_TRUE(NString(u"abc").find(u"", &found, 3));
    EXPECT_EQ(found, 3);

    // A pattern long enough for the skipping search, ending in letters that also stand in the middle.
    std::u16string pattern;
    for (int i = 0; i < 300; ++i)
        pattern += char16_t(u'a' + i * i % 7);
    NString haystack;
    for (int i = 0; i < 3; ++i)
        haystack.append(pattern.substr(0, 299));
    haystack.append(pattern).append(u"tail");
    EXPECT_TRUE(haystack.find(pattern, &found));
    EXPECT_EQ(found, 3 * 299);
    EXPECT_FALSE(haystack.find(pattern, &found, 3 * 299 + 1));
}

TEST(NString, ForgivesBadIndices)
{
    EXPECT_EQ(text(NString(u"abcde").insert(u"x", 9)), "abcdex");
}
