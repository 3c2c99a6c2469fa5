#include "Cells/Styled/TextFormulas.h"

#include "Boxes/Box.h"
#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextActions.h"
#include "Text/Editing/TextEdits.h"

#include <algorithm>
#include <iterator>
#include <string>

namespace {

constexpr NMenuCommand FormulaCommands[] = {
    NMenuCommand::Superscript, NMenuCommand::Subscript, NMenuCommand::Fraction,
    NMenuCommand::Radical,     NMenuCommand::Above,     NMenuCommand::Below,
    NMenuCommand::NewColumn,   NMenuCommand::NewRow,    NMenuCommand::Make2D,
};

bool isInTable(cellRecord const& cell)
{
    for (cellRecord const* each = &cell; each && each->isInline(); each = each->parentCell)
        if (Box* const box = each->inlineHost->box; box && box->findAncestorOfType(BoxTypeNumber::GridBox))
            return true;
    return false;
}

// One Undo takes it back together with what was done to the text.
void continueInside(cellRecord& cell, std::u16string const& typed, NMenuCommand command)
{
    LayoutCell(OutermostCell(cell));
    const auto selectAll = [&] {
        const CellScope scope(cell);
        NoteSelectContent(cell.notebook(), cell, 0, scope.shown().length());
    };
    selectAll();
    const auto change = [&](auto const& edit) {
        EditCell(cell, UndoType::Typing, [&](CellContent& content, ContentSelection& selection) {
            edit(content, selection);
            return true;
        });
        LayoutCell(OutermostCell(cell));
    };
    if (!typed.empty()) {
        change(
            [&](CellContent& content, ContentSelection& selection) { content.typeText(selection, typed); });
        selectAll();
    }
    change(
        [&](CellContent& content, ContentSelection& selection) { content.doCommand(selection, command, 1); });
    if (command == NMenuCommand::Make2D && !typed.empty()) {
        const int end = CellScope(cell).shown().length();
        NoteSelectContent(cell.notebook(), cell, end, end);
    }
}

void continueLater(cellRecord& cell, std::u16string typed, NMenuCommand command)
{
    NoLoopScope::afterwards([inside = LiveRef<cellRecord>(cell), typed = std::move(typed), command] {
        if (inside)
            continueInside(*inside, typed, command);
    });
}

}

bool MayHoldCells(cellRecord const& cell)
{
    if (cell.textForm)
        ReportError(TextResource::noInlineCellInTextView);
    else if (!cell.isOn(CellStyleCommand::AllowInlineCells))
        ReportError(TextResource::inlineCellsNotAllowed);
    else
        return true;
    return false;
}

CellHandle MakeFormulaCell(cellRecord& around, TextFormat const& format, BoxSlot boxes)
{
    CellHandle cell = CellHandle::make(around.notebook(), nullptr, CellType::Typeset);
    cell->inlineHost = std::make_unique<InlineHost>();
    cell->inlineHost->style = format.style;
    // Files keep no format of a cell in a text but the cell's own.
    if (!GetCellStyleBool(format.style, CellStyleCommand::IActive)) {
        cell->styleName = format.styleName;
        cell->setOwnStyle(MergeCellStyleValues(cell->ownStyle(), format.style));
    }
    cell->parentCell = &around;
    cell->content = boxes ? std::make_unique<TypesetContent>(*cell, std::move(boxes))
                          : KindOfCellType(CellType::Typeset).makeEmpty(*cell);
    return cell;
}

bool IsOnlyCharacters(VXRec const& text, TextSelection const& selection)
{
    if (text.text(selection.start, selection.end).find(ObjectCharacter) == std::u16string_view::npos)
        return true;
    ReportError(TextResource::cellCannotDoThat);
    return false;
}

bool IsFormulaCommand(NMenuCommand command)
{
    return std::ranges::find(FormulaCommands, command) != std::end(FormulaCommands);
}

int TypeFormulaInText(cellRecord& cell, VXRec& text, TextSelection& selection, NMenuCommand command,
                      int count)
{
    const bool isForTable = command == NMenuCommand::NewColumn || command == NMenuCommand::NewRow;
    if (isForTable && isInTable(cell))
        return 0;
    if (!MayHoldCells(cell))
        return count;
    // By itself a formula begins empty; the others take what stands before them.
    if (selection.isCaret() && command != NMenuCommand::Make2D)
        RunTextAction(NMenuCommand::SelectPreviousExpression, text, selection, 1);
    TextObject* const object = selection.length() == 1 ? text.objectAt(selection.start) : nullptr;
    EmbeddedCell* const only = object ? object->cell() : nullptr;
    if (only && only->cell().type == CellType::Typeset) {
        only->cell().parentCell = &cell; // it may have come without being laid out since
        continueLater(only->cell(), {}, command);
        return count;
    }
    if (!IsOnlyCharacters(text, selection))
        return count;
    const std::u16string typed(text.text(selection.start, selection.end));
    CellHandle formula = MakeFormulaCell(cell, TypingFormat(text, selection));
    const LiveRef<cellRecord> made = *formula;
    if (InsertObject(text, selection, MakeCellInText(std::move(formula))))
        continueLater(*made, typed, command);
    return count;
}
