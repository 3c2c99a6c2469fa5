// What somebody who writes takes for granted, at every place of random formulas, as input and output cells
// show them.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Actions/Templates.h"
#include "Editing/SelectionQueries.h"
#include "EditingScript.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CommandNumbers.h"
#include "RandomScript.h"
#include "Support/BoxText.h"
#include "Support/FailedAssertions.h"
#include "Support/FirstBox.h"

#include <functional>

namespace {

using test::ScriptStart;

// With the caret.
std::string stateOf(FormulaEditor& editor)
{
    return test::expressionText(editor.root()) + " at " + std::to_string(editor.selection().left()) + '-' +
           std::to_string(editor.selection().last());
}

void placeCaret(FormulaEditor& editor, int place)
{
    editor.selection().setCaret(place);
    SettleSelection(editor.selection(), RetryNearest);
    editor.selection().normalizeCaret(CursorRight, false);
}

// All that somebody wrote, in order, without the space.
std::u16string writtenIn(FormulaEditor& editor)
{
    std::u16string text;
    for (Box* box = &editor.root(); box; box = test::nextBox(box))
        if (box->children().empty() && !box->isPlaceholder() && !box->getLexicalClass()->implicit)
            text += box->characters();
    std::erase(text, u' ');
    std::erase_if(text, [](Unicode c) { return c == TypedSpaceCharacter || c == SpaceTimesCharacter; });
    return text;
}

bool isNumber(FormulaEditor& editor, int left, int right)
{
    const bool isPlace = left >= 0 && right <= editor.root().characterCount;
    Box const* const box = isPlace ? FindSpanningBox(editor.root(), left, right).box : nullptr;
    return box && box->getLexicalClass() == MarkedNumberLexicalClass;
}

class Everywhere : public testing::TestWithParam<char const*>
{
protected:
    static void SetUpTestSuite() { test::gatherFailedAssertions(); }
    static void TearDownTestSuite() { SetAssertionReporter(nullptr); }

    using Check = std::function<std::string(FormulaEditor& editor)>;

    // Shows the first fault in each formula.
    static void atEveryPlace(std::function<std::string(unsigned seed)> const& formula, Check const& faultOf)
    {
        for (unsigned seed = 0; seed < 40; ++seed) {
            ScriptStart start = {formula(seed), 5000, GetParam()};
            const int length = start.editor()->root().characterCount;
            for (int place = 0; place <= length; ++place) {
                const std::unique_ptr<FormulaEditor> editor = start.editor();
                placeCaret(*editor, place);
                const std::string before = test::editorText(*editor);
                std::string fault = faultOf(*editor);
                fault += test::takeFailedAssertions();
                if (fault.empty())
                    continue;
                ADD_FAILURE() << ": " << start.formula << "\n    " << before << "\n    "
                              << test::editorText(*editor) << '\n'
                              << fault;
                break;
            }
        }
    }
    static std::string oneLine(unsigned seed)
    {
        return R"(RowBox[{"k", "=", )" + test::RandomFormula(seed).make(int(seed % 3)) + "}]";
    }
};

TEST_P(Everywhere, ALetterTakenBackLeavesNothing)
{
    atEveryPlace(oneLine, [](FormulaEditor& editor) -> std::string {
        // A letter takes digits into its name, and what was a number's precision is none any more.
        const int place = editor.selection().left();
        if (isNumber(editor, place, place + 1))
            return {};
        const std::string before = stateOf(editor);
        editor.typeText(u"z");
        editor.doCommand(CommandOrOption::DeletePrevious);
        if (stateOf(editor) != before)
            return "behind it, Backspace leaves " + stateOf(editor) + "\n    in place of " + before;
        editor.typeText(u"z");
        editor.doCommand(CommandOrOption::MovePrevious);
        editor.doCommand(CommandOrOption::DeleteNext);
        if (stateOf(editor) != before)
            return "before it, Delete leaves " + stateOf(editor) + "\n    in place of " + before;
        return {};
    });
}

TEST_P(Everywhere, BackspaceAndDeleteTakeOneLetterOrSign)
{
    for (const CommandOrOption command : {CommandOrOption::DeletePrevious, CommandOrOption::DeleteNext})
        atEveryPlace(oneLine, [command](FormulaEditor& editor) -> std::string {
            const int place = editor.selection().left();
            if (isNumber(editor, place - 1, place) || isNumber(editor, place, place + 1))
                return {};
            const std::size_t before = writtenIn(editor).size();
            editor.doCommand(command);
            return writtenIn(editor).size() + 1 < before ? "more is gone" : "";
        });
}

TEST_P(Everywhere, ANewStructureBeginsWithAnEmptyPart)
{
    for (const CommandOrOption command :
         {CommandOrOption::Fraction, CommandOrOption::Superscript, CommandOrOption::Below})
        atEveryPlace(oneLine, [command](FormulaEditor& editor) -> std::string {
            if (editor.selection().isInsideTextBox())
                return {}; // nobody parses that
            // A power or fraction gets brackets when it is raised.
            const auto written = [&editor] {
                std::u16string text = writtenIn(editor);
                std::erase_if(text, [](Unicode c) { return c == u'(' || c == u')'; });
                return text;
            };
            const std::u16string before = written();
            editor.doCommand(command);
            Box const* const selected = editor.selection().selectedBox();
            if (!selected || !StripWrapperBoxes(selected)->isPlaceholder())
                return "no placeholder is selected";
            return written() == before ? "" : "something else has changed";
        });
}

TEST_P(Everywhere, DownAndUpReachTheLastAndTheFirstLine)
{
    const auto fourLines = [](unsigned seed) {
        test::RandomFormula formula(seed);
        const auto lines = [](std::string const& first, std::string const& second) {
            return "RowBox[{" + first + ", \"\\n\", " + second + "}]";
        };
        const std::string framed = "FrameBox[" + lines(formula.make(1), formula.make(1)) + "]";
        return lines(formula.make(1), lines(framed, formula.make(1)));
    };
    atEveryPlace(fourLines, [](FormulaEditor& editor) -> std::string {
        Selection const& selection = editor.selection();
        const auto go = [&](CommandOrOption command) {
            for (int before = -1; selection.left() != before;) {
                before = selection.left();
                editor.doCommand(command);
            }
            return LineAtPlace(editor.root(), selection.left(), selection.sideOfLine);
        };
        if (go(CommandOrOption::MoveNextLine).end != editor.root().characterCount)
            return "Down ends at " + std::to_string(selection.left());
        if (go(CommandOrOption::MovePreviousLine).start != 0)
            return "Up ends at " + std::to_string(selection.left());
        return {};
    });
}

TEST_P(Everywhere, WhatIsPastedOverItselfStaysAsItWas)
{
    // What is pasted over a part of something styled gets that style.
    const auto withoutStyles = [](unsigned seed) {
        const std::string formula = oneLine(seed);
        return formula.find("StyleBox") == formula.npos ? formula : "a+b";
    };
    atEveryPlace(withoutStyles, [](FormulaEditor& editor) -> std::string {
        Selection& selection = editor.selection();
        const std::string before = test::expressionText(editor.root());
        const int left = selection.left();
        for (int right = left + 1; right <= editor.root().characterCount; right += 3) {
            selection.setRange(left, right);
            SettleSelection(selection, RetryNearest);
            const std::string selected = test::editorText(editor);
            const bool cutsNumber = isNumber(editor, selection.left() - 1, selection.left() + 1) ||
                                    isNumber(editor, selection.last() - 1, selection.last() + 1);
            BoxSlot copy = cutsNumber ? nullptr : CopySelectedBoxes(selection);
            if (!copy)
                continue;
            PlaceAfterInsert(selection, std::move(copy), SelectionAfterInsert::All);
            if (const std::string after = test::expressionText(editor.root()); after != before)
                return selected + "\n    " + after + "\n    in place of " + before;
        }
        return {};
    });
}

INSTANTIATE_TEST_SUITE_P(Editing, Everywhere, testing::Values("Input", "Output"),
                         [](auto const& info) { return std::string(info.param); });

}
