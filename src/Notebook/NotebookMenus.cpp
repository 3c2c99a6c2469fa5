#include "Notebook/NotebookMenus.h"

#include "Export/ExportForms.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/AttachedWindows.h"
#include "Notebook/CellTags.h"
#include "Notebook/Input/NextStop.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/NotebookStyles.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"
#include "Text/Spelling/Languages.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

using Items = std::vector<MenuListItem>;

MenuListItem item(std::string_view title, CommandOrOption command, ExprRef argument)
{
    MenuListItem item;
    item.title = String(title);
    item.record.command = command;
    item.record.argument = std::move(argument);
    return item;
}

// In groups by their positions.
Items styles(DesktopWindow* window)
{
    constexpr int groupSize = 1000;
    Notebook* const notebook = WindowNotebook(window);
    if (!notebook)
        return {};
    Items items;
    int group = -1;
    for (StyleMenuEntry const& style :
         ListSheetStyles(*notebook->styleSheet(), notebook->styleEnvironment(), StyleMenu::Styles)) {
        if (!items.empty() && style.position / groupSize != group)
            items.emplace_back();
        group = style.position / groupSize;
        items.push_back(item(style.title, CommandOrOption::Style, MakeStringExpr(style.name)));
        if (style.key && *style.key)
            items.back().key = String(FromUTF8("Option-" + std::string(style.key)));
        items.back().isMarked = MarkOfCommand({items.back().record, window}) == ItemMark::On;
    }
    return items;
}

// Those that the sheet speaks of. A dark screen has its own, in place of the usual one.
template <StyleOption option, CommandOrOption command>
Items environments(DesktopWindow* window)
{
    using namespace std::string_view_literals;
    constexpr std::string_view usual = option == StyleOption::ScreenStyleEnvironment ? "Working" : "Printout";
    Notebook* const notebook = WindowNotebook(window);
    if (!notebook)
        return {};
    std::vector<std::string_view> names = {usual};
    for (char const* const name : notebook->styleSheet()->environmentNames())
        if (name != usual && name != "Dark"sv)
            names.emplace_back(name);
    char const* const present = GetCellStyleExpr(notebook->ownStyle(), option)->text();
    Items items;
    for (std::string_view const name : names) {
        const bool isUsual = name == usual;
        items.push_back(item(name, command, isUsual ? MakeSymbolExpr("Inherited") : MakeStringExpr(name)));
        items.back().record.scope = OptionScope::NotebookDefault;
        items.back().isMarked = present && (present == name || (isUsual && present == "Dark"sv));
    }
    return items;
}

// Those that there are dictionaries for, the user's own, and the one that the notebook has.
Items languages(DesktopWindow* window)
{
    Notebook* const notebook = WindowNotebook(window);
    if (!notebook)
        return {};
    const std::string present = GetTextLanguage(DocumentStyle(*notebook)).name;
    const std::string own = LanguageOfNewTexts();
    Items items;
    for (std::string_view const name : KnownLanguages()) {
        if (name != present && name != own && FindHyphenationFile(name).empty() && !FindSpellingFiles(name))
            continue;
        items.push_back(item(name, CommandOrOption::DefaultNaturalLanguage, MakeStringExpr(name)));
        items.back().record.scope = OptionScope::NotebookDefault;
        items.back().isMarked = name == present;
    }
    return items;
}

Items tags(DesktopWindow* window)
{
    Items items;
    if (Notebook* const notebook = WindowNotebook(window))
        for (std::string const& tag : CollectCellTags(*notebook))
            items.push_back(item(tag, CommandOrOption::SelectCellsWithTag, MakeStringExpr(tag)));
    return items;
}

// "Standard Form Display"; a name that the user has given a form stands for it.
std::string titleOfForm(char const* name, char const* givenName)
{
    std::string const* const localized = givenName ? nullptr : GetResourceMapString(name);
    std::string title = givenName ? givenName : name;
    if (localized) {
        std::string words = *localized;
        std::erase(words, ' ');
        title = words == title ? *localized : title + " (" + *localized + ")";
    }
    std::string item = GetTextResource(TextResource::convertToFormMenuFormat).value_or("%s");
    if (const std::size_t place = item.find("%s"); place != item.npos)
        item.replace(place, 2, title);
    return item;
}

Items forms(DesktopWindow*)
{
    using namespace std::string_view_literals;
    ExprObject const* const known = GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::BoxFormFormatTypes);
    Items items;
    for (int i = 1; known->isList() && i <= known->length(); ++i) {
        ExprObject const* const entry = known->part(i);
        char const* const name = entry->isListOf(2) ? entry->text(2) : entry->text();
        if (!name || name == "ErrorDefaultForm"sv) // what can't be shown otherwise has that one by itself
            continue;
        items.push_back(item(titleOfForm(name, entry->isListOf(2) ? entry->text(1) : nullptr),
                             CommandOrOption::SelectionConvert, MakeSymbolExpr(name)));
        if (name == "StandardForm"sv || name == "TraditionalForm"sv)
            items.back().key =
                String(FromUTF8(name == "StandardForm"sv ? "Command-Shift-N" : "Command-Shift-T"));
    }
    return items;
}

Items copiedForms(DesktopWindow*)
{
    Items items;
    for (const ClipboardFormat form : CopiedForms()) {
        char const* const name = CommandKeywordFromValue(CommandOrOption::CopySpecial, int(form));
        std::string const* const title = GetResourceMapString(name);
        items.push_back(item(title ? *title : name, CommandOrOption::CopySpecial, MakeStringExpr(name)));
    }
    return items;
}

template <Notebook::FileKind kind>
Items windows(DesktopWindow* front)
{
    Items items;
    const auto add = [&](String const& title, int number) {
        items.push_back(item("", CommandOrOption::SelectNotebookWindow, MakeIntegerExpr(number)));
        items.back().title = title;
        items.back().isDocument = true;
    };
    std::vector<DesktopWindow*> shown = MatchingWindows(NotebookWindows);
    std::erase_if(shown, [](DesktopWindow* window) { return window->notebook()->fileKind != kind; });
    for (DesktopWindow* const window : shown) {
        // The chapters of several books have the same names.
        const bool isOnlyOne = std::ranges::count_if(shown, [window](DesktopWindow* other) {
                                   return other->getTitle().view() == window->getTitle().view();
                               }) == 1;
        std::string const& path = window->notebook()->filePath;
        add(isOnlyOne || path.empty() ? window->getTitle() : String(FromUTF8(path)),
            window->notebook()->number);
        items.back().isMarked = window == front;
    }
    if (kind == Notebook::FileKind::Notebook)
        for (AttachedWindow const& window : AttachedWindows())
            add(String(window.title), window.serial);
    std::ranges::stable_sort(items, {}, [](MenuListItem const& item) { return item.title.view(); });
    return items;
}

// Window managers lead past palettes and dialogs. These come first, in the order of their titles, and behind
// them the notebook that has waited longest.
DesktopWindow* nextWindow()
{
    std::vector<DesktopWindow*> windows = MatchingWindows(PaletteWindows | OtherWindows);
    std::erase_if(windows, [](DesktopWindow* window) {
        return !IsPaletteWindow(*window) && window->windowClass() != WindowClass::MovableModal;
    });
    std::ranges::sort(windows, {},
                      [](DesktopWindow* window) { return std::pair(window->getTitle().toUTF8(), window); });
    const auto present = std::ranges::find(windows, GetFocusWindow());
    const auto next = present == windows.end() ? windows.begin() : std::next(present);
    if (next != windows.end())
        return *next;
    const std::vector<DesktopWindow*> notebooks = MatchingWindows(NotebookWindows);
    return notebooks.empty() ? nullptr : notebooks.back();
}

// For all windows, so none needs to be in front.
bool selectWindow(CommandCall& call)
{
    if (call.record.keyword() == "Next") {
        DesktopWindow* const next = nextWindow();
        if (!next)
            return false;
        next->select();
        // What the first key does there has to be seen.
        Notebook* const palette = IsPaletteWindow(*next) ? next->notebook() : nullptr;
        if (palette && !palette->selection.content)
            SelectNextStop(*palette, true);
        return true;
    }
    const int number = call.record.argument ? call.record.argument->integerValue() : 0;
    DesktopWindow* const window = FindWindowByNotebookNumber(number);
    if (!window)
        return BringAttachedWindowToFront(number);
    window->setVisible(true);
    window->select();
    return true;
}

constexpr CommandHandler Commands[] = {{CommandOrOption::SelectNotebookWindow, selectWindow}};

constexpr MenuListHandler Lists[] = {
    {CommandOrOption::Style, styles},
    {CommandOrOption::ScreenStyleEnvironment,
     environments<StyleOption::ScreenStyleEnvironment, CommandOrOption::ScreenStyleEnvironment>},
    {CommandOrOption::PrintingStyleEnvironment,
     environments<StyleOption::PrintingStyleEnvironment, CommandOrOption::PrintingStyleEnvironment>},
    {CommandOrOption::DefaultNaturalLanguage, languages},
    {CommandOrOption::SelectCellsWithTag, tags},
    {CommandOrOption::SelectionConvert, forms},
    {CommandOrOption::CopySpecial, copiedForms},
    {CommandOrOption::SelectNotebookWindow, windows<Notebook::FileKind::Notebook>},
    {CommandOrOption::MenuListLumidexWindows, windows<Notebook::FileKind::ViewerNotebook>},
    {CommandOrOption::MenuListPackageWindows, windows<Notebook::FileKind::Package>},
    {CommandOrOption::MenuListTextWindows, windows<Notebook::FileKind::Text>},
    {CommandOrOption::MenuListHelpWindows, windows<Notebook::FileKind::Help>},
};

}

void InitNotebookMenus()
{
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
