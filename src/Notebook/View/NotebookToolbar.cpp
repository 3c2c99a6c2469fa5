#include "Notebook/View/NotebookToolbar.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/NotebookStyles.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/Controls/DesktopSegmentedView.h"
#include "Resources/TextResources.h"

#include <iterator>

namespace {

constexpr char Style[] = "style", AlignmentItem[] = "alignment", Fonts[] = "fonts", Print[] = "print",
               Help[] = "help";

struct AlignmentSegment
{
    TextResource label;
    char const* icon;
    char const* options;
};
constexpr AlignmentSegment Alignments[] = {
    {TextResource::toolbarAlignLeftLabel, "format-justify-left",
     "{TextAlignment -> Left, TextJustification -> 0.}"},
    {TextResource::toolbarAlignCenterLabel, "format-justify-center",
     "{TextAlignment -> Center, TextJustification -> 0.}"},
    {TextResource::toolbarAlignRightLabel, "format-justify-right",
     "{TextAlignment -> Right, TextJustification -> 0.}"},
    {TextResource::toolbarAlignBothLabel, "format-justify-fill",
     "{TextAlignment -> Left, TextJustification -> 1.}"},
};
constexpr int JustifiedSegment = 3;

String textOf(TextResource text)
{
    return String(GetTextResourceString(text));
}

int segmentFor(CellStyle const* style)
{
    if (GetCellStyleDouble(style, StyleOption::TextJustification) == 1)
        return JustifiedSegment;
    const double alignment = GetCellStyleDouble(style, StyleOption::TextAlignment);
    return alignment == 0 ? 1 : alignment == 1 ? 2 : 0;
}

CountedRef<DesktopView> makeAlignmentView(DesktopWindow* window)
{
    std::vector<DesktopSegmentedView::Segment> segments;
    for (AlignmentSegment const& alignment : Alignments) {
        CommandRecord record{CommandOrOption::Style};
        record.scope = OptionScope::SelectionCell;
        record.argument = ParseStringToExpr(alignment.options);
        record.isFromUser = true;
        segments.push_back({textOf(alignment.label), record, CountedRef<DesktopIcon>::make(alignment.icon)});
    }
    return CountedRef<DesktopSegmentedView>::make(window, Rect{}, segments);
}

DesktopToolbarItem commandItem(TextResource label, char const* icon, CommandOrOption command)
{
    DesktopToolbarItem item{textOf(label)};
    item.icon = CountedRef<DesktopIcon>::make(icon);
    item.record.command = command;
    item.record.isFromUser = true;
    item.isEnabled = HasCommandHandler(command);
    return item;
}

// The one that all of the selected cells have, or the cell that typing would make; null for none, or when
// they differ.
char const* selectedStyleName(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.isGap() || selection.type == NotebookSelection::EmptyNotebook) {
        if (!notebook.isOn(StyleOption::Editable))
            return nullptr;
        return selection.prospectiveCell ? selection.prospectiveCell->styleName
                                         : InternText(DefaultNewCellStyleName(notebook));
    }
    const std::vector<Cell*> cells = SelectedOutermostCells(notebook);
    char const* name = cells.empty() ? nullptr : cells.front()->styleName;
    for (Cell const* const cell : cells)
        if (cell->styleName != name)
            return nullptr;
    return name;
}

}

NotebookToolbar::NotebookToolbar(std::string identifier) : DesktopToolbar(std::move(identifier), true)
{
    DesktopToolbarItem style{textOf(TextResource::toolbarStyleLabel)};
    style.makeView = [](DesktopWindow* window) {
        return CountedRef<DesktopView>(CountedRef<DesktopControl>::make(window, Rect{}, ControlKind::PopUp));
    };
    registerItem(Style, std::move(style));
    DesktopToolbarItem alignment{textOf(TextResource::toolbarAlignmentLabel)};
    alignment.makeView = makeAlignmentView;
    registerItem(AlignmentItem, std::move(alignment));
    registerItem(Fonts, commandItem(TextResource::optionCategoryFonts, "preferences-desktop-font",
                                    CommandOrOption::FontDialog));
    registerItem(Print, commandItem(TextResource::optionCategoryPrinting, "document-print",
                                    CommandOrOption::PrintDialog));
    registerItem(Help, commandItem(TextResource::inspectorHelpLabel, "help-contents",
                                   CommandOrOption::SelectionHelpDialog));
}

std::vector<std::string> NotebookToolbar::defaultItems() const
{
    return {Style, AlignmentItem, Fonts, Space, Print, Help};
}

void NotebookToolbar::listStyles(Notebook& notebook)
{
    auto* const popUp = dynamic_cast<DesktopControl*>(viewOfItem(Style));
    if (!popUp || (stylesListed == notebook.stylesStamp() && popUp->itemCount() > 0))
        return;
    constexpr int groupSize = 1000;
    std::vector<ControlItem> items;
    int group = -1;
    for (StyleMenuEntry const& style :
         ListSheetStyles(*notebook.styleSheet(), notebook.styleEnvironment(), StyleMenu::Styles)) {
        if (!items.empty() && style.position / groupSize != group)
            items.emplace_back();
        group = style.position / groupSize;
        items.push_back({String(style.title), String(style.name)});
    }
    popUp->setItems(items);
    stylesListed = notebook.stylesStamp();
    shownStyle = nullptr;
}

void NotebookToolbar::update(Notebook& notebook)
{
    listStyles(notebook);
    const bool hasSelection = notebook.selection.type != NotebookSelection::None;
    if (auto* const popUp = dynamic_cast<DesktopControl*>(viewOfItem(Style))) {
        char const* const name = selectedStyleName(notebook);
        if (name != shownStyle || !name) {
            if (!name || !popUp->chooseValue(String(name).view()))
                popUp->setValue(0);
            shownStyle = name;
        }
        popUp->setEnabled(hasSelection);
    }
    if (auto* const segments = dynamic_cast<DesktopSegmentedView*>(viewOfItem(AlignmentItem))) {
        const std::vector<Cell*> cells = SelectedOutermostCells(notebook);
        const int marked = cells.empty() ? -1 : segmentFor(cells.front()->style());
        for (int i = 0; i < int(std::size(Alignments)); ++i) {
            segments->setSegmentMarked(i, i == marked);
            segments->setSegmentEnabled(i, !cells.empty());
        }
    }
}

NotebookToolbar::Choice NotebookToolbar::takeChoice(DesktopView const& control, bool)
{
    if (&control != viewOfItem(Style))
        return Choice::NotMine;
    auto const& popUp = dynamic_cast<DesktopControl const&>(control);
    CommandRecord record{CommandOrOption::Style};
    record.argument = MakeStringExprFromUnicode(popUp.item(popUp.value()).value);
    record.isFromUser = true;
    shownStyle = nullptr; // the choice shows, whatever comes of it
    RunUserCommand(record);
    return Choice::Taken;
}
