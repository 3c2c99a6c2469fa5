// A formula is the same whether it is typed from one end to the other, or with an operand left out that is
// put in afterwards.
#include "Boxes/BoxTree.h"
#include "Editing/Actions/ActionSteps.h"
#include "EditingScript.h"
#include "Options/CommandNumbers.h"
#include "Support/BoxText.h"
#include "Support/FailedAssertions.h"
#include "Support/FirstBox.h"

#include <random>

namespace {

// The keys for a formula, and where each operand lies among them.
class TypedFormula
{
public:
    explicit TypedFormula(unsigned seed) : random(seed) { addExpression(2); }

    struct Operand
    {
        std::size_t first, last;
    };
    std::vector<std::string> keys;
    std::vector<Operand> operands;

private:
    void addExpression(int depth)
    {
        constexpr char const* operators[] = {"+", "-", "*", "==", "/", " ", "->", "&&", "@"};
        addOperand(depth);
        for (unsigned more = random() % 3; more > 0; --more) {
            type(operators[random() % std::size(operators)]);
            addOperand(depth);
        }
    }

    void addOperand(int depth)
    {
        const std::size_t first = keys.size();
        addContent(depth);
        operands.push_back({first, keys.size()});
    }

    // "#" stands for a name or a number, "@" for anything; what else is no key is typed.
    void addContent(int depth)
    {
        constexpr char const* names[] = {"a", "b", "x", "12", "7", "name", "n"};
        using Steps = std::vector<char const*>;
        static const Steps shapes[] = {{"#"},
                                       {"#", "Command-^", "@", "Right"},
                                       {"#", "Command-_", "@", "Right"},
                                       {"#", "Command-/", "@", "Right"},
                                       {"Command-|", "@", "Right"},
                                       {"(", "@", ")"},
                                       {"{", "@", ",", "@", "}"},
                                       {"f[", "@", ",", "@", "]"},
                                       {"(", "@", ")", "Command-^", "#", "Right"},
                                       {"f[", "@", "]", "Command-_", "#", "Right"},
                                       {"Shift-\"", "text", "Shift-\""},
                                       {"Escape", "nabla", "Escape", "Command-^", "2", "Right", "#"},
                                       {"|", "#", "+", "#", "|", "Command-^", "2", "Right"}};
        for (char const* const step : shapes[depth > 0 ? random() % std::size(shapes) : 0]) {
            const std::string_view key = step;
            if (key == "@")
                addExpression(depth - 1);
            else if (key == "#")
                type(names[random() % std::size(names)]);
            else if (key.size() > 4 && std::isupper(key.front()))
                keys.emplace_back(key);
            else
                type(step);
        }
    }
    void type(std::string const& text) { keys.push_back('"' + text + '"'); }

    std::mt19937 random;
};

void press(FormulaEditor& editor, std::span<std::string const> keys)
{
    for (std::string const& key : keys)
        FormulaPlayer(editor).play(key);
}

std::string contentOf(FormulaEditor& editor)
{
    return test::expressionText(*editor.root().content());
}

int placeOf(Box& root, Unicode sign)
{
    for (Box* box = &root; box; box = test::nextBox(box))
        if (const std::size_t at = box->characters().find(sign);
            box->childCount() == 0 && at != std::u16string_view::npos)
            return box->characterOffsetInAncestor(&root) + int(at);
    return -1;
}

// While a string is open all behind it is text, where scripts stand on one character or name. Closed again,
// f@a² is read as it looks, with a² as what f is called with; nothing shows that f@a was squared.
bool losesCall(TypedFormula const& formula, TypedFormula::Operand const& operand)
{
    const std::span<std::string const> typed =
        std::span(formula.keys).subspan(operand.first, operand.last - operand.first);
    if (std::ranges::find(typed, "Shift-\"") == typed.end())
        return false;
    for (std::size_t i = operand.last; i + 2 < formula.keys.size(); ++i)
        if (formula.keys[i] == "\"@\"" && formula.keys[i + 2] == "Command-^")
            return true;
    return false;
}

TEST(TypingOrder, MakesNoDifference)
{
    test::gatherFailedAssertions();
    char const* const wanted = std::getenv("SCRIPTS");
    const unsigned count = wanted ? unsigned(std::atoi(wanted)) : 40;
    for (unsigned seed = 0; seed < count; ++seed) {
        const TypedFormula formula(seed);
        const std::span<std::string const> keys = formula.keys;
        FormulaEditor atOnce;
        press(atOnce, keys);
        for (TypedFormula::Operand const& operand : formula.operands) {
            if (losesCall(formula, operand))
                continue;
            auto const& [first, last] = operand;
            FormulaEditor editor;
            press(editor, keys.first(first));
            editor.typeText(u"ω");
            press(editor, keys.subspan(last));
            const std::string without = test::editorText(editor);
            const int place = placeOf(editor.root(), u'ω');
            editor.selection().setRange(place, place + 1);
            SettleSelection(editor.selection(), RetryNearest);
            editor.doCommand(CommandOrOption::DeletePrevious);
            press(editor, keys.subspan(first, last - first));
            const std::string faults = test::takeFailedAssertions();
            if (contentOf(editor) == contentOf(atOnce) && faults.empty())
                continue;
            std::string typed;
            for (std::string const& key : keys.subspan(first, last - first))
                typed += key + ' ';
            ADD_FAILURE() << "seed " << seed << "\n    " << without << "\n    with " << typed << "\n    is "
                          << test::editorText(editor) << "\n    not " << test::editorText(atOnce) << '\n'
                          << faults;
            break;
        }
    }
    SetAssertionReporter(nullptr);
}

}
