#include "Notebook/View/MacNoteToolbar.h"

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
#include "Platform/Controls/MacControl.h"
#include "Platform/Controls/MacSegmentedView.h"
#include "Resources/TextResources.h"

#include <iterator>

namespace {

constexpr char Style[] = "style", Alignment[] = "alignment", Fonts[] = "fonts", Print[] = "print",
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

NString textOf(TextResource text)
{
    return NString(GetTextResourceString(text));
}

int segmentFor(sCellStyle const* style)
{
    if (GetCellStyleDouble(style, CellStyleCommand::TextJustification) == 1)
        return JustifiedSegment;
    const double alignment = GetCellStyleDouble(style, CellStyleCommand::TextAlignment);
    return alignment == 0 ? 1 : alignment == 1 ? 2 : 0;
}

FERef<MacView> makeAlignmentView(MacWindow* window)
{
    std::vector<MacSegmentedView::Segment> segments;
    for (AlignmentSegment const& alignment : Alignments) {
        MenuCommandRecord record{NMenuCommand::Style};
        record.scope = OptionScope::SelectionCell;
        record.argument = ParseStringToExpr(alignment.options);
        record.isFromUser = true;
        segments.push_back({textOf(alignment.label), record, FERef<MacIcon>::make(alignment.icon)});
    }
    return FERef<MacSegmentedView>::make(window, NRect{}, segments);
}

MacToolbarItem commandItem(TextResource label, char const* icon, NMenuCommand command)
{
    MacToolbarItem item{textOf(label)};
    item.icon = FERef<MacIcon>::make(icon);
    item.record.command = command;
    item.record.isFromUser = true;
    item.isEnabled = HasCommandHandler(command);
    return item;
}

// The one that all of the selected cells have, or the cell that typing would make; null for none, or when
// they differ.
char const* selectedStyleName(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.isGap() || selection.type == NoteSelection::EmptyNotebook) {
        if (!notebook.isOn(CellStyleCommand::Editable))
            return nullptr;
        return selection.prospectiveCell ? selection.prospectiveCell->styleName
                                         : InternCString(DefaultNewCellStyleName(notebook));
    }
    const std::vector<cellRecord*> cells = SelectedOutermostCells(notebook);
    char const* name = cells.empty() ? nullptr : cells.front()->styleName;
    for (cellRecord const* const cell : cells)
        if (cell->styleName != name)
            return nullptr;
    return name;
}

}

MacNoteToolbar::MacNoteToolbar(std::string identifier) : MacToolbar(std::move(identifier), true)
{
    MacToolbarItem style{textOf(TextResource::toolbarStyleLabel)};
    style.makeView = [](MacWindow* window) {
        return FERef<MacView>(FERef<MacControl>::make(window, NRect{}, ControlKind::PopUp));
    };
    registerItem(Style, std::move(style));
    MacToolbarItem alignment{textOf(TextResource::toolbarAlignmentLabel)};
    alignment.makeView = makeAlignmentView;
    registerItem(Alignment, std::move(alignment));
    registerItem(Fonts, commandItem(TextResource::optionCategoryFonts, "preferences-desktop-font",
                                    NMenuCommand::FontDialog));
    registerItem(Print, commandItem(TextResource::optionCategoryPrinting, "document-print",
                                    NMenuCommand::PrintDialog));
    registerItem(Help, commandItem(TextResource::inspectorHelpLabel, "help-contents",
                                   NMenuCommand::SelectionHelpDialog));
}

std::vector<std::string> MacNoteToolbar::defaultItems() const
{
    return {Style, Alignment, Fonts, Space, Print, Help};
}

void MacNoteToolbar::listStyles(Notebook& notebook)
{
    auto* const popUp = dynamic_cast<MacControl*>(viewOfItem(Style));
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
        items.push_back({NString(style.title), NString(style.name)});
    }
    popUp->setItems(items);
    stylesListed = notebook.stylesStamp();
    shownStyle = nullptr;
}

void MacNoteToolbar::update(Notebook& notebook)
{
    listStyles(notebook);
    const bool hasSelection = notebook.selection.type != NoteSelection::None;
    if (auto* const popUp = dynamic_cast<MacControl*>(viewOfItem(Style))) {
        char const* const name = selectedStyleName(notebook);
        if (name != shownStyle || !name) {
            if (!name || !popUp->chooseValue(NString(name).view()))
                popUp->setValue(0);
            shownStyle = name;
        }
        popUp->setEnabled(hasSelection);
    }
    if (auto* const segments = dynamic_cast<MacSegmentedView*>(viewOfItem(Alignment))) {
        const std::vector<cellRecord*> cells = SelectedOutermostCells(notebook);
        const int marked = cells.empty() ? -1 : segmentFor(cells.front()->style());
        for (int i = 0; i < int(std::size(Alignments)); ++i) {
            segments->setSegmentMarked(i, i == marked);
            segments->setSegmentEnabled(i, !cells.empty());
        }
    }
}

MacNoteToolbar::Choice MacNoteToolbar::takeChoice(MacView const& control, bool)
{
    if (&control != viewOfItem(Style))
        return Choice::NotMine;
    auto const& popUp = dynamic_cast<MacControl const&>(control);
    MenuCommandRecord record{NMenuCommand::Style};
    record.argument = MakeStringExprFromUnicode(popUp.item(popUp.value()).value);
    record.isFromUser = true;
    shownStyle = nullptr; // the choice shows, whatever comes of it
    DispatchMenuCommand(record);
    return Choice::Taken;
}
