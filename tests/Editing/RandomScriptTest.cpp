// Random scripts of keys, clicks and commands on formulas. Whatever somebody does, the boxes stay in order
// and read back as written, what was not deleted is still there, and Undo brings back what was before.
#include "RandomScript.h"
#include "Boxes/BoxTree.h"
#include "Editing/EditingActions.h"
#include "EditingScript.h"
#include "Support/BoxText.h"
#include "Support/FailedAssertions.h"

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

Effect effectOf(std::string const& step, Selection const& selection)
{
    if (step.find(':') != step.npos)
        return Effect::LeavesBoxes;
    if (step.front() != '!')
        return selection.isCursor() ? Effect::KeepsLetters : Effect::Deletes;
    const NMenuCommand command = CommandNumberFromName(step.substr(1, step.find('*') - 1));
    if (IsMovementCommand(command) || IsSelectionCommand(command))
        return Effect::LeavesBoxes;
    const bool types = command == NMenuCommand::Linebreak || command == NMenuCommand::Tab ||
                       command == NMenuCommand::ShortNameDelimiter;
    const bool deletes = command == NMenuCommand::Undo || command == NMenuCommand::ReplaceParent ||
                         (types && selection.isRange()) ||
                         (command >= NMenuCommand::DeletePrevious && command <= NMenuCommand::DeleteCellEnd);
    return deletes ? Effect::Deletes : Effect::KeepsLetters;
}

std::u16string lettersOf(FormulaEditor& editor)
{
    std::u16string letters;
    for (Box* box = &editor.root(); box; box = BoxNextInTree(box))
        for (const Unicode c : box->children().empty() ? box->characters() : std::u16string_view())
            if (c < 0x80 && std::isalnum(c))
                letters += c;
    std::ranges::sort(letters);
    return letters;
}

std::string faultsOf(FormulaEditor& editor)
{
    std::string faults = test::takeFailedAssertions() + CheckBoxTree(editor.root(), BoxState::LaidOut);
    Selection const& selection = editor.selection();
    if (selection.type <= SelectNone || selection.left() < 0 || selection.left() > selection.last() ||
        selection.last() > editor.root().nChars)
        faults += "the selection is lost\n";
    Box const& content = *editor.root().content();
    const std::string boxes = test::expressionText(content);
    const std::string readBack = test::expressionText(*test::boxFromText(test::boxText(content)));
    if (readBack != boxes)
        faults += boxes + "\n    reads back as " + readBack + '\n';
    return faults;
}

// What Undo should bring back.
class ExpectedUndo
{
public:
    void note(std::string const& step, Effect effect, std::string const& before)
    {
        if (step.find(':') != step.npos) {
            isRunOpen = false;
        } else if (step != "!Undo" && effect != Effect::LeavesBoxes && !isRunOpen) {
            recorded = before;
            isRunOpen = true;
        }
    }
    // Answers what should be there now.
    std::string take(std::string const& before)
    {
        isRunOpen = false;
        return std::exchange(recorded, std::nullopt).value_or(before);
    }

private:
    std::optional<std::string> recorded;
    bool isRunOpen = false;
};

// What is wrong after the first step that leaves something wrong, which is then the script's last one.
std::string firstFault(char const* formula, test::Script& script)
{
    FormulaEditor editor(ReadFormula(formula, DefaultSheetStyle("Input")));
    std::string lastContent = test::expressionText(editor.root());
    ExpectedUndo undo;
    for (std::size_t i = 0; i < script.size(); ++i) {
        const Effect effect = effectOf(script[i], editor.selection());
        const std::u16string letters = lettersOf(editor);
        undo.note(script[i], effect, lastContent);
        test::EditingScript(editor).run(script[i]);
        std::string faults = faultsOf(editor);
        const std::string content = test::expressionText(editor.root());
        if (effect == Effect::LeavesBoxes && content != lastContent)
            faults += "the boxes have changed\n";
        if (effect == Effect::KeepsLetters && !std::ranges::includes(lettersOf(editor), letters))
            faults += "something is lost\n";
        if (script[i] == "!Undo" && content != undo.take(lastContent))
            faults += "Undo brings back something else\n";
        if (!faults.empty()) {
            script.resize(i + 1);
            return faults + "    from " + lastContent + "\n    to " + content + '\n';
        }
        lastContent = content;
    }
    return {};
}

class RandomScript : public testing::TestWithParam<char const*>
{
protected:
    static void SetUpTestSuite()
    {
        test::loadBoxes();
        test::gatherFailedAssertions();
    }
    static void TearDownTestSuite() { FESetAssertionReporter(nullptr); }
};

TEST_P(RandomScript, LeavesSoundBoxes)
{
    test::expectSoundScripts(GetParam(), 20, firstFault);
}

INSTANTIATE_TEST_SUITE_P(Editing, RandomScript, testing::ValuesIn(test::RandomScriptFormulas));

}
