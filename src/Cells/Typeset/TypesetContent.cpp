#include "Cells/Typeset/TypesetContent.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellBox.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/HitTest.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/Cell.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ContentOverlay.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/CoordinatesTool.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Cells/Typeset/PointedBoxes.h"
#include "Cells/Typeset/Restyling.h"
#include "Controls/LocatorPaneBox.h"
#include "Drawing/Graphics.h"
#include "Editing/Actions/Templates.h"
#include "Editing/Actions/Units.h"
#include "Editing/EditingActions.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Selecting/CodeContext.h"
#include "Editing/Selecting/FindReplace.h"
#include "Editing/Selecting/MouseSelection.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/SelectionPainting.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/LexicalClass.h"
#include "Files/WritingOptions.h"
#include "Foundation/Streams/TextStream.h"
#include "Graphics/Editing/Arrange.h"
#include "Graphics/Editing/ElementHighlight.h"
#include "Graphics/Editing/ElementSelecting.h"
#include "Graphics/GraphicsTools.h"
#include "Layout/Grids/GridBox.h"
#include "Layout/Grids/GridBreaks.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <utility>

namespace {

Selection& boxesOf(ContentSelection& selection)
{
    return static_cast<BoxSelection&>(selection).boxes;
}
Selection const& boxesOf(ContentSelection const& selection)
{
    return static_cast<BoxSelection const&>(selection).boxes;
}

class CellBoxes final : public PositionWalk
{
public:
    bool visit(Box& box, int position) override
    {
        if (CellBox* const cell = AsCellBox(&box))
            found.push_back(cell);
        return box.has(BoxMark::HoldsInlineCell) && box.traverseChildPositions(position, *this);
    }

    std::vector<CellBox*> found;
};

// From an item of a grid to the one above or below it, or beyond the grid; -1 elsewhere.
int placeInNextRow(Box& box, bool isForward)
{
    auto* const grid = static_cast<GridBox*>(box.findAncestorOfType(BoxTypeNumber::GridBox));
    if (!grid)
        return -1;
    const int item =
        BoxIndexInEnclosingType(&box, BoxTypeNumber::GridBox) + (isForward ? 1 : -1) * grid->columnCount();
    Box const* const next = grid->child(item);
    Box const& target = next ? *next : *grid;
    const bool isAtEnd = next ? !isForward : isForward;
    return target.characterOffsetInAncestor() + (isAtEnd ? target.characterCount : 0);
}

class BoxPress final : public ContentPress
{
public:
    BoxPress(Selection& selection, Point point, int clickCount, bool isExtending)
        : press(selection, point, clickCount, isExtending)
    {}
    void dragTo(Point point) override { press.dragTo(point); }

private:
    MouseSelection press;
};

// A table in a text is all of its formula, and what is typed behind it goes on with the text.
bool hasLeftTable(Cell const& cell, Selection const& selection, CommandOrOption motion)
{
    using enum CommandOrOption;
    const bool isForward = motion == MoveNext || motion == MoveNextWord || motion == MoveExpressionEnd;
    if (!cell.isInline() || !selection.isCaret() ||
        !(isForward || motion == MovePrevious || motion == MovePreviousWord))
        return false;
    return selection.left() == (isForward ? selection.root->characterCount : 0) &&
           StripWrapperBoxes(BoxShownContent(selection.root))->is(BoxTypeNumber::GridBox);
}

// The line that a formula of a text stands on is that of the text.
bool goesOnAlongText(Cell const& cell, Selection const& selection, CommandOrOption motion)
{
    const bool isToEnd = motion == CommandOrOption::MoveLineEnd;
    if (!isToEnd && motion != CommandOrOption::MoveLineBeginning)
        return false;
    const bool isInText = cell.isInline() && cell.parentCell && cell.parentCell->type == CellType::Text;
    return isInText && selection.isCaret() &&
           selection.left() == (isToEnd ? selection.root->characterCount : 0);
}

}

ContentSelection::Entry BoxSelection::enteredCell() const
{
    CellBox* const box = boxes.type == InlineCell ? AsCellBox(boxes.box) : nullptr;
    if (!box)
        return {};
    const bool isAtEnd = boxes.limit == Selection::Limit::None
                             ? boxes.motionSide == Selection::BehindBox
                             : boxes.limit == Selection::Limit::InlineCellBehind;
    return {&box->getCell(), isAtEnd};
}

Selection* SelectionInBoxes(NotebookSelection& selection)
{
    auto* const boxes = selection.type == NotebookSelection::Content
                            ? dynamic_cast<BoxSelection*>(selection.content.get())
                            : nullptr;
    return boxes ? &boxes->boxes : nullptr;
}

TypesetContent::TypesetContent(Cell& cell, BoxSlot content) : CellContent(cell)
{
    if (!content->is(BoxTypeNumber::BoxDataBox))
        content = MakeBoxDataBox(std::move(content));
    exchangeRoots(content);
    joinNotebook();
}

TypesetContent::~TypesetContent() = default;

std::unique_ptr<CellContent> TypesetContent::read(Cell& cell, SYLink* link)
{
    BoxSlot boxes = ReadBoxDataFromLink(link);
    return boxes ? std::make_unique<TypesetContent>(cell, std::move(boxes)) : nullptr;
}

std::unique_ptr<CellContent> TypesetContent::makeEmpty(Cell& cell)
{
    const DefaultFormat form = GetStyleDefaultFormatType(cell.style(), cell.isInline());
    return std::make_unique<TypesetContent>(cell, MakeBoxDataBox(MakeEmptyOperand(), form.name));
}

std::unique_ptr<CellContent> TypesetContent::duplicate(Cell& target) const
{
    auto copy = std::make_unique<TypesetContent>(target, boxes->clone());
    copy->units = units;
    return copy;
}

std::unique_ptr<CellContent> TypesetContent::duplicateSelected(ContentSelection const& selection,
                                                               Cell& target) const
{
    if (selection.range().isCaret())
        return nullptr;
    Selection const& selected = static_cast<BoxSelection const&>(selection).boxes;
    BoxSlot elements = CopyOfElements(selected);
    const bool isDrawn = bool(elements);
    BoxSlot copied = isDrawn ? std::move(elements) : asBoxes(&selection);
    if (!copied)
        return nullptr;
    auto copy = std::make_unique<TypesetContent>(target, MakeBoxDataBox(std::move(copied), formatName()));
    if (isDrawn)
        copy->units = UnitsOfElements(selected);
    return copy;
}

static bool isEmptyPlace(Box const& box)
{
    LexicalClass const* const only =
        box.characterCount == 1 ? StripWrapperBoxes(&box)->getLexicalClass() : nullptr;
    return only && (only->implicit || only->placeholder);
}

std::size_t TypesetContent::dataSize() const
{
    return isEmptyPlace(root()) ? 0 : boxes->bytes();
}

char const* TypesetContent::formatName() const
{
    char const* const own = CellStyleSetsOption(cell.ownStyle(), StyleOption::FormatType)
                                ? GetCellStyleString(cell.ownStyle(), StyleOption::FormatType)
                                : nullptr;
    return own ? own : root().formatType();
}

void TypesetContent::markStylesInUse()
{
    MarkBoxStylesInUse(*boxes);
}

void TypesetContent::selectBeside(ContentSelection& selection, Cell const& inside, CommandOrOption motion)
{
    const RetryAction direction = RetryActionForCommand(motion);
    const bool isForward = direction == RetryCaretForward;
    const bool isVertical =
        motion == CommandOrOption::MovePreviousLine || motion == CommandOrOption::MoveNextLine;
    Box& box = *inside.inlinePlacement->box;
    const int below = isVertical ? placeInNextRow(box, isForward) : -1;
    const ContentSelection::Range range = rangeOfInlineCell(inside);
    Selection& selected = boxesOf(selection);
    selected.setCaret(below >= 0 ? below : isForward ? range.end : range.start);
    selected.restructureAndCompute(direction);
}

std::vector<Cell*> TypesetContent::inlineCells() const
{
    std::vector<Cell*> cells;
    CellBoxes boxesWithCells;
    boxesWithCells.visit(*boxes, 0);
    for (CellBox const* const box : boxesWithCells.found)
        cells.push_back(&box->getCell());
    return cells;
}

Cell* TypesetContent::inlineCellAt(Point point) const
{
    if (!boxes->has(BoxMark::HoldsInlineCell))
        return nullptr;
    Selection hit(boxes.get(), cell);
    hit.setCaret(0);
    hit.type = SelectNone;
    HitTest info(point, boxes.get());
    boxes->selectAtPoint(point, 0, hit, info);
    if (Cell* const entered = BoxSelection(hit).enteredCell().cell)
        return entered;
    // All of the item's room is the cell's.
    CellBoxes cells;
    cells.visit(*boxes, 0);
    for (CellBox const* const box : cells.found) {
        const int start = box->characterOffsetInAncestor(boxes.get());
        const bool isBeside =
            hit.isCaret() && (hit.left() == start || hit.left() == start + box->characterCount);
        if (isBeside && box->fillsGridItem())
            return &box->getCell();
    }
    return nullptr;
}

ContentSelection::Range TypesetContent::rangeOfInlineCell(Cell const& inside) const
{
    Box const* const box = inside.inlinePlacement->box;
    const int start = box->characterOffsetInAncestor(boxes.get());
    return {start, start + box->characterCount};
}

void TypesetContent::placeChanged()
{
    if (BoxSelection* const selection = ownSelection())
        selection->boxes.offsetGeometry(place.x - root().position.x, place.y - root().position.y);
    root().position = place;
}

void TypesetContent::format(ContentFormat const& format)
{
    FormatPass info(cell);
    info.forceAll = isSheetChanged() || format.isForced;
    info.setFormatWidth(FormulaWidth(format.width));
    BoxSelection* const selection = ownSelection();
    info.selection = selection && selection->boxes.type > SelectNone ? &selection->boxes : nullptr;
    markInvalidCells();
    if (StandsOnLinesOfText(*boxes))
        boxes->set(BoxMark::NeedsFormat);
    boxes->format(boxes, format.style, 0, &info);
    if (info.selection)
        selection->boxes.restructureAndCompute(RetryNearest);
    if (!std::exchange(isPictureRead, true))
        picture = CachedPictureOf(cell);
    if (picture)
        pictureSize = SizeOfPicture(*picture, cell, format);
}

void TypesetContent::standOn(std::vector<BrokenLine> lines)
{
    static_cast<LineWrapBox&>(*root().child()).standOn(std::move(lines));
    root().takeContentExtent();
    MeasureCellAnew(cell);
    cell.frame.border = EmptyRect; // each line has a ground
    if (BoxSelection* const selection = ownSelection(); selection && selection->boxes.type > SelectNone)
        selection->boxes.restructureAndCompute(RetryNearest);
}

void TypesetContent::showItself()
{
    isPictureRead = true;
    if (std::exchange(picture, nullptr))
        CellChanged(cell, CellChange::Layout);
}

// Named styles in here look different then, whatever style is around them.
bool TypesetContent::isSheetChanged()
{
    StyleSheet* const sheet = cell.notebook().styleSheet();
    const std::uint64_t stamp = sheet->stampFor(cell.notebook().styleEnvironment());
    const std::uint64_t before = std::exchange(sheetStamp, stamp);
    return before != 0 && before != stamp;
}

// Something that concerns all cells may have changed those in here, and not the boxes around them.
void TypesetContent::markInvalidCells()
{
    for (Cell const* const inside : inlineCells())
        if (!IsCellValid(*inside))
            for (Box* box = inside->inlinePlacement->box; box; box = box->parent)
                box->set(BoxMark::NeedsFormat);
}

FixCoord TypesetContent::width() const
{
    constexpr FixCoord roomBehind = 4 * FixCoordsPerPoint;
    if (picture)
        return pictureSize.x;
    return boxes->width + (cell.isInline() ? 0 : roomBehind);
}

FixCoord TypesetContent::height() const
{
    return picture ? pictureSize.y : boxes->ascent + boxes->descent;
}

FixCoord TypesetContent::baseline() const
{
    return picture ? pictureSize.y / 2 : boxes->ascent;
}

std::vector<FixCoord> TypesetContent::pageBreaks() const
{
    if (picture)
        return {};
    std::vector<FixCoord> places = BoxBreakPositions(*root().child(), boxes->ascent);
    places.push_back(height());
    return places;
}

void TypesetContent::draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const
{
    if (picture)
        return graphics.drawBitmap(picture.get(),
                                   Rect{place.x, place.y, place.x + pictureSize.x, place.y + pictureSize.y});
    // The place to fill is for who writes there, not for readers.
    if (!graphics.getWindow() && isEmptyPlace(root()))
        return;
    if (cell.isInline())
        drawInline(graphics, area);
    else
        RedrawCellContent(graphics, root(), area, cell);
    if (selection)
        drawSelection(graphics, boxesOf(*selection));
    DrawCoordinateMarkers(cell, graphics);
    ContentOverlay::drawOver(cell, graphics);
    flash.draw(graphics);
    if (tracker && graphics.getWindow()) // no picture is taken of it
        tracker->draw(graphics);
}

void TypesetContent::drawSelection(Graphics& graphics, Selection const& selection) const
{
    ControlBox const* const control =
        selection.activeHighlight && SelectionIsShown(selection) ? SelectedControl(selection) : nullptr;
    if (control) {
        const Rect bounds = selection.screenBounds();
        graphics.gsave();
        graphics.concatTransform(selection.baseTransform);
        PaintKeysFrame(graphics, bounds);
        if (auto const* const pane = dynamic_cast<LocatorPaneBox const*>(control)) {
            const Rect own = pane->boundingRect(0, 0);
            Rect point = pane->boundsOfKeyPoint();
            OffsetRect(point, bounds.left - own.left, bounds.top - own.top);
            if (!point.isEmpty())
                PaintKeysFrame(graphics, point);
        }
        graphics.grestore();
        return;
    }
    // Who draws on a graphic wants to see it as it is, and where it ends.
    Box const* const whole = SelectedGraphic(selection);
    if (whole && whole->is(BoxTypeNumber::GraphicsBox) && IsDrawingTool(CurrentGraphicsTool(Tools2D))) {
        if (SelectionIsShown(selection))
            FrameGraphic(graphics, *whole);
        return;
    }
    DrawSelectionInCell(graphics, selection);
    if (SelectionIsShown(selection))
        DrawSelectedElements(graphics, selection);
}

// Between two lines of a text other words stand beside it.
std::vector<Rect> TypesetContent::grounds() const
{
    if (!StandsOnLinesOfText(*boxes))
        return {cell.frame.content};
    std::vector<Rect> rects;
    FixCoord baseline = place.y + boxes->ascent;
    for (BrokenLine const& line : LinesIn(*boxes)) {
        baseline += line.advance;
        rects.push_back(
            {place.x + line.left, baseline + line.top, place.x + line.right, baseline + line.bottom});
    }
    return rects;
}

void TypesetContent::drawInline(Graphics& graphics, Rect const& area) const
{
    TypedColor const& background = cell.formattedStyle->font->background;
    if (HasOwnGround(cell, background))
        for (Rect const& ground : grounds()) {
            Rect shown;
            if (IntersectRects(ground, area, shown))
                FillBackgroundRect(graphics, cell, shown, background);
        }
    DrawBox(graphics, root(), 0, 0, cell, area);
}

std::unique_ptr<ContentSelection> TypesetContent::makeSelection()
{
    Selection selection(boxes.get(), cell);
    selection.activeHighlight = true;
    return std::make_unique<BoxSelection>(selection);
}

std::unique_ptr<ContentPress> TypesetContent::press(ContentSelection& selection, Point point, int clickCount,
                                                    bool isExtending)
{
    return std::make_unique<BoxPress>(boxesOf(selection), point, clickCount, isExtending);
}

int TypesetContent::length() const
{
    return boxes->characterCount;
}

void TypesetContent::select(ContentSelection& selection, int start, int end)
{
    Selection& selected = boxesOf(selection);
    if (start < end)
        selected.setRange(start, end);
    else
        selected.setCaret(start);
    selected.restructureAndCompute(RetryNearest);
}

Rect TypesetContent::selectionRect(ContentSelection const& selection) const
{
    return boxesOf(selection).screenBounds();
}

bool TypesetContent::isEditable(ContentSelection const& selection) const
{
    const auto isLocked = [](Box const* box) {
        return box && box->resolvedStyle && !GetCellStyleBool(box->resolvedStyle, StyleOption::Editable);
    };
    Box const* const around = boxesOf(selection).enclosingBox();
    // All that a field holds can be changed as any part of it.
    return !isLocked(around) || (around->childCount() == 1 && !isLocked(around->child(0)));
}

PointedContent TypesetContent::pointAt(Point point) const
{
    return PointAtBoxes(*boxes, point);
}

bool TypesetContent::isInSelection(ContentSelection const& selection, Point point) const
{
    Selection const& selected = boxesOf(selection);
    return selected.type >= Rectangle && selected.type <= Rectangle3 &&
           std::ranges::any_of(selected.screenRects, [=](Rect const& rect) { return rect.contains(point); });
}

CompletionContext TypesetContent::completionContext(ContentSelection const& selection) const
{
    return FindCompletionContext(boxesOf(selection));
}

bool TypesetContent::findNext(ContentSelection& selection, ContentQuery const& query)
{
    FindRequest find(nullptr);
    find.text = query.formula.empty() ? query.text : query.formula;
    find.ignoresSpacing = true;
    find.ignoresCase = query.ignoresCase;
    find.isForward = query.isForward;
    return !query.text.empty() && FindNextMatch(boxesOf(selection), find);
}

bool TypesetContent::applyStyle(ContentSelection& selection, CellStyle* options, char const* styleName)
{
    flash.end();
    RestyleSelection(boxesOf(selection), options, styleName);
    return true;
}

void TypesetContent::removeStyle(ContentSelection& selection, CellStyle const* options)
{
    flash.end();
    RemoveStylesFromSelection(boxesOf(selection), options);
}

void TypesetContent::forEachSelectedStyle(ContentSelection const& selection,
                                          std::function<void(CellStyle*)> const& visit) const
{
    ForEachSelectedStyle(boxesOf(selection), visit);
}

bool TypesetContent::insertBoxes(ContentSelection& selection, BoxSlot inserted)
{
    flash.end();
    PlaceAfterInsert(boxesOf(selection), std::move(inserted), SelectionAfterInsert::After);
    return true;
}

bool TypesetContent::fillTemplate(ContentSelection& selection, BoxSlot box, bool selectsAll)
{
    flash.end();
    SubstituteIntoTemplate(boxesOf(selection), std::move(box), selectsAll);
    return true;
}

Cell* TypesetContent::insertCell(ContentSelection& selection, CellOwner inside)
{
    Cell* const inserted = inside.get();
    insertBoxes(selection, std::make_unique<CellBox>(MakeEmbeddedCell(std::move(inside))));
    return inserted;
}

std::unique_ptr<CellContent> TypesetContent::splitOff(ContentSelection& selection, Cell& target)
{
    DividedBoxes parts = DivideAtSelection(boxesOf(selection));
    if (!parts.before && !parts.after && !parts.selected)
        return nullptr;
    const auto partOrEmpty = [&](BoxSlot& part) {
        return part ? std::move(part) : MakeBoxDataBox(MakeEmptyOperand(), formatName());
    };
    flash.end();
    BoxSlot before = partOrEmpty(parts.before);
    exchangeRoots(before);
    boxesOf(selection).reset(boxes.get(), cell);
    return std::make_unique<TypesetContent>(target, partOrEmpty(parts.after));
}

int TypesetContent::putInFront(CellContent const& other)
{
    BoxDataBox const& boxesBefore = static_cast<TypesetContent const&>(other).root();
    const std::unique_ptr<ContentSelection> start = makeSelection();
    select(*start, 0, 0);
    insertBoxes(*start, boxesBefore.child()->clone());
    return start->range().end;
}

void TypesetContent::typeText(ContentSelection& selection, std::u16string_view text)
{
    Selection& selected = boxesOf(selection);
    if (text.empty() || !SelectPlaceForWords(selected))
        return;
    flash.end();
    InsertText(selected, text, !IsInTextField(selected));
    showJump(boxesOf(selection));
    flash.start(boxesOf(selection), boxes->resolvedStyle, [this] { endFlash(); });
}

void TypesetContent::endFlash()
{
    const CellScope scope(cell);
    flash.end();
}

// An edit has taken the caret somewhere else, where the eye has to find it.
void TypesetContent::showJump(Selection& caret)
{
    const bool hasJumped = caret.isCaret() && caret.caret == Selection::Caret::Jumped;
    const auto isOn = [this](StyleOption option) { return cell.isOn(option); };
    if (!hasJumped || !isOn(StyleOption::ShowCursorTracker) || !isOn(StyleOption::ShowSelection))
        return;
    caret.caret = Selection::Caret::Settled;
    tracker.emplace(caret.screenBounds(), 1, cell.style(),
                    [this](Rect const& area) { cell.notebook().invalidate(cell, area); });
}

// Formulas that were once too wide get their own form back.
void TypesetContent::wrapLinesAnew()
{
    FindInTree(boxes.get(), [](Box& box) {
        DiscardLineBreaks(box);
        return false;
    });
    boxes->setNeedsFormatRecursive();
    CellChanged(cell, CellChange::Layout);
}

// Deleting at a cell begins with what is in it.
bool TypesetContent::entersCellBeside(ContentSelection& selection, bool isForward) const
{
    Selection& caret = boxesOf(selection);
    if (!boxes->has(BoxMark::HoldsInlineCell) || !caret.isCaret())
        return false;
    Selection deleted = caret;
    const FoundBox beside = PassUnit(deleted, MotionUnit::Character, isForward, UnitUse::Delete);
    if (!beside || !beside.box->is(BoxTypeNumber::CellBox))
        return false;
    caret.type = InlineCell;
    caret.box = const_cast<Box*>(beside.box);
    caret.limit = isForward ? Selection::Limit::InlineCellAhead : Selection::Limit::InlineCellBehind;
    return true;
}

// Behind the first or last character of a text in a graphic stands the text itself, which would go unseen.
static bool isAtEndOfInset(Selection const& caret, CommandOrOption command)
{
    using enum CommandOrOption;
    const bool isForward =
        command == DeleteNext || command == DeleteNextWord || command == DeleteNextExpression;
    const bool isBackward =
        command == DeletePrevious || command == DeletePreviousWord || command == DeletePreviousExpression;
    if (!caret.isCaret() || (!isForward && !isBackward))
        return false;
    const auto isInset = [](Box const& box) { return box.is(BoxTypeNumber::InsetBox); };
    const FoundBox inset = FindBoxAround(*caret.root, caret.left(), caret.left(), isInset);
    Box const* const words = inset ? inset.box->child(0) : nullptr;
    const int edge = isForward && words ? words->characterCount : 0;
    return words && !isEmptyPlace(*words) &&
           caret.left() == inset.left + inset.box->characterOffsetToChild(0) + edge;
}

// What a deleted structure leaves of all the formula goes on among the code around it.
static void keepOneOperand(Cell const& cell, Selection& selection)
{
    Selection all = selection;
    all.setRange(0, all.root->characterCount);
    BoxSlot content = CopySelectedBoxes(all);
    const int length = content ? content->characterCount : 0;
    Neighbours around = NeighboursInCode(cell, all);
    around.isTorn = false; // it was a part while the structure was there
    KeepTogether(content, around);
    if (!content || content->characterCount == length)
        return;
    const bool isCaretBefore = selection.left() == 0;
    selection = all;
    PlaceAfterInsert(selection, std::move(content),
                     isCaretBefore ? SelectionAfterInsert::Before : SelectionAfterInsert::After);
}

int TypesetContent::doCommand(ContentSelection& selection, CommandOrOption command, int count)
{
    flash.end();
    if (command == CommandOrOption::ExpressionLinewrap) {
        wrapLinesAnew();
        return 0;
    }
    const bool isDeleting =
        command == CommandOrOption::DeletePrevious || command == CommandOrOption::DeleteNext;
    // There are no lines, and only what is selected can be deleted.
    const bool breaksLine = command == CommandOrOption::Linebreak;
    const bool isNothing =
        breaksLine || (UndoTypeOf(command) == UndoType::Deleting && !boxesOf(selection).isRange());
    if ((isNothing && boxesOf(selection).isInsideGraphics()) ||
        (breaksLine && SelectedGraphic(boxesOf(selection))) || isAtEndOfInset(boxesOf(selection), command))
        return 0;
    if (MakesStructure(command) && !SelectPlaceForWords(boxesOf(selection)))
        return 0;
    if (NudgeElement(*boxes, boxesOf(selection), command, count) ||
        (isDeleting && RemovePoints(boxesOf(selection))))
        return 0;
    const EditingAction action = FindEditingAction(command);
    const bool entersCell =
        (command == CommandOrOption::DeletePrevious && entersCellBeside(selection, false)) ||
        (command == CommandOrOption::DeleteNext && entersCellBeside(selection, true));
    if (!action || entersCell)
        return count;
    const bool wasOperand = isDeleting && IsOperandInCode(cell);
    const int done = action(boxesOf(selection), count);
    if (wasOperand && !IsOperandInCode(cell))
        keepOneOperand(cell, boxesOf(selection));
    if (!IsMovementCommand(command) && !IsSelectionCommand(command))
        showJump(boxesOf(selection));
    return count - done;
}

// A motion that leads out of the content leaves the selection as it was.
int TypesetContent::moveSelection(ContentSelection& selection, CommandOrOption command, int count)
{
    Selection& selected = boxesOf(selection);
    const Selection before = selected;
    int left = doCommand(selection, command, count);
    if (left == 0 && (hasLeftTable(cell, selected, command) || goesOnAlongText(cell, selected, command)))
        left = 1;
    if (selected.type <= SelectNone && before.type > SelectNone && !selection.enteredCell().cell)
        selected = before;
    return left;
}

BoxSelection* TypesetContent::ownSelection() const
{
    NotebookSelection& selection = cell.notebook().selection;
    return selection.type == NotebookSelection::Content && selection.anchorCell == &cell &&
                   cell.content.get() == this && !cell.textForm
               ? static_cast<BoxSelection*>(selection.content.get())
               : nullptr;
}

SelectionSegments TypesetContent::undoableSelection() const
{
    BoxSelection const* const selection = ownSelection();
    return selection ? selection->boxes.segments : SelectionSegments(0, 0);
}

std::unique_ptr<UndoStep> TypesetContent::recordUndo()
{
    return RecordBoxes([place = CellPath(cell)]() -> UndoableBoxes* {
        Cell* const found = place.find();
        return found ? dynamic_cast<TypesetContent*>(&CellScope(*found).shown()) : nullptr;
    });
}

// What comes stood elsewhere, as a copy or before a zoom.
void TypesetContent::exchangeRoots(BoxSlot& others)
{
    if (boxes)
        root().cell = nullptr; // which may go before the history does
    std::swap(boxes, others);
    root().cell = &cell;
    root().position = place;
}

void TypesetContent::exchangeBoxes(BoxSlot& others, SelectionSegments const& segments)
{
    const CellScope scope(cell);
    flash.end();
    exchangeRoots(others);
    NoteRestoredControls(*boxes, *others);
    CellChanged(cell);
    LayoutCell(cell);
    const int first = std::max(segments.first(), 0); // before anything was selected there is no place
    SelectContent(cell.notebook(), cell, first, std::max(segments.last(), first));
    BoxSelection* const selection = ownSelection();
    if (selection && segments.segmentCount() > 1) {
        selection->boxes.segments = segments;
        selection->boxes.restructureAndCompute(RetryNearest);
    }
    FollowRestoredCaret(cell.notebook());
}

void TypesetContent::write(StreamOrLink& target, WritingOptions const& options) const
{
    const bool isShort = options.isShownInCell
                             ? cell.isOn(StyleOption::ShowShortBoxForm)
                             : cell.notebook().isOn(StyleOption::PrivateNotebookOptionsShortBoxForm);
    BoxTextWriting info;
    info.mode = isShort ? BoxTextMode::ExpressionOrFragment : BoxTextMode::Expression;
    if (target.theStream)
        boxes->writeToTextStream(target.theStream, info);
    if (target.theLink)
        boxes->writeUnnumberedToLink(target.theLink, {});
}
