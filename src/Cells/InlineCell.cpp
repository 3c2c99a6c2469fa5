#include "Cells/InlineCell.h"

#include "Boxes/Box.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/CoordinateFrames.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/GraphicNavigation.h"
#include "Drawing/Graphics.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <utility>

namespace {

// Without what only tells how a cell is written, so that two can be compared.
std::string textOf(Cell& cell)
{
    WritingOptions options;
    options.copiesStored = false;
    options.lineWidth = -1;
    return WriteCellText(cell, options);
}

bool isPictureCell(Cell const& cell)
{
    return cell.type != CellType::Typeset && cell.type != CellType::Text;
}

class HostedCell final : public EmbeddedCell
{
public:
    explicit HostedCell(CellOwner cell) : inside(std::move(cell))
    {
        if (!inside->inlinePlacement)
            inside->inlinePlacement = std::make_unique<InlinePlacement>();
        inside->inlinePlacement->notebook = inside->notebook().number;
    }
    ~HostedCell() override;

    std::unique_ptr<EmbeddedCell> clone() const override
    {
        auto copy = std::make_unique<HostedCell>(DuplicateUnchanged(*inside, inside->notebook()));
        copy->inside->inlinePlacement->words = inside->inlinePlacement->words;
        copy->inside->inlinePlacement->takesWords = inside->inlinePlacement->takesWords;
        copy->inside->inlinePlacement->marksBehind = inside->inlinePlacement->marksBehind;
        return copy;
    }
    void setBox(Box* box) override { inside->inlinePlacement->box = box; }

    Extent format(Surroundings const& around, bool isForced) override;
    Extent extent() const override;
    void draw(Graphics& graphics, Point place, Rect const& area) override;

    Cell& cell() const override { return *inside; }
    bool isDeletable() const override { return inside->isOn(StyleOption::Deletable); }
    bool isPicture() const override { return isPictureCell(*inside); }
    bool equals(EmbeddedCell const& other) const override { return textOf(*inside) == textOf(other.cell()); }
    std::size_t dataSize() const override { return sizeof *inside + CellScope(*inside).shown().dataSize(); }
    void markStylesInUse() override { inside->markStylesInUse(); }

    std::u16string text() const override { return TextOfCell(*inside); }
    void writeToLink(SYLink* link) const override;
    void writeToStream(TextStream* stream) const override;

private:
    CellOwner inside;
};

// The content around it is being changed, and shows and selects anew.
HostedCell::~HostedCell()
{
    Notebook* const notebook = NotebookFromNumber(inside->inlinePlacement->notebook);
    if (!notebook)
        return;
    Cell const* selected = notebook->selection.anchorCell;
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
    InlinePlacement& host = *inside->inlinePlacement;
    CellStyle* const style = CellStyleWithNothingSet(around.style);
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

void HostedCell::draw(Graphics& graphics, Point place, Rect const& area)
{
    const Point corner = {place.x, place.y - extent().ascent};
    inside->inlinePlacement->place = corner;
    Rect visible = area;
    OffsetRect(visible, -corner.x, -corner.y);
    if (!IntersectRects(visible, CellBounds(*inside), visible))
        return;
    graphics.gsave();
    graphics.concatTransform(Transform2D(1, 0, 0, 1, FixCoordToPoints(corner.x), FixCoordToPoints(corner.y)));
    DrawContentOfCell(graphics, *inside, visible);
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

void HostedCell::writeToStream(TextStream* stream) const
{
    StreamOrLink target{stream, nullptr};
    WriteCell(*inside, target, {});
}

// The selection comes to the place in the cell around the inline one.
void selectInParent(Cell& inside, int start, int end)
{
    SelectContent(inside.notebook(), *inside.parentCell, start, end);
}

ContentSelection::Range rangeInParent(Cell& inside)
{
    const CellScope scope(*inside.parentCell);
    return scope.shown().rangeOfInlineCell(inside);
}

// There is no place beside it then.
bool fillsGridItem(Cell const& inside)
{
    CellBox const* const box = AsCellBox(inside.inlinePlacement->box);
    return box && box->fillsGridItem();
}

// What the command means to the table that the cell is an item of. Without a meaning nothing is selected
// anew.
bool commandOnItem(Cell& inside, CommandOrOption command)
{
    Notebook& notebook = inside.notebook();
    const RememberedSelection before = RememberSelection(notebook);
    const ContentSelection::Range item = rangeInParent(inside);
    selectInParent(inside, item.start, item.end);
    const bool isDone =
        EditCell(*inside.parentCell, UndoType::Single, [&](CellContent& table, ContentSelection& selection) {
            return table.doCommand(selection, command, 1) == 0;
        });
    if (isDone)
        EnterSelectedItem(notebook);
    else
        RestoreSelection(notebook, before);
    return isDone;
}

// Where the next character stands in a cell too, the selection goes on in there. Beside a text in a graphic
// there is no place: the caret gets out of it by Escape or a click.
void moveOut(Cell& inside, CommandOrOption motion)
{
    if (IsTextOfElement(inside))
        return;
    Cell& around = *inside.parentCell;
    inside.inlinePlacement->takesWords = false;
    inside.inlinePlacement->marksBehind.reset();
    LayoutCell(around);
    std::unique_ptr<ContentSelection> place;
    {
        const CellScope scope(around);
        place = scope.shown().makeSelection();
        scope.shown().selectBeside(*place, inside, motion);
    }
    SelectContent(inside.notebook(), around, std::move(place));
    EnterInlineCell(inside.notebook());
}

// With the element that it is the text of.
void selectWhole(Cell& inside)
{
    const ContentSelection::Range range = rangeInParent(inside);
    if (!IsTextOfElement(inside) || !LeaveTextInGraphic(inside.notebook()))
        selectInParent(inside, range.start, range.end);
}

void removeInlineCell(Cell& inside)
{
    Cell& around = *inside.parentCell;
    selectWhole(inside);
    EditCell(around, UndoType::Single, [](CellContent& content, ContentSelection& selection) {
        return content.doCommand(selection, CommandOrOption::DeletePrevious, 1) == 0;
    });
}

// Whoever leaves an empty inline cell leaves none behind. Texts in graphics go with their elements, and those
// in tables with their rows.
bool removeWhenEmpty(Cell& inside)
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
    InlinePress(Cell& cell, std::unique_ptr<ContentPress> press) : cell(cell), press(std::move(press)) {}
    void dragTo(Point point) override
    {
        if (!cell)
            return;
        const CellScope scope(*cell);
        press->dragTo(PointFromOutermostCell(*cell, point));
    }
    void release(Point point) override
    {
        if (!cell)
            return;
        const CellScope scope(*cell);
        ReleaseContentPress(*press, PointFromOutermostCell(*cell, point));
    }
    bool selects() const override { return SelectsContent(*press); }

private:
    LiveRef<Cell> cell;
    std::unique_ptr<ContentPress> press;
};

}

std::unique_ptr<EmbeddedCell> MakeEmbeddedCell(CellOwner cell)
{
    return std::make_unique<HostedCell>(std::move(cell));
}

Transform2D PlaceInParentCell(Cell const& cell)
{
    InlinePlacement const& host = *cell.inlinePlacement;
    Point corner = host.place;
    CoordinateFrames frames;
    if (host.box) {
        corner = BoxComputeRootOffset(host.box, frames);
        corner.y -= host.box->ascent;
    }
    Transform2D place = frames.frame().device;
    place.translate(FixCoordToPoints(corner.x), FixCoordToPoints(corner.y));
    return place;
}

Rect RectInOutermostCell(Cell const& cell, Rect rect)
{
    for (Cell const* each = &cell; each->isInline() && each->parentCell; each = each->parentCell)
        Transform2D::mapRect(rect, PlaceInParentCell(*each), rect);
    return rect;
}

Rect AreaInOutermostCell(Cell const& cell, Box const& box)
{
    CoordinateFrames frames;
    const Point origin = BoxComputeRootOffset(&box, frames);
    return RectInOutermostCell(cell, frames.rectToDrawing(box.boundingRect(origin.x, origin.y)));
}

Point PointFromOutermostCell(Cell const& cell, Point point)
{
    if (!cell.isInline() || !cell.parentCell)
        return point;
    return PlaceInParentCell(cell).inverseMapFixPoint(PointFromOutermostCell(*cell.parentCell, point));
}

Cell& InnermostCellAt(Cell& cell, Point point)
{
    const CellScope scope(cell);
    Cell* const inside = scope.shown().inlineCellAt(point);
    return inside ? InnermostCellAt(*inside, PlaceInParentCell(*inside).inverseMapFixPoint(point)) : cell;
}

Cell& PointedCellAt(Cell& cell, Point point)
{
    Cell* const label = CellAttachedAt(cell, point);
    return label ? InnermostCellAt(*label, PlaceInParentCell(*label).inverseMapFixPoint(point))
                 : InnermostCellAt(cell, point);
}

bool HasOwnGround(Cell const& cell, TypedColor const& background)
{
    CellStyle const* const around = cell.inlinePlacement->style;
    CellStyle const* const page = OutermostCell(const_cast<Cell&>(cell)).formattedStyle;
    const bool isOfPage = page && background == page->font->background &&
                          !CellStyleSetsOption(cell.ownStyle(), CommandOrOption::Background);
    return !isOfPage && (!around || around->font->background != background);
}

static std::unique_ptr<ContentPress> pressSelected(Cell& cell, Point point, int clickCount, bool isExtending)
{
    const CellScope scope(cell);
    std::unique_ptr<ContentPress> press = scope.shown().press(
        *cell.notebook().selection.content, PointFromOutermostCell(cell, point), clickCount, isExtending);
    return press && cell.isInline() ? std::make_unique<InlinePress>(cell, std::move(press))
                                    : std::move(press);
}

// The text in a graphic that the caret is in, when the point is there, too.
static Cell* textWithCaretAt(NotebookSelection const& selection, Point point)
{
    Cell* cell = selection.type == NotebookSelection::Content ? selection.anchorCell : nullptr;
    for (; cell && cell->isInline(); cell = cell->parentCell)
        if (IsTextOfElement(*cell) && CellBounds(*cell).contains(PointFromOutermostCell(*cell, point)))
            return cell;
    return nullptr;
}

bool LeavesInlineCell(Notebook const& notebook, Point point)
{
    constexpr FixCoord reach = 6 * FixCoordsPerPoint; // above and below
    Cell const* const cell = notebook.selection.anchorCell;
    const bool isInside =
        notebook.selection.type == NotebookSelection::Content && cell && cell->isInline() && cell->parentCell;
    if (!isInside || IsTextOfElement(*cell))
        return false;
    Rect area = RectInOutermostCell(*cell, {0, 0, cell->measures.width, cell->measures.height});
    if (area.contains(point)) {
        // Words stand beside a formula that begins in one line of a text and ends in another.
        const CellScope around(*cell->parentCell);
        return around.shown().styledText() &&
               around.shown().inlineCellAt(PointFromOutermostCell(*cell->parentCell, point)) != cell;
    }
    InsetRect(area, 0, -reach);
    return !area.contains(point);
}

std::unique_ptr<ContentPress> PressInContent(Notebook& notebook, Cell& cell, Point point, int clickCount,
                                             bool isExtending)
{
    NotebookSelection const& selection = notebook.selection;
    const auto isSelected = [&](Cell const& each) {
        return selection.type == NotebookSelection::Content && selection.anchorCell == &each;
    };
    const bool isWithin =
        selection.type == NotebookSelection::Content && &OutermostCell(*selection.anchorCell) == &cell;
    // Elsewhere a click on a text in a graphic selects it as an element.
    const auto findText = [&] { return isWithin ? textWithCaretAt(selection, point) : nullptr; };
    const auto findTarget = [&] {
        Cell* const text = findText();
        return text ? &InnermostCellAt(*text, PointFromOutermostCell(*text, point))
                    : &InnermostCellAt(cell, point);
    };
    Cell* target = findTarget();
    if (isWithin && isExtending) {
        while (LeavesInlineCell(notebook, point)) {
            const ContentSelection::Range range = rangeInParent(*selection.anchorCell);
            selectInParent(*selection.anchorCell, range.start, range.end);
        }
        target = selection.anchorCell;
    } else if (!isSelected(*target)) {
        if (isWithin)
            removeWhenEmpty(*selection.anchorCell);
        if (!findText())
            LeaveTextInGraphic(notebook); // the click is one within the graphic
        LayoutCell(cell);
        target = findTarget();
    }
    if (!isSelected(*target))
        SelectContent(notebook, *target, 0, 0);
    if (!selection.content)
        return nullptr;
    std::unique_ptr<ContentPress> press = pressSelected(*target, point, clickCount, isExtending);
    // The second click on a text in a graphic puts the caret there.
    return clickCount > 1 && SelectTextOfElement(notebook)
               ? pressSelected(*selection.anchorCell, point, clickCount - 1, false)
               : std::move(press);
}

bool EnterInlineCell(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content)
        return false;
    const ContentSelection::Entry entry = selection.content->enteredCell();
    if (!entry.cell)
        return false;
    entry.cell->parentCell = selection.anchorCell; // it may have come without being laid out since
    const CellScope scope(*entry.cell);
    const int place = entry.isAtEnd ? scope.shown().length() : 0;
    SelectContent(notebook, *entry.cell, place, place);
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
    Cell& cell = item->getCell();
    cell.parentCell = notebook.selection.anchorCell; // it may have come without being laid out since
    SelectContent(notebook, cell, 0, CellScope(cell).shown().length());
}

// All of the text in a graphic that the caret is in, also when it is in a formula there.
static bool selectWholeText(Notebook& notebook, Cell* cell)
{
    while (cell && cell->isInline() && !IsTextOfElement(*cell))
        cell = cell->parentCell;
    if (!cell || !cell->isInline())
        return false;
    SelectContent(notebook, *cell, 0, CellScope(*cell).shown().length());
    return true;
}

bool LeadTextToNextItem(Notebook& notebook, CommandOrOption command)
{
    const bool leads = command == CommandOrOption::Tab || command == CommandOrOption::MovePreviousPlaceHolder;
    Cell* const inside = notebook.selection.anchorCell;
    return leads && inside && inside->type == CellType::Text && inside->isInline() && inside->parentCell &&
           fillsGridItem(*inside) && commandOnItem(*inside, command);
}

bool LeaveInlineCell(Notebook& notebook, CommandOrOption command)
{
    using enum CommandOrOption;
    Cell* const inside = notebook.selection.anchorCell;
    if (!inside || !inside->isInline() || !inside->parentCell)
        return false;
    constexpr CommandOrOption leaving[] = {MovePrevious,      MovePreviousWord,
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
        const CellScope scope(*notebook.selection.anchorCell);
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
        Cell& parent = *inside->parentCell;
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
