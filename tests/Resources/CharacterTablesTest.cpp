#include "Resources/CharacterDescriptions.h"
#include "Resources/CharacterSyntax.h"
#include "Resources/UnicodeFontMapping.h"

#include "Foundation/Text/CharacterTable.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

std::string builtResource(std::string const& name)
{
    return test::readFile(test::programPath("SystemFiles/FrontEnd/TextResources/") + name + ".tr");
}

// What the parsers print about faulty lines.
template <class Work>
std::string complaintsOf(Work work)
{
    testing::internal::CaptureStderr();
    work();
    return testing::internal::GetCapturedStderr();
}

}

TEST(UnicodeCharacters, GivesNamesAndClasses)
{
    constexpr char text[] = "# comment\n\n"
                            "0x3B1 \\[Alpha] ( $a$ $$ $al$pha$ ) Letter\r\n"
                            "0xB1 \\[PlusMinus] $+-$ Prefix 600 N 0 1\r"
                            "0xB1 \\[] $$ Infix 430 L 4 -127\n"
                            "0x2211 \\[Sum] ( ) LargeOp-Prefix \\\n 470 N 0 1\n"
                            "0x27E8 \\[LeftAngle] ( ) Open -10 N 0 0 0x27E9\n"
                            "0x27E9 \\[RightAngle] ( ) Close -10 N 0 0\n"
                            "0x2019 \\[Quote] ( ) NonBreakingBeforeLetter";
    EXPECT_EQ(complaintsOf([&] { SetUpCharacterLookups(ParseUnicodeCharacters(text)); }), "");
    EXPECT_EQ(CharacterNames().find("Alpha"), 0x3B1);
    EXPECT_EQ(CharacterNames()[0x3B1].name, "Alpha");
    EXPECT_EQ(LookupShortName("al$pha"), u'\u03B1');
    EXPECT_EQ(LookupShortName("x"), std::nullopt);
    EXPECT_EQ(LongestShortNameLength(), 6);
    EXPECT_EQ(LexicalClassFor(0x3B1), nullptr);

    const LexicalClass* const prefix = LexicalClassFor(0xB1);
    ASSERT_TRUE(prefix && prefix->next);
    EXPECT_EQ(prefix->type(), PrefixToken);
    EXPECT_EQ(prefix->next->type(), InfixToken);
    EXPECT_EQ(prefix->next->next, prefix);
    EXPECT_EQ(prefix->next->group, LexicalGroup::Left);
    EXPECT_EQ(prefix->next->rightSpace, -127);
    EXPECT_TRUE(prefix->breakBefore && prefix->next->breakAfter);

    EXPECT_TRUE(LexicalClassFor(0x2211)->marked);
    EXPECT_EQ(LexicalClassFor(0x2211)->precedence, 470);
    EXPECT_EQ(ClosingLexicalClass(LexicalClassFor(0x27E8)), LexicalClassFor(0x27E9));
    EXPECT_EQ(CharacterNames()[0x2019].bracketClass, 'B');
}

TEST(UnicodeCharacters, LeavesOutFaultyLines)
{
    const std::pair<char const*, char const*> cases[] = {
        {"0x41 A ( ) Letter", "long name"},
        {"0x41 \\[A] Letter", "start short name"},
        {"0x41 \\[A] ( $a ) Letter", "end short name"},
        {"0x41 \\[A] ( ) Infix -1001 N 0 0", "precedence"},
        {"0x41 \\[A] ( ) Infix 1 N 128 0", "leftSp"},
        {"0x41 \\[A] ( ) Infix 1 N 0 -128", "rightSp"},
    };
    for (auto const& [line, field] : cases) {
        CharacterDescriptions names;
        const std::string complaints =
            complaintsOf([&] { names = ParseUnicodeCharacters(std::string("\n") + line); });
        EXPECT_TRUE(names.classes.empty());
        EXPECT_EQ(complaints,
                  "error in reading unicode resource (line 2, field " + std::string(field) + "\n");
    }
}

TEST(UnicodeCharacters, OfTheProgramAreAllRead)
{
    CharacterDescriptions names;
    EXPECT_EQ(complaintsOf([&] { names = ParseUnicodeCharacters(builtResource("UnicodeCharacters")); }), "");
    EXPECT_GT(names.longNames.size(), 1200u);
    EXPECT_EQ(complaintsOf([&] { SetUpCharacterLookups(names); }), "");
    EXPECT_EQ(CharacterNames()[0x03C0].name, "Pi");
    EXPECT_EQ(LexicalClassFor(0xF522)->type(), InfixToken);
}

TEST(FontMapping, ListsFontsAndWhatTheyDraw)
{
    constexpr char text[] = "# fonts\n"
                            "Quorvelline: TeX_Gyre_Pagella Unicode\n"
                            "Quorvelline: (DejaVu_Sans DejaVu_Sans_Mono)\n"
                            "Quorvelline: QuorvellineInternal\n"
                            "Quorvelline: Other Korean\n"
                            "0x41-0x43 N 1 0x61\n"
                            "'(' V 3 ( 1 2 3 ) 4 5 6 7 (2 Infinity)\n"
                            "0x2192 H -2 0x2192 0 0 0 0\n"
                            "#if Windows\n0x50 N 1 1\n#else\n0x51 N 1 1\n#endif\n"
                            "0x3000 Include More.tr\n";
    FontMappingTable table;
    EXPECT_EQ(complaintsOf([&] { table = ParseFontMapping(text); }), "");
    ASSERT_EQ(table.fontCount(), 3);
    EXPECT_EQ(table.internalFontPosition, 2);
    EXPECT_EQ(table.fonts[1], (FontMappingFont{"DejaVu Sans", "DejaVu Sans Mono", "Automatic"}));
    EXPECT_EQ(table.fonts[2].encoding, "MacintoshKorean");
    EXPECT_EQ(table.includes, std::vector<std::string>{"More.tr"});

    ASSERT_EQ(table.records.size(), 4u);
    EXPECT_EQ(table.records[0], (FontMappingRecord{.first = 0x41, .last = 0x43, .glyph = {1, 0, 0x61}}));
    EXPECT_EQ(table.records[1], (FontMappingRecord{2,
                                                   FontMappingInfinity,
                                                   '(',
                                                   '(',
                                                   {2, 0, 1},
                                                   FontMappingKind::Vertical,
                                                   3,
                                                   {1, 2, 3, 0},
                                                   {4, 5, 6, 7}}));
    EXPECT_EQ(table.records[2].glyph, (GlyphRecord{3, 1, 0x2192}));
    EXPECT_EQ(table.records[3].first, 0x51);
}

TEST(FontMapping, LeavesOutFaultyLines)
{
    const std::pair<char const*, char const*> cases[] = {
        {"0x41 X 1 1", "character type"},
        {"0x41 B", "Box character types not yet implemented"},
        {"0x41 I", "Bad include file"},
        {"0x41 N 2 1", "font index"},
        {"0x41 V 1 (1 2 3 4 5) 0 0 0 0", "Bad format or too many characters inside (...)"},
        {"0x41 V 1 1 0 0 0 0 (1 2 3)", "min/max position"},
    };
    for (auto const& [line, field] : cases) {
        FontMappingTable table;
        const std::string complaints =
            complaintsOf([&] { table = ParseFontMapping(std::string("Quorvelline: Font\n") + line); });
        EXPECT_TRUE(table.records.empty());
        EXPECT_EQ(complaints,
                  "error in reading unicode resource (line 2, field " + std::string(field) + "\n");
    }
}

TEST(FontMapping, OfTheProgramIsAllRead)
{
    FontMappingTable table;
    EXPECT_EQ(complaintsOf([&] { table = ParseFontMapping(builtResource("UnicodeFontMapping")); }), "");
    EXPECT_EQ(table.fontCount(), 5);
    EXPECT_GT(table.records.size(), 100u);
}

TEST(CharacterTables, SurviveDamagedTexts)
{
    const std::string names = builtResource("UnicodeCharacters").substr(0, 2000);
    const std::string mapping = builtResource("UnicodeFontMapping").substr(0, 2000);
    complaintsOf([&] {
        test::fuzz({names}, 500,
                   [](std::string const& text) { SetUpCharacterLookups(ParseUnicodeCharacters(text)); });
        test::fuzz({mapping, "Quorvelline: A\n0x41 V 1 (1 2) 0 0 0 0 (1 2)\n#if x\n"}, 500,
                   [](std::string const& text) { ParseFontMapping(text); });
    });
    SetUpCharacterLookups({});
}
