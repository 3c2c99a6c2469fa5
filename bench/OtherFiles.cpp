// bench on document
// A program of 1 MB beside a notebook with the same cells, and rich text beside XML that says the same.
#include "Bench.h"
#include "Cells/EditCell.h"
#include "Contents/InitContents.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Files/SaveNotebook.h"
#include "Files/WriteCell.h"
#include "Notebook/Notebook.h"
#include "Platform/Application.h"
#include "Support/Folders.h"

#include <cstdlib>
#include <filesystem>
#include <QXmlStreamReader>
#include <string>

namespace {

LiveOwner<Notebook> open(std::string const& path)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNotebookFile(*notebook, path))
        std::abort();
    return notebook;
}

std::string makeProgram()
{
    std::string text = "(* ::Package:: *)\n\n";
    for (int i = 0; text.size() < 1'000'000; ++i) {
        const std::string number = std::to_string(i);
        text += "(* ::Section:: *)\n(*Part " + number + "*)\n\n\n";
        text += "f" + number + "[x_Integer, \"name\"] := Module[{a, b = 2.5},\n";
        for (int line = 0; line < 20; ++line)
            text += "    a = b + Sin[x] {1, 2, \"text\"}; (* line *)\n";
        text += "    a\n]\n\n\n";
    }
    return text;
}

void change(Notebook& notebook, std::string const& path)
{
    CellChanged(*notebook.cells.last());
    if (!SaveNotebookToPath(notebook, path))
        std::abort();
}

// Both find cells in a text of the same length, and go by the disk, which is not always as fast.
void comparePrograms(std::filesystem::path const& folder)
{
    constexpr double bound = 1.2;
    const std::string program = folder / "a.q", notebook = folder / "a.nb";
    std::ofstream(program) << makeProgram();
    const LiveOwner<Notebook> opened = open(program);
    const LiveOwner<Notebook> same = LiveOwner<Notebook>::make();
    ReadNotebookText(*same, CountedRef<StoredText>::make(WriteNotebookText(*opened)),
                     ContentOrigin::ofUser());
    if (!SaveNotebookToPath(*same, notebook))
        std::abort();
    bench::compare(
        "a program of 1 MB opened, and a notebook with its cells", bound, [&] { open(program); },
        [&] { open(notebook); });
    const LiveOwner<Notebook> ours = open(program), reference = open(notebook);
    bench::compare(
        "the same saved after one change", bound, [&] { change(*ours, program); },
        [&] { change(*reference, notebook); });
}

void compareRichText()
{
    std::string rich = "{\\rtf1\\ansi{\\fonttbl{\\f0 Serif;}}{\\colortbl;\\red255\\green0\\blue0;}",
                xml = "<t>";
    while (rich.size() < 10'000'000) {
        rich += "\\pard\\plain\\f0\\fs24 Some plain words of a text, and {\\b bold ones}, with {\\i\\cf1 "
                "colour} too.\\par\n";
        xml += "<p f=\"0\" s=\"24\">Some plain words of a text, and <b>bold ones</b>, with <i "
               "c=\"1\">colour</i> too.</p>\n";
    }
    xml += "</t>";
    const double ours = bench::bestOf(5, [&] { bench::keep(ReadRTF(rich)); });
    const double reference = bench::bestOf(5, [&] {
        QXmlStreamReader reader(QByteArray::fromRawData(xml.data(), qsizetype(xml.size())));
        qsizetype length = 0;
        while (!reader.atEnd())
            if (reader.readNext() == QXmlStreamReader::Characters)
                length += reader.text().size();
        bench::keep(length);
    });
    bench::printLine("10 MB of rich text, and as XML by QXmlStreamReader", bench::durationText(ours),
                     bench::durationText(reference), ours / reference, 3);
}

}

int main(int argumentCount, char** arguments)
{
    Application::shared().initialize(argumentCount, arguments);
    if (!LoadForFormulas(test::programPath("SystemFiles/FrontEnd/TextResources")))
        return 1;
    InitDocuments();
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / "quorvelline-bench-other-files";
    std::filesystem::create_directories(folder);
    comparePrograms(folder);
    compareRichText();
    std::filesystem::remove_all(folder);
}
