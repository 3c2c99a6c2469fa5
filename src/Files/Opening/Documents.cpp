#include "Files/Opening/Documents.h"

#include "Boxes/EvaluationServices.h"
#include "Boxes/HarmlessContent.h"
#include "Cells/CellCode.h"
#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Files/BackgroundSaves.h"
#include "Files/FileOpeners.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/FindFile.h"
#include "Files/Opening/MakePalette.h"
#include "Files/Opening/Palettes.h"
#include "Files/Opening/Publish.h"
#include "Files/Opening/ReadForUser.h"
#include "Files/Opening/RecentFiles.h"
#include "Files/Opening/Recovery.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/Opening/RelatedFiles.h"
#include "Files/Opening/StyleSheetMenu.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/WebFiles.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/Threads.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/FileFormats.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"
#include "Text/Spelling/Languages.h"

#include <algorithm>
#include <filesystem>
#include <vector>

namespace {

struct NotebookOwner
{
    LiveOwner<Notebook> owned;
};

class DocumentWindow final : private NotebookOwner, public NotebookWindow
{
public:
    explicit DocumentWindow(LiveOwner<Notebook> notebook)
        : NotebookOwner{std::move(notebook)}, NotebookWindow(*owned)
    {}

    void closeRequested() override
    {
        const LiveRef<Notebook> notebook(*owned);
        if (!GetEvaluationServices().offerClosing(*notebook) && notebook)
            CloseNotebook(notebook);
    }
    Notebook* notebook() const override { return isClosed ? nullptr : owned.get(); }
    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind == EventKind::WindowActivated && !isClosed)
            followFiles();
        return NotebookWindow::handleEvent(event);
    }

    bool isClosed = false; // and goes soon
    LiveRef<Notebook> owner;

private:
    static void followFiles();
};

Everlasting<std::vector<CountedRef<DocumentWindow>>> keptDocuments;
std::vector<CountedRef<DocumentWindow>>& documents = *keptDocuments;
Everlasting<LiveRef<Notebook>> keptStartNotebook;
LiveRef<Notebook>& startNotebook = *keptStartNotebook;

// Of all notebooks: one owes its look and its numbers to others, as they stand in their windows.
void DocumentWindow::followFiles()
{
    for (CountedRef<DocumentWindow> const& document : documents)
        FollowFileOfNotebook(document->notebook());
    FollowStyleSheetFiles();
    FollowReferencedFiles();
}

// A window that would cover another one stands a step beside it.
void standApart(DesktopWindow& window)
{
    constexpr FixCoord step = 24 * FixCoordsPerPoint;
    const auto isCovering = [&](CountedRef<DocumentWindow> const& other) {
        const Rect place = window.globalContentBounds(), below = other->globalContentBounds();
        return other.get() != &window && place.left == below.left && place.top == below.top;
    };
    for (std::size_t tries = documents.size(); tries > 0 && std::ranges::any_of(documents, isCovering);
         --tries) {
        const Rect place = window.globalContentBounds();
        window.moveTo({place.left + step, place.top + step});
    }
}

void close(Notebook& notebook)
{
    const auto found = std::ranges::find_if(
        documents, [&](CountedRef<DocumentWindow> const& window) { return window->notebook() == &notebook; });
    if (found == documents.end())
        return;
    EndBackgroundSave(notebook);
    KeepPalettePlace(notebook);
    RemoveRecoveryFile(notebook);
    const CountedRef<DocumentWindow> window = *found;
    documents.erase(found);
    ForgetStyleSheetEdits(notebook.filePath);
    GetOptionTriggers().fire(NotebookListTrigger());
    CloseDialogsOfOwner(window.get());
    window->setVisible(false);
    window->isClosed = true;
    // It may be the window's own event that closes it.
    CallOnMainThread([window] {});
}

// A document takes the place of the empty notebook that the program began with; a palette leaves it alone.
void replaceStartNotebook(Notebook& opened)
{
    const bool isUntouched = startNotebook && !startNotebook->isModified() && startNotebook->filePath.empty();
    if (isUntouched && opened.windowFrame() == WindowFrame::Normal)
        close(*startNotebook);
}

DesktopWindow* showKnown(std::string const& path)
{
    Notebook* const known = FindNotebookOfFile(path);
    if (!known)
        return nullptr;
    known->window()->setVisible(true);
    known->window()->select();
    FollowFileOfNotebook(*known); // it may have been in front before
    return known->window();
}

DesktopWindow* showNew(Notebook::FileKind kind, ExprObject const* styleDefinitions)
{
    LiveOwner<Notebook> notebook = MakeUntitledNotebook();
    notebook->fileKind = kind;
    notebook->setStyleDefinitions(styleDefinitions);
    return ShowNotebook(std::move(notebook));
}

bool closeOwned(LiveRef<Notebook> const& owner)
{
    const auto isOwned = [&](CountedRef<DocumentWindow> const& window) {
        return owner && window->owner.get() == owner.get();
    };
    for (auto found = std::ranges::find_if(documents, isOwned); found != documents.end();
         found = std::ranges::find_if(documents, isOwned)) {
        (*found)->owner = {};
        if (!CloseNotebook(*(*found)->notebook()))
            return false;
    }
    return true;
}

bool isAskedAboutEvaluation(Notebook const& notebook)
{
    return !NoDialogMode && GetEvaluationServices().hasRunningEvaluation(notebook);
}

bool agreesToStopEvaluation(Notebook& notebook)
{
    if (!isAskedAboutEvaluation(notebook))
        return true;
    String question(GetTextResourceString(TextResource::closeWhileRunningBefore));
    question.append(NotebookTitle(notebook, TitleUse::Name))
        .append(String(GetTextResourceString(TextResource::closeWhileRunningAfter)));
    return AgreesToLoss(notebook.window(), question);
}

bool agreesToClose(LiveRef<Notebook> const& notebook)
{
    return closeOwned(notebook) && (!notebook || agreesToStopEvaluation(*notebook));
}

void closeForGood(LiveRef<Notebook> const& notebook)
{
    if (notebook && !notebook->filePath.empty())
        KeepPaletteOpen(notebook->filePath, false);
    if (notebook)
        close(*notebook);
}

// From front to back, as the user sees them.
std::vector<LiveRef<Notebook>> openNotebooks()
{
    std::vector<LiveRef<Notebook>> notebooks;
    for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        if (auto const* const document = dynamic_cast<DocumentWindow*>(window);
            document && !document->isClosed)
            notebooks.emplace_back(document->notebook());
    return notebooks;
}

bool agreesToStopEvaluations()
{
    const auto isRunning = [](LiveRef<Notebook> const& notebook) {
        return notebook && GetEvaluationServices().hasRunningEvaluation(*notebook);
    };
    return NoDialogMode || std::ranges::none_of(openNotebooks(), isRunning) ||
           AgreesToLoss(nullptr, FormatAlertText(TextResource::quitWhileEvaluatingText, {}));
}

enum class Review
{
    Changes, // of each notebook
    Nothing, // they are given up
    Cancelled
};

Review askToReviewChanges(bool isQuitting)
{
    const TextResource question =
        isQuitting ? TextResource::reviewChangesQuitText : TextResource::reviewChangesCloseText;
    const DesktopAlert alert{.message = FormatAlertText(question, {}),
                             .explanation = FormatAlertText(TextResource::reviewChangesSubText, {}),
                             .defaultButton = AlertButton::ReviewChanges,
                             .cancelButton = AlertButton::Cancel,
                             .otherButton = AlertButton::DiscardChanges};
    const AlertButton answer = alert.run();
    return answer == AlertButton::ReviewChanges    ? Review::Changes
           : answer == AlertButton::DiscardChanges ? Review::Nothing
                                                   : Review::Cancelled;
}

// A single notebook is asked about when its turn comes.
Review reviewOf(std::vector<LiveRef<Notebook>> const& notebooks, bool isQuitting)
{
    const auto isAskedAbout = [](LiveRef<Notebook> const& notebook) { return AsksAboutChanges(*notebook); };
    return std::ranges::count_if(notebooks, isAskedAbout) > 1 ? askToReviewChanges(isQuitting)
                                                              : Review::Changes;
}

bool isGivenUp(LiveRef<Notebook> const& notebook, Review review)
{
    return review == Review::Nothing && notebook && AsksAboutChanges(*notebook);
}

template <DesktopWindow* (*function)()>
bool run(CommandCall&)
{
    return function() != nullptr;
}

}

DesktopWindow* ShowNotebook(LiveOwner<Notebook> notebook, bool isVisible)
{
    documents.push_back(CountedRef<DocumentWindow>::make(std::move(notebook)));
    DocumentWindow* const window = documents.back().get();
    standApart(*window);
    FitWindowOnScreen(window); // the file may come from a larger one
    Notebook& shown = *window->notebook();
    const bool hasSelection = SelectionIsCellRange(shown);
    if (!hasSelection && (!window->showsSlides() || shown.cells.isEmpty()))
        SelectNotebookStart(shown);
    GetOptionTriggers().fire(NotebookListTrigger());
    if (!isVisible)
        return window;
    window->setVisible(true);
    if (hasSelection)
        shown.display->scrollToSelection();
    if (!IsPaletteWindow(*window)) // the user goes on typing where he is
        window->select();
    return window;
}

DesktopWindow* ShowDocument(LiveOwner<Notebook> notebook)
{
    replaceStartNotebook(*notebook);
    const LiveRef<Notebook> opened = *notebook;
    DesktopWindow* const window = ShowNotebook(std::move(notebook));
    GetEvaluationServices().notebookOpened(*opened);
    // Foreign ones could open anything, and pages of the web go on for ever.
    if (opened && MayReachOut(*opened))
        OpenMarkedFiles(RelatedFiles(*opened), opened);
    return opened ? window : nullptr;
}

DesktopWindow* OpenNotebookFile(std::string const& name)
{
    const std::string found =
        IsURL(name) || !PathOfFileURL(name).empty() ? FindFileByName(nullptr, name) : name;
    if (found.empty()) {
        if (!IsURL(name))
            ReportError(TextResource::fileNotFound, name);
        return nullptr;
    }
    const std::string path = std::filesystem::absolute(found).string();
    if (DesktopWindow* const known = showKnown(path))
        return known;
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (IsImportedFile(path))
        FollowDefaultNotebook(*notebook);
    if (!ReadForUser(*notebook, path))
        return nullptr;
    // What was converted may stand open already.
    if (DesktopWindow* const known = notebook->filePath == path ? nullptr : showKnown(notebook->filePath))
        return known;
    TellOfStyleSheetBeside(*notebook);
    return ShowDocument(std::move(notebook));
}

DesktopWindow* OpenFile(std::string const& path)
{
    DesktopWindow* const window = OpenNotebookFile(path);
    const std::string opened = window ? window->notebook()->filePath : std::string();
    if (!opened.empty() && !IsInWebCache(opened))
        AddToRecentFiles(opened);
    return window;
}

// Whoever reads a published notebook has the published ones beside it, not those that it names.
static std::string findPublished(Notebook const* notebook, std::string const& name)
{
    std::string file = SplitPath(name).name;
    if (!notebook || notebook->fileKind != Notebook::FileKind::ViewerNotebook || !StripSuffix(file, ".nb"))
        return {};
    file.append(".").append(RowOfFormat(FileFormat::ViewerNotebook).ending());
    return FindFileBeside(*notebook, file, IsFileOrOutOfReach);
}

std::string FindFileByName(Notebook const* notebook, std::string const& name)
{
    if (const std::string path = PathOfFileURL(name); !path.empty())
        return path;
    if (const std::string url = URLOfLink(notebook, name); !url.empty())
        return FetchURLToCache({url});
    std::string beside;
    if (notebook)
        beside = FindFileBeside(*notebook, name, IsFileOrOutOfReach);
    else if (!IsAbsoluteFileName(name) && IsFileOrOutOfReach(name))
        beside = name;
    if (beside.empty())
        beside = FindFileInPaths(name, StyleOption::NotebookPath);
    return beside.empty() ? findPublished(notebook, name) : beside;
}

DesktopWindow* OpenFileByName(LiveRef<Notebook> notebook, std::string const& name, MissingFile missing)
{
    const bool isOnWeb = !URLOfLink(notebook.get(), name).empty();
    std::string path = FindFileByName(notebook.get(), name);
    if (path.empty() && isOnWeb)
        return nullptr;
    const bool isAskedFor = path.empty() && missing == MissingFile::AskedFor;
    if (isAskedFor) {
        path = AskForFile(name, notebook ? FolderOfNotebook(*notebook) : std::string());
        if (notebook && !path.empty())
            RememberFileLocation(*notebook, name, path);
    }
    if (!path.empty())
        return OpenNotebookFile(path);
    if (!isAskedFor || NoDialogMode) // else the user knows
        ReportError(TextResource::fileNotFound, name);
    return nullptr;
}

DesktopWindow* OpenFileOfOwner(LiveRef<Notebook> owner, std::string const& name)
{
    const std::vector<CountedRef<DocumentWindow>> before = documents;
    DesktopWindow* const window = OpenFileByName(owner, name);
    for (CountedRef<DocumentWindow> const& document : documents)
        if (document.get() == window && std::ranges::find(before, document) == before.end())
            document->owner = owner;
    return window;
}

LiveOwner<Notebook> MakeUntitledNotebook()
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->name = NextUntitledName();
    return notebook;
}

std::string NextUntitledName()
{
    static int count = 0;
    std::string name;
    do
        name = GetTextResourceString(TextResource::untitledPrefix) + std::to_string(++count);
    while (FindMatchingWindowByTitle(NotebookWindows | HiddenWindowsToo, FromUTF8(name)));
    return name;
}

void FollowDefaultNotebook(Notebook& notebook)
{
    const std::vector<std::string> names = DirectoriesOfOption(StyleOption::DefaultNotebook);
    const std::string path =
        names.empty() ? std::string() : FindFileInPaths(names.front(), StyleOption::NotebookPath);
    const LiveOwner<Notebook> model = LiveOwner<Notebook>::make();
    if (!path.empty() && TellOfReading(ReadNotebookFile(*model, path))) {
        // New notebooks are the user's own: a template of others gives them its looks, and none of its code.
        const bool isForeign = IsFromElsewhere(*model);
        ExprObject const* const definitions = model->getStyleDefinitions();
        if (!isForeign || !definitions || IsHarmless(*definitions))
            notebook.setStyleDefinitions(definitions);
        notebook.setOwnStyle(isForeign ? StyleWithoutCode(model->ownStyle()) : model->ownStyle());
    }
    // So that it looks the same where another sheet is the default.
    ExprObject const* const sheet =
        GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultStyleDefinitions);
    if (!notebook.getStyleDefinitions() && FileNameExprToPath(sheet) != "Default.nb")
        notebook.setStyleDefinitions(sheet);
    // So that its words are divided and checked as what they are, wherever it is read.
    constexpr CommandOrOption option = CommandOrOption::DefaultNaturalLanguage;
    const std::string language = LanguageOfNewTexts();
    if (language != "English" && !CellStyleSetsOption(notebook.ownStyle(), option) &&
        !IsSetBySheet(notebook, option))
        notebook.setOwnStyle(SetCellStyleExpr(notebook.ownStyle(), StyleOption::DefaultNaturalLanguage,
                                              MakeStringExpr(language).get()));
}

DesktopWindow* NewNotebook()
{
    LiveOwner<Notebook> notebook = MakeUntitledNotebook();
    FollowDefaultNotebook(*notebook);
    notebook->setModified(false);
    return ShowNotebook(std::move(notebook));
}

DesktopWindow* NewPackage()
{
    return showNew(Notebook::FileKind::Package,
                   GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultPackageStyleDefinitions));
}

DesktopWindow* NewText()
{
    return showNew(Notebook::FileKind::Text, MakeStringExpr("Notepad.nb").get());
}

bool OpenStartDocuments(std::span<std::string const> paths)
{
    OpenAutoOpenFiles();
    const auto opened = std::ranges::count_if(paths, [](std::string const& path) { return OpenFile(path); });
    const bool isAnyOpen = opened > 0;
    const bool isWanted = GetCellStyleBool(GetGlobalCellStyle(), StyleOption::InitialUntitledNotebook);
    // The program ends with its last window.
    if (documents.empty() || (isWanted && !isAnyOpen))
        startNotebook = *NewNotebook()->notebook();
    return opened == std::ssize(paths);
}

bool CloseNotebook(LiveRef<Notebook> notebook)
{
    if (!agreesToClose(notebook) || !AskIfSaveChanges(notebook, false))
        return false;
    closeForGood(notebook);
    return true;
}

bool CloseNotebookUnsaved(LiveRef<Notebook> notebook)
{
    if (notebook && isAskedAboutEvaluation(*notebook))
        return CloseNotebook(notebook);
    if (!agreesToClose(notebook))
        return false;
    closeForGood(notebook);
    return true;
}

bool CloseAllNotebooks()
{
    const std::vector<LiveRef<Notebook>> notebooks = openNotebooks();
    const Review review = reviewOf(notebooks, false);
    if (review == Review::Cancelled)
        return false;
    for (LiveRef<Notebook> const& notebook : notebooks) {
        if (!isGivenUp(notebook, review) && !CloseNotebook(notebook))
            return false;
        if (notebook)
            close(*notebook);
    }
    return true;
}

bool SettleAllChanges()
{
    if (!agreesToStopEvaluations())
        return false;
    const std::vector<LiveRef<Notebook>> notebooks = openNotebooks();
    const Review review = reviewOf(notebooks, true);
    return review != Review::Cancelled &&
           std::ranges::all_of(notebooks, [review](LiveRef<Notebook> const& notebook) {
               return isGivenUp(notebook, review) || AskIfSaveChanges(notebook, true);
           });
}

void AbandonAllNotebooks()
{
    for (LiveRef<Notebook> const& notebook : openNotebooks())
        if (notebook)
            close(*notebook);
}

void InitDocumentCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::New, run<NewNotebook>},
        {CommandOrOption::NewPackage, run<NewPackage>},
        {CommandOrOption::NewText, run<NewText>},
        {CommandOrOption::CloseAll, [](CommandCall&) { return CloseAllNotebooks(); }},
    };
    AddCommandHandlers(Handlers);
    InitFileOpeners();
    InitFileCommands();
    InitRecentFiles();
    InitRelatedFiles();
    InitPalettes();
    InitStyleSheetMenu();
    InitPaletteMaking();
    InitPublishing();
}
