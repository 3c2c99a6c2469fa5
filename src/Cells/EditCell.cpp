#include "Cells/EditCell.h"

#include "Boxes/Box.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/ChangeTimes.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ModuleVariables.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/Everlasting.h"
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
#include "Text/StyledText.h"

void LetGoOfStoredText(Cell& cell)
{
    // What it says of the content is kept, or loaded first.
    const bool isUnread = cell.stored && !cell.content && !cell.textForm;
    if (isUnread && !(cell.storedContent = StoredContentOf(cell)))
        const CellScope scope(cell);
    cell.stored = {};
}

void SetStoredText(Cell& cell, std::string text)
{
    const std::size_t length = text.size();
    cell.stored = {CountedRef<StoredText>::make(std::move(text)), 0, length};
    cell.storedContent = {};
}

void MakeCellUsersOwn(Cell& cell)
{
    if (cell.isOn(StyleOption::CellLabelAutoDelete))
        cell.label.clear();
    KeepResult(cell);
}

void KeepResult(Cell& cell)
{
    for (const StyleOption option : {StyleOption::GeneratedCell, StyleOption::CellAutoOverwrite}) {
        if (!cell.isOn(option))
            continue;
        SetOwnCellStyle(cell, MarkCellStyleOption(cell.ownStyle(), option, false));
        if (cell.isOn(option))
            SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), option, false));
    }
}

static std::optional<UserPlace::Caret>& userPlace()
{
    static Everlasting<std::optional<UserPlace::Caret>> place;
    return *place;
}

UserPlace::UserPlace(std::optional<Caret> place) : isOutermost(!userPlace())
{
    if (isOutermost)
        userPlace() = std::move(place);
}

UserPlace::UserPlace(Notebook& notebook) : isOutermost(!userPlace())
{
    NotebookSelection const& selection = notebook.selection;
    if (!isOutermost || !selection.content)
        return;
    const ContentSelection::Range range = selection.content->range();
    userPlace() = Caret{selection.anchorCell, range.start, range.end};
}

UserPlace::~UserPlace()
{
    if (isOutermost)
        userPlace().reset();
}

std::optional<UserPlace::Caret> UserPlace::now()
{
    return userPlace();
}

namespace {

// The change of a content, with what it does to the cell: a result becomes the user's own.
class CellEditStep final : public UndoStep
{
public:
    CellEditStep(Cell& edited, std::unique_ptr<UndoStep> content)
        : cell(OutermostCell(edited)), number(cell->number), style(cell->ownStyle()), label(cell->label),
          content(std::move(content))
    {
        // Where he still is, the content itself remembers it.
        const std::optional<UserPlace::Caret> place = UserPlace::now();
        if (place && place->cell && &OutermostCell(*place->cell) == cell.get() &&
            !isSelected(*place->cell, {place->start, place->end}))
            selected = PlaceInside{CellPath(*place->cell), {place->start, place->end}};
    }

    void exchange() override
    {
        CellStyle* const newStyle = cell->ownStyle();
        const std::u16string newLabel = cell->label;
        std::optional<PlaceInside> then = hasEnded ? std::move(selectedThen) : selectionInside();
        {
            const NoLoopScope walk; // what restored fields set comes after that
            ModuleVariables variables(*cell);
            content->exchange();
            variables.giveTo(*cell);
        }
        Cell* const place = selected ? selected->way.find() : nullptr;
        if (place && !isSelected(*place, selected->range))
            SelectContent(cell->notebook(), *place, selected->range.start, selected->range.end);
        selectedThen = std::exchange(selected, std::move(then));
        hasEnded = true;
        cell->setOwnStyle(std::exchange(style, newStyle));
        cell->label = std::exchange(label, newLabel);
        if (cell->ownStyle() != newStyle || cell->label != newLabel)
            CellChanged(*cell, CellChange::Options);
    }
    void endChange() override
    {
        content->endChange();
        selectedThen = selectionInside();
        hasEnded = true;
    }
    bool hasChange() const override { return cell && content->hasChange(); }
    bool isPossible() const override { return cell && content->isPossible(); }
    std::size_t bytes() const override { return content->bytes(); }
    bool forget(int place) override { return place == number; }

private:
    // The content knows of its own selection alone, and not of one in a formula among its text.
    struct PlaceInside
    {
        CellPath way;
        ContentSelection::Range range;
    };
    static bool isSelected(Cell& place, ContentSelection::Range range)
    {
        NotebookSelection const& selection = place.notebook().selection;
        if (selection.anchorCell != &place || !selection.content)
            return false;
        const ContentSelection::Range now = selection.content->range();
        return now.start == range.start && now.end == range.end;
    }
    std::optional<PlaceInside> selectionInside() const
    {
        NotebookSelection const& selection = cell->notebook().selection;
        if (!selection.content || !selection.anchorCell->isInline() ||
            &OutermostCell(*selection.anchorCell) != cell.get())
            return std::nullopt;
        return PlaceInside{CellPath(*selection.anchorCell), selection.content->range()};
    }

    LiveRef<Cell> const cell;
    int const number;
    CellStyle* style;
    CachedStyleSlot slot{style, SlotContent::Kept};
    std::u16string label;
    std::optional<PlaceInside> selected, selectedThen; // before the change, and behind it
    bool hasEnded = false;
    std::unique_ptr<UndoStep> const content;
};

std::unique_ptr<UndoStep> stepFor(Cell& cell, std::unique_ptr<UndoStep> content)
{
    return content ? std::make_unique<CellEditStep>(cell, std::move(content)) : nullptr;
}

}

// Some cells stay as they are: the first edit turns them into others, in front of which a copy may stay.
static bool duplicateBeforeEdit(Cell& cell)
{
    if (!cell.isOn(StyleOption::CellEditDuplicate))
        return false;
    ExprObject const* const style = GetCellStyleExpr(cell.style(), StyleOption::DefaultDuplicateCellStyle);
    char const* const name = style->isList() && style->length() > 0 ? style->text(1) : style->text();
    Notebook& notebook = cell.notebook();
    CellListEdit edit(notebook);
    if (cell.isOn(StyleOption::CellEditDuplicateMakesCopy))
        edit.insert(DuplicateUnchanged(cell, notebook), &cell);
    edit.setStyle(
        cell, InternText(name ? name : "Input"),
        SetCellStyleBool(CellStyleWithNothingSet(cell.ownStyle()), StyleOption::CellEditDuplicate, false));
    return true;
}

// To the texts around it a cell is one of their characters, which changes with it: what they keep for Undo
// has it as it was.
static void noteInTextsAround(Cell& cell)
{
    for (Cell* inside = &cell; inside->isInline() && inside->parentCell; inside = inside->parentCell) {
        const CellScope scope(*inside->parentCell);
        StyledText* const text = scope.shown().styledText();
        const ContentSelection::Range place = scope.shown().rangeOfInlineCell(*inside);
        if (text && place.start < place.end)
            text->past().textChanges(*text, place.start, place.end);
    }
}

// Null when it was refused, and whether anything differs otherwise.
static std::optional<bool> changeContent(Cell& cell, UndoType type,
                                         std::function<bool(CellContent&, ContentSelection&)> const& change)
{
    noteInTextsAround(cell);
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    UndoScope undo(cell.notebook().changes(), type, cell.number,
                   [&] { return stepFor(cell, RecordAtCaret(cell)); });
    if (!change(content, *cell.notebook().selection.content))
        return std::nullopt;
    // What changes nothing leaves a result as it is.
    const bool hasChange = undo.hasChange();
    const bool isSameResult = !hasChange && OutermostCell(cell).isOn(StyleOption::GeneratedCell);
    if (hasChange && !FollowFieldEdit(cell.notebook()))
        MakeCellUsersOwn(OutermostCell(cell));
    CellChanged(cell, isSameResult ? CellChange::Layout : CellChange::Content);
    return hasChange;
}

bool EditCell(LiveRef<Cell> cell, UndoType type,
              std::function<bool(CellContent&, ContentSelection&)> const& change)
{
    if (!cell)
        return false;
    NotebookSelection& selection = cell->notebook().selection;
    if (selection.type != NotebookSelection::Content || selection.anchorCell != cell.get() ||
        EventTrackerList::shared().trackOwnsCell(cell.get(), TrackerPhase::Before) || !cell)
        return false;
    UndoScope whole(cell->notebook().changes());
    const bool isDuplicated = duplicateBeforeEdit(OutermostCell(*cell));
    const std::optional<bool> hasChange = changeContent(*cell, type, change);
    if (isDuplicated && !hasChange.value_or(false))
        whole.cancel();
    return hasChange.has_value();
}

bool AdjustCell(LiveRef<Cell> cell, UndoScope::StepMaker const& record,
                std::function<bool(CellContent&)> const& change)
{
    if (!cell)
        return false;
    noteInTextsAround(*cell);
    const CellScope scope(*cell);
    CellContent& content = scope.shown();
    const UndoScope undo(cell->notebook().changes(), UndoType::Moving, cell->number,
                         [&] { return stepFor(*cell, record()); });
    if (!change(content))
        return false;
    CellChanged(*cell);
    return true;
}

namespace {

// They show the content as it was.
void dropCachedPictures(Cell& cell)
{
    if (!CellStyleSetsOption(cell.ownStyle(), StyleOption::UnknownRules))
        return;
    const ExprRef options = ParseStringToExpr("{ImageCache, ImageRangeCache, ImageCacheContents}");
    ExprObject const* const list = options.get();
    StyleReading reading;
    reading.remove = true;
    if (CellStyle* const style = ReadCellStyleFromExprs({&list, 1}, cell.ownStyle(), reading))
        cell.recordOwnStyle(style);
}

// With `isInside` it was a cell in the content that changed.
void noteChange(Cell& cell, CellChange change, bool isInside = false)
{
    LetGoOfStoredText(cell);
    if (change != CellChange::Options)
        dropCachedPictures(cell);
    if (cell.content && change != CellChange::Options)
        cell.content->showItself();
    if (change == CellChange::Values)
        return;
    if (cell.content && change == CellChange::Content && !isInside)
        cell.content->joinNotebook();
    // Its text has changed, and what it says is read when somebody asks for it.
    if (cell.textForm && change == CellChange::Content)
        cell.content.reset();
    // Nothing of docked ones is saved, nor of one in which nobody has typed yet.
    if (Cell const& outermost = OutermostCell(cell); !outermost.isDocked && outermost.isLinked())
        cell.notebook().setModified(true);
    cell.notebook().tagIndex.invalidate(); // cells inside of it may have come or gone
    if (change == CellChange::Content)
        GetEvaluationServices().cellChanged(cell);
    if (!cell.isInline())
        RecordChangeTimeOfCell(cell, GetCurrentTime1900());
    if (change == CellChange::Options) {
        cell.forgetStyle();
        GetOptionTriggers().fire(&cell.notebook().optionTrigger);
        InvalidateMenus(MenuRefresh::Checks);
    }
}

}

void CellChanged(Cell& cell, CellChange change)
{
    if (change != CellChange::Layout)
        noteChange(cell, change);
    InvalidateCellLayout(cell);
    if (change == CellChange::Options && cell.node().next)
        InvalidateCellLayout(*cell.node().next); // how close it comes depends on this one
    if (!cell.isInline())
        return;
    // For the cells around it the content has changed.
    const CellChange outer = change == CellChange::Values ? change : CellChange::Content;
    for (Cell* around = cell.parentCell; around && change != CellChange::Layout;
         around = around->isInline() ? around->parentCell : nullptr)
        noteChange(*around, outer, true);
    if (cell.inlinePlacement->box)
        cell.inlinePlacement->box->invalidateFormat();
    else if (cell.parentCell)
        CellChanged(*cell.parentCell, CellChange::Layout);
}
