#include "Dialogs/Options/OptionTarget.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/StyleDataContent.h"
#include "Dialogs/Options/OptionTexts.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandTable.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int NotebookOptions = 1055, CellOptions = 1065, FormattingOptions = 1082; // categories

bool isInsideCell(Notebook const* notebook)
{
    return notebook && notebook->selection.type == NotebookSelection::Content;
}

// Some options belong to one kind of box.
std::uint32_t flagOfSelectedBox(Notebook& notebook)
{
    constexpr std::pair<std::string_view, CommandFlag> kinds[] = {
        {"InterpretationBox", CommandFlag::OnlyInInterpretationBox},
        {"TagBox", CommandFlag::OnlyInTagBox},
        {"TemplateBox", CommandFlag::OnlyInTemplateBox},
        {"PolygonBox", CommandFlag::OnlyInPolygonBox},
        {"Polygon3DBox", CommandFlag::OnlyInPolygonBox},
        {"GraphicsComplexBox", CommandFlag::OnlyInGraphicsComplexBox},
        {"GraphicsComplex3DBox", CommandFlag::OnlyInGraphicsComplexBox},
        {"RasterBox", CommandFlag::OnlyInRasterBox}};
    const CellScope scope(*notebook.selection.anchorCell);
    BoxDataBox* const root = scope.shown().boxTree();
    if (!root)
        return 0;
    const ContentSelection::Range range = notebook.selection.content->range();
    Box const* const box = SelectedBoxForRange(*root, range.start, range.end);
    for (auto const& [name, flag] : kinds)
        if (box && box->type().name == name)
            return std::uint32_t(flag);
    return 0;
}

// What the notebook itself says about the style of the selected cell, or the one below it, over what is in
// force.
CellStyle* styleWithDefinition(Notebook& notebook, OptionScope scope, CellStyle* inForce)
{
    Cell const* const cell = FirstSelectedCell(notebook);
    if (!cell || !cell->styleName)
        return CellStyleWithNothingSet(inForce);
    char const* const name = scope == OptionScope::SelectionCellDefaultStyle ? "Notebook" : cell->styleName;
    return CombineCellStyles(nullptr, inForce, OwnStyleDefinition(notebook, name), nullptr,
                             StyleCombination::OverlayValues, false);
}

// Settings of the program need no document, but the way to them leads through one.
template <class Change>
bool changeAt(OptionTarget const& target, Change const& change)
{
    if (const LiveRef<Notebook> notebook = target.notebook())
        return change(*notebook);
    const LiveOwner<Notebook> none = LiveOwner<Notebook>::make();
    return change(*none);
}

}

std::vector<Notebook*> InspectedNotebooks()
{
    std::vector<Notebook*> notebooks;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows))
        if (Notebook* const notebook = WindowNotebook(window); !IsHelpBrowser(*notebook))
            notebooks.push_back(notebook);
    return notebooks;
}

OptionTarget OptionTarget::fixed() const
{
    return {.scope = scope, .chosen = LiveRef<Notebook>(notebook()), .isFixed = true};
}

Notebook* OptionTarget::notebook() const
{
    if (isFixed)
        return chosen.get();
    const std::vector<Notebook*> all = InspectedNotebooks();
    const auto found = std::ranges::find(all, chosen.get()); // one that closes is there a little longer
    return found != all.end() ? *found : all.empty() ? nullptr : all.front();
}

int OptionTarget::firstCategory() const
{
    switch (scope) {
    case OptionScope::Selection:
        return isInsideCell(notebook()) ? FormattingOptions : CellOptions;
    case OptionScope::SelectionCell:
    case OptionScope::SelectionCellParentStyle:
        return CellOptions;
    case OptionScope::SelectionCellDefaultStyle:
    case OptionScope::NotebookDefault:
        return NotebookOptions;
    default:
        return TopOptionCategory;
    }
}

CellStyle* OptionTarget::style() const
{
    if (scope == OptionScope::GlobalSession)
        return GetSessionCellStyle();
    Notebook* const shown = notebook();
    if (scope == OptionScope::GlobalPreferences || !shown)
        return GetGlobalCellStyle();
    const std::vector<CellStyle*> styles = StylesInScope(*shown, scope);
    if (styles.empty())
        return CellStyleWithNothingSet(shown->style());
    const bool isDefinition =
        scope == OptionScope::SelectionCellParentStyle || scope == OptionScope::SelectionCellDefaultStyle;
    return isDefinition ? styleWithDefinition(*shown, scope, styles.front()) : styles.front();
}

OptionReach::OptionReach(OptionTarget const& target)
    : scope(target.scope), firstCategory(target.firstCategory())
{
    Notebook* const notebook = target.notebook();
    hasNotebook = notebook != nullptr;
    Cell const* const cell = notebook ? FirstSelectedCell(*notebook) : nullptr;
    hasCell = cell != nullptr;
    if (!cell)
        return;
    isInsideCell = ::isInsideCell(notebook);
    char const* const defined = StyleDefinedByCell(*cell);
    isNotebookStyle = defined && std::string_view(defined) == "Notebook";
    if (isInsideCell && scope == OptionScope::Selection)
        selectedBox = flagOfSelectedBox(*notebook);
}

bool OptionReach::isLevelReached(int level) const
{
    switch (scope) {
    case OptionScope::Selection:
        return hasCell && level >= int(isInsideCell      ? StyleLevel::Box
                                       : isNotebookStyle ? StyleLevel::Notebook
                                                         : StyleLevel::Cell);
    case OptionScope::SelectionCellParentStyle:
        return hasCell && level >= int(StyleLevel::Cell);
    case OptionScope::SelectionCellDefaultStyle:
        return hasCell && level >= int(StyleLevel::Notebook);
    case OptionScope::NotebookDefault:
        return hasNotebook && level >= int(StyleLevel::Notebook);
    default:
        return true;
    }
}

bool OptionReach::includes(CommandOrOption option) const
{
    if (CommandCategory(option) < firstCategory)
        return false;
    if (const std::uint32_t only = CommandFlags(option))
        return scope == OptionScope::Selection && (only & selectedBox) != 0;
    const StyleOption place = CommandStyleOption(option);
    const bool isInStyle = CommandOwner(option) == OptionOwner::Style && place != StyleOption::None;
    return isLevelReached(isInStyle ? int(StyleOptionLevel(place)) : int(StyleLevel::Internal));
}

bool SetOptionAt(OptionTarget const& target, CommandOrOption option, ExprObject const* value)
{
    const ExprRef kept(value);
    return changeAt(target, [&](Notebook& notebook) {
        return SetOptionInScope(notebook, target.scope, option, kept.get());
    });
}

bool SetAllOptionsAt(OptionTarget const& target, ExprObject const* rules)
{
    return changeAt(target,
                    [&](Notebook& notebook) { return ReplaceOptionsInScope(notebook, target.scope, rules); });
}
