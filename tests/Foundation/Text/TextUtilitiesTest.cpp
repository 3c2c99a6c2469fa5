#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/Collation.h"
#include "Foundation/Text/JapaneseCodes.h"
#include "Foundation/Text/RegularExpression.h"
#include "Foundation/Text/StringList.h"
#include "Foundation/Text/UTF8.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

// A few characters, for the time of a test.
class KnownCharacters
{
public:
    KnownCharacters()
    {
        CharacterNames().set(0x3B1, {.name = "Alpha"});
        CharacterNames().set(0x2260, {.name = "NotEqual", .kind = 3, .isOperator = true});
        CharacterNames().set(0x301A, {.name = "LeftDoubleBracket", .kind = CharacterFacts::OpeningBracket});
        CharacterNames().set(0x301B, {.name = "RightDoubleBracket", .kind = CharacterFacts::ClosingBracket});
    }
    ~KnownCharacters() { CharacterNames().clear(); }
};

std::string match(const char* pattern, std::string_view text, std::size_t from = 0, int group = 0)
{
    RegexMatch found;
    const auto compiled = RegexCompile(pattern);
    if (!compiled)
        return "malformed";
    if (!RegexExecute(*compiled, text, from, &found))
        return "none";
    return found[group].data() ? std::string(found[group]) : "unset";
}

}

TEST(UTF8, ConvertsBothWaysAndReplacesWhatIsNone)
{
    const std::u16string text = u"a\u00E9\u20AC\U0001F600";
    EXPECT_EQ(ToUTF8(text), "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80");
    EXPECT_EQ(FromUTF8(ToUTF8(text)), text);
    EXPECT_EQ(ToUTF8(std::u16string{0xDC00, 'a', 0xD800}), "\xEF\xBF\xBD"
                                                           "a\xEF\xBF\xBD");
    // An overlong slash, a surrogate, and a sequence that breaks off before a quote.
    EXPECT_EQ(FromUTF8("\xC0\xAF"), u"\uFFFD\uFFFD");
    EXPECT_EQ(FromUTF8("\xED\xA0\x80"), u"\uFFFD\uFFFD\uFFFD");
    EXPECT_EQ(FromUTF8("\xE2\x82\""), u"\uFFFD\"");
    test::fuzz({ToUTF8(text)}, 2000, [](std::string const& damaged) {
        const std::u16string read = FromUTF8(damaged);
        EXPECT_EQ(FromUTF8(ToUTF8(read)), read);
    });
}

TEST(CharacterEscapes, BecomeTheCharactersTheyStandFor)
{
    const KnownCharacters known;
    struct Case
    {
        std::u16string text, resolved;
    };
    for (Case c : {Case{u"x\\[Alpha]\\:03b2\\.7A", u"x\u03B1\u03B2z"},
                   {u"\\\\[Alpha]", u"\\\\[Alpha]"},
                   {u"\\[Unknown] \\:12 \\[Alpha", u"\\[Unknown] \\:12 \\[Alpha"},
                   {u"\\", u"\\"}}) {
        const int length = ResolveNamedCharacterEscapes(c.text.data(), int(c.text.size()));
        EXPECT_EQ(c.text.substr(0, std::size_t(length)), c.resolved);
    }
    std::u16string text = u"\\[Alpha]\\[Alpha]";
    int position = 0, removed = 0;
    EXPECT_EQ(ResolveNamedCharacterEscapes(text.data(), 16, false,
                                           [&](int at, int count) {
                                               position = at;
                                               removed = count;
                                           }),
              9);
    EXPECT_EQ(position, 8);
    EXPECT_EQ(removed, 7);
    test::fuzz({"x\\[Alpha]\\:03b2\\.7A\\\\[Alpha]"}, 2000, [](std::string const& damaged) {
        std::u16string characters(damaged.begin(), damaged.end());
        EXPECT_LE(ResolveNamedCharacterEscapes(characters.data(), int(characters.size())),
                  int(damaged.size()));
    });
}

TEST(CharacterClasses, KnowWhereWordsAndLinesEnd)
{
    const KnownCharacters known;
    EXPECT_TRUE(IsOpeningBracket(0x301A));
    EXPECT_TRUE(IsClosingBracket(0x301B));
    EXPECT_FALSE(IsOpeningBracket(0));
    EXPECT_EQ(FoldAccentedVowel(0xE9), 'E');
    EXPECT_EQ(FoldAccentedVowel(0xF1), 0xF1);
    EXPECT_EQ(FoldAccentedVowel('B'), 'B');

    EXPECT_TRUE(IsLineBreakAllowed('-', 'l', 'k'));
    EXPECT_FALSE(IsLineBreakAllowed('-', 'l', '3'));
    EXPECT_FALSE(IsLineBreakAllowed('a', ' ', 0));
    EXPECT_TRUE(IsLineBreakAllowed(0x2260, 'a', 'b'));
    EXPECT_FALSE(IsLineBreakAllowed(0x2260, 'a', ')'));
    EXPECT_TRUE(IsLineBreakAllowed(0x6F22, 0x6F22, 0x5B57));

    EXPECT_FALSE(IsNameDelimiter('`', 'a', 'b'));
    EXPECT_FALSE(IsNameDelimiter('.', '1', '2'));
    EXPECT_TRUE(IsNameDelimiter('.', 'a', 'b'));
    EXPECT_TRUE(IsWordBreakCharacter('-', 'a', 'b', true, false));
    EXPECT_FALSE(IsWordBreakCharacter('-', 'a', 'b', false, true));
    EXPECT_FALSE(IsWordBreakCharacter(',', '1', '0', false, false));
    EXPECT_FALSE(IsWordBreakCharacter('\'', 'n', 't', false, false));
    EXPECT_FALSE(IsLineSeparator(0xF76E, false));
    EXPECT_TRUE(IsLineSeparator(0xF76E, true));
}

TEST(RegularExpression, FindsWhatItDescribes)
{
    struct Case
    {
        const char* pattern;
        const char* text;
        const char* found;
    };
    for (const Case& c : {Case{"a*b", "aaab", "aaab"},
                          {"a*", "", ""},
                          {"^b", "ab", "none"},
                          {"ab$", "xab", "ab"},
                          {"ab$", "abx", "none"},
                          {"\\(ab\\)\\1", "xabab", "abab"},
                          {"[^a-c]", "abd", "d"},
                          {"x.*y", "xayby", "xayby"},
                          {"\\(.*\\)\\1x", "zababx", "ababx"},
                          {"a\\.b", "a.b", "a.b"},
                          {"[\\]x]*", "x]]a", "x]]"}})
        EXPECT_EQ(match(c.pattern, c.text), c.found) << c.pattern;
    // Every "*" has thousands of lengths, in any combination with the others.
    EXPECT_EQ(match("a*a*a*a*a*a*b", std::string(20000, 'a').c_str()), "none");
    EXPECT_EQ(match("x\\(.*\\)e.*e.*e.*#", ("x" + std::string(20000, 'e')).c_str()), "none");
    EXPECT_EQ(match("^a", "aa", 1), "none");
    EXPECT_EQ(match("x\\(a*\\)y", "xaay", 0, 1), "aa");
    EXPECT_EQ(match("x\\(a*\\)y", "xaay", 0, 3), "unset");
    for (const char* pattern :
         {"a$b", "*a", "a**", "\\(a\\)*", "\\1\\(a\\)", "[c-a]", "[ab", "a\\", "\\(a", "a\\)", "a^"})
        EXPECT_EQ(match(pattern, "aab"), "malformed") << pattern;
    test::fuzz({"^\\(a*\\)x[^b-d]*\\1.$"}, 2000,
               [](std::string const& pattern) { match(pattern.c_str(), "aaxeeaaz and more aaxeeaaz"); });
}

TEST(Collation, OrdersNamesAsPeopleLookForThem)
{
    const char* const ordered[] = {"\\[Alpha]", "apple", "Banana", "\303\211cole", "Eta", "$Version",
                                   "Zeta",      "_x",    "9"};
    for (std::size_t i = 1; i < std::size(ordered); ++i) {
        EXPECT_LT(CompareIndexNames(ordered[i - 1], ordered[i]), 0) << ordered[i];
        EXPECT_GT(CompareIndexNames(ordered[i], ordered[i - 1]), 0) << ordered[i];
    }
    EXPECT_LT(CompareNames("BANANA", "banana"), 0);
    EXPECT_EQ(CompareNames("\\:00e9t\\:00e9", "\351t\351"), 0);
    EXPECT_EQ(GetNameSortKey("+++ Overview +++ more"), "Overview ");
    EXPECT_EQ(GetNameSortKey("\\\\\\\\[Alpha]"), "Alpha");
    EXPECT_EQ(GetNameSortKey("\\[Alpha"), "\\[Alpha");
}

TEST(Collation, OrdersJapaneseNamesByTheirSounds)
{
    EXPECT_GT(CompareIndexNames("+++\u30AB", "Zeta"), 0);
    EXPECT_LT(CompareIndexNames("+++\u30AB", "+++\u30AD"), 0);
    EXPECT_LT(CompareJapaneseNames("\u30AB", "\u30AC"), 0);
    EXPECT_LT(CompareJapaneseNames("\u30AC\u30AB", "\u30AB\u30AD"), 0);
    EXPECT_EQ(CompareJapaneseNames("\u30AB\u30FC", "\u30AB\u30A2"), 0);
    EXPECT_LT(CompareJapaneseNames("\u6F22", "a"), 0);
    EXPECT_EQ(FoldKatakanaVoicing(0x834A), 0x834B);
    EXPECT_EQ(FoldKatakanaVoicing(0x8362), 0x8364);
    EXPECT_EQ(FoldKatakanaVoicing(0x836B), 0x836B);
    EXPECT_EQ(FoldKatakanaVoicing(0x837A), 0x837C);
    test::fuzz({"\u30AB\u30FC:\u6F22\u5B57", "+++\x83\x83"}, 1000, [](std::string const& name) {
        EXPECT_EQ(CompareJapaneseNames(name, name), 0);
        CompareIndexNames(name.c_str(), "+++\u30AB\u30FC:\u6F22\u5B57");
    });
}

TEST(JapaneseCodes, ChangeInPlaceAndBack)
{
    // The first and last cells of an odd and an even row, on both sides of the gaps.
    const std::string shiftJIS = "a\x81\x40\x81\x7E\x81\x80\x81\x9E\x81\x9F\x81\xFC\x88\x9F\xE0\x40z\x88";
    std::string text = shiftJIS;
    ShiftJISToEUCInPlace(text.data(), int(text.size()));
    EXPECT_EQ(text, "a\xA1\xA1\xA1\xDF\xA1\xE0\xA1\xFE\xA2\xA1\xA2\xFE\xB0\xA1\xDF\xA1z\x88");
    EUCToShiftJISInPlace(text.data(), int(text.size()));
    EXPECT_EQ(text, shiftJIS);
}

TEST(StringList, KeepsItemsOfCommaText)
{
    EXPECT_EQ(NormalizeListText("Times,  Bold ;size = 12 "), "Times,Bold;size=12");
    EXPECT_EQ(NormalizeListText(" a = b = c"), "a=b= c");
    StringList list = ParseStringList("a, \"b  x\", c,");
    EXPECT_EQ(list.items, (std::vector<std::string>{"a", "b x", "c"}));
    EXPECT_EQ(ParseStringList("").count(), 0);
    EXPECT_EQ(AddStringListItem(list, "b x"), 2);
    EXPECT_EQ(AddStringListItem(list, "d"), 4);
    EXPECT_TRUE(RemoveStringListItem(list, 2));
    EXPECT_FALSE(RemoveStringListItem(list, 0));
    EXPECT_FALSE(RemoveStringListItem(list, 4));
    EXPECT_EQ(GetStringListItem(list, 2), "c");
    EXPECT_EQ(GetStringListItem(list, 0), "");

    const StringList numbers = ParseStringList("S12,-3,x-3,12.5,Size12,99999999999");
    const int sixteenths[] = {192, -48, -48, 192, -16, 0x7FFFFFF0, -16};
    bool found = false;
    for (int i = 0; i < int(std::size(sixteenths)); ++i)
        EXPECT_EQ(GetStringListNumber(numbers, i + 1, &found), sixteenths[i]) << i;
    EXPECT_FALSE(found);
}
