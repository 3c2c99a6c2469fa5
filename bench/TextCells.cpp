// bench on document
// Text cells: a key press in a long paragraph, from the character typed to the cell laid out again and the
// area known that must be drawn.
#include "Bench.h"

#include "Cells/Layout/CellLayout.h"
#include "Files/ReadNotebook.h"
#include "Notebook/EditingCommands.h"
#include "Options/CommandNumbers.h"
#include "Support/Documents.h"

namespace {

constexpr int ParagraphWords = 10000;

// Every `styledWords`th word is bold; none for 0.
std::string paragraph(int styledWords)
{
    std::string text = "Notebook[{Cell[TextData[{\"";
    for (int i = 1; i <= ParagraphWords; ++i) {
        text += i % 3 ? "representation " : "of ";
        if (styledWords && i % styledWords == 0)
            text += "\", StyleBox[\"vector\", FontWeight->\"Bold\"], \" ";
    }
    return text + "\"}], \"Text\"]}]";
}

void measureKeyPress(std::string const& what, int styledWords)
{
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(paragraph(styledWords)),
                     ContentOrigin::ofUser());
    Cell& cell = *notebook->cells.first();
    SelectContent(*notebook, cell, 30000, 30000);
    const double seconds = bench::bestOf(200, [&] {
        TypeTextAtSelection(*notebook, u"x");
        LayoutCell(cell);
        DoEditingCommand(*notebook, CommandOrOption::DeletePrevious);
        LayoutCell(cell);
    });
    bench::limit("key press in a text cell of 10,000 words" + what, seconds / 2 * 1e6, 1000, "us");
}

}

int main()
{
    test::loadDocuments();
    measureKeyPress("", 0);
    measureKeyPress(", every tenth of them bold", 10);
}
