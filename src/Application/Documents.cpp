#include "Application/Documents.h"

#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"
#include "Menus/MenuBar.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Platform/EventLoop.h"
#include "Platform/MacQuorvelline.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <atomic>
#include <list>
#include <memory>

namespace {

constexpr FixCoord WindowStep = 24 * FixCoordsPerPoint;

std::atomic<bool> IsQuitRequested = false;

class DocumentWindow final : public NotebookWindow
{
public:
    // The window dies before the notebook that it shows.
    explicit DocumentWindow(Notebook& shown) : NotebookWindow(shown) { setMenus(MenuBarMenus()); }
    void closeRequested() override;
};

struct Document
{
    LiveOwner<Notebook> notebook;
    std::unique_ptr<DocumentWindow> window;
};

// A list, for questions are asked while it is walked.
std::list<Document>& documents()
{
    return Everlasting<std::list<Document>>();
}

void showDocument(LiveOwner<Notebook> notebook)
{
    auto window = std::make_unique<DocumentWindow>(*notebook);
    const NRect place = window->globalContentBounds();
    const FixCoord step = FixCoord(documents().size() % 8) * WindowStep;
    window->moveTo({place.left + step, place.top + step});
    NoteSelectStart(*notebook);
    window->setVisible(true);
    documents().push_back({std::move(notebook), std::move(window)});
}

void close(DocumentWindow& window)
{
    std::erase_if(documents(), [&](Document const& open) { return open.window.get() == &window; });
}

void DocumentWindow::closeRequested()
{
    if (!AskIfSaveChanges(*notebook()))
        return;
    // The desktop still looks at the window that it asks about.
    setVisible(false);
    GetMainLoop()->call([window = WindowRef(this)] {
        if (window)
            close(static_cast<DocumentWindow&>(*window.get()));
        if (documents().empty())
            MacQuorvelline::shared().quit();
    });
}

bool closeAll(bool isQuitting)
{
    for (Document const& document : documents())
        if (!AskIfSaveChanges(*document.notebook, isQuitting))
            return false;
    return true;
}

bool open(CommandCall& call)
{
    MacNavDialog dialog;
    dialog.purpose = MacNavDialog::OpenSeveral;
    dialog.formats = {{NString(u"Notebooks"), {"*.nb"}, "nb"}};
    dialog.parent = call.window.get();
    if (!dialog.run())
        return false;
    for (std::string const& path : dialog.paths)
        OpenDocument(path);
    return true;
}

constexpr CommandHandler Handlers[] = {
    {NMenuCommand::New, NMenuCommand::New, [](CommandCall&) { return NewDocument(), true; }},
    {NMenuCommand::Open, NMenuCommand::Open, open},
    {NMenuCommand::Close, NMenuCommand::Close,
     [](CommandCall& call) { return call.window ? (call.window->closeRequested(), true) : false; }},
    {NMenuCommand::FrontEndQuit, NMenuCommand::FrontEndQuit,
     [](CommandCall&) { return RequestQuit(), true; }},
};

}

void NewDocument()
{
    static int count = 0;
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->name = "Untitled-" + std::to_string(++count);
    showDocument(std::move(notebook));
}

bool OpenDocument(std::string const& path)
{
    for (Document const& document : documents())
        if (IsSameFile(document.notebook->filePath, path)) {
            document.window->select();
            return true;
        }
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNoteFile(*notebook, path))
        return false;
    showDocument(std::move(notebook));
    return true;
}

void OpenFirstDocuments(std::vector<std::string> const& paths)
{
    for (std::string const& path : paths)
        OpenDocument(path);
    if (documents().empty())
        NewDocument();
}

void CloseAllDocuments()
{
    documents().clear();
}

void RequestQuit()
{
    IsQuitRequested = true;
    PostTickleEvent();
}

void HandleQuitRequest()
{
    if (IsQuitRequested.exchange(false) && closeAll(true))
        MacQuorvelline::shared().quit();
}

void InitDocumentCommands()
{
    AddCommandHandlers(Handlers);
}
