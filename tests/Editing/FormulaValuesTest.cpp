// Formulas are built up by keys and templates, in wide and in narrow lines. Their value is that of the same
// steps done on plain numbers.
#include "FormulaValues.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "EditingScript.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

#include <random>

using namespace test;

namespace {

constexpr char const* SelectingKeys[] = {"Shift-Left", "Shift-Command-Left", "Shift-Home",
                                         "!ExpandSelection"};

constexpr int Nowhere = 1 << 20; // ends the sign of a single operand

class Building
{
public:
    Building(unsigned seed, double width, char const* form, bool hasNames)
        : random(seed), hasNames(hasNames),
          editor(nullptr, DefaultSheetStyle("Input", form), PointsToFixCoord(width))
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
        std::ranges::replace(keys, '#', char((hasNames ? FirstName : '0') + digit));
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
        if (!structure.needsSelection && !formula[last].isOpen && below(2) == 0) {
            // A fraction goes on with the quotient before it, and with its sign: -a/b/c.
            std::size_t first = last;
            while (&structure == Structures && first > 0 &&
                   (formula[first].sign == '/' || formula[first - 1].end >= Nowhere))
                --first;
            put(structure, first, last, false);
            return;
        }
        char const* const key = SelectingKeys[below(std::size(SelectingKeys))];
        const int start = formula[below(last + 1)].start;
        if (below(5) == 0)
            play("@:" + std::to_string(start) + ".5*2"); // a double click
        else
            for (int before = -1; left() > start && left() != before;) {
                before = left();
                play(key);
            }
        putAroundSelected(structure);
    }

    void typeOperand(char sign)
    {
        auto const& operand = TypedOperands[below(std::size(TypedOperands))];
        const int digit = 2 + int(below(8));
        int sum = left();
        bool isSummed = std::string_view("+-").find(sign) != std::string_view::npos && below(4) == 0;
        if (isSummed)
            play(below(2) == 0 ? R"(Escape "int" Escape)" : R"(Escape "sum" Escape Command-_ "k" Right)");
        int start = left();
        if ((sign == '*' || sign == '<' || formula.empty()) && below(4) == 0) {
            play(R"("-")");
            formula.push_back({sign, isSummed, -1, sum, start, Nowhere});
            sign = '*';
            isSummed = false;
            sum = start = left();
        }
        play(operand.keys, digit);
        formula.push_back({sign, isSummed, operand.value(digit), sum, start, left(), operand.isOpen});
    }

    // When whole operands are.
    void putAroundSelected(Structure const& structure)
    {
        const auto first = std::ranges::find_if(formula, [this](Operand const& each) {
            return each.start == left() || each.sum == left() ||
                   (each.sum == left() + 1 && &each != formula.data()); // with its sign
        });
        const auto last = std::ranges::find(formula, right(), &Operand::end);
        if (first != formula.end() && last != formula.end() && first <= last)
            put(structure, std::size_t(first - formula.begin()), std::size_t(last - formula.begin()),
                first->start != left(), first->sum > left());
    }

    // What is selected goes into it whole, and is one operand from then on.
    void put(Structure const& structure, std::size_t first, std::size_t last, bool takesSum,
             bool takesSign = false)
    {
        const int digit = 2 + int(below(8)), length = editor.root().characterCount, place = formula[last].end;
        play(structure.keys, digit);
        const int grown = editor.root().characterCount - length;
        std::vector<Operand> taken(formula.begin() + std::ptrdiff_t(first),
                                   formula.begin() + std::ptrdiff_t(last) + 1);
        Operand& whole = formula[first];
        taken[0].isSummed &= takesSum;
        whole.isSummed &= !takesSum;
        if (takesSign)
            test::takeSign(whole, taken);
        whole.value = structure.value(valueOf(taken), digit);
        whole.end = place;
        whole.isOpen = false;
        formula.erase(formula.begin() + std::ptrdiff_t(first) + 1,
                      formula.begin() + std::ptrdiff_t(last) + 1);
        for (Operand& each : formula)
            for (int* const edge : {&each.sum, &each.start, &each.end})
                *edge += *edge >= place ? grown : 0;
    }

    std::mt19937 random;
    const bool hasNames;
    FormulaEditor editor;
    std::vector<Operand> formula;
    std::string played;
};

TEST(FormulaValues, AreThoseOfTheStepsThatBuiltThem)
{
    for (unsigned seed = 0; seed < 30; ++seed)
        for (const double width : {40.0, 100000.0})
            for (char const* const form : {"StandardForm", "TraditionalForm"})
                EXPECT_EQ(Building(seed, width, form, seed % 2).firstFault(), "")
                    << "seed " << seed << ", width " << width << form;
}

}
