// Strings: from source text to tokens and boxes, and back.
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/FormulaEditor.h"
#include "Editing/Syntax/StringTokens.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/TreeText.h"
#include "Expressions/ExprObject.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Support/BoxText.h"
#include "Synaptor/LinkText.h"

#include <gtest/gtest.h>

namespace {

CellStyle* styleOf(bool showsSource)
{
    return SetCellStyleBool(GetBaseCellStyle(), StyleOption::ShowStringCharacters, showsSource);
}

std::string laidOut(std::u16string source, bool showsSource)
{
    CellStyle* const style = styleOf(showsSource);
    BoxSlot box = TextBox::createFromSource(std::move(source));
    FormatBox(box, style);
    return test::treeText(*box);
}

TEST(TextBox, ShowsItsSourceOrWhatThatStandsFor)
{
    EXPECT_EQ(laidOut(u"\"a+b c\"", true), "TextBox{\" a + b ␣ c \"}");
    EXPECT_EQ(laidOut(u"\"a+b c\"", false), "TextBox{' a + b ␣ c '}");
    EXPECT_EQ(laidOut(u"\"say \\\"hi\\\"\"", true), "TextBox{\" say ␣ \\\" hi \\\" \"}");
    EXPECT_EQ(laidOut(u"\"say \\\"hi\\\"\"", false), "TextBox{' say ␣ \" hi \" '}");
    EXPECT_EQ(laidOut(u"\"\\[Alpha]\\.41\\101\\:0042\"", false), "TextBox{' \u03B1AAB '}");
    EXPECT_EQ(laidOut(u"\"a\\!\\(x\\^2\\)b\"", false), "TextBox{' a SuperscriptBox{x 2} b '}");
    // The strings of a box expression have plain quotes, or escaped ones.
    EXPECT_EQ(laidOut(u"\"a\\!\\(\\*StyleBox[\"b\",FontWeight->\"Bold\"]\\)c\"", false),
              "TextBox{' a StyleBox{b} c '}");
    EXPECT_EQ(laidOut(u"\"a\\!\\(\\*StyleBox[\\\"b\\\",FontSize->9]\\)c\"", false),
              "TextBox{' a StyleBox{b} c '}");
    EXPECT_EQ(laidOut(u"\"a\uF7C1\uF7C9\uF7C8StyleBox[\"b\",FontWeight->\"Bold\"]\uF7C0c\"", false),
              "TextBox{' a StyleBox{b} c '}")
        << "as files have it, whose own escapes are read already";
    EXPECT_EQ(laidOut(u"\"a\nb\"", false), "TextBox{' a ␣ b '}");
    EXPECT_EQ(laidOut(u"\"\\<a\nb\\>\"", false), "TextBox{' a ↵ b '}");
    // What stands for nothing is shown as it is.
    EXPECT_EQ(laidOut(u"\"a\\qb\"", false), "TextBox{\" a \\ qb \"}");
}

TEST(TextBox, WritesItsSourceAsItWasRead)
{
    for (std::u16string const source :
         {u"\"a\\nb\"", u"\"\\<a\n\uF7C1\uF7C9x\uF7C61\uF7C0\\>\"", u"\"x\\!\\(a\\_1\\)\\\\y\"",
          u"\"\\[Alpha]\"", u"\"\\:03b1\"", u"\"\"", u"\"open"}) {
        for (const bool showsSource : {false, true}) {
            BoxSlot box = TextBox::createFromSource(source);
            FormatBox(box, styleOf(showsSource));
            const ExprRef written = ExpressionFromBox(*box);
            ASSERT_TRUE(written && written->isString());
            EXPECT_EQ(ToUTF8(DecodeLinkText(written->text())), ToUTF8(source)) << showsSource;
        }
    }
}

TEST(TextBox, GoesFromOneFormToTheOtherWithoutLoss)
{
    BoxSlot box = TokenizeAndCreate(u"\"one\ntwo \\!\\(x\\^2\\)\"", nullptr);
    FormatBox(box, styleOf(true));
    EXPECT_EQ(test::treeText(*box), "TextBox{\" one ↵ two ␣ \\! \\( x \\^ 2 \\) \"}");
    FormatBox(box, styleOf(false));
    EXPECT_EQ(test::treeText(*box), "TextBox{' one ↵ two ␣ SuperscriptBox{x 2} '}");
    static_cast<TextBox&>(*box).forgetSource();
    FormatBox(box, styleOf(true));
    FormatBox(box, styleOf(false));
    EXPECT_EQ(test::treeText(*box), "TextBox{' one ↵ two ␣ SuperscriptBox{x 2} '}");
}

TEST(TextBox, HoldsTypedSpacesAsPlainOnes)
{
    const auto written = [](FormulaEditor& editor) {
        return ToUTF8(DecodeLinkText(ExpressionFromBox(*BoxShownContent(&editor.root()))->text()));
    };
    FormulaEditor typed;
    for (const Unicode character : std::u16string_view(u"\"a  b\""))
        typed.typeText({&character, 1});
    EXPECT_EQ(written(typed), "\"a  b\"");

    FormulaEditor quotedLater;
    quotedLater.typeText(u"2 3 x");
    quotedLater.doCommand(CommandOrOption::MoveLineBeginning);
    quotedLater.typeText(u"\"");
    quotedLater.doCommand(CommandOrOption::MoveLineEnd);
    quotedLater.typeText(u"\"");
    EXPECT_EQ(written(quotedLater), "\"2 3 x\"");
}

// On the screen and in the file.
TEST(TextBox, KeepsItsBoxesUnderEdits)
{
    constexpr char const* boxes[] = {
        R"(FractionBox["b", "2"])",
        R"(SuperscriptBox["x", "2"])",
        R"(StyleBox["b", FontWeight -> "Bold"])",
        R"(StyleBox[RowBox[{"b", "+", "d"}], FontSize -> 20])",
        R"(AdjustmentBox["b", BoxBaselineShift -> 1])",
        R"(TagBox["b", t])",
        R"(InterpretationBox["b", t])",
        R"(FormBox["b", TraditionalForm])",
        R"(TemplateBox[{"b"}, "t", Wrapper -> (FrameBox[#]&)])",
        R"(CounterBox["Page"])",
        R"(ButtonBox["b"])",
    };
    const auto replaced = [](std::string text, std::string_view old, std::string_view now) {
        return text.replace(text.find(old), old.size(), now);
    };
    for (char const* const cell : {"Input", "Output"})
        for (char const* const box : boxes) {
            std::u16string source = u"\"a\uF7C1\uF7C9\uF7C8";
            for (const char c : std::string_view(box))
                source += c == '"' ? std::u16string(u"\\\"") : std::u16string(1, Unicode(c));
            CellStyle* const style = DefaultSheetStyle(cell);
            FormulaEditor editor(TextBox::createFromSource(source + u"\uF7C0c\""), style);
            const std::string before = test::treeText(*editor.root().content());
            const int end = editor.root().characterCount;
            struct
            {
                int place;
                char const *old, *now;
            } const edits[] = {{2, " a ", " aX "}, {end - 1, " c ", " cX "}};
            for (auto const& [place, old, now] : edits) {
                editor.selection().setCaret(place);
                editor.typeText(u"X");
                EXPECT_EQ(test::treeText(*editor.root().content()), replaced(before, old, now)) << cell;
                BoxSlot stored = test::cellFromText(test::boxText(editor.root()));
                FormatBox(stored, style);
                EXPECT_EQ(test::treeText(*BoxShownContent(stored.get())), replaced(before, old, now)) << cell;
                editor.doCommand(CommandOrOption::DeletePrevious);
                EXPECT_EQ(test::treeText(*editor.root().content()), before) << cell;
            }
        }
}

TEST(TextBox, ReadsItsBoxesBackWithoutAClosingQuote)
{
    constexpr char const* strings[] = {
        R"-("\"\!\(\*FractionBox[\(\(;\)\(a\)\), \(\\[Placeholder]\)]\)3")-",
        R"-("\"\!\(\*SuperscriptBox[\(\\\\\\\\+\), \(x\\\\ y\)]\)")-",
        R"-("\"\!\(\*SqrtBox[\(\*\\\"\\\\\\\"\!\(\*SqrtBox[\(\\\\\\\\[Placeholder]\)]\)\\\"\)]\)")-",
    };
    for (char const* const text : strings)
        EXPECT_EQ(test::expressionText(*test::boxFromText(text)), text);
}

TEST(TextBox, WritesWhatStandsAboveItsQuote)
{
    FormulaEditor editor(TextBox::createFromSource(u"\"a\""), styleOf(true));
    editor.selection().setRange(2, 3);
    editor.doCommand(CommandOrOption::Above);
    editor.typeText(u"b");
    BoxSlot stored = test::cellFromText(test::boxText(editor.root()));
    FormatBox(stored, styleOf(true));
    EXPECT_EQ(test::treeText(*BoxShownContent(stored.get())), "TextBox{\" a OverscriptBox{TextBox{\"} b}}");
}

TEST(TextBox, KeepsTheSelectionWithItsCharacters)
{
    BoxSlot box = TextBox::createFromSource(u"\"a\\[Alpha]bc\"");
    CellStyle* const style = styleOf(false);
    Selection selection(box.get(), nullptr);
    const int beforeC = 11;
    selection.segments.set(beforeC, beforeC);
    FormatPass info;
    info.selection = &selection;
    box->format(box, style, 0, &info);
    EXPECT_EQ(selection.segments.first(), 4);
}

TEST(TokenizeString, RefusesWhatIsMalformed)
{
    for (std::u16string_view const source :
         {u"\\n", u"\"a\\", u"\"a\\:12g4\"", u"\"a\\[Nonsense]\"", u"\"a\\.4", u"\"open", u"\"a\\!\\(b\""})
        EXPECT_EQ(ScanAndTokenizeString(source, {}), nullptr) << ToUTF8(source);
    // Groups without end nest no deeper than could be laid out.
    std::u16string deep = u"\"";
    for (int i = 0; i < 100'000; ++i)
        deep += u"\\!\\(";
    EXPECT_EQ(ScanAndTokenizeString(deep + u"\"", {}), nullptr);
}

TEST(StringSource, ReadsBackAsTheSameCharacters)
{
    const std::u16string text = u"\uF3B5a\\b\n\t\"\uF7C1\uF7C9x\uF7C3\uF7C0\uF3B5";
    EXPECT_EQ(ToUTF8(StringSourceOf(text)), R"x("a\\b\n\t\"\!\(x\#\)")x");
}

}
