#include "Notebook/PageHistory.h"

#include "Boxes/HarmlessContent.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/ReadForUser.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

static bool (*showLinkedPage)(Notebook& notebook, std::string const& link) = nullptr;

void SetLinkedPages(bool (*show)(Notebook& notebook, std::string const& link))
{
    showLinkedPage = show;
}

namespace {

// Titles of the program's own documents end in its name.
std::string shortTitle(std::string const& title)
{
    const std::size_t dash = title.rfind('-');
    if (dash == title.npos)
        return title;
    const std::string_view behind = std::string_view(title).substr(dash);
    if (behind.find("Quorvelline") == behind.npos && behind.find("Kelvard") == behind.npos)
        return title;
    const std::size_t last = title.find_last_not_of(" -", dash);
    return title.substr(0, last == title.npos ? 0 : last + 1);
}

ExprRef commandFor(int distance)
{
    std::string code = GetTextResourceString(TextResource::HelpViewerHistoryAction);
    constexpr std::string_view place = "`distance`";
    const std::size_t at = code.find(place);
    if (at == code.npos)
        return MakeSymbolExpr("Null");
    return ParseStringToExpr(code.replace(at, place.size(), std::to_string(distance)));
}

}

PageHistory::PageHistory(Notebook& notebook) : notebook(notebook)
{
    pages.push_back(describe(""));
}

PageHistory::Page PageHistory::describe(std::string const& link) const
{
    Page page;
    page.file = notebook.filePath;
    char const* const title = GetCellStyleString(notebook.style(), StyleOption::WindowTitle);
    page.title = title ? title : "";
    page.link = link;
    page.taggingRules = GetCellStyleExpr(notebook.style(), StyleOption::TaggingRules);
    if (Cell* const cell = notebook.selection.anchorCell)
        page.selectedCell = notebook.cells.indexOf(OutermostCell(*cell));
    for (Cell const& cell : notebook.cells)
        if (cell.cellID != 0 && CellIsGroupHead(cell))
            page.groups.emplace_back(cell.cellID, CellGroupState(cell) == GroupState::Open);
    return page;
}

bool ReadNextFile(LiveRef<Notebook> notebook, std::string const& path)
{
    ExprObject const* const names = GetCellStyleExpr(notebook->style(), StyleOption::WindowPersistentStyles);
    OptionRuleArray before, kept;
    for (int i = 1; names->isList() && i <= names->length(); ++i)
        if (const CommandOrOption option = OptionNumberFromName(names->text(i) ? names->text(i) : "");
            option != CommandOrOption::None)
            GetCellStyleRules(notebook->style(), option, before);
    const ExprRef sheet = notebook->getStyleDefinitions();
    // The next page may be trusted, and this one not.
    const bool isTrusted = !IsFromElsewhere(*notebook);
    for (OptionRule const& rule : before)
        if (!rule.value || isTrusted || IsHarmlessOption(CommandOwnName(rule.command), *rule.value))
            kept.add(rule);
    if (!ReadForUser(notebook, path) || !notebook)
        return false;
    if (!notebook->getStyleDefinitions() && (!sheet || isTrusted || IsHarmless(*sheet)))
        notebook->setStyleDefinitions(sheet.get());
    notebook->setOwnStyle(AddToCellStyle(notebook->ownStyle(), kept));
    notebook->setModified(false);
    return true;
}

// The user may close the notebook instead of answering, and this goes with it.
bool PageHistory::show(Page const& page)
{
    const LiveRef<Notebook> open = notebook;
    if (!AskIfSaveChanges(open) || !open)
        return false;
    recordPlace();
    if (IsHelpBrowser(notebook))
        return showLinkedPage && showLinkedPage(notebook, page.link);
    return ReadNextFile(open, page.file) && open;
}

bool PageHistory::visit(std::string const& file, std::string const& link)
{
    Page page;
    page.file = file;
    if (file == notebook.filePath || !show(page))
        return false;
    advance(link);
    return true;
}

void PageHistory::advance(std::string const& link)
{
    if (notebook.filePath != pages[std::size_t(current)].file)
        addPage(link);
}

void PageHistory::addPage(std::string const& link)
{
    if (!link.empty() && link == pages[std::size_t(current)].link)
        return;
    const bool isFirst = isFresh() && pages.front().file.empty(); // in a window that showed nothing yet
    pages.resize(std::size_t(isFirst ? current : ++current));
    pages.push_back(describe(link));
    givenLink = nullptr;
}

void PageHistory::recordPlace(std::string const* link)
{
    Page& page = pages[std::size_t(current)];
    page = describe(link ? *link : page.link);
}

bool PageHistory::showAgain()
{
    const Page page = pages[std::size_t(current)];
    return show(page);
}

bool PageHistory::move(int distance)
{
    const int target = current + distance;
    if (distance == 0 || target < 0 || target >= int(pages.size()))
        return false;
    const Page page = pages[std::size_t(target)];
    if (!show(page))
        return false;
    current = target;
    givenLink = nullptr;
    restore(page);
    return true;
}

void PageHistory::restore(Page const& page)
{
    notebook.setOwnStyle(
        SetCellStyleExpr(notebook.ownStyle(), StyleOption::TaggingRules, page.taggingRules.get()));
    for (Cell& cell : notebook.cells) {
        auto const group = std::ranges::find(page.groups, cell.cellID, &std::pair<std::int64_t, bool>::first);
        if (cell.cellID != 0 && group != page.groups.end())
            SetCellGroupOpen(cell, group->second);
    }
    notebook.setModified(false);
    Cell* const selected = notebook.cells.at(std::min(page.selectedCell, notebook.cells.size() - 1));
    if (!selected)
        return SelectNotebookStart(notebook);
    SelectGap(notebook, *selected, NotebookSelection::OnCell);
    KeepSelectionShown(notebook);
    if (notebook.display)
        notebook.display->scrollToSelection();
}

ExprRef PageHistory::list(int step, bool asFiles) const
{
    std::vector<ExprRef> rules;
    for (int i = current + step; i >= 0 && i < int(pages.size()); i += step) {
        Page const& page = pages[std::size_t(i)];
        rules.push_back(MakeRuleExpr(MakeIntegerExpr(std::abs(i - current)),
                                     MakeStringExpr(asFiles ? page.file : shortTitle(page.title))));
    }
    return MakeListExpr(std::span<ExprRef>(rules));
}

ExprRef PageHistory::menuList(bool asNumbers) const
{
    std::vector<ExprRef> items;
    const int count = int(pages.size());
    for (int i = count; i-- > 0;) {
        char const* const style = i == current  ? "HistoryCurrentPage"
                                  : i < current ? "HistoryPreviousPage"
                                                : "HistoryNextPage";
        ExprRef action = asNumbers      ? MakeIntegerExpr(count - i)
                         : i == current ? MakeSymbolExpr("Null")
                                        : commandFor(i - current);
        ExprRef title = MakeFunctionExpr("StyleBox", MakeStringExpr(shortTitle(pages[std::size_t(i)].title)),
                                         MakeStringExpr(style));
        items.push_back(MakeFunctionExpr("RuleDelayed", std::move(title), std::move(action)));
    }
    return MakeListExpr(std::span<ExprRef>(items));
}

ExprRef PageHistory::currentLink() const
{
    if (givenLink)
        return givenLink;
    constexpr std::string_view scheme = "zorbin:";
    std::string_view link = pages[std::size_t(current)].link;
    if (link.starts_with(scheme))
        link.remove_prefix(scheme.size());
    return MakeStringExpr(link);
}

void PageHistory::setLink(ExprObject const* link)
{
    givenLink = link && link->isString() ? link : nullptr;
}
