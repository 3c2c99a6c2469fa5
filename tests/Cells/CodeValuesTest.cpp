// Inputs in other languages are texts with formulas in them. Whatever keys build them up, what shows is worth
// what is meant.
#include "Boxes/BoxMakers.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Cells/CellScope.h"
#include "Editing/FormulaValues.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/TreeText.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/NotebookScript.h"
#include "Text/StyledText.h"
#include "Text/TextObject.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// All of it as one formula, with what closes it.
BoxSlot shownIn(Cell& cell, std::u16string_view end)
{
    CellContent& content = CellScope(cell).shown();
    StyledText* const text = content.styledText();
    std::vector<BoxSlot> parts;
    for (int i = 0, next = 0; i < text->length(); i = next) {
        next = i + 1;
        if (TextObject* const object = text->objectAt(i)) {
            parts.push_back(CellScope(object->cell()->cell()).shown().asBoxes());
            continue;
        }
        while (next < text->length() && !text->objectAt(next))
            ++next;
        parts.push_back(CreateBoxFromText(text->text(i, next), cell.style(), true));
    }
    if (!end.empty())
        parts.push_back(CreateBoxFromText(end, cell.style(), true));
    BoxSlot row = CreateBox(BoxTypeNumber::RowBox, parts);
    ReadRowsAgain(row, cell.style());
    return row;
}

void takeOtherLanguage(Notebook& notebook)
{
    notebook.setOwnStyle(SetCellStyleString(
        SetCellStyleBool(notebook.ownStyle(), StyleOption::TraditionalFunctionNotation, true),
        StyleOption::CommonDefaultFormatTypesInput, "TextForm"));
}

std::string firstFault(unsigned seed, bool isOtherLanguage)
{
    std::mt19937 random(seed);
    const auto below = [&](std::size_t count) { return random() % count; };
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Input"])");
    if (isOtherLanguage)
        takeOtherLanguage(*notebook);
    std::string played = "@1 ";
    test::runNotebookSteps(*notebook, played);
    const auto play = [&](std::string keys, int digit = 0) {
        std::ranges::replace(keys, '#', char((seed % 2 ? '0' : test::FirstName) + digit));
        played += keys + ' ';
        test::runNotebookSteps(*notebook, keys);
    };
    const bool isInBracket = seed % 3 == 0; // which is still open
    if (isInBracket)
        play(R"("3*(")");
    std::vector<test::Operand> formula;
    for (int i = 0; i < 6; ++i) {
        const int digit = 2 + int(below(8));
        test::Structure const& structure = test::Structures[below(std::size(test::Structures))];
        if (formula.empty() || below(2) == 0) {
            const char sign = formula.empty() ? '+' : "+-*/"[below(4)];
            auto const& operand = test::TypedOperands[below(std::size(test::TypedOperands))];
            if (operand.isOpen || std::string_view(operand.keys).find('\'') != std::string_view::npos)
                continue; // no code has integrals, and a quote begins a string
            if (!formula.empty())
                play(std::string{'"', sign, '"'});
            play(operand.keys, digit);
            const bool isText = std::string_view(operand.keys).find("Command") == std::string_view::npos;
            const int characters = isText ? int(FromUTF8(operand.keys).size()) - 2 : 0;
            formula.push_back({sign, false, operand.value(digit), 0, 0, characters});
        } else if (std::string_view(structure.keys) != "!CellParenthesize") {
            std::size_t first = formula.size() - 1;
            bool takesSign = false;
            while (&structure == test::Structures && formula[first].sign == '/')
                --first;
            if (below(2) == 0 && formula.back().end > 0) {
                int characters = formula[first = formula.size() - 1].end;
                while (first > 0 && formula[first - 1].end > 0 && below(2) == 0)
                    characters += 1 + formula[--first].end;
                takesSign = first > 0 && below(3) == 0;
                play("Shift-Left*" + std::to_string(characters + int(takesSign)));
            } else if (structure.needsSelection || below(3) == 0) {
                if (isInBracket)
                    continue;
                play("Shift-Home");
                first = 0;
            } else if (isInBracket && std::string_view(structure.keys).starts_with("Command-'")) {
                first = 0; // all that the bracket holds
            }
            play(structure.keys, digit);
            play("Right");
            std::vector<test::Operand> taken(formula.begin() + std::ptrdiff_t(first), formula.end());
            if (takesSign)
                test::takeSign(formula[first], taken);
            formula[first].value = structure.value(test::valueOf(taken), digit);
            formula.resize(first + 1);
            formula[first].end = 0;
        }
        const double expected = test::valueOf(formula) * (isInBracket ? 3 : 1);
        const BoxSlot shown = shownIn(*notebook->cells.at(0), isInBracket ? u")" : u"");
        const double value = test::valueOf(*shown);
        if (!std::isfinite(expected) || std::abs(expected) > 1e9 || std::abs(expected) < 1e-3)
            break;
        if (!(std::abs(value - expected) <= 1e-6 * std::abs(expected)))
            return played + "\ngives " + test::treeText(*shown) + " = " + std::to_string(value) + ", not " +
                   std::to_string(expected);
    }
    return {};
}

TEST(CodeValues, AreThoseOfTheStepsThatBuiltThem)
{
    for (unsigned seed = 0; seed < 60; ++seed)
        for (const bool isOtherLanguage : {false, true})
            EXPECT_EQ(firstFault(seed, isOtherLanguage), "") << "seed " << seed << isOtherLanguage;
}

}

// Their kernel writes the sign between the factors, which code among characters would lack.
TEST(CodeValues, ProductsInResultsStayFormulas)
{
    for (std::string const number : {"2.5`", "3.141592653589793`", "1.4142135623730951`*^-12"}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[BoxData[RowBox[{\"" + number +
                               R"(", " ", SuperscriptBox["x", "2"]}]], "Output"], Cell["", "Input"])");
        takeOtherLanguage(*notebook);
        EXPECT_EQ(test::runNotebookSteps(*notebook, R"(@1 Home Shift-End !Copy @2 "2*" !Paste)"), "");
        EXPECT_EQ(CellScope(*notebook->cells.at(1)).shown().inlineCells().size(), 1U) << number;
    }
}
