// bench on contents
// Formulas: the room that they take, and the time of laying them out.
#include "Bench.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Options/GlobalStyles.h"
#include "Support/Boxes.h"
#include "Support/FirstBox.h"

#include <random>
#include <string>
#include <vector>

namespace {

// Formulas of about 70 atoms in 30 structures, always the same ones.
class FormulaMaker
{
public:
    std::string make()
    {
        structures = 30;
        return expression(0);
    }

private:
    std::string atom()
    {
        constexpr char letters[] = "abcdefghkmnpqrstuvwxyz0123456789";
        return std::string("\"") + letters[random() % (sizeof letters - 1)] + '"';
    }

    std::string expression(int depth)
    {
        constexpr char const* operators[] = {"+", "-", "="};
        std::string row = "RowBox[{" + term(depth);
        for (int more = 1 + int(random() % 2); more > 0; --more)
            row += std::string(", \"") + operators[random() % 3] + "\", " + term(depth);
        return row + "}]";
    }

    std::string term(int depth)
    {
        if (structures <= 0 || depth > 5)
            return atom();
        --structures;
        switch (random() % 6) {
        case 0:
            return "FractionBox[" + expression(depth + 1) + ", " + atom() + "]";
        case 1:
            return "SqrtBox[" + expression(depth + 1) + "]";
        case 2:
            return "SubscriptBox[" + atom() + ", " + atom() + "]";
        case 3:
            return "SuperscriptBox[" + atom() + ", " + expression(depth + 1) + "]";
        default:
            return "RowBox[{\"(\", " + expression(depth + 1) + ", \")\"}]";
        }
    }

    std::mt19937 random{7};
    int structures = 0;
};

BoxSlot boxesOf(std::string const& text)
{
    return ParseBoxText(std::u16string(text.begin(), text.end()));
}

int countAtoms(Box& box)
{
    int atoms = 0;
    for (Box* each = &box; each; each = test::nextBox(each))
        atoms += each->is(BoxFlag::Leaf);
    return atoms;
}

std::vector<BoxSlot> formulas(int count)
{
    FormulaMaker maker;
    std::vector<BoxSlot> all;
    for (int i = 0; i < count; ++i)
        all.push_back(boxesOf(maker.make()));
    return all;
}

void measureRoom(CellStyle* style)
{
    const std::vector<BoxSlot> warmUp = formulas(1);
    constexpr int count = 4000;
    const double before = bench::residentBytes();
    std::vector<BoxSlot> all = formulas(count);
    long atoms = 0;
    for (BoxSlot& formula : all) {
        FormatBox(formula, style);
        atoms += countAtoms(*formula);
    }
    bench::limit("bytes for an atom, with all that is around it",
                 (bench::residentBytes() - before) / double(atoms), 200, "");
}

void measureLayout(CellStyle* style)
{
    std::vector<BoxSlot> all = formulas(100);
    long atoms = 0;
    for (BoxSlot& formula : all) {
        FormatBox(formula, style);
        atoms += countAtoms(*formula);
    }
    const auto layOut = [&all, style] {
        for (BoxSlot& formula : all)
            FormatBox(formula, style);
    };
    const auto layOutAnew = [&all, layOut] {
        for (BoxSlot& formula : all)
            formula->setNeedsFormatRecursive();
        layOut();
    };
    bench::compare("an atom laid out again without changes, to all anew", 0.02, layOut, layOutAnew,
                   double(atoms));
}

}

int main()
{
    test::loadBoxes();
    CellStyle* const style = GetBaseCellStyle();
    measureRoom(style);
    measureLayout(style);
}
