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
#include "Platform/MacWindow.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"
#include "Text/Spelling/Languages.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

using Items = std::vector<MenuListItem>;

MenuListItem item(std::string_view title, NMenuCommand command, ExprRef argument)
{
    MenuListItem item;
    item.title = NString(title);
    item.record.command = command;
    item.record.argument = std::move(argument);
    return item;
}

// In groups by their positions.
Items styles(MacWindow* window)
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
        items.push_back(item(style.title, NMenuCommand::Style, MakeStringExpr(style.name)));
        if (style.key && *style.key)
            items.back().key = NString(FromUTF8("Option-" + std::string(style.key)));
        items.back().isMarked = MarkOfCommand({items.back().record, window}) == ItemMark::On;
    }
    return items;
}

// Those that the sheet speaks of. A dark screen has its own, in place of the usual one.
template <CellStyleCommand option, NMenuCommand command>
Items environments(MacWindow* window)
{
    using namespace std::string_view_literals;
    constexpr std::string_view usual =
        option == CellStyleCommand::ScreenStyleEnvironment ? "Working" : "Printout";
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
Items languages(MacWindow* window)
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
        items.push_back(item(name, NMenuCommand::DefaultNaturalLanguage, MakeStringExpr(name)));
        items.back().record.scope = OptionScope::NotebookDefault;
        items.back().isMarked = name == present;
    }
    return items;
}

Items tags(MacWindow* window)
{
    Items items;
    if (Notebook* const notebook = WindowNotebook(window))
        for (std::string const& tag : CollectCellTags(*notebook))
            items.push_back(item(tag, NMenuCommand::SelectCellsWithTag, MakeStringExpr(tag)));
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

Items forms(MacWindow*)
{
    using namespace std::string_view_literals;
    ExprObject const* const known =
        GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::BoxFormFormatTypes);
    Items items;
    for (int i = 1; known->isList() && i <= known->length(); ++i) {
        ExprObject const* const entry = known->part(i);
        char const* const name = entry->isListOf(2) ? entry->text(2) : entry->text();
        if (!name || name == "ErrorDefaultForm"sv) // what can't be shown otherwise has that one by itself
            continue;
        items.push_back(item(titleOfForm(name, entry->isListOf(2) ? entry->text(1) : nullptr),
                             NMenuCommand::SelectionConvert, MakeSymbolExpr(name)));
        if (name == "StandardForm"sv || name == "TraditionalForm"sv)
            items.back().key =
                NString(FromUTF8(name == "StandardForm"sv ? "Command-Shift-N" : "Command-Shift-T"));
    }
    return items;
}

Items copiedForms(MacWindow*)
{
    Items items;
    for (const ClipboardFormat form : CopiedForms()) {
        char const* const name = CommandKeywordFromValue(NMenuCommand::CopySpecial, int(form));
        std::string const* const title = GetResourceMapString(name);
        items.push_back(item(title ? *title : name, NMenuCommand::CopySpecial, MakeStringExpr(name)));
    }
    return items;
}

template <Notebook::FileKind kind>
Items windows(MacWindow* front)
{
    Items items;
    const auto add = [&](NString const& title, int number) {
        items.push_back(item("", NMenuCommand::SelectNotebookWindow, MakeIntegerExpr(number)));
        items.back().title = title;
        items.back().isDocument = true;
    };
    std::vector<MacWindow*> shown = MatchingWindows(NotebookWindows);
    std::erase_if(shown, [](MacWindow* window) { return window->notebook()->fileKind != kind; });
    for (MacWindow* const window : shown) {
        // The chapters of several books have the same names.
        const bool isOnlyOne = std::ranges::count_if(shown, [window](MacWindow* other) {
                                   return other->getTitle().view() == window->getTitle().view();
                               }) == 1;
        std::string const& path = window->notebook()->filePath;
        add(isOnlyOne || path.empty() ? window->getTitle() : NString(FromUTF8(path)),
            window->notebook()->number);
        items.back().isMarked = window == front;
    }
    if (kind == Notebook::FileKind::Notebook)
        for (AttachedWindow const& window : AttachedWindows())
            add(NString(window.title), window.serial);
    std::ranges::stable_sort(items, {}, [](MenuListItem const& item) { return item.title.view(); });
    return items;
}

// Window managers lead past palettes and dialogs. These come first, in the order of their titles, and behind
// them the notebook that has waited longest.
MacWindow* nextWindow()
{
    std::vector<MacWindow*> windows = MatchingWindows(PaletteWindows | OtherWindows);
    std::erase_if(windows, [](MacWindow* window) {
        return !IsPaletteWindow(*window) && window->windowClass() != WindowClass::MovableModal;
    });
    std::ranges::sort(windows, {},
                      [](MacWindow* window) { return std::pair(window->getTitle().toUTF8(), window); });
    const auto present = std::ranges::find(windows, GetFocusMacWindow());
    const auto next = present == windows.end() ? windows.begin() : std::next(present);
    if (next != windows.end())
        return *next;
    const std::vector<MacWindow*> notebooks = MatchingWindows(NotebookWindows);
    return notebooks.empty() ? nullptr : notebooks.back();
}

// For all windows, so none needs to be in front.
bool selectWindow(CommandCall& call)
{
    if (call.record.keyword() == "Next") {
        MacWindow* const next = nextWindow();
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
    MacWindow* const window = FindWindowByNotebookNumber(number);
    if (!window)
        return BringAttachedWindowToFront(number);
    window->setVisible(true);
    window->select();
    return true;
}

constexpr CommandHandler Commands[] = {{NMenuCommand::SelectNotebookWindow, selectWindow}};

constexpr MenuListHandler Lists[] = {
    {NMenuCommand::Style, styles},
    {NMenuCommand::ScreenStyleEnvironment,
     environments<CellStyleCommand::ScreenStyleEnvironment, NMenuCommand::ScreenStyleEnvironment>},
    {NMenuCommand::PrintingStyleEnvironment,
     environments<CellStyleCommand::PrintingStyleEnvironment, NMenuCommand::PrintingStyleEnvironment>},
    {NMenuCommand::DefaultNaturalLanguage, languages},
    {NMenuCommand::SelectCellsWithTag, tags},
    {NMenuCommand::SelectionConvert, forms},
    {NMenuCommand::CopySpecial, copiedForms},
    {NMenuCommand::SelectNotebookWindow, windows<Notebook::FileKind::Notebook>},
    {NMenuCommand::MenuListLumidexWindows, windows<Notebook::FileKind::ViewerNotebook>},
    {NMenuCommand::MenuListPackageWindows, windows<Notebook::FileKind::Package>},
    {NMenuCommand::MenuListTextWindows, windows<Notebook::FileKind::Text>},
    {NMenuCommand::MenuListHelpWindows, windows<Notebook::FileKind::Help>},
};

}

void InitNotebookMenus()
{
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
