// Random scripts of keys, clicks and commands on formulas. Whatever somebody does, the boxes stay in order
// and read back as written, what was not deleted is still there, and Undo brings back what was before.
#include "RandomScript.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/NumberBox.h"
#include "Editing/EditingActions.h"
#include "EditingScript.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Support/BoxText.h"
#include "Support/FailedAssertions.h"
#include "Support/FirstBox.h"

#include <algorithm>
#include <cctype>
#include <optional>

namespace {

enum class Effect
{
    LeavesBoxes,
    KeepsLetters, // and may add some
    Deletes
};

bool usesMouse(std::string const& step)
{
    return step.front() != '"' && step.find(':') != step.npos;
}

Effect effectOf(std::string const& step, Selection const& selection)
{
    if (usesMouse(step))
        return Effect::LeavesBoxes;
    if (step.front() != '!')
        return selection.isCaret() ? Effect::KeepsLetters : Effect::Deletes;
    const CommandOrOption command = CommandNumberFromName(step.substr(1, step.find('*') - 1));
    if (IsMovementCommand(command) || IsSelectionCommand(command))
        return Effect::LeavesBoxes;
    const bool types = command == CommandOrOption::Linebreak || command == CommandOrOption::Tab ||
                       command == CommandOrOption::ShortNameDelimiter;
    const bool deletes =
        command == CommandOrOption::Undo || command == CommandOrOption::ReplaceParent ||
        (types && selection.isRange()) ||
        (command >= CommandOrOption::DeletePrevious && command <= CommandOrOption::DeleteCellEnd);
    return deletes ? Effect::Deletes : Effect::KeepsLetters;
}

// The 10⁷ of a number that is shown so.
bool isPowerOfTen(Box const& box)
{
    Box const* around = &box;
    while (around && !around->is(BoxTypeNumber::NumberBox))
        around = around->parent;
    return around && around != &box && static_cast<NumberBox const*>(around)->mantissa() != &box;
}

// Those that are shown, and on demand all that are written in numbers, too.
std::u16string lettersOf(FormulaEditor& editor, bool withHiddenDigits)
{
    std::u16string letters;
    for (Box* box = &editor.root(); box; box = test::nextBox(box)) {
        const bool counts = (box->children().empty() && !isPowerOfTen(*box)) ||
                            (withHiddenDigits && box->is(BoxTypeNumber::NumberBox));
        for (const Unicode c : counts ? box->characters() : std::u16string_view())
            if (c < 0x80 && std::isalnum(c))
                letters += c;
    }
    std::ranges::sort(letters);
    return letters;
}

// With the look of each token: what the code around it declares decides that.
std::string layoutOf(Box& root)
{
    std::string dump = DumpBoxTree(root);
    for (Box* box = &root; box; box = test::nextBox(box))
        if (box->is(BoxTypeNumber::BasicBox))
            dump += ToUTF8(box->characters()) + " in " +
                    testing::PrintToString(static_cast<void*>(box->resolvedStyle->font)) + '\n';
    return dump;
}

void layOutAnew(BoxSlot& root, FormulaEditor& editor)
{
    root->setNeedsFormatRecursive();
    for (Box* box = root.get(); box; box = test::nextBox(box))
        DiscardLineBreaks(*box);
    FormatPass info;
    info.setFormatWidth(editor.root().formatWidth);
    root->format(root, editor.root().inheritedStyle, 0, &info);
}

std::string freshLayoutOf(FormulaEditor& editor)
{
    BoxSlot copy = editor.root().clone();
    layOutAnew(copy, editor);
    return layoutOf(*copy);
}

// A string of which only a part is styled has boxes in it, as it is written, and one without its end is none
// yet.
bool holdsPartlyStyledString(Box& root)
{
    const auto isWrapped = [](BoxSlot const& part) { return part->is(BoxFlag::PassThrough); };
    for (Box* box = &root; box; box = test::nextBox(box))
        if (box->is(BoxTypeNumber::TextBox) && std::ranges::any_of(box->children(), isWrapped) &&
            (LexicalClassOf(*box->children().back()) != DoubleQuoteLexicalClass || box->childCount() == 1 ||
             !std::ranges::all_of(box->children(), isWrapped)))
            return true;
    return false;
}

struct StyledText
{
    explicit StyledText(Box& root)
    {
        for (Box* box = &root; box; box = test::nextBox(box))
            if (box->is(BoxTypeNumber::BasicBox) && !box->getLexicalClass()->implicit)
                for (const Unicode c : box->characters()) {
                    Font const* const font = box->resolvedStyle->font;
                    text += c;
                    styles += ToUTF8({&c, 1}) + (IsBoldFontWeight(GetFontWeight(font)) ? "*" : "") +
                              std::to_string(GetFontSize(font)) + ' ';
                }
    }

    std::u16string text;
    std::string styles; // what StyleBoxes say; colours come from the syntax
};

// Where an operator lacks an operand, or a bracket its partner, any grouping will do.
bool isWellFormed(Box& content)
{
    for (Box* box = &content; box; box = test::nextBox(box)) {
        const LexicalType type = box->getLexicalClass()->type();
        const bool isScripted = box->is(BoxFlag::Scripts);
        if (isScripted && (type != OperandToken || box->child(0)->getLexicalClass()->type() != OperandToken ||
                           BoxIsLexicalOperand(box->child(0)) || box->child(0)->has(BoxMark::HoldsLineBreak)))
            return false;
        if (!box->is(BoxTypeNumber::RowBox))
            continue;
        const LexicalType first = box->children().front()->getLexicalClass()->type(),
                          last = box->children().back()->getLexicalClass()->type();
        const bool isCall = box->child(1)->getLexicalClass()->type() == CallOpeningToken;
        const bool isBracketed =
            (first == OpeningToken || (first == OperandToken && isCall)) && last == ClosingToken;
        if (!isBracketed && (first != OperandToken || last != OperandToken || isCall))
            return false;
    }
    return true;
}

// What is stored, what is seen but for spaces, and what is evaluated.
std::string everythingOf(Box const& root)
{
    const std::string stored = test::expressionText(root);
    std::u16string seen = test::typedText(root);
    std::erase_if(seen, [](Unicode c) { return c == u' ' || IsSpaceVariant(c); });
    // A string with line breaks gets marks for them when it is stored.
    const bool hasMarks = stored.find("\\\\<") != stored.npos;
    return stored + '\n' + (hasMarks ? "" : ToUTF8(seen)) + '\n' + test::inputText(root) + '\n';
}

// With how many backslashes and blanks a formula in a string is spelled makes no difference.
bool meanSame(std::string one, std::string other)
{
    if (one.find(R"(\!)") != one.npos)
        for (std::string* const text : {&one, &other})
            std::erase_if(*text, [](char c) { return c == '\\' || c == ' '; });
    return one == other;
}

std::string faultsOf(FormulaEditor& editor)
{
    std::string faults = test::takeFailedAssertions() + CheckBoxTree(editor.root(), BoxState::LaidOut);
    Selection const& selection = editor.selection();
    if (selection.type <= SelectNone || selection.left() < 0 || selection.left() > selection.last() ||
        selection.last() > editor.root().characterCount)
        faults += "the selection is lost\n";
    Box const& content = *editor.root().content();
    const std::string boxes = test::expressionText(content);
    const std::string readBack = test::expressionText(*test::boxFromText(test::boxText(content)));
    if (!meanSame(readBack, boxes))
        faults += boxes + "\n    reads back as " + readBack + '\n';
    const std::string stored = everythingOf(editor.root());
    BoxSlot written = test::cellFromText(test::boxText(editor.root()));
    layOutAnew(written, editor);
    if (const std::string again = everythingOf(*written);
        !meanSame(again, stored) && isWellFormed(editor.root()))
        faults += stored + "    reads back as\n" + again;
    if (const StyledText shown(editor.root()), read(*written);
        shown.text == read.text && shown.styles != read.styles && !holdsPartlyStyledString(editor.root()))
        faults += "shown as\n" + shown.styles + "\n    and when read back as\n" + read.styles + '\n';
    BoxSlot parsed = content.clone();
    MarkBoxesForReparsing(*parsed);
    parsed->reparse(parsed);
    if (const std::string anew = test::expressionText(*parsed); anew != boxes && isWellFormed(*parsed))
        faults += "grouped as\n" + boxes + "\n    and from the start as\n" + anew + '\n';
    if (const std::string edited = layoutOf(editor.root()), fresh = freshLayoutOf(editor); edited != fresh)
        faults += "laid out as\n" + edited + "    and from the start as\n" + fresh;
    return faults;
}

// What Undo should bring back: what was there before each run.
class ExpectedUndo
{
public:
    void note(std::string const& step, std::string const& before, std::string const& after)
    {
        const CommandOrOption command = step.front() == '!'
                                            ? CommandNumberFromName(step.substr(1, step.find('*') - 1))
                                            : CommandOrOption::InsertChar;
        if (step == "!Undo" || usesMouse(step) || IsMovementCommand(command) || IsSelectionCommand(command))
            return run.reset();
        const UndoType type = command == CommandOrOption::InsertChar ? UndoType::Typing : UndoTypeOf(command);
        const bool isTyping = type == UndoType::Line || type == UndoType::Structure;
        const UndoType wanted = isTyping ? UndoType::Typing : type;
        if (run != wanted || type == UndoType::Structure || type == UndoType::Single) {
            run.reset();
            if (before != after) {
                recorded.push_back(before);
                run = wanted;
            }
        }
        if (type == UndoType::Line)
            run.reset();
    }
    // Answers what should be there now.
    std::string take(std::string const& before)
    {
        if (recorded.empty())
            return before;
        std::string content = std::move(recorded.back());
        recorded.pop_back();
        return content;
    }

private:
    std::vector<std::string> recorded;
    std::optional<UndoType> run;
};

// What is wrong after the first step that leaves something wrong, which is then the script's last one.
std::string firstFault(test::ScriptStart const& start, test::Script& script)
{
    const std::unique_ptr<FormulaEditor> owned = start.editor();
    FormulaEditor& editor = *owned;
    std::string lastContent = test::expressionText(editor.root());
    ExpectedUndo undo;
    for (std::size_t i = 0; i < script.size(); ++i) {
        const Effect effect = effectOf(script[i], editor.selection());
        const std::u16string letters = lettersOf(editor, false);
        FormulaPlayer(editor).play(script[i]);
        std::string faults = faultsOf(editor);
        const std::string content = test::expressionText(editor.root());
        if (effect == Effect::LeavesBoxes && content != lastContent)
            faults += "the boxes have changed\n";
        // Digits behind a backslash may become the character that they name.
        const bool isTyped = script[i].front() == '"' || script[i] == "Shift-\"";
        const bool hasEscapes =
            (lastContent.find(R"(\\)") != lastContent.npos || script[i] == R"("\")") && isTyped;
        // Nor is linear syntax in a string what somebody wrote there.
        const bool hasForms = lastContent.find(R"(\!\\()") != lastContent.npos;
        if (effect == Effect::KeepsLetters && !hasEscapes && !hasForms &&
            !std::ranges::includes(lettersOf(editor, true), letters))
            faults += "something is lost\n";
        if (script[i] == "!Undo" && content != undo.take(lastContent))
            faults += "Undo brings back something else\n";
        undo.note(script[i], lastContent, content);
        if (!faults.empty()) {
            script.resize(i + 1);
            return faults + "    from " + lastContent + "\n    to " + content + '\n';
        }
        lastContent = content;
    }
    return {};
}

// A nudge is written as a part of the letters' height, and a fraction in narrow lines may have larger ones.
bool dependsOnLines(std::string const& step)
{
    return usesMouse(step) || step.find("Line") != step.npos || step.starts_with("!Nudge");
}

// What each step leaves in lines of that width, and where the caret is then.
std::vector<std::string> statesAt(int width, test::ScriptStart start, test::Script const& script)
{
    start.width = width;
    const std::unique_ptr<FormulaEditor> editor = start.editor();
    std::vector<std::string> states;
    for (std::string const& step : script) {
        if (!dependsOnLines(step))
            FormulaPlayer(*editor).play(step);
        Selection const& selection = editor->selection();
        states.push_back(test::expressionText(editor->root()) + ' ' + std::to_string(selection.left()) + '-' +
                         std::to_string(selection.last()) + '\n');
    }
    return states;
}

// The same steps in narrow and in wide lines leave the same boxes, and the caret in the same place. One
// formula comes after the other, since the editor remembers what was done last.
std::string firstDifference(test::ScriptStart const& start, test::Script& script)
{
    const std::vector<std::string> wide = statesAt(100000, start, script),
                                   narrow = statesAt(60, start, script);
    const auto at = std::size_t(std::ranges::mismatch(wide, narrow).in1 - wide.begin());
    if (at == wide.size())
        return {};
    script.resize(at + 1);
    return "from        " + (at > 0 ? wide[at - 1] : "the start\n") + "in wide lines " + wide[at] +
           "in narrow ones " + narrow[at];
}

class RandomScript : public testing::Test
{
protected:
    static void SetUpTestSuite() { test::gatherFailedAssertions(); }
    static void TearDownTestSuite() { SetAssertionReporter(nullptr); }
};

TEST_F(RandomScript, LeavesSoundBoxes)
{
    test::expectSoundScripts(120, firstFault);
}

TEST_F(RandomScript, DoesTheSameInNarrowLines)
{
    test::expectSoundScripts(200, firstDifference);
}

}
