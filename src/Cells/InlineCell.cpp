#include "Cells/InlineCell.h"

#include "Boxes/Box.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/DrawingWorld.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/WaysInGraphics.h"
#include "Drawing/NGraphics.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/NoteFont.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <utility>

namespace {

// Without what only tells how a cell is written, so that two can be compared.
std::string textOf(cellRecord& cell)
{
    PutFileOptions options;
    options.copiesStored = false;
    options.lineWidth = -1;
    return WriteCellText(cell, options);
}

bool isPictureCell(cellRecord const& cell)
{
    return cell.type != CellType::Typeset && cell.type != CellType::Text;
}

class HostedCell final : public EmbeddedCell
{
public:
    explicit HostedCell(CellHandle cell) : inside(std::move(cell))
    {
        if (!inside->inlineHost)
            inside->inlineHost = std::make_unique<InlineHost>();
        inside->inlineHost->notebook = inside->notebook().number;
    }
    ~HostedCell() override;

    std::unique_ptr<EmbeddedCell> clone() const override
    {
        auto copy = std::make_unique<HostedCell>(DuplicateUnchanged(*inside, inside->notebook()));
        copy->inside->inlineHost->words = inside->inlineHost->words;
        copy->inside->inlineHost->takesWords = inside->inlineHost->takesWords;
        return copy;
    }
    void setBox(Box* box) override { inside->inlineHost->box = box; }

    Extent format(Surroundings const& around, bool isForced) override;
    Extent extent() const override;
    void draw(NGraphics& graphics, NPoint place, NRect const& area) override;

    cellRecord& cell() const override { return *inside; }
    bool isDeletable() const override { return inside->isOn(CellStyleCommand::Deletable); }
    bool isPicture() const override { return isPictureCell(*inside); }
    bool equals(EmbeddedCell const& other) const override { return textOf(*inside) == textOf(other.cell()); }
    std::size_t dataSize() const override { return sizeof *inside + CellScope(*inside).shown().dataSize(); }
    void markStylesInUse() override { inside->markStylesInUse(); }

    std::u16string text() const override { return TextOfCell(*inside); }
    void writeToLink(SYLink* link) const override;
    void writeToStream(sNoteStream* stream) const override;

private:
    CellHandle inside;
};

// The content around it is being changed, and shows and selects anew.
HostedCell::~HostedCell()
{
    Notebook* const notebook = NotebookFromNumber(inside->inlineHost->notebook);
    if (!notebook)
        return;
    cellRecord const* selected = notebook->selection.theCell;
    while (selected && selected != inside.get() && selected->isInline())
        selected = selected->parentCell;
    if (selected == inside.get())
        notebook->selection = {};
}

EmbeddedCell::Extent HostedCell::format(Surroundings const& around, bool isForced)
{
    Notebook* const outer = around.place.notebook;
    if (outer && outer != &inside->notebook())
        MoveCellToNotebook(*inside, *outer);
    inside->parentCell = around.place.cell;
    InlineHost& host = *inside->inlineHost;
    sCellStyle* const style = CellStyleWithoutValues(around.style);
    if (std::exchange(host.style, style) != style || isForced)
        inside->forgetStyle();
    if (std::exchange(host.formatWidth, around.width) != around.width)
        inside->laidOutGeneration = 0;
    LayoutCell(*inside);
    return extent();
}

EmbeddedCell::Extent HostedCell::extent() const
{
    CellMeasures const& measures = inside->measures;
    const FixCoord ascent = inside->frame.content.top + measures.baseline;
    return {measures.width, ascent, measures.height - ascent};
}

void HostedCell::draw(NGraphics& graphics, NPoint place, NRect const& area)
{
    const NPoint corner = {place.x, place.y - extent().ascent};
    inside->inlineHost->place = corner;
    NRect visible = area;
    OffsetNRect(visible, -corner.x, -corner.y);
    if (!SectNRect(visible, CellBounds(*inside), visible))
        return;
    graphics.gsave();
    graphics.concatTransform(Transform2D(1, 0, 0, 1, FixCoordToPoints(corner.x), FixCoordToPoints(corner.y)));
    CellDraw(graphics, *inside, visible);
    graphics.grestore();
}

void HostedCell::writeToLink(SYLink* link) const
{
    SYLink* written = nullptr;
    ParseTextToLink(textOf(*inside), ParseMode::All, nullptr, &written);
    const SYLinkHandle source(written);
    if (source)
        SYTransferExpression(link, source.get());
    else
        SYPutSymbol(link, "Null");
}

void HostedCell::writeToStream(sNoteStream* stream) const
{
    sNoteStreamOrSYLink target{stream, nullptr};
    WriteCell(*inside, target, {});
}

// The selection comes to the place in the cell around the inline one.
void selectInParent(cellRecord& inside, int start, int end)
{
    NoteSelectContent(inside.notebook(), *inside.parentCell, start, end);
}

ContentSelection::Range rangeInParent(cellRecord& inside)
{
    const CellScope scope(*inside.parentCell);
    return scope.shown().rangeOfInlineCell(inside);
}

// There is no place beside it then.
bool fillsGridItem(cellRecord const& inside)
{
    CellBox const* const box = AsCellBox(inside.inlineHost->box);
    return box && box->fillsGridItem();
}

// What the command means to the table that the cell is an item of. Without a meaning nothing is selected
// anew.
bool commandOnItem(cellRecord& inside, NMenuCommand command)
{
    Notebook& notebook = inside.notebook();
    const SavedSelection before = NoteSaveSelection(notebook);
    const ContentSelection::Range item = rangeInParent(inside);
    selectInParent(inside, item.start, item.end);
    const bool isDone =
        EditCell(*inside.parentCell, UndoType::Single, [&](CellContent& table, ContentSelection& selection) {
            return table.doCommand(selection, command, 1) == 0;
        });
    if (isDone)
        EnterSelectedItem(notebook);
    else
        NoteRestoreSelection(notebook, before);
    return isDone;
}

// Where the next character stands in a cell too, the selection goes on in there. Beside a text in a graphic
// there is no place: the caret gets out of it by Escape or a click.
void moveOut(cellRecord& inside, NMenuCommand motion)
{
    if (IsTextOfElement(inside))
        return;
    cellRecord& around = *inside.parentCell;
    inside.inlineHost->takesWords = false;
    LayoutCell(around);
    std::unique_ptr<ContentSelection> place;
    {
        const CellScope scope(around);
        place = scope.shown().makeSelection();
        scope.shown().selectBeside(*place, inside, motion);
    }
    NoteSelectContent(inside.notebook(), around, std::move(place));
    EnterInlineCell(inside.notebook());
}

// With the element that it is the text of.
void selectWhole(cellRecord& inside)
{
    const ContentSelection::Range range = rangeInParent(inside);
    if (!IsTextOfElement(inside) || !LeaveTextInGraphic(inside.notebook()))
        selectInParent(inside, range.start, range.end);
}

void removeInlineCell(cellRecord& inside)
{
    cellRecord& around = *inside.parentCell;
    selectWhole(inside);
    EditCell(around, UndoType::Single, [](CellContent& content, ContentSelection& selection) {
        return content.doCommand(selection, NMenuCommand::DeletePrevious, 1) == 0;
    });
}

// Whoever leaves an empty inline cell leaves none behind. Texts in graphics go with their elements, and those
// in tables with their rows.
bool removeWhenEmpty(cellRecord& inside)
{
    if (!inside.isInline() || !inside.parentCell || IsTextOfElement(inside) || fillsGridItem(inside))
        return false;
    {
        const CellScope scope(inside);
        if (scope.shown().dataSize() != 0 || !scope.shown().isEditable(*inside.notebook().selection.content))
            return false;
    }
    removeInlineCell(inside);
    return true;
}

// While the button is down in an inline cell. Whoever moves the mouse knows only the cell around it.
class InlinePress final : public ReleasedPress
{
public:
    InlinePress(cellRecord& cell, std::unique_ptr<ContentPress> press) : cell(cell), press(std::move(press))
    {}
    void dragTo(NPoint point) override
    {
        if (!cell)
            return;
        const CellScope scope(*cell);
        press->dragTo(PointFromOutermostCell(*cell, point));
    }
    void release(NPoint point) override
    {
        if (!cell)
            return;
        const CellScope scope(*cell);
        ReleaseContentPress(*press, PointFromOutermostCell(*cell, point));
    }
    bool selects() const override { return SelectsContent(*press); }

private:
    LiveRef<cellRecord> cell;
    std::unique_ptr<ContentPress> press;
};

}

std::unique_ptr<EmbeddedCell> MakeEmbeddedCell(CellHandle cell)
{
    return std::make_unique<HostedCell>(std::move(cell));
}

Transform2D PlaceInParentCell(cellRecord const& cell)
{
    InlineHost const& host = *cell.inlineHost;
    NPoint corner = host.place;
    DrawingWorld world;
    if (host.box) {
        corner = BoxComputeRootOffset(host.box, world);
        corner.y -= host.box->ascent;
    }
    Transform2D place = world.frame().device;
    place.translate(FixCoordToPoints(corner.x), FixCoordToPoints(corner.y));
    return place;
}

NRect RectInOutermostCell(cellRecord const& cell, NRect rect)
{
    for (cellRecord const* each = &cell; each->isInline() && each->parentCell; each = each->parentCell)
        Transform2D::mapRect(rect, PlaceInParentCell(*each), rect);
    return rect;
}

NRect AreaInOutermostCell(cellRecord const& cell, Box const& box)
{
    DrawingWorld world;
    const NPoint origin = BoxComputeRootOffset(&box, world);
    return RectInOutermostCell(cell, world.RectToScreen(box.boundingRect(origin.x, origin.y)));
}

NPoint PointFromOutermostCell(cellRecord const& cell, NPoint point)
{
    if (!cell.isInline() || !cell.parentCell)
        return point;
    return PlaceInParentCell(cell).inverseMapFixPoint(PointFromOutermostCell(*cell.parentCell, point));
}

cellRecord& InnermostCellAt(cellRecord& cell, NPoint point)
{
    const CellScope scope(cell);
    cellRecord* const inside = scope.shown().inlineCellAt(point);
    return inside ? InnermostCellAt(*inside, PlaceInParentCell(*inside).inverseMapFixPoint(point)) : cell;
}

cellRecord& PointedCellAt(cellRecord& cell, NPoint point)
{
    cellRecord* const label = CellAttachedAt(cell, point);
    return label ? InnermostCellAt(*label, PlaceInParentCell(*label).inverseMapFixPoint(point))
                 : InnermostCellAt(cell, point);
}

bool HasOwnGround(cellRecord const& cell, TypedColor const& background)
{
    sCellStyle const* const around = cell.inlineHost->style;
    sCellStyle const* const page = OutermostCell(const_cast<cellRecord&>(cell)).formattedStyle;
    const bool isOfPage = page && background == page->font->background &&
                          !CellStyleSetsOption(cell.ownStyle(), NMenuCommand::Background);
    return !isOfPage && (!around || around->font->background != background);
}

static std::unique_ptr<ContentPress> pressSelected(cellRecord& cell, NPoint point, int clickCount,
                                                   bool isExtending)
{
    const CellScope scope(cell);
    std::unique_ptr<ContentPress> press = scope.shown().press(
        *cell.notebook().selection.content, PointFromOutermostCell(cell, point), clickCount, isExtending);
    return press && cell.isInline() ? std::make_unique<InlinePress>(cell, std::move(press))
                                    : std::move(press);
}

// The text in a graphic that the caret is in, when the point is there, too.
static cellRecord* textWithCaretAt(NoteSelection const& selection, NPoint point)
{
    cellRecord* cell = selection.type == NoteSelection::Content ? selection.theCell : nullptr;
    for (; cell && cell->isInline(); cell = cell->parentCell)
        if (IsTextOfElement(*cell) && CellBounds(*cell).contains(PointFromOutermostCell(*cell, point)))
            return cell;
    return nullptr;
}

std::unique_ptr<ContentPress> PressInContent(Notebook& notebook, cellRecord& cell, NPoint point,
                                             int clickCount, bool isExtending)
{
    NoteSelection const& selection = notebook.selection;
    const auto isSelected = [&](cellRecord const& each) {
        return selection.type == NoteSelection::Content && selection.theCell == &each;
    };
    const bool isWithin =
        selection.type == NoteSelection::Content && &OutermostCell(*selection.theCell) == &cell;
    // Elsewhere a click on a text in a graphic selects it as an element.
    const auto findText = [&] { return isWithin ? textWithCaretAt(selection, point) : nullptr; };
    const auto findTarget = [&] {
        cellRecord* const text = findText();
        return text ? &InnermostCellAt(*text, PointFromOutermostCell(*text, point))
                    : &InnermostCellAt(cell, point);
    };
    cellRecord* target = findTarget();
    if (isWithin && isExtending) {
        target = selection.theCell;
    } else if (!isSelected(*target)) {
        if (isWithin)
            removeWhenEmpty(*selection.theCell);
        if (!findText())
            LeaveTextInGraphic(notebook); // the click is one within the graphic
        LayoutCell(cell);
        target = findTarget();
    }
    if (!isSelected(*target))
        NoteSelectContent(notebook, *target, 0, 0);
    if (!selection.content)
        return nullptr;
    std::unique_ptr<ContentPress> press = pressSelected(*target, point, clickCount, isExtending);
    // The second click on a text in a graphic puts the caret there.
    return clickCount > 1 && SelectTextOfElement(notebook)
               ? pressSelected(*selection.theCell, point, clickCount - 1, false)
               : std::move(press);
}

bool EnterInlineCell(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content)
        return false;
    const ContentSelection::Entry entry = selection.content->enteredCell();
    if (!entry.cell)
        return false;
    entry.cell->parentCell = selection.theCell; // it may have come without being laid out since
    const CellScope scope(*entry.cell);
    const int place = entry.isAtEnd ? scope.shown().length() : 0;
    NoteSelectContent(notebook, *entry.cell, place, place);
    return true;
}

void EnterSelectedItem(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    Box* const selected = selection && selection->isRange() ? selection->selectedBox() : nullptr;
    CellBox const* const item = selected ? AsCellBox(StripWrapperBoxes(selected)) : nullptr;
    if (!item || !item->fillsGridItem()) {
        EnterInlineCell(notebook);
        return;
    }
    cellRecord& cell = item->getCell();
    cell.parentCell = notebook.selection.theCell; // it may have come without being laid out since
    NoteSelectContent(notebook, cell, 0, CellScope(cell).shown().length());
}

// All of the text in a graphic that the caret is in, also when it is in a formula there.
static bool selectWholeText(Notebook& notebook, cellRecord* cell)
{
    while (cell && cell->isInline() && !IsTextOfElement(*cell))
        cell = cell->parentCell;
    if (!cell || !cell->isInline())
        return false;
    NoteSelectContent(notebook, *cell, 0, CellScope(*cell).shown().length());
    return true;
}

bool LeadTextToNextItem(Notebook& notebook, NMenuCommand command)
{
    const bool leads = command == NMenuCommand::Tab || command == NMenuCommand::MovePreviousPlaceHolder;
    cellRecord* const inside = notebook.selection.theCell;
    return leads && inside && inside->type == CellType::Text && inside->isInline() && inside->parentCell &&
           fillsGridItem(*inside) && commandOnItem(*inside, command);
}

bool LeaveInlineCell(Notebook& notebook, NMenuCommand command)
{
    using enum NMenuCommand;
    cellRecord* const inside = notebook.selection.theCell;
    if (!inside || !inside->isInline() || !inside->parentCell)
        return false;
    constexpr NMenuCommand leaving[] = {MovePrevious,      MovePreviousWord,
                                        MovePreviousLine,  MoveNext,
                                        MoveNextWord,      MoveNextLine,
                                        MovePreviousCell,  MoveNextCell,
                                        MoveLineBeginning, MoveLineEnd,
                                        DeletePrevious,    DeleteNext,
                                        MoveExpressionEnd, Make2D};
    if (std::ranges::find(leaving, command) != std::end(leaving) && removeWhenEmpty(*inside))
        return true;
    const ContentSelection::Range around = rangeInParent(*inside);
    switch (command) {
    case MovePrevious:
    case MovePreviousWord:
    case MovePreviousLine:
    case MoveNext:
    case MoveNextWord:
    case MoveNextLine:
    case MoveExpressionEnd:
        moveOut(*inside, command);
        return true;
    case Make2D: // which has begun the formula
        if (inside->parentCell->type != CellType::Text)
            return false;
        moveOut(*inside, MoveNext);
        return true;
    case MovePreviousCell:
    case MoveNextCell:
        if (IsTextOfElement(*inside))
            return !LeaveTextInGraphic(notebook); // the notebook goes on from there
        moveOut(*inside, command);
        return true;
    case MoveLineBeginning:
    case MoveLineEnd:
    case SelectLineBeginning:
    case SelectLineEnd:
    case SelectPrevious:
    case SelectPreviousWord:
    case SelectPreviousLine:
    case SelectNext:
    case SelectNextWord:
    case SelectNextLine: {
        if (IsTextOfElement(*inside) || fillsGridItem(*inside))
            return true;
        bool isBehind = command == MoveLineEnd;
        // Of what is passed in there the text selects all.
        const ContentSelection::Range selected = notebook.selection.content->range();
        const int length = CellScope(*inside).shown().length();
        if (command == SelectLineBeginning || command == SelectPrevious || command == SelectPreviousWord ||
            command == SelectPreviousLine)
            isBehind = selected.end > 0;
        else if (command != MoveLineBeginning && command != MoveLineEnd)
            isBehind = selected.start == length;
        const int place = isBehind ? around.end : around.start;
        selectInParent(*inside, place, place);
        const CellScope scope(*notebook.selection.theCell);
        // All of it was selected before, so what stands beside it comes, too. Another line holds it anyway.
        const bool isByLine = command == SelectPreviousLine || command == SelectNextLine;
        const bool isAll = selected.start == 0 && selected.end == length && length > 0 && !isByLine;
        scope.shown().moveSelection(*notebook.selection.content, command, isAll ? 2 : 1);
        return true;
    }
    case DeletePrevious:
    case DeleteNext:
        if (fillsGridItem(*inside) && CellScope(*inside).shown().dataSize() == 0)
            commandOnItem(*inside, command);
        else if (isPictureCell(*inside))
            removeInlineCell(*inside);
        else
            moveOut(*inside, command == DeletePrevious ? MovePrevious : MoveNext);
        return true;
    case ExpandSelection:
        selectWhole(*inside);
        return true;
    case NewColumn:
    case NewRow: {
        if (fillsGridItem(*inside))
            return commandOnItem(*inside, command);
        cellRecord& parent = *inside->parentCell;
        selectInParent(*inside, around.end, around.end);
        return EditCell(parent, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
            return content.doCommand(selection, command, 1) == 0;
        });
    }
    case SelectAll:
        return selectWholeText(notebook, inside);
    default:
        return false;
    }
}
