// bench on document
// Formula cells: a key press in a long one, from the character typed to the cell laid out again and the area
// known that must be drawn.
#include "Bench.h"

#include "Cells/Layout/CellLayout.h"
#include "Files/ReadNotebook.h"
#include "Notebook/EditingCommands.h"
#include "Options/CommandNumbers.h"
#include "Support/Documents.h"

namespace {

constexpr int Operands = 2500;

void measureKeyPress(std::string const& what, std::string const& operand)
{
    std::string text = "Notebook[{Cell[BoxData[RowBox[{\"a\"";
    for (int i = 1; i < Operands; ++i)
        text += ", \"+\", " + operand;
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(text + "}]], \"Input\"]}]"),
                     ContentOrigin::ofUser());
    Cell& cell = *notebook->cells.first();
    SelectContent(*notebook, cell, Operands, Operands);
    const double seconds = bench::bestOf(100, [&] {
        TypeTextAtSelection(*notebook, u"x");
        LayoutCell(cell);
        DoEditingCommand(*notebook, CommandOrOption::DeletePrevious);
        LayoutCell(cell);
    });
    bench::limit("a key press in a cell with a sum of 2,500 " + what, seconds / 2 * 1e6, 1000, "us");
}

}

int main()
{
    test::loadDocuments();
    measureKeyPress("letters", "\"b\"");
    measureKeyPress("fractions", "FractionBox[\"b\", \"c\"]");
    measureKeyPress("inline cells", "Cell[BoxData[\"b\"]]");
}
