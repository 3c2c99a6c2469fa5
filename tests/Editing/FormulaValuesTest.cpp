// Formulas are built up by keys and templates, in wide and in narrow lines. Their value is that of the same
// steps done on plain numbers.
#include "Boxes/BoxTree.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "EditingScript.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numeric>
#include <random>
#include <span>

namespace {

// What is no arithmetic comes to something else for each name: a norm, an index, a call.
double some(std::string_view name, double value, double other = 0)
{
    const double mark = std::accumulate(name.begin(), name.end(), 0.0) / 1000;
    return (1 + mark) * value + 0.7 * other + 3 * mark;
}

double valueOf(Box const& box);

double valueOfRow(Box const& row)
{
    const int count = row.childCount();
    const auto sign = [&](int i) { return ToUTF8(StripAdminBoxes(row.child(i))->characters()); };
    const auto isOneOf = [&](int i, std::string_view signs) {
        return !sign(i).empty() && signs.find(sign(i)) != signs.npos;
    };
    if (count == 3 && sign(0) == "(")
        return valueOf(*row.child(1));
    if (count == 3 && isOneOf(0, "|| ⌊"))
        return some(sign(0), valueOf(*row.child(1)));
    if (count == 4 && sign(0) == "f")
        return some("f", valueOf(*row.child(2)));
    if (count == 2 && isOneOf(1, "! '"))
        return some(sign(1), valueOf(*row.child(0)));
    if (count == 2 && row.child(0)->getLexInfo()->marked)
        return some("sum", valueOf(*row.child(1)));
    const int first = sign(0) == "-";
    double value = valueOf(*row.child(first)) * (first ? -1 : 1);
    for (int i = first + 1; i + 1 < count; i += 2) {
        const double next = valueOf(*row.child(i + 1));
        value = sign(i) == "+"   ? value + next
                : sign(i) == "-" ? value - next
                : sign(i) == "/" ? value / next
                : sign(i) == "<" ? some("<", value, next)
                                 : value * next;
    }
    return value;
}

double valueOf(Box const& around)
{
    Box const& box = *StripAdminBoxes(&around);
    const auto part = [&](int i) { return valueOf(*box.child(i)); };
    switch (box.typeNumber()) {
    case BoxTypeNumber::RowBox:
        return valueOfRow(box);
    case BoxTypeNumber::FractionBox:
        return part(0) / part(1);
    case BoxTypeNumber::SuperscriptBox:
        return std::pow(part(0), part(1));
    case BoxTypeNumber::SubsuperscriptBox:
        return some("SubscriptBox", std::pow(part(0), part(2)), part(1)); // typed one behind the other
    case BoxTypeNumber::SqrtBox:
        return std::sqrt(part(0));
    default:
        break;
    }
    if (box.childCount() == 0)
        return std::strtod(ToUTF8(box.characters()).c_str(), nullptr);
    double value = part(0);
    for (int i = 1; i < box.childCount(); ++i)
        value = some(box.type().name, value, part(i));
    return value;
}

// The formula that is meant: operands, each with the sign before it.
struct Operand
{
    char sign;
    bool isSummed; // by a large sign that takes the whole product
    double value;
    int sum, start, end; // where they begin and end in the boxes
};

// Without the sign that connects it with what stands before.
double valueOf(std::span<Operand const> formula)
{
    for (std::string_view const signs : {"<", "+-", "*/ "}) {
        if (signs == "*/ " && formula[0].isSummed) {
            std::vector<Operand> product(formula.begin(), formula.end());
            product[0].isSummed = false;
            return some("sum", valueOf(product));
        }
        for (std::size_t i = formula.size(); i-- > 1;) {
            if (signs.find(formula[i].sign) == signs.npos)
                continue;
            const double left = valueOf(formula.first(i)), right = valueOf(formula.subspan(i));
            switch (formula[i].sign) {
            case '<':
                return some("<", left, right);
            case '+':
                return left + right;
            case '-':
                return left - right;
            case '/':
                return left / right;
            default:
                return left * right;
            }
        }
    }
    return formula[0].value;
}

// Typed behind a sign; "#" is a digit.
constexpr struct
{
    char const* keys;
    double (*value)(double digit);
} TypedOperands[] = {
    {R"("#")", [](double digit) { return digit; }},
    {R"("|#|")", [](double digit) { return some("|", digit); }},
    {R"("||#||")", [](double digit) { return some("||", digit); }},
    {R"("|-#|")", [](double digit) { return some("|", -digit); }},
    {R"("⌊#⌋")", [](double digit) { return some("⌊", digit); }},
    {R"("f[#]")", [](double digit) { return some("f", digit); }},
    {R"("f[#-1]")", [](double digit) { return some("f", digit - 1); }},
    {R"("#!")", [](double digit) { return some("!", digit); }},
    {"\"(#+1)\"", [](double digit) { return digit + 1; }},
};

// Around what is selected, or the last operand where nothing is.
struct Structure
{
    char const* keys;
    double (*value)(double value, double digit);
    bool needsSelection = false;
};

constexpr Structure Structures[] = {
    {R"(Command-/ "#")", [](double value, double digit) { return value / digit; }},
    {R"(Command-^ "2")", [](double value, double) { return value * value; }},
    {R"(Command-_ "#")", [](double value, double digit) { return some("SubscriptBox", value, digit); }},
    {R"(Command-& "#")", [](double value, double digit) { return some("OverscriptBox", value, digit); }},
    {R"(Command-$ "#")", [](double value, double digit) { return some("UnderscriptBox", value, digit); }},
    {R"(Command-' "#")", [](double value, double digit) { return some("GridBox", value, digit); }},
    {R"(Command-|)", [](double value, double) { return std::sqrt(value); }, true},
    {R"(!CellParenthesize)", [](double value, double) { return value; }, true},
};

constexpr char const* SelectingKeys[] = {"Shift-Left", "Shift-Command-Left", "Shift-Home",
                                         "!ExpandSelection"};

class Building
{
public:
    Building(unsigned seed, double width) : random(seed), editor(nullptr, nullptr, PointsToFixCoord(width))
    {
        typeOperand('+');
    }

    // What was played and came of it when that is wrong.
    std::string firstFault()
    {
        for (int i = 0; i < 8; ++i) {
            step();
            const double expected = valueOf(formula), value = valueOf(*editor.root().content());
            if (!std::isfinite(expected) || std::abs(expected) > 1e9 || std::abs(expected) < 1e-3)
                break;
            if (!(std::abs(value - expected) <= 1e-6 * std::abs(expected)))
                return played + "\ngives " + test::editorText(editor) + " = " + std::to_string(value) +
                       ", not " + std::to_string(expected);
        }
        return {};
    }

private:
    std::size_t below(std::size_t count) { return random() % count; }
    int left() { return editor.selection().left(); }
    int right() { return editor.selection().last(); }

    void play(std::string keys, int digit = 0)
    {
        std::ranges::replace(keys, '#', char('0' + digit));
        FormulaPlayer(editor).play(keys);
        played += keys + ' ';
    }

    void step()
    {
        play("!MoveCellEnd");
        if (below(2) == 0) {
            const char sign = "+-+-*/ <"[below(8)];
            play(std::string{'"', sign, '"'});
            typeOperand(sign);
            return;
        }
        Structure const& structure = Structures[below(std::size(Structures))];
        const std::size_t last = below(formula.size());
        while (left() > formula[last].end)
            play("Left");
        if (left() != formula[last].end)
            return;
        if (!structure.needsSelection && below(2) == 0) {
            // A fraction goes on with the quotient before it: a/b/c.
            std::size_t first = last;
            while (&structure == Structures && formula[first].sign == '/')
                --first;
            put(structure, first, last, false);
            return;
        }
        char const* const key = SelectingKeys[below(std::size(SelectingKeys))];
        const int start = formula[below(last + 1)].start;
        for (int before = -1; left() > start && left() != before;) {
            before = left();
            play(key);
        }
        putAroundSelected(structure);
    }

    void typeOperand(char sign)
    {
        auto const& operand = TypedOperands[below(std::size(TypedOperands))];
        const int digit = 2 + int(below(8)), sum = left();
        const bool isSummed = std::string_view("+-").find(sign) != std::string_view::npos && below(4) == 0;
        if (isSummed)
            play(R"(Escape "sum" Escape Command-_ "k" Right)");
        const int start = left();
        play(operand.keys, digit);
        formula.push_back({sign, isSummed, operand.value(digit), sum, start, left()});
    }

    // When whole operands are.
    void putAroundSelected(Structure const& structure)
    {
        const auto first = std::ranges::find_if(
            formula, [this](Operand const& each) { return each.sum == left() || each.start == left(); });
        const auto last = std::ranges::find(formula, right(), &Operand::end);
        if (first != formula.end() && last != formula.end() && first <= last)
            put(structure, std::size_t(first - formula.begin()), std::size_t(last - formula.begin()),
                first->sum == left());
    }

    // What is selected goes into it whole, and is one operand from then on.
    void put(Structure const& structure, std::size_t first, std::size_t last, bool takesSum)
    {
        const int digit = 2 + int(below(8)), length = editor.root().nChars, place = formula[last].end;
        play(structure.keys, digit);
        const int grown = editor.root().nChars - length;
        std::vector<Operand> taken(formula.begin() + std::ptrdiff_t(first),
                                   formula.begin() + std::ptrdiff_t(last) + 1);
        Operand& whole = formula[first];
        taken[0].isSummed &= takesSum;
        whole.isSummed &= !takesSum;
        whole.value = structure.value(valueOf(taken), digit);
        whole.end = place;
        formula.erase(formula.begin() + std::ptrdiff_t(first) + 1,
                      formula.begin() + std::ptrdiff_t(last) + 1);
        for (Operand& each : formula)
            for (int* const edge : {&each.sum, &each.start, &each.end})
                *edge += *edge >= place ? grown : 0;
    }

    std::mt19937 random;
    FormulaEditor editor;
    std::vector<Operand> formula;
    std::string played;
};

TEST(FormulaValues, AreThoseOfTheStepsThatBuiltThem)
{
    const char* const seeds = std::getenv("SEEDS");
    for (unsigned seed = 0; seed < (seeds ? unsigned(std::atoi(seeds)) : 400); ++seed)
        for (const double width : {40.0, 100000.0})
            EXPECT_EQ(Building(seed, width).firstFault(), "") << "seed " << seed << ", width " << width;
}

}
