// Formulas are typed, pasted into each other, raised, divided, evaluated in place and put
// into other forms. Whatever is done, they have the number that the same steps give when each formula stands
// in brackets.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Support/Evaluating.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <random>

namespace {

constexpr double Unknown = std::numeric_limits<double>::quiet_NaN();

// Of numbers, and of the variables a, b and c.
double numberOf(ExprObject const& expression)
{
    if (expression.isNumber())
        return expression.realValue();
    if (expression.isSymbol()) {
        const std::string_view name = expression.text();
        return name == "a" ? 2.5 : name == "b" ? 3.25 : name == "c" ? 7.125 : Unknown;
    }
    std::vector<double> parts;
    for (int i = 1; i <= expression.length(); ++i)
        parts.push_back(numberOf(*expression.part(i)));
    const std::string_view head = expression.head()->text() ? expression.head()->text() : "";
    double result = head == "Times" ? 1 : 0;
    if (head == "Power" && parts.size() == 2)
        return std::pow(parts[0], parts[1]);
    if (head == "Rational" && parts.size() == 2)
        return parts[0] / parts[1];
    if (head == "Sqrt" && parts.size() == 1)
        return std::sqrt(parts[0]);
    if (head != "Plus" && head != "Times")
        return Unknown;
    for (const double part : parts)
        result = head == "Plus" ? result + part : result * part;
    return result;
}

double numberOf(std::string const& text)
{
    const ExprRef read = ParseStringToExpr(text);
    return read ? numberOf(*read) : Unknown;
}

// One that is typeset, and an input of text that it is pasted into.
class RandomFormula
{
public:
    explicit RandomFormula(unsigned seed) : random(seed)
    {
        notebook = test::makeNotebook("Cell[BoxData[\"\"], \"Input\"], Cell[\"\", \"Input\"]");
        typeset = *notebook->cells.first();
        text = *notebook->cells.last();
        plain = typed();
        play("\"" + plain + "\"");
    }

    void step()
    {
        switch (random() % 8) {
        case 0:
            play(selectAll() + " Command-/ \"3\" Right");
            plain = "(" + plain + ")/3";
            return;
        case 1:
            if (raised++ > 0)
                return;
            play(selectAll() + " Command-^ \"2\" Right");
            plain = "(" + plain + ")^2";
            return;
        case 2:
            return replacePart(*typeset);
        case 3:
            return cutAndPasteBack(*typeset);
        case 4:
            plain = pasteTyped(*typeset);
            return;
        default:
            play(selectAll() + " !Cut");
            plain = pasteAmongOthers();
        }
    }

    std::string pasteIntoText()
    {
        play(selectAll() + " !Copy");
        return pasteAmongOthers(*text);
    }

    // What is copied where it was typed takes the place of an operand, or of a term with its sign.
    std::string pasteTyped(Cell& cell)
    {
        const std::string copied = typed();
        play(cell, selectAll() + " \"" + copied + "\" " + selectAll() + " !Copy");
        const bool isTerm = random() % 2;
        const std::string first = operand(), connecting = isTerm ? pick({"+", "-"}) : sign(),
                          behind = sign() + operand();
        play(cell, selectAll() + " \"" + first + connecting + 'x' + behind + "\" Left*" +
                       std::to_string(behind.size()) + " Shift-Left*" + (isTerm ? '2' : '1') + " !Paste");
        return first + (isTerm ? "+" : connecting) + '(' + copied + ')' + behind;
    }

    void cutAndPasteBack(Cell& cell)
    {
        play(cell, "!MoveCellBeginning Right*" + std::to_string(random() % 8) + " Shift-Right*" +
                       std::to_string(1 + random() % 6));
        if (notebook->selection.type == NotebookSelection::Content &&
            !notebook->selection.content->range().isCaret())
            play(*notebook->selection.anchorCell, "!Cut !Paste");
    }

    // By what it gives or by another form of it: a part around some place, of a text what stands in brackets.
    void replacePart(Cell& cell)
    {
        play(cell, "!MoveCellBeginning Right*" + std::to_string(1 + random() % 12));
        Cell& inside = *notebook->selection.anchorCell; // a text may have formulas of its own
        play(inside, inside.type == CellType::Text ? "!CellBalance"
                                                   : "!ExpandSelection*" + std::to_string(1 + random() % 3));
        if (notebook->selection.type != NotebookSelection::Content)
            return; // further out is the whole cell
        if (std::string const form = pick({"", "InputForm", "StandardForm"}); form.empty()) {
            trace += "evaluate in place\n";
            EvaluateSelectedCells(*notebook, {.inPlace = true});
        } else {
            play(inside, "!SelectionConvert:" + form);
        }
        ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    }

    void check(Cell& cell, std::string const& wanted)
    {
        const CellScope scope(cell);
        const std::string shown = ToUTF8(scope.shown().asText(TextUse::Input));
        trace += "= " + shown + '\n';
        const double number = numberOf(wanted);
        if (std::abs(number) < 1e9) { // no division by what is nearly nothing
            EXPECT_NEAR(numberOf(shown), number, 1e-9 * std::max(1.0, std::abs(number)))
                << trace << "instead of " << wanted;
        }
    }

    LiveOwner<Notebook> notebook;
    LiveRef<Cell> typeset, text;
    std::string plain; // the same in brackets
    std::string trace;

private:
    std::string pick(std::initializer_list<char const*> list) { return list.begin()[random() % list.size()]; }
    std::string operand() { return pick({"a", "b", "c", "2", "5", "9", "b^2", "(a-2)", "a^-2"}); }
    std::string sign() { return pick({"+", "-", "*", "/"}); }
    std::string typed()
    {
        std::string typed = operand();
        for (unsigned count = random() % 3; count > 0; --count)
            typed += sign() + operand();
        return random() % 4 == 0 ? "-" + typed : typed;
    }
    static std::string selectAll() { return "!MoveCellBeginning !SelectCellEnd"; }

    void play(Cell& cell, std::string const& steps)
    {
        if (notebook->selection.anchorCell != &cell || notebook->selection.type != NotebookSelection::Content)
            SelectContent(*notebook, cell, 0, 0);
        trace += steps + '\n' + test::runNotebookSteps(*notebook, steps);
    }
    void play(std::string const& steps) { play(*typeset, steps); }

    // In the place of an operand, or behind or before an operator. In a text a fraction begins a formula, and
    // takes all of a quotient.
    std::string pasteAmongOthers(Cell& cell)
    {
        const std::string before = random() % 3 ? operand() + sign() : "";
        const std::string behind = random() % 3 ? sign() + operand() : "";
        const bool hasFraction = &cell == text.get() && !before.ends_with('/') && random() % 2;
        const std::string place = hasFraction ? "x\" Command-/ \"1\" Right \"" : "x";
        play(cell, selectAll() + " \"" + before + place + behind + "\"" +
                       (behind.empty() ? "" : " Left*" + std::to_string(behind.size())) +
                       " Shift-Left !Paste");
        return before + "(" + plain + ")" + behind;
    }
    std::string pasteAmongOthers() { return pasteAmongOthers(*typeset); }

    std::mt19937 random;
    int raised = 0;
};

}

TEST(FormulaValue, StaysWhateverIsDone)
{
    unsigned const start = std::getenv("SEED") ? unsigned(std::atoi(std::getenv("SEED"))) : 1;
    unsigned const rounds = std::getenv("ROUNDS") ? unsigned(std::atoi(std::getenv("ROUNDS"))) : 40;
    for (unsigned seed = start; seed < start + rounds && !testing::Test::HasFailure(); ++seed) {
        RandomFormula formula(seed);
        formula.trace = "SEED=" + std::to_string(seed) + '\n' + formula.trace;
        for (int count = 0; count < 5 && !testing::Test::HasFailure(); ++count) {
            formula.step();
            formula.check(*formula.typeset, formula.plain);
        }
        const std::string among = formula.pasteIntoText();
        formula.check(*formula.text, among);
        formula.replacePart(*formula.text);
        formula.check(*formula.text, among);
        const std::string typed = formula.pasteTyped(*formula.text);
        formula.check(*formula.text, typed);
        formula.cutAndPasteBack(*formula.text);
        formula.check(*formula.text, typed);
    }
}

TEST(FormulaValue, OfACallIsRaisedAndDividedWhole)
{
    struct
    {
        char const *keys, *value;
    } const cases[] = {
        {R"x("f(3)" Command-^ "2")x", "100"},
        {R"x("f(1)" Command-^ "2" Right "^3")x", "64"},
        {R"x("20/f(3)" Command-/ "2")x", "1"},
        {R"x("5-f(3)" Command-/ "2")x", "0"},
        {R"x("f(3)/f(1)" Command-/ "5")x", "1"},
        {R"x("f(f(1))" Command-^ "2" Right Command-/ "5")x", "5"},
        {R"x("g(x)=x+1;g(3)" Command-/ "2")x", "2"}, // what makes the function stands outside
        {R"x("ψ(x)=x+1;ψ(3)" Command-^ "2")x", "16"},
        {R"x("sin" Command-^ "2" Right "(f(0)-1)" Command-/ "5")x", "0"},
        {R"x("3cos^2(f(0)-1)" Command-/ "3")x", "1.`"},
        {R"x("log_2(64)" Command-/ "f(1)")x", "3"},
        {R"x("f(" Command-/ "6" Tab "2" Right ")")x", "10"}, // nothing stands there yet
        {R"x("f(3)/(" Command-/ "6" Tab "3" Right ")")x", "5"},
        {R"x("h(f(1)+1)" Command-^ "2")x", "9 h"}, // a factor, as in h(3)^2
    };
    for (auto const& each : cases) {
        const LiveOwner<Notebook> notebook =
            test::makeEvaluated(R"x(Cell[BoxData["f(x)=x^2+1;"], "Input"], Cell[BoxData[""], "Input"])x");
        SelectContent(*notebook, *notebook->cells.last(), 0, 0);
        test::runNotebookSteps(*notebook, each.keys);
        ASSERT_TRUE(test::evaluateAll(*notebook));
        EXPECT_EQ(ToUTF8(CellScope(*notebook->cells.last()).shown().asText(TextUse::Input)), each.value)
            << each.keys;
    }
}

TEST(FormulaValue, OfACallStaysWhenAPartIsEvaluated)
{
    struct
    {
        char const *formula, *value;
    } const cases[] = {{"f(1+1)^2", "25"},    {"20/f(1+2)^1", "2"},       {"3f(1+2) f(1)", "60"},
                       {"log_2(3+5)^2", "9"}, {"cos^2(1-1)^2/2", "0.5`"}, {"x(1+2)^2", "9 x"}};
    for (auto const& each : cases) {
        const std::string formula = each.formula;
        for (int wider = 1; wider < 6; ++wider) {
            const LiveOwner<Notebook> notebook =
                test::makeEvaluated(R"x(Cell[BoxData["f(x)=x^2+1;"], "Input"], Cell[BoxData[""], "Input"])x");
            SelectContent(*notebook, *notebook->cells.last(), 0, 0);
            test::runNotebookSteps(*notebook, '"' + formula + "\" Left*" +
                                                  std::to_string(formula.size() - formula.find(')')) +
                                                  " !ExpandSelection*" + std::to_string(wider));
            if (notebook->selection.type != NotebookSelection::Content)
                break; // further out is the whole cell
            EvaluateSelectedCells(*notebook, {.inPlace = true});
            ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
            const std::string left =
                ToUTF8(CellScope(*notebook->cells.last()).shown().asText(TextUse::Input));
            ASSERT_TRUE(test::evaluateAll(*notebook));
            EXPECT_EQ(ToUTF8(CellScope(*notebook->cells.last()).shown().asText(TextUse::Input)), each.value)
                << formula << " became " << left;
        }
    }
}
