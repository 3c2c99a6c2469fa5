#include "Files/Opening/StyleSheetMenu.h"

#include "Cells/CellCode.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/NotebookFolders.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"
#include "Text/Spelling/Languages.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <vector>

namespace {

constexpr StyleOption Path = StyleOption::StyleSheetPath;

// Where the sheet says how the window stands, as one for slides does, that holds and not what was before. So
// does the language of the texts, unless somebody has chosen another one than new notebooks have.
void letSheetReplaceOptions(Notebook& notebook)
{
    std::vector<CommandOrOption> replaced = {CommandOrOption::WindowSize, CommandOrOption::WindowMargins,
                                             CommandOrOption::WindowToolbars,
                                             CommandOrOption::WindowElements};
    if (GetTextLanguage(notebook.ownStyle()).name == LanguageOfNewTexts())
        replaced.push_back(CommandOrOption::DefaultNaturalLanguage);
    std::vector<CommandOrOption> options;
    for (const CommandOrOption option : replaced)
        if (CellStyleSetsOption(notebook.ownStyle(), option) && IsSetBySheet(notebook, option))
            options.push_back(option);
    if (!options.empty())
        RemoveOptionsInScope(notebook, OptionScope::NotebookDefault, options);
}

void useSheet(Notebook& notebook, std::string const& name)
{
    SetStyleSheetOfNotebook(notebook, name);
    letSheetReplaceOptions(notebook);
    // Slides that are still to be written are shown to nobody.
    if (NotebookWindow* const window = WindowOf(notebook); window && notebook.cells.isEmpty())
        window->leaveFullScreen();
}

std::string sheetOf(CommandCall const& call)
{
    return FileNameExprToPath(call.record.argument.get());
}

bool choose(CommandCall& call)
{
    const std::string name = sheetOf(call);
    if (!call.notebook() || name.empty())
        return false;
    useSheet(*call.notebook(), name);
    return true;
}

ItemMark markOfChoice(CommandCall const& call)
{
    const std::string name = sheetOf(call);
    Notebook const* const notebook = call.notebook();
    if (!notebook || name.empty() || StyleSheetOfNotebook(*notebook) != name)
        return ItemMark::None;
    return HasOwnStyleDefinitions(*notebook) ? ItemMark::Mixed : ItemMark::On;
}

// Whether that is the sheet, or takes something from it, directly or not.
bool needsSheet(std::string const& path, std::string const& wanted)
{
    std::vector<std::string> files = {path};
    for (std::size_t i = 0; i < files.size(); ++i) {
        if (files[i] == wanted)
            return true;
        const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
        if (!ReadNotebookFile(*sheet, files[i]))
            continue;
        for (std::string const& below : SheetsBelow(*sheet)) {
            std::string file = FindStyleSheetFile(below, SplitPath(files[i]).directory);
            if (!file.empty() && std::ranges::count(files, file) == 0)
                files.push_back(std::move(file));
        }
    }
    return false;
}

std::vector<MenuListItem> sheets(DesktopWindow* window)
{
    std::vector<MenuListItem> items = MenuOfNotebooks(Path, CommandOrOption::StyleDefinitions, window);
    // A sheet takes nothing from itself, nor from one that stands on it.
    Notebook const* const notebook = window ? window->notebook() : nullptr;
    const bool isSheet = notebook && !notebook->filePath.empty() &&
                         NameInPaths(notebook->filePath, Path) != notebook->filePath;
    std::erase_if(items, [&](MenuListItem const& item) {
        const std::string name = FileNameExprToPath(item.record.argument.get());
        return isSheet && !name.empty() && needsSheet(FindStyleSheetFile(name), notebook->filePath);
    });
    // Lists know no mark for a part.
    for (MenuListItem& item : items)
        if (MarkOfCommand({item.record, window}) == ItemMark::Mixed)
            item.title = String(u"\u2013 " + std::u16string(item.title.view()));
    return items;
}

struct Answers
{
    AlertButton usual, other;
};
AlertButton ask(TextResource question, std::string const& sheet, Answers answers, DesktopWindow* window)
{
    const MessageArgument name(sheet);
    return DesktopAlert{.message = FormatAlertText(question, {&name, 1}),
                        .defaultButton = answers.usual,
                        .cancelButton = AlertButton::Cancel,
                        .otherButton = answers.other,
                        .parent = window,
                        .icon = AlertIcon::Note}
        .run();
}

std::string nameThatIsFree(std::string const& wanted)
{
    std::string title = wanted, name = wanted;
    StripSuffix(title, ".nb");
    for (int number = 2; !FindStyleSheetFile(name).empty(); ++number)
        name = title + " " + std::to_string(number) + ".nb";
    return name;
}

bool holdsForeignCode(std::string const& path)
{
    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
    return ReadNotebookFile(*sheet, path) && IsFromElsewhere(*sheet) && HoldsCode(*sheet);
}

// With those that it takes over, directly or not.
std::vector<std::string> withSheetsBeside(std::string const& path)
{
    std::vector<std::string> files = {path};
    for (std::size_t i = 0; i < files.size(); ++i) {
        const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
        if (!ReadNotebookFile(*sheet, files[i]))
            continue;
        for (std::string const& below : SheetsBelow(*sheet)) {
            std::string beside = AppendPathComponent(SplitPath(path).directory, SplitPath(below).name);
            if (FileExistsAndReadable(beside) && std::ranges::count(files, beside) == 0)
                files.push_back(std::move(beside));
        }
    }
    return files;
}

// However their files are written.
bool haveSameCells(std::string const& path, std::string const& other)
{
    const auto textOf = [](Cell& cell) { return WriteCellText(cell); };
    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make(), otherSheet = LiveOwner<Notebook>::make();
    return ReadNotebookFile(*sheet, path) && ReadNotebookFile(*otherSheet, other) &&
           std::ranges::equal(sheet->cells, otherSheet->cells, {}, textOf, textOf);
}

// Beside the user's others. It keeps the name by which notebooks ask for it, unless another one is to stay;
// so do sheets that ask for one below them. Empty when the user gives up, or after a message when it can't
// stand there.
std::string install(std::string const& path, bool isBelow, DesktopWindow* window)
{
    const std::string folder = FirstDirectoryOfOption(Path);
    std::string name = FileDisplayName(path);
    if (const std::string present = FindStyleSheetFile(name); !present.empty()) {
        if ((isBelow && IsPartOfProgram(present)) || haveSameCells(present, path))
            return name;
        const AlertButton answer =
            ask(TextResource::replaceStyleSheetText, name, {AlertButton::No, AlertButton::Yes}, window);
        if (answer == AlertButton::Cancel)
            return {};
        if (answer == AlertButton::No && isBelow)
            return name;
        if (answer == AlertButton::No)
            name = nameThatIsFree(name);
    }
    const std::string target = AppendPathComponent(folder, name);
    if (MakeDirectories(folder) && CopyNotebookFile(path, target))
        return name;
    ReportError(TextResource::cannotCreateFile, target);
    return {};
}

// By the name that the notebook is to have for it; empty when the user gives up.
std::string offerToInstall(std::string const& path, DesktopWindow* window)
{
    const std::string known = NameInPaths(path, Path);
    if (known != path)
        return known;
    const AlertButton answer = ask(TextResource::installStyleSheetText, FileDisplayName(path),
                                   {AlertButton::YesByDefault, AlertButton::No}, window);
    return answer == AlertButton::Cancel ? std::string()
           : answer == AlertButton::No   ? path
                                         : KeepStyleSheet(path, window);
}

bool definesStyles(std::string const& path)
{
    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
    return ReadNotebookFile(*sheet, path) && HoldsDefinitions(*sheet);
}

bool chooseFile(CommandCall& call)
{
    if (!call.notebook())
        return false;
    ChooserDialog dialog{.title = String(GetTextResourceString(TextResource::locateStyleSheetTitle)),
                         .folder = SplitPath(call.notebook()->filePath).directory,
                         .formats = {{String(u"Notebook"), {"*.nb"}}},
                         .parent = call.window.get()};
    if (!dialog.run() || !call.notebook())
        return false;
    if (!definesStyles(dialog.paths.front())) {
        ReportError(TextResource::styleSheetHasNoStyles);
        return false;
    }
    const std::string name = offerToInstall(dialog.paths.front(), call.window.get());
    if (name.empty() || !call.notebook())
        return false;
    useSheet(*call.notebook(), name);
    if (holdsForeignCode(dialog.paths.front()))
        ReportError(TextResource::sheetCodeLeftOut, FileDisplayName(dialog.paths.front()));
    return true;
}

std::string fileOfSheet(CommandCall const& call)
{
    Notebook const* const notebook = call.notebook();
    return notebook ? FindStyleSheetFile(StyleSheetOfNotebook(*notebook), FolderOfNotebook(*notebook))
                    : std::string();
}

// What comes with the program stays as it is: changes of it are saved under a name of the user's.
bool edit(CommandCall& call)
{
    const std::string path = fileOfSheet(call);
    DesktopWindow* const window = path.empty() ? nullptr : OpenFile(path);
    if (!window)
        return false;
    window->notebook()->needsNewName |= IsPartOfProgram(path);
    return true;
}

constexpr CommandHandler Commands[] = {
    {.commands = CommandOrOption::StyleDefinitions, .run = choose, .mark = markOfChoice},
    {CommandOrOption::StyleSheetDialog, chooseFile},
    {CommandOrOption::EditStyleSheet, edit,
     [](CommandCall const& call) { return !fileOfSheet(call).empty(); }},
};
constexpr MenuListHandler Lists[] = {{CommandOrOption::StyleDefinitions, sheets}};

}

std::string KeepStyleSheet(std::string const& path, DesktopWindow* window)
{
    std::string name;
    for (std::string const& file : withSheetsBeside(path) | std::views::reverse)
        if (name = install(file, file != path, window); name.empty())
            break;
    FindStyleSheetsAgain();
    return name;
}

void TellOfStyleSheetBeside(Notebook const& notebook)
{
    static Everlasting<std::set<std::string>> told;
    const std::string folder = FolderOfNotebook(notebook), name = StyleSheetOfNotebook(notebook);
    const std::string used = FindStyleSheetFile(name, folder),
                      beside = AppendPathComponent(folder, SplitPath(name).name);
    if (!used.empty() && used != beside && FileExistsAndReadable(beside) && !haveSameCells(used, beside) &&
        definesStyles(beside) && told->insert(beside).second)
        ReportError(TextResource::otherStyleSheetBeside, SplitPath(name).name);
}

void InitStyleSheetMenu()
{
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
