// bench on document
// A notebook of 10,000 cells and 15 MB, from its file to the first page and back after one change, beside cp.
#include "Bench.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Cells/EditCell.h"
#include "Contents/InitContents.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookView.h"
#include "Platform/Application.h"
#include "Platform/DesktopWindow.h"
#include "Support/Folders.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

constexpr int CellCount = 10'000, LinesInCell = 34;
constexpr Rect WindowBounds = {0, 0, 800 * FixCoordsPerPoint, 900 * FixCoordsPerPoint};

std::string makeCells()
{
    std::string text = "Notebook[{";
    for (int i = 0; i < CellCount; ++i) {
        const std::string number = std::to_string(i);
        text += i ? ",\n\n" : "\n";
        if (i % 5 == 0) {
            text += "Cell[\"Section " + number + "\", \"Section\"]";
            continue;
        }
        text += "Cell[BoxData[{";
        for (int line = 0; line < LinesInCell; ++line)
            text += std::string(line ? ",\n " : "") + "RowBox[{\"a" + number +
                    "\", \"+\", FractionBox[\"x\", \"2\"], \";\"}]";
        text += "}], \"Input\",\n CellLabel->\"In[" + number + "]:=\"]";
    }
    return text + "\n}]\n";
}

LiveOwner<Notebook> open(std::string const& path)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNotebookFile(*notebook, path))
        std::abort();
    return notebook;
}

void measureOpening(std::string const& path)
{
    const double shown = bench::bestOf(7, [&] {
        const LiveOwner<Notebook> notebook = open(path);
        DesktopWindow window(WindowClass::Document, StandardWindowAttributes, WindowBounds);
        CountedRef<NotebookView>::make(&window, window.contentBounds(), *notebook)->update();
    });
    bench::limit("15 MB from the file to the first page laid out", shown * 1000, 100, "ms");
}

void measureSaving(std::string const& path)
{
    const LiveOwner<Notebook> notebook = open(path);
    const double saved = bench::bestOf(7, [&] {
        CellChanged(*notebook->cells.first());
        if (!SaveNotebookToPath(*notebook, path))
            std::abort();
    });
    // What is saved is on the disk, too.
    const std::string copies = "cp " + path + " " + path + ".1 && cp " + path + " " + path +
                               ".2 && sync -d " + path + ".1 " + path + ".2";
    const double copied = bench::bestOf(7, [&] {
        if (std::system(copies.c_str()) != 0)
            std::abort();
    });
    bench::printLine("15 MB saved after one change, and copied twice onto the disk",
                     bench::durationText(saved), bench::durationText(copied), saved / copied, 1);
}

}

int main(int argumentCount, char** arguments)
{
    Application::shared().initialize(argumentCount, arguments);
    if (!LoadForFormulas(test::programPath("SystemFiles/FrontEnd/TextResources")))
        return 1;
    InitDocuments();
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "quorvelline-bench-files";
    std::filesystem::create_directories(folder);
    const std::string path = folder / "large.nb";
    std::ofstream(path) << makeCells();
    if (!SaveNotebookToPath(*open(path), path)) // with its outline
        return 1;
    measureOpening(path);
    measureSaving(path);
    std::filesystem::remove_all(folder);
}
