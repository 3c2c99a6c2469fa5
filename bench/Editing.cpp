// bench on contents
// A key press in long formulas: from the character typed to the boxes laid out, the lines found, the
// selection placed and the area known that must be drawn again.
#include "Bench.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxesAlone.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Editing/Actions/Actions.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Support/Boxes.h"

#include <string>

namespace {

constexpr int Atoms = 5000;
constexpr FixCoord PageWidth = 500 * FixCoordsPerPoint;

struct Page : BoxesAlone
{
    FixCoord formatWidth(Place const&) const override { return PageWidth; }
};

std::u16string letterAt(int i)
{
    return {Unicode(u'a' + i % 26)};
}

// One row of thousands of operands.
std::u16string sum(int atoms)
{
    std::u16string text = u"a";
    for (int i = 1; i < atoms / 2; ++i)
        text += u"+" + letterAt(i);
    return text;
}

// Calls, products and brackets within each other.
std::u16string nested(int atoms)
{
    std::u16string text;
    for (int i = 0; i < atoms / 20; ++i)
        text += (i ? u"+f[" : u"f[") + letterAt(i) + u"*(b-" + letterAt(i + 1) + u"^2),c/" + letterAt(i + 2) +
                u"]";
    return text;
}

// A program: each statement on a line of its own.
std::u16string program(int atoms)
{
    std::u16string text;
    for (int i = 0; i < atoms / 20; ++i)
        text += letterAt(i) + u"=f[" + letterAt(i) + u"*(b-" + letterAt(i + 1) + u"^2),c/" + letterAt(i + 2) +
                u"];\n";
    return text + u"a";
}

class Typing
{
public:
    explicit Typing(std::u16string const& text)
        : root(MakeBoxDataBox(TokenizeAndCreate(text, DefaultSheetStyle("Input")), nullptr)),
          selection(root.get(), nullptr)
    {
        FormatPass info;
        info.setFormatWidth(ContentFormatWidth({}));
        root->format(root, DefaultSheetStyle("Input"), 0, &info);
    }

    // Types a character and takes it away again.
    void press(double place, std::u16string_view key)
    {
        const int position = int(place * root->characterCount);
        selection.setCaret(position);
        bench::keep(ReplaceSelection(selection, TokenizeAndCreate(key)));
        selection.setRange(position, position + 1);
        bench::keep(ReplaceSelection(selection, nullptr));
    }

    void leafThrough(int lines)
    {
        selection.setCaret(root->characterCount / 2);
        bench::keep(MoveByLine(selection, lines, false, true));
    }

private:
    BoxSlot root;
    Selection selection;
};

void measure(std::string const& what, std::u16string const& text, double place,
             std::u16string_view key = u"x")
{
    constexpr int keys = 2, rounds = 40;
    Typing typing(text);
    const double best = bench::bestOf(rounds, [&] { typing.press(place, key); });
    bench::limit("a key press " + what, best / keys * 1e3, 2, "ms");
}

void measurePages(std::string const& what, std::u16string const& text)
{
    constexpr int linesOfPage = 40, rounds = 10;
    Typing typing(text);
    const double best = bench::bestOf(rounds, [&] { typing.leafThrough(linesOfPage); });
    bench::limit("a page further " + what, best * 1e3, 20, "ms");
}

}

int main()
{
    test::loadBoxes();
    const Page page;
    SetCellServices(&page);
    measure("at the start of a sum of 5,000 atoms", sum(Atoms), 0.001);
    measure("in the middle of it", sum(Atoms), 0.5);
    measure("at its end", sum(Atoms), 0.999);
    measure("in the middle of 5,000 nested atoms", nested(Atoms), 0.5);
    measure("there that opens a bracket", nested(Atoms), 0.5, u"(");
    measure("at the start of a program of 5,000 atoms", program(Atoms), 0.001);
    measure("in the middle of it", program(Atoms), 0.5);
    measure("in the middle of a program of 50,000 atoms", program(10 * Atoms), 0.5);
    measure("in a definition of 5,000 atoms", u"g[a_,b_]:=" + nested(Atoms), 0.5);
    measure("in its patterns", u"g[a_,b_]:=" + nested(Atoms), 0.0005);
    measure("in a module of 5,000 atoms", u"Module[{a,b},\n" + program(Atoms) + u"]", 0.5);
    measurePages("in a sum of 50,000 atoms", sum(10 * Atoms));
    SetCellServices(nullptr);
}
