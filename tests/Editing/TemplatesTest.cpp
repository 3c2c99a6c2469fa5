// Templates get what is selected, and boxes are put in with the selection that was asked for.
#include "Editing/Actions/Templates.h"
#include "EditingScript.h"
#include "Support/Boxes.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

namespace {

class TemplatesTest : public testing::Test
{
protected:
    // "@" stands for the placeholder that takes the selection, "#" for the others.
    static BoxSlot boxes(std::string text)
    {
        const auto replaceAll = [&text](char sign, char const* name) {
            for (std::size_t at; (at = text.find(sign)) != text.npos;)
                text.replace(at, 1, name);
        };
        replaceAll('@', "\\[SelectionPlaceholder]");
        replaceAll('#', "\\[Placeholder]");
        return ReadFormula(text, DefaultSheetStyle("Input"));
    }
};

TEST_F(TemplatesTest, TakeTheSelection)
{
    struct
    {
        char const* formula;
        char const* steps;
        char const* box;
        char const* after;
    } const cases[] = {
        // The next placeholder is selected, else the caret stands behind.
        {"a+b", "Shift-End", "FractionBox[\"@\", \"#\"]", "FractionBox{{a + b} «■»}"},
        {"a+b", "Shift-End", "SqrtBox[\"@\"]", "SqrtBox{{a + b}}|"},
        // Only a base needs parentheses.
        {"a+b", "Shift-End", "SuperscriptBox[\"@\", \"2\"]", "SuperscriptBox{{( {a + b} )} 2}|"},
        {"a+b", "Shift-End", "SuperscriptBox[\"x\", \"@\"]", "SuperscriptBox{x {a + b}}|"},
        // Without a selection only what keys make, too, takes the operand before the caret.
        {"a+b", "End", "SqrtBox[\"@\"]", "{a + {b ␣ SqrtBox{«■»}}}"},
        {"y=", "End", "SqrtBox[\"@\"]", "{y = SqrtBox{«■»}}"},
        {"f[x]", "End", "FractionBox[\"@\", \"#\"]", "FractionBox{{f [ x ]} «■»}"},
        {"x+(a+b)", "End", "SuperscriptBox[\"@\", \"2\"]", "{x + SuperscriptBox{{( {a + b} )} 2}|}"},
        {"a+", "End", "SubsuperscriptBox[\"@\", \"#\", \"#\"]", "{a +« SubsuperscriptBox{■» ■ ■}}"},
        {"a+b", "Shift-End", "SqrtBox[\"#\"]", "SqrtBox{«■»}"},
        {"", "", "FractionBox[\"@\", \"#\"]", "FractionBox{«■» ■}"},
        // Each item of a list gets one.
        {"a,b,c", "Shift-End", "SqrtBox[\"@\"]", "{SqrtBox{a} , SqrtBox{b} , SqrtBox{c}|}"},
    };
    for (auto const& each : cases) {
        FormulaEditor editor(*each.formula ? boxes(each.formula) : nullptr);
        FormulaPlayer(editor).play(each.steps);
        SubstituteIntoTemplate(editor.selection(), boxes(each.box));
        EXPECT_EQ(test::editorText(editor), each.after) << each.formula << " in " << each.box;
    }
}

TEST_F(TemplatesTest, LeaveNoBracketsWhenTheyAreTakenBack)
{
    FormulaEditor editor(boxes("3+1"));
    FormulaPlayer(editor).play("Shift-End");
    SubstituteIntoTemplate(editor.selection(), boxes("SuperscriptBox[\"@\", \"#\"]"));
    FormulaPlayer(editor).play("Backspace");
    EXPECT_EQ(test::editorText(editor), "{3 + 1|}");
}

TEST_F(TemplatesTest, AreSearchedFromAPlaceOn)
{
    const BoxSlot box = boxes("RowBox[{\"#\", \"+\", \"@\", \"+\", \"#\"}]");
    const auto place = [&](int start, bool isForward, bool wraps) {
        return FindPlaceholder(*box, PlaceholderKind::Any, start, isForward, wraps).left;
    };
    EXPECT_EQ(FindPlaceholder(*box, PlaceholderKind::TakesSelection).left, 2);
    EXPECT_EQ(place(1, true, false), 2);
    EXPECT_EQ(place(4, false, false), 2);
    EXPECT_EQ(place(5, true, true), 0);
    EXPECT_FALSE(FindPlaceholder(*box, PlaceholderKind::Any, 0, false));
    EXPECT_EQ(place(0, false, true), 4);
}

TEST_F(TemplatesTest, LeaveTheSelectionThatWasAskedFor)
{
    struct
    {
        SelectionAfterInsert post;
        char const* after;
    } const cases[] = {
        {SelectionAfterInsert::None, "{a + SqrtBox{■}|}"},
        {SelectionAfterInsert::All, "{a +« SqrtBox{■}»}"},
        {SelectionAfterInsert::Before, "{a +| SqrtBox{■}}"},
        {SelectionAfterInsert::AfterCell, "{a + SqrtBox{■}|}"},
        {SelectionAfterInsert::Placeholder, "{a + SqrtBox{«■»}}"},
    };
    for (auto const& each : cases) {
        FormulaEditor editor(boxes("a+b"));
        FormulaPlayer(editor).play("End Shift-Left");
        PlaceAfterInsert(editor.selection(), boxes("SqrtBox[\"#\"]"), each.post);
        EXPECT_EQ(test::editorText(editor), each.after);
    }
}

}
