// program quorvelline-notebook on document
// Opens a notebook in a window, or carries out steps on it without one.
#include "Notebook/Notebook.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/InitContents.h"
#include "Drawing/PageFile.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/ShellState.h"
#include "Notebook/Inspection/NotebookSteps.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/DesktopTheme.h"
#include "Platform/MacQuorvelline.h"
#include "Platform/MacWindow.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace {

constexpr char Usage[] = R"(usage: quorvelline-notebook [--to FILE.png|.txt|.nb] NOTEBOOK.nb [STEP]...
Each step is text to type in quotes, a key such as Shift-Left, a click such as @2:90,10, or a command behind "!" such
as !Style:"Text" (docs/steps.md).
With --to nothing opens: the file shows the first page, or is the notebook, after the steps.
)";

class OnlyWindow final : public NotebookWindow
{
public:
    using NotebookWindow::NotebookWindow;
    void closeRequested() override
    {
        if (AskIfSaveChanges(*notebook()))
            MacQuorvelline::shared().quit();
    }
};

bool writeResult(Notebook& notebook, NotebookWindow& window, std::string const& target)
{
    if (target.ends_with(".nb"))
        return SaveNotebookToPath(notebook, target);
    window.setVisible(true);
    window.view().update();
    return DrawPageToFile(target, window.view().bounds(),
                          [&](NGraphics& graphics) { window.view().drawTo(graphics); });
}

}

int main(int argumentCount, char** arguments)
{
    std::string target;
    std::vector<std::string> words;
    for (int i = 1; i < argumentCount; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--to" && i + 1 < argumentCount)
            target = arguments[++i];
        else
            words.emplace_back(argument);
    }
    if (words.empty())
        return std::fputs(Usage, stderr), 2;
    // Nobody is there to answer questions.
    if (!target.empty()) {
        NoDialogMode = true;
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    }
    MacQuorvelline::shared().initialize(argumentCount, arguments);
    const std::filesystem::path program = std::filesystem::canonical("/proc/self/exe");
    if (!LoadForFormulas(program.parent_path() / "SystemFiles/FrontEnd/TextResources"))
        return 1;
    InitDocuments();
    FollowDesktopTheme();

    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNoteFile(*notebook, words.front()))
        return std::fprintf(stderr, "%s cannot be read as a notebook\n", words.front().c_str()), 1;
    OnlyWindow window(*notebook);
    NoteSelectStart(*notebook);
    for (std::size_t i = 1; i < words.size(); ++i)
        std::fputs(RunNotebookSteps(*notebook, words[i]).c_str(), stderr);
    if (!target.empty())
        return writeResult(*notebook, window, target) ? 0 : 1;
    window.setVisible(true);
    return MacQuorvelline::shared().run();
}
