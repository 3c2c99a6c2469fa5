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
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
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

// How much of it the command takes: all, or the operand at its end.
enum class Takes
{
    All,
    LastOperand
};

// One Undo takes it back together with what was done to the text.
void continueInside(cellRecord& cell, std::u16string const& typed, NMenuCommand command, Takes takes)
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
        if (takes == Takes::All)
            selectAll();
    }
    change(
        [&](CellContent& content, ContentSelection& selection) { content.doCommand(selection, command, 1); });
    if (command == NMenuCommand::Make2D && !typed.empty()) {
        const int end = CellScope(cell).shown().length();
        NoteSelectContent(cell.notebook(), cell, end, end);
    }
}

void continueLater(cellRecord& cell, std::u16string typed, NMenuCommand command, Takes takes = Takes::All)
{
    NoLoopScope::afterwards([inside = LiveRef<cellRecord>(cell), typed = std::move(typed), command, takes] {
        if (inside)
            continueInside(*inside, typed, command, takes);
    });
}

// Of code in whatever language only what the command is meant for; of other text all up to the last blank.
Takes selectWhatStandsBefore(cellRecord const& cell, VXRec& text, TextSelection& selection,
                             NMenuCommand command)
{
    RunTextAction(NMenuCommand::SelectPreviousExpression, text, selection, 1);
    const std::u16string_view before = text.text(selection.start, selection.end);
    const bool isCode = cell.isOn(CellStyleCommand::Evaluatable);
    const std::u16string_view taken = isCode ? LastOperandOf(before) : InsideOpenBracket(before);
    if (before.find(ObjectCharacter) == before.npos)
        selection.setRange(selection.end, selection.end - int(taken.size()));
    const bool putsAround = command == NMenuCommand::Radical || command == NMenuCommand::NewColumn ||
                            command == NMenuCommand::NewRow;
    return isCode || putsAround ? Takes::All : Takes::LastOperand;
}

// Formulas of this program's own language know no 2.5e-3.
std::u16string withPowersOfTen(std::u16string typed)
{
    const std::size_t mark = typed.find_first_of(u"eE");
    const bool isNumber = mark != typed.npos && mark > 0 && typed.find_first_not_of(u"0123456789.") == mark &&
                          mark + 1 < typed.size() &&
                          typed.find_first_not_of(u"0123456789", mark + 2) == typed.npos;
    return isNumber ? typed.replace(mark, 1, u"*10^") : typed;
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
    const Takes takes = selection.isCaret() && command != NMenuCommand::Make2D
                            ? selectWhatStandsBefore(cell, text, selection, command)
                            : Takes::All;
    TextObject* const object = selection.length() == 1 ? text.objectAt(selection.start) : nullptr;
    EmbeddedCell* const only = object ? object->cell() : nullptr;
    if (only && only->cell().type == CellType::Typeset) {
        only->cell().parentCell = &cell; // it may have come without being laid out since
        continueLater(only->cell(), {}, command);
        return count;
    }
    if (!IsOnlyCharacters(text, selection))
        return count;
    std::u16string typed(text.text(selection.start, selection.end));
    if (!IsOtherLanguage(cell.style()))
        typed = withPowersOfTen(std::move(typed));
    CellHandle formula = MakeFormulaCell(cell, TypingFormat(text, selection));
    ExprObject const* const style =
        GetCellStyleExpr(cell.style(), CellStyleCommand::DefaultNewInlineCellStyle);
    formula->setOwnStyle(ReadCellStyleFromExprs({&style, 1}, formula->ownStyle(), {cell}));
    const LiveRef<cellRecord> made = *formula;
    if (InsertObject(text, selection, MakeCellInText(std::move(formula))))
        continueLater(*made, std::move(typed), command, takes);
    return count;
}
