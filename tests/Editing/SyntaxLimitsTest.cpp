// Texts without end, and texts that make no sense.
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/TreeText.h"
#include "Foundation/Text/UTF8.h"
#include "Support/Boxes.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

#include <random>

namespace {

std::u16string repeated(std::u16string_view text, int times)
{
    std::u16string all;
    for (int i = 0; i < times; ++i)
        all += text;
    return all;
}

TEST(SyntaxLimits, ReadsAndEditsNestingWithoutEnd)
{
    constexpr int depth = 20000;
    const struct
    {
        char16_t const *open, *close;
    } cases[] = {{u"(", u")"},   {u"f[", u"]"}, {u"{a,", u"}"},          {u"a^", u""},      {u"-", u""},
                 {u"(*", u"*)"}, {u"[", u""},   {u"\\!\\(x\\^", u"\\)"}, {u"a->(b;", u")"}, {u"|", u"|"}};
    for (auto const& [open, close] : cases) {
        const std::u16string text = repeated(open, depth) + u"x" + repeated(close, depth);
        BoxSlot box = CreateBoxFromText(text);
        ASSERT_TRUE(box) << ToUTF8(open);
        FormatBox(box, DefaultSheetStyle("Input"));
        CharacterRange selected;
        for (const double place : {0.0, 0.5, 1.0}) {
            const int at = int(place * box->characterCount);
            ReplaceCharacters(box, at, at, BasicBox::createPlain(u"+y", DefaultLexicalClass), selected,
                              nullptr, box->resolvedStyle);
            ASSERT_TRUE(box) << ToUTF8(open);
        }
    }
}

const std::vector<std::string> samples = {
    R"(f[x_Integer, y__:3] := (* sum *) Module[{a = 2^^101, b = 1.5`10*^-3}, a + b/2 - "text \n \"q\""];)",
    R"(\!\(x\^2 + \@y\/\(a\_i\%n\) \`b \* FractionBox["p", "q"]\) <> "in \!\(z\+w\) string")",
    R"(<<foo/bar[1].m; ?Plus* a; #1 + ##2 &/@ {%, %%, %3, x' , a!!, -b, \[Alpha]\:03b1\.41\101})",
    "a->b;\nc=.\n\td |x| || y [[1]] /. z:>w ~~ q @@@ r // s",
};

TEST(SyntaxLimits, ReadsDamagedText)
{
    test::fuzz(samples, 4000, [](std::string const& text) {
        for (const bool isLinearSyntax : {false, true}) {
            BoxSlot box =
                isLinearSyntax ? CreateBoxFromLinearSyntax(FromUTF8(text), nullptr) : CreateBoxFromText(text);
            ASSERT_TRUE(box) << text;
            FormatBox(box, DefaultSheetStyle("Input"));
        }
    });
}

TEST(SyntaxLimits, ReadsLinearSyntaxInAnyOrder)
{
    constexpr std::u16string_view characters =
        u"\uF7C0\uF7C1\uF7C2\uF7C3\uF7C4\uF7C5\uF7C6\uF7C7\uF7C8\uF7C9\uF7CA\uF7CB\uF7CC\uF7CDa+ \"";
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        std::u16string text;
        for (std::size_t length = 1 + random() % 8; text.size() < length;)
            text += characters[random() % characters.size()];
        EXPECT_TRUE(TokenizeAndCreate(text)) << ToUTF8(text);
    }
}

TEST(SyntaxLimits, LosesNoCharacter)
{
    test::fuzz(samples, 2000, [](std::string const& damaged) {
        std::u16string text;
        for (const char c : damaged)
            if (c >= ' ' && c != '\\')
                text += Unicode(c);
        const std::u16string shown = test::typedText(*TokenizeAndCreate(text));
        EXPECT_EQ(shown, text);
    });
}

TEST(SyntaxLimits, ReadsAMillionCharacters)
{
    constexpr int length = 1000000;
    for (char16_t const* const part : {u"a", u" ", u"*", u"f[x, 1];\n"}) {
        const std::u16string_view piece = part;
        const std::u16string text = repeated(piece, length / int(piece.size()));
        const std::u16string shown = test::typedText(*TokenizeAndCreate(text));
        EXPECT_EQ(shown.size(), text.size()) << ToUTF8(piece);
    }
}

}
