#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/Collation.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>

#include <algorithm>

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

TEST(CharacterEscapes, BringNoOperatorsOnceTheseAreSpelled)
{
    const KnownCharacters known;
    EXPECT_EQ(WithSpelledOperators(u"\\d\\.50 \uF7C9x"), u"\\d\\.50 \\(x");
    EXPECT_EQ(WithSpelledOperators(u"a \\:f7c1\\:f7c9x"), u"a \\!\\(x");
    test::fuzz({"\\:f7c1\\:f7c9x\\:F7c0", "\\.5c:f7c8\\:f7c\\:0038", "\\:005c.5c:f7c8\\\\:f7c8"}, 5000,
               [](std::string const& text) {
                   std::u16string read = WithSpelledOperators(std::u16string(text.begin(), text.end()));
                   for (std::size_t before = 0; before != read.size();) {
                       EXPECT_TRUE(std::ranges::none_of(read, LinearSyntaxSpellingOf)) << text;
                       before = read.size();
                       read = WithResolvedCharacterEscapes(read);
                   }
               });
}

TEST(CharacterClasses, KnowWhereWordsAndLinesEnd)
{
    const KnownCharacters known;
    EXPECT_TRUE(IsOpeningBracket(0x301A));
    EXPECT_TRUE(IsClosingBracket(0x301B));
    EXPECT_FALSE(IsOpeningBracket(0));

    EXPECT_TRUE(IsLineBreakAllowed('-', 'l', 'k'));
    EXPECT_FALSE(IsLineBreakAllowed('-', 'l', '3'));
    EXPECT_FALSE(IsLineBreakAllowed('a', ' ', 0));
    EXPECT_FALSE(IsLineBreakAllowed(0x2019, 'l', 'o')) << "l\u2019on";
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

TEST(Collation, OrdersNamesAsPeopleLookForThem)
{
    const char* const ordered[] = {"\\[Alpha]", "apple", "Banana", "\303\211cole", "Eta", "$Version",
                                   "Zeta",      "_x",    "9"};
    for (std::size_t i = 1; i < std::size(ordered); ++i) {
        EXPECT_LT(CompareIndexNames(ordered[i - 1], ordered[i]), 0) << ordered[i];
        EXPECT_GT(CompareIndexNames(ordered[i], ordered[i - 1]), 0) << ordered[i];
    }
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
