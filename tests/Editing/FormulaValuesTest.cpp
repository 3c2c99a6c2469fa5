// Formulas are built up by keys and templates, in wide and in narrow lines. Their value is that of the same
// steps done on plain numbers.
#include "Boxes/BoxTree.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/Actions/Templates.h"
#include "EditingScript.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

double valueOf(Box const& box);

double valueOfRow(Box const& row)
{
    const auto sign = [&](int i) { return ToUTF8(StripAdminBoxes(row.child(i))->characters()); };
    if (sign(0) == "(")
        return row.childCount() == 3 ? valueOf(*row.child(1)) : NAN;
    const int first = sign(0) == "-";
    double value = valueOf(*row.child(first)) * (first ? -1 : 1);
    for (int i = first + 1; i + 1 < row.childCount(); i += 2) {
        const double next = valueOf(*row.child(i + 1));
        value = sign(i) == "+"   ? value + next
                : sign(i) == "-" ? value - next
                : sign(i) == "/" ? value / next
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
    case BoxTypeNumber::SqrtBox:
        return std::sqrt(part(0));
    default:
        return std::strtod(ToUTF8(box.characters()).c_str(), nullptr);
    }
}

struct Step
{
    char const* keys;      // "#" is a digit
    char const* template_; // after the keys
    double (*effect)(double value, double digit);
};

constexpr Step Steps[] = {
    {R"(!MoveCellEnd "+#")", nullptr, [](double value, double digit) { return value + digit; }},
    {R"(!MoveCellEnd "-#")", nullptr, [](double value, double digit) { return value - digit; }},
    {R"(!MoveCellBeginning "#+")", nullptr, [](double value, double digit) { return digit + value; }},
    {R"(!SelectAll Command-/ "#")", nullptr, [](double value, double digit) { return value / digit; }},
    {R"(!SelectAll Command-/ "#" Right "+#")", nullptr,
     [](double value, double digit) { return value / digit + digit; }},
    {R"(!SelectAll Command-^ "2")", nullptr, [](double value, double) { return value * value; }},
    {R"(!SelectAll !CellParenthesize !MoveCellEnd "*#")", nullptr,
     [](double value, double digit) { return value * digit; }},
    {R"(!MoveCellBeginning "#*" !SelectCellEnd Command-/ Backspace)", nullptr,
     [](double value, double digit) { return digit * value; }},
    {"!SelectAll", R"(FractionBox["#","\[SelectionPlaceholder]"])",
     [](double value, double digit) { return digit / value; }},
    {"!SelectAll", R"(SuperscriptBox["\[SelectionPlaceholder]","2"])",
     [](double value, double) { return value * value; }},
    {"!SelectAll", R"(SqrtBox[SuperscriptBox["\[SelectionPlaceholder]","2"]])",
     [](double value, double) { return std::abs(value); }},
};

std::string withDigit(std::string text, int digit)
{
    std::ranges::replace(text, '#', char('0' + digit));
    return text;
}

std::string firstWrongStep(unsigned seed, double width)
{
    std::mt19937 random(seed);
    FormulaEditor editor(nullptr, nullptr, PointsToFixCoord(width));
    double expected = double(1 + random() % 9);
    FormulaPlayer(editor).play('"' + std::to_string(int(expected)) + '"');
    std::string played = std::to_string(int(expected));
    for (int i = 0; i < 8; ++i) {
        Step const& step = Steps[random() % std::size(Steps)];
        const int digit = 2 + int(random() % 8);
        FormulaPlayer(editor).play(withDigit(step.keys, digit));
        if (step.template_)
            SubstituteIntoTemplate(editor.selection(),
                                   ReadFormula(withDigit(step.template_, digit), DefaultSheetStyle("Input")));
        expected = step.effect(expected, digit);
        played +=
            ' ' + withDigit(step.keys, digit) + ' ' + withDigit(step.template_ ? step.template_ : "", digit);
        if (!std::isfinite(expected) || std::abs(expected) > 1e30 || std::abs(expected) < 1e-3)
            break;
        const double value = valueOf(*editor.root().content());
        if (!(std::abs(value - expected) <= 1e-6 * std::abs(expected)))
            return played + "\ngives " + test::editorText(editor) + " = " + std::to_string(value) + ", not " +
                   std::to_string(expected);
    }
    return {};
}

TEST(FormulaValues, AreThoseOfTheStepsThatBuiltThem)
{
    for (unsigned seed = 0; seed < 400; ++seed)
        for (const double width : {40.0, 100000.0})
            EXPECT_EQ(firstWrongStep(seed, width), "") << "seed " << seed << ", width " << width;
}

}
