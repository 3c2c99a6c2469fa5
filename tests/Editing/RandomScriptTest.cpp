// Random scripts of keys, clicks and commands on formulas. Whatever somebody does, the boxes stay in order
// and read back as written, what was not deleted is still there, and Undo brings back what was before. A
// script that fails is shown as short as it can be made, to become a case of a fixture.
#include "Boxes/BoxTree.h"
#include "Editing/EditingActions.h"
#include "EditingScript.h"
#include "Support/BoxText.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <optional>
#include <random>

namespace {

using Script = std::vector<std::string>;

Script randomScript(unsigned seed)
{
    static const std::vector<std::string> commands = [] {
        std::vector<std::string> names;
        for (int number = int(NMenuCommand::InsertChar); number <= int(NMenuCommand::Dump); ++number)
            if (FindEditingAction(NMenuCommand(number)))
                names.push_back(std::string("!") + CommandName(NMenuCommand(number)));
        names.insert(names.end(),
                     {"!CellBalance", "!CellBrace", "!CellBracket", "!CellParenthesize", "!CellUnbracket"});
        return names;
    }();
    constexpr std::string_view typed = "abx12+-*/^=()[]{}, ;.!'_&%<>|@#";

    std::mt19937 random(seed);
    const auto below = [&random](std::size_t limit) { return std::size_t(random() % limit); };
    const auto place = [below] { return std::to_string(below(80)) + ',' + std::to_string(below(40)); };
    Script script;
    while (script.size() < 40) {
        const std::size_t kind = below(16);
        if (kind == 0)
            script.push_back("!Undo");
        else if (kind == 1)
            script.push_back((below(3) ? "click:" : "Shift-click:") + place() + (below(3) ? "" : "*2"));
        else if (kind == 2)
            script.push_back("drag:" + place() + '-' + place() + (below(3) ? "" : "*2"));
        else if (kind == 3)
            script.push_back("Shift-\"");
        else if (kind < 8)
            script.push_back(std::string("\"") + typed[below(typed.size())] + '"');
        else
            script.push_back(commands[below(commands.size())] + (below(8) ? "" : "*3"));
    }
    return script;
}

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
    const bool deletes = command == NMenuCommand::Undo || (types && selection.isRange()) ||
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

std::string failedAssertions;

std::string faultsOf(FormulaEditor& editor)
{
    std::string faults = std::exchange(failedAssertions, {}) + CheckBoxTree(editor.root(), BoxState::LaidOut);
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
std::string firstFault(char const* formula, Script& script)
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

// Leaves out every step without which something is wrong too.
std::string shortenedFault(char const* formula, Script script)
{
    std::string faults = firstFault(formula, script);
    for (std::size_t i = script.size(); i-- > 0;) {
        Script shorter = script;
        shorter.erase(shorter.begin() + std::ptrdiff_t(i));
        if (std::string others = firstFault(formula, shorter); !others.empty()) {
            script = std::move(shorter);
            faults = std::move(others);
            i = std::min(i, script.size());
        }
    }
    std::string text = std::string(": ") + formula + '\n';
    for (std::string const& step : script)
        text += step + ' ';
    return text + '\n' + faults;
}

class RandomScript : public testing::TestWithParam<char const*>
{
protected:
    static void SetUpTestSuite()
    {
        test::loadBoxes();
        FESetAssertionReporter([](FEAssertionFailure const& failure) {
            failedAssertions += std::string(failure.expression) + " failed\n";
        });
    }
    static void TearDownTestSuite() { FESetAssertionReporter(nullptr); }
};

TEST_P(RandomScript, LeavesSoundBoxes)
{
    char const* const wanted = std::getenv("SCRIPTS"); // for a longer search
    const unsigned scripts = wanted ? unsigned(std::atoi(wanted)) : 20;
    for (unsigned seed = 0; seed < scripts; ++seed) {
        Script script = randomScript(seed);
        if (!firstFault(GetParam(), script).empty())
            ADD_FAILURE() << "seed " << seed << '\n' << shortenedFault(GetParam(), script);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Editing, RandomScript,
    testing::Values(
        "", "a+b", "f[x,{y,z}]==\"text\"", "FractionBox[\"a\", SqrtBox[\"x\"]]",
        R"(RowBox[{SubsuperscriptBox["x", "i", "2"], "+", UnderoverscriptBox["y", "j", "n"]}])",
        R"-(RowBox[{"m", "=", RowBox[{"(", GridBox[{{"a", "b"}, {"c", "d"}}], ")"}]}])-",
        R"(RowBox[{StyleBox["a", FontSize -> 20], "+", FrameBox["b"], "+", RadicalBox["c", "3"]}])"));

}
