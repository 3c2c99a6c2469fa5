// program quorvelline-notebook on evaluation
// Opens a notebook in a window, or carries out steps on it without one.
#include "Notebook/Notebook.h"
#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Contents/InitContents.h"
#include "Drawing/PageFile.h"
#include "Export/DocumentProblems.h"
#include "Export/ExportForms.h"
#include "Export/ReferencedPages.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/BackgroundSaves.h"
#include "Files/FileText.h"
#include "Files/NotebookScanner.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/ReadForUser.h"
#include "Files/Opening/Recovery.h"
#include "Files/ReadCell.h"
#include "Files/SaveNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/Threads.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Evaluation.h"
#include "Kernels/UnattendedEvaluation.h"
#include "Notebook/Inspection/NotebookSteps.h"
#include "Notebook/View/ErrorIcons.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Application.h"
#include "Platform/DesktopTheme.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Steps.h"
#include "Resources/FileDigest.h"
#include "Resources/FileFormats.h"
#include "Resources/InitFiles.h"
#include "Resources/Preferences.h"
#include "Synaptor/Programs.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace {

constexpr char Usage[] = R"(usage: quorvelline-notebook [[--evaluate] --to FILE] NOTEBOOK.nb [STEP]...
Each step is text to type in quotes, a key such as Shift-Left, a click such as @2:90,10, or a command behind "!" such
as !Style:"Text" (docs/steps.md).
With --to nothing opens. After the steps the notebook is written in the form that the file's name says: .nb, .q, .rtf,
.txt, .pdf or .svg; .png shows what the window would, .calls what draws it. "--to -" prints the text. The NOTEBOOK "-"
comes through a pipe. The status is 1 where standard error tells of a problem: a cell or a box that cannot be read, a
picture that cannot be drawn, a font, a style sheet, a value or a number that a document lacks, two versions that version
control has left, a file that cannot be written. When a step cannot be done, nothing is written.
With --evaluate all inputs are evaluated after the steps, with your own kernels, and the results are written, too. What
the kernels say against an input comes to standard error, and stands in the notebook.
)";

class OnlyWindow final : public NotebookWindow
{
public:
    using NotebookWindow::NotebookWindow;
    void closeRequested() override
    {
        if (AskIfSaveChanges(*notebook()))
            Application::shared().quit();
    }
};

// A pipe gives its notebook once, and files are read wherever they stand. Empty when nothing came.
class PipedNotebook
{
public:
    explicit PipedNotebook(std::string const& pipe)
    {
        std::ifstream named(pipe);
        std::istream& input = pipe == "-" ? std::cin : named;
        if (!mkdtemp(folder.data()))
            return;
        const std::string file = folder + "/standard input";
        if (std::ofstream(file) << input.rdbuf() << std::flush)
            path = file;
    }
    ~PipedNotebook()
    {
        std::error_code error;
        std::filesystem::remove_all(folder, error);
    }
    PipedNotebook(PipedNotebook const&) = delete;
    PipedNotebook& operator=(PipedNotebook const&) = delete;

    static bool isMeantBy(std::string const& name)
    {
        std::error_code error;
        return name == "-" || std::filesystem::is_fifo(name, error);
    }

    std::string path;

private:
    std::string folder = GetStartupDirectories().temporary + "/notebook-XXXXXX";
};

bool isText(std::string const& target)
{
    return target == "-" || target.ends_with(".txt");
}

// Words, programs and the notebook itself are whole without its style sheet and fonts.
bool showsStyles(std::string const& target)
{
    return !isText(target) && !target.ends_with(".nb") && !target.ends_with(".q");
}

// Another notebook's name or a mistyped key would be written into this one.
std::string carryOut(Notebook& notebook, std::string const& steps)
{
    for (Step const& step : ReadSteps(steps))
        if (step.kind == Step::Word)
            return step.text + " is no step, and text to type stands in quotes\n";
    return RunNotebookSteps(notebook, steps);
}

bool isDrawing(std::string const& target)
{
    return target.ends_with(".png") || target.ends_with(".calls");
}

// False, after a message for each, when some can't.
bool canReadCells(Notebook& notebook)
{
    int damaged = 0;
    for (Cell& cell : notebook.cells) {
        const CellScope scope(cell);
        const std::string_view text = cell.stored.text();
        const ScannedCall call = ScanCall(text, 0);
        const bool showsExpression =
            !call.arguments.empty() &&
            ShowsExpression(text.substr(call.arguments[0].start, call.arguments[0].length));
        damaged += !cell.isNative && !showsExpression;
    }
    return damaged == 0;
}

// Another picture has another number, so that version control tells them apart.
std::string signOfPicture(std::string_view picture)
{
    char sign[32];
    std::snprintf(sign, sizeof sign, "[picture %08x]\n", DigestOfBytes(picture));
    return sign;
}

std::string signsOfPictures(Box const& box)
{
    if (IsGraphicOutside(box))
        return signOfPicture(ExprToString(ExpressionFromBox(box, {.isInput = true}).get()));
    std::string signs;
    for (BoxSlot const& child : box.children())
        if (child)
            signs += signsOfPictures(*child);
    return signs;
}

// Also of those among words and in tables, which have no text either.
std::string signsOfPictures(Cell& cell)
{
    if (IsGraphicsType(cell.type))
        return signOfPicture(WriteCellText(cell, {.cellWrappers = false, .copiesStored = false}));
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    std::string signs = root ? signsOfPictures(*root->content()) : std::string();
    for (Cell* const inside : scope.shown().inlineCells())
        signs += signsOfPictures(*inside);
    return signs;
}

std::string textOf(Notebook& notebook)
{
    std::string written;
    constexpr int allDigits = 17; // people compare results by them
    notebook.setOwnStyle(SetCellStyleValue(notebook.ownStyle(), StyleOption::PrintPrecision,
                                           MakeIntegerExpr(allDigits).get()));
    CountPagesFor(notebook);
    for (Cell& cell : notebook.cells) {
        LayoutCell(cell); // numbers stand without their marks from then on
        Clipboard copied;
        copied.setCells({&cell});
        const std::optional<RenderedForm> text =
            RenderForm(copied, ClipboardFormat::PlainText, ExportUse::File);
        const std::string pictures = signsOfPictures(cell);
        if (text || pictures.empty())
            written += (text ? text->data : std::string()) + '\n';
        written += pictures;
    }
    return written;
}

bool print(std::string const& text)
{
    const bool isPrinted(std::cout << text << std::flush);
    if (!isPrinted)
        std::fprintf(stderr, "The text could not be printed: %s\n", std::strerror(errno));
    return isPrinted;
}

// False after a message. An evaluation can take hours, and its results would be lost.
bool canBeWritten(std::string const& target)
{
    const SaveTarget place = ExamineSaveTarget(target, {});
    const bool isWritable = place.exists ? place.isWritable : place.takesNewFiles;
    const int error = place.error ? place.error : !place.hasFolder ? ENOENT : isWritable ? 0 : EACCES;
    if (error)
        ReportFailedSave(target, {.error = error});
    return !error;
}

bool writeResult(Notebook& notebook, NotebookWindow& window, std::string const& target)
{
    if (isText(target))
        return target == "-" ? print(textOf(notebook)) : SaveForOthers(target, textOf(notebook));
    if (!isDrawing(target))
        return SaveNotebookToPath(notebook, target);
    CountPagesFor(notebook);
    for (Cell& cell : notebook.cells)
        if (IsGraphicsType(cell.type))
            AwaitPictures(cell);
    window.setVisible(true);
    window.view().update();
    const std::string drawn = DrawPage(FileFormatFromName(target), window.view().bounds(),
                                       [&](Graphics& graphics) { window.view().drawTo(graphics); });
    return !drawn.empty() && SaveForOthers(target, drawn);
}

}

static int run(int argumentCount, char** arguments)
{
    std::string target;
    bool evaluates = false;
    std::vector<std::string> words;
    for (int i = 1; i < argumentCount; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--help" || argument == "-h")
            return std::fputs(Usage, stdout), 0;
        if (argument == "--to" && i + 1 < argumentCount && *arguments[i + 1])
            target = arguments[++i];
        else if (argument == "--evaluate")
            evaluates = true;
        else if (argument == "--to" || (words.empty() && argument.starts_with("--")))
            return std::fprintf(stderr, "%s is no option, or lacks its file\n%s", arguments[i], Usage), 2;
        else
            words.emplace_back(argument);
    }
    if (words.empty() || (evaluates && target.empty()))
        return std::fputs(Usage, stderr), 2;
    if (!target.empty() && !isText(target) && !isDrawing(target) &&
        FileFormatFromName(target) == FileFormat::Text)
        return std::fprintf(stderr, "%s: no form has that ending\n%s", target.c_str(), Usage), 2;
    if (!target.empty() && target != "-")
        target = std::filesystem::absolute(target);
    // Nobody is there to answer questions.
    if (!target.empty()) {
        NoDialogMode = true;
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    }
    Application::shared().initialize(argumentCount, arguments);
    const std::filesystem::path program = std::filesystem::canonical("/proc/self/exe");
    if (!LoadForFormulas(program.parent_path() / "SystemFiles/FrontEnd/TextResources"))
        return 1;
    InitDocuments();
    if (evaluates) {
        LoadPreferences(InitPass::Full); // they name kernels and trusted folders
        InitEvaluation();
        ReportDamagedInitFiles();
    }
    FollowDesktopTheme();

    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    std::optional<PipedNotebook> piped;
    if (PipedNotebook::isMeantBy(words.front()))
        piped.emplace(words.front());
    // What it refers to lies beside it, or where the program was started, and is needed while it is read.
    const std::string path = std::filesystem::absolute(piped ? "standard input" : words.front());
    notebook->filePath = path;
    if ((piped && piped->path.empty()) || !ReadForUser(*notebook, piped ? piped->path : path))
        return std::fprintf(stderr, "%s cannot be read as a notebook\n", words.front().c_str()), 1;
    if (piped) {
        notebook->filePath = path;
        notebook->needsNewName = true;
    }
    OnlyWindow window(*notebook);
    SelectNotebookStart(*notebook);
    const bool isReadable = target.empty() || canReadCells(*notebook);
    bool isDone = true;
    for (std::size_t i = 1; i < words.size(); ++i) {
        const double lastReport = GetLastError().time;
        const std::string failures = carryOut(*notebook, words[i]);
        std::fputs(failures.c_str(), stderr);
        const bool isRefused =
            GetLastError().time != lastReport && GetLastError().kind != MessageKind::QuietWarning;
        isDone &= failures.empty() && !isRefused;
    }
    if (!target.empty()) {
        if (evaluates)
            isDone = isDone && (target == "-" || canBeWritten(target)) && EvaluateUnattended(*notebook);
        const bool isWritten = isDone && writeResult(*notebook, window, target);
        (showsStyles(target) ? ReportDocumentProblems : ReportBoxErrors)(*notebook);
        const bool isWhole = isReadable && CountOfLeftOutPictures() == 0;
        RemoveRecoveryFiles();
        if (evaluates)
            SYEndPrograms(ExprLinkEnvironment());
        return isWritten && isWhole && !AreErrorsPrinted() ? 0 : 1;
    }
    window.setVisible(true);
    return Application::shared().run();
}

int main(int argumentCount, char** arguments)
{
    EndProcess(run(argumentCount, arguments));
}
