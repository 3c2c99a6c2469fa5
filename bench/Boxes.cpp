// bench on boxes
// Formulas: the room that they take, and the time of laying them out.
#include "Bench.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatInfo.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/UpdateInfo.h"
#include "Options/GlobalStyles.h"
#include "Support/Boxes.h"

#include <algorithm>
#include <chrono>
#include <malloc.h>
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
    for (Box* each = &box; each; each = BoxNextInTree(each))
        atoms += each->is(BoxFlag::Leaf);
    return atoms;
}

std::size_t bytesInUse()
{
    const auto info = mallinfo2();
    return info.uordblks + info.hblkhd;
}

std::vector<BoxSlot> formulas(int count)
{
    FormulaMaker maker;
    std::vector<BoxSlot> all;
    for (int i = 0; i < count; ++i)
        all.push_back(boxesOf(maker.make()));
    return all;
}

void measureRoom(sCellStyle* style)
{
    const std::vector<BoxSlot> warmUp = formulas(1);
    constexpr int count = 4000;
    const std::size_t before = bytesInUse();
    std::vector<BoxSlot> all = formulas(count);
    long atoms = 0;
    for (BoxSlot& formula : all) {
        FormatBox(formula, style);
        atoms += countAtoms(*formula);
    }
    bench::limit("bytes for an atom, with all that is around it",
                 double(bytesInUse() - before) / double(atoms), 200, "");
}

void measureLayout(sCellStyle* style)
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

// A key press in a formula of 5,000 atoms: the content is changed, laid out, and it is known what to draw.
// Each goes to another place; the one that takes longest counts.
void measureTyping(sCellStyle* style)
{
    constexpr int atomsWanted = 5000, keys = 400;
    FormulaMaker maker;
    std::string sum = maker.make();
    for (int atoms = 120; atoms < atomsWanted; atoms += 120)
        sum += ", \"+\", " + maker.make();
    BoxSlot root = MakeBoxDataBox(boxesOf("RowBox[{" + sum + "}]"));
    FormatInfo info;
    info.setFormatWidth(PointsToFixCoord(600));
    root->format(root, style, 0, &info);
    std::mt19937 random{7};
    std::vector<double> times;
    for (int i = 0; i < keys; ++i) {
        const int place = int(random() % unsigned(root->nChars + 1));
        UpdateInfo update({}, nullptr);
        CharacterRange selected;
        const auto start = std::chrono::steady_clock::now();
        constexpr char16_t characters[] = u"ax2+=";
        BoxSlot letter = TokenizeAndCreate({characters + i % 5, 1}, style);
        root->replace(root, place, place, letter, selected, &update);
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        times.push_back(time.count());
    }
    std::ranges::sort(times);
    bench::limit("a key press in a formula of 5,000 atoms, usually", times[keys / 2], 1, "ms");
    bench::limit("19 of 20", times[keys * 19 / 20], 2, "ms");
}

}

int main()
{
    test::loadBoxes();
    sCellStyle* const style = GetBaseCellStyle();
    measureRoom(style);
    measureLayout(style);
    measureTyping(style);
}
