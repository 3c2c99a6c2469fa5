// bench on document
// What leaves the program: a long notebook on its way to paper, beside the toolkit's text documents, and
// cells as pictures for other programs.
#include "Bench.h"
#include "Export/ExportForms.h"
#include "Export/PrintNotebook.h"
#include "Expressions/Text/CompressedData.h"
#include "Files/ReadNotebook.h"
#include "Foundation/ByteArray.h"
#include "Notebook/CopyNotebook.h"
#include "Support/Documents.h"

#include <QBuffer>
#include <QPdfWriter>
#include <QTextCursor>
#include <QTextDocument>
#include <string>

namespace {

constexpr char const* Words =
    "Some words about it, long enough that a few of them come into a second line of the "
    "page, as the paragraphs of most documents do.";
constexpr int CellCount = 10000;

LiveOwner<Notebook> notebookOf(std::string const& cells)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make("Notebook[{" + cells + "}]"),
                     ContentOrigin::ofUser());
    return notebook;
}

std::string textCells(int count)
{
    std::string cells;
    for (int i = 0; i < count; ++i)
        cells += (i ? ", Cell[\"" : "Cell[\"") + std::string(Words) + "\", \"Text\"]";
    return cells;
}

void printWithToolkit()
{
    QTextDocument document;
    QTextCursor cursor(&document);
    for (int i = 0; i < CellCount; ++i) {
        cursor.insertText(QString::fromLatin1(Words));
        cursor.insertBlock();
    }
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QPdfWriter writer(&file);
    document.print(&writer);
    bench::keep(file.size());
}

double compressedSize(std::string const& data)
{
    return double(CompressBytes(data.data(), int(data.size()))->text().size());
}

Clipboard const& copied(Clipboard& clipboard, Notebook& notebook)
{
    std::vector<Cell*> cells;
    for (Cell& cell : notebook.cells)
        cells.push_back(&cell);
    clipboard.setCells(cells);
    return clipboard;
}

}

int main()
{
    test::loadDocuments();
    constexpr int rounds = 3;
    const LiveOwner<Notebook> pages = notebookOf(textCells(CellCount));
    const double ours = bench::bestOf(
        rounds, [&] { bench::keep(DrawPrintedPages(*pages, PrintedPart::All, FileFormat::PDF).size()); });
    const double reference = bench::bestOf(rounds, printWithToolkit);
    bench::printLine("10,000 cells from Print to the finished PDF", bench::durationText(ours),
                     bench::durationText(reference), ours / reference, 1);

    const LiveOwner<Notebook> formula = notebookOf(
        R"(Cell[BoxData[RowBox[{FractionBox["a", SqrtBox["b"]], "+", SuperscriptBox["\[Alpha]", "2"]}]],
                       "DisplayFormula"])");
    Clipboard clipboard;
    copied(clipboard, *formula);
    bench::limit("a formula as EPS",
                 1000 * bench::bestOf(50, [&] { bench::keep(RenderForm(clipboard, ClipboardFormat::EPS)); }),
                 10, "ms");

    const LiveOwner<Notebook> mixed =
        notebookOf(textCells(20) + R"(, Cell[BoxData[RowBox[{"x", "+", FractionBox["1", "2"]}]], "Input"])");
    for (int i = 0; i < 19; ++i)
        CopyCells({mixed->cells.last()}, *mixed);
    copied(clipboard, *mixed);
    const double postScript = compressedSize(RenderForm(clipboard, ClipboardFormat::EPS)->data);
    const double pdf = compressedSize(RenderForm(clipboard, ClipboardFormat::PDF)->data);
    bench::printLine("forty cells as compressed EPS, beside their PDF", std::to_string(int(postScript)),
                     std::to_string(int(pdf)), postScript / pdf, 2);
}
