#include "Cells/EditCell.h"

#include "Boxes/Box.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/ChangeTimes.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Time1900.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/EventTracker.h"
#include "Platform/MenuRefresh.h"

void MakeCellOwn(cellRecord& cell)
{
    if (GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::CellLabelAutoDelete))
        cell.label.clear();
    for (const CellStyleCommand option :
         {CellStyleCommand::GeneratedCell, CellStyleCommand::CellAutoOverwrite}) {
        if (!GetCellStyleBool(cell.effectiveStyle, option))
            continue;
        SetOwnCellStyle(cell, SetCellStyleFlag(cell.cellStyle, option, false));
        CellFullFormQuery(cell);
        if (GetCellStyleBool(cell.effectiveStyle, option))
            SetOwnCellStyle(cell, SetCellStyleBool(cell.cellStyle, option, false));
    }
}

// Some cells stay as they are: the first edit turns them into others, in front of which a copy may stay.
static void duplicateBeforeEdit(cellRecord& cell)
{
    const auto isOn = [&](CellStyleCommand option) { return GetCellStyleBool(cell.effectiveStyle, option); };
    if (!isOn(CellStyleCommand::CellEditDuplicate))
        return;
    ExprObject const* const style =
        GetCellStyleExpr(cell.effectiveStyle, CellStyleCommand::DefaultDuplicateCellStyle);
    char const* const name = style->isList() && style->length() > 0 ? style->text(1) : style->text();
    Notebook& notebook = cell.notebook();
    CellListEdit edit(notebook, CellListEdit::Undo::None);
    if (isOn(CellStyleCommand::CellEditDuplicateMakesCopy))
        edit.insert(DuplicateCell(cell, notebook), &cell);
    edit.setStyle(
        cell, InternCString(name ? name : "Input"),
        SetCellStyleBool(CellStyleWithoutValues(cell.cellStyle), CellStyleCommand::CellEditDuplicate, false));
}

bool EditCell(LiveRef<cellRecord> cell, UndoType type,
              std::function<bool(CellContent&, ContentSelection&)> const& change)
{
    if (!cell)
        return false;
    NoteSelection& selection = cell->notebook().selection;
    if (selection.type != NoteSelection::Content || selection.theCell != cell.get() ||
        EventTrackerList::shared().trackOwnsCell(cell.get(), TrackerPhase::Before) || !cell)
        return false;
    duplicateBeforeEdit(OutermostCell(*cell));
    const CellScope scope(*cell);
    CellContent& content = scope.shown();
    const UndoScope undo(type, &content, [&] { return content.recordUndo(); });
    if (!change(content, *selection.content))
        return false;
    if (!FollowFieldEdit(cell->notebook()))
        MakeCellOwn(OutermostCell(*cell));
    CellChanged(*cell);
    return true;
}

bool AdjustCell(LiveRef<cellRecord> cell, UndoScope::StepMaker const& record,
                std::function<bool(CellContent&)> const& change)
{
    if (!cell)
        return false;
    const CellScope scope(*cell);
    CellContent& content = scope.shown();
    const UndoScope undo(UndoType::Typing, &content, record);
    if (!change(content))
        return false;
    CellChanged(*cell);
    return true;
}

namespace {

// They show the content as it was.
void dropCachedPictures(cellRecord& cell)
{
    if (!CellStyleSetsOption(cell.cellStyle, CellStyleCommand::UnknownRules))
        return;
    const ExprRef options = ParseStringToExpr("{ImageCache, ImageRangeCache, ImageCacheContents}");
    ExprObject const* const list = options.get();
    StyleReading reading;
    reading.remove = true;
    if (sCellStyle* const style = ReadCellStyleFromExprs({&list, 1}, cell.cellStyle, reading))
        cell.cellStyle = style;
}

void noteChange(cellRecord& cell, CellChange change)
{
    // The text in the file no longer says all: what it says beyond the change is loaded first.
    if (cell.stored)
        const CellScope scope(cell);
    cell.stored = {};
    if (change != CellChange::Options)
        dropCachedPictures(cell);
    if (cell.content && change != CellChange::Options)
        cell.content->showItself();
    if (change == CellChange::Values)
        return;
    if (cell.content && change == CellChange::Content)
        cell.content->joinNotebook();
    // Its text has changed, and what it says is read when somebody asks for it.
    if (cell.textForm && change == CellChange::Content)
        cell.content.reset();
    if (!OutermostCell(cell).isDocked) // nothing of those is saved
        cell.notebook().setModified(true);
    cell.notebook().tagIndex.invalidate(); // cells inside of it may have come or gone
    if (change == CellChange::Content)
        GetEvaluationServices().cellChanged(cell);
    if (!cell.isInline())
        CellRecordChangeTime(cell, GetCurrentTime1900());
    if (change == CellChange::Options) {
        cell.styleGeneration = 0;
        GetOptionTriggers().fire(&cell.notebook().optionTrigger);
        InvalidateMenus(MenuRefresh::Checks);
    }
}

}

void CellChanged(cellRecord& cell, CellChange change)
{
    if (change != CellChange::Layout)
        noteChange(cell, change);
    InvalidateCellLayout(cell);
    if (change == CellChange::Options && cell.node.next)
        InvalidateCellLayout(*cell.node.next); // how close it comes depends on this one
    if (!cell.isInline())
        return;
    // For the cells around it the content has changed.
    const CellChange outer = change == CellChange::Values ? change : CellChange::Content;
    for (cellRecord* around = cell.parentCell; around && change != CellChange::Layout;
         around = around->isInline() ? around->parentCell : nullptr)
        noteChange(*around, outer);
    if (cell.inlineHost->box)
        cell.inlineHost->box->invalidateFormat();
    else if (cell.parentCell)
        CellChanged(*cell.parentCell, CellChange::Layout);
}
