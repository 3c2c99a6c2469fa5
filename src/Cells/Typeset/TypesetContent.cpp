#include "Cells/Typeset/TypesetContent.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/PointToSelectionInfo.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/CellWay.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlineHost.h"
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
#include "Drawing/NGraphics.h"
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
#include "Expressions/LexicalInfo.h"
#include "Files/PutFileOptions.h"
#include "Foundation/Streams/NoteStream.h"
#include "Graphics/Editing/Arrange.h"
#include "Graphics/Editing/ElementHighlight.h"
#include "Graphics/Editing/ElementSelecting.h"
#include "Graphics/GraphicsTools.h"
#include "Layout/Grids/GridBox.h"
#include "Layout/Grids/GridBreaks.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"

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

class CellBoxes final : public BasicTraverseData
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
    return target.ncharOffsetInAncestor() + (isAtEnd ? target.nChars : 0);
}

class BoxPress final : public ContentPress
{
public:
    BoxPress(Selection& selection, NPoint point, int clickCount, bool isExtending)
        : press(selection, point, clickCount, isExtending)
    {}
    void dragTo(NPoint point) override { press.dragTo(point); }

private:
    MouseSelection press;
};

// A table in a text is all of its formula, and what is typed behind it goes on with the text.
bool hasLeftTable(cellRecord const& cell, Selection const& selection, NMenuCommand motion)
{
    using enum NMenuCommand;
    const bool isForward = motion == MoveNext || motion == MoveNextWord || motion == MoveExpressionEnd;
    if (!cell.isInline() || !selection.isCursor() ||
        !(isForward || motion == MovePrevious || motion == MovePreviousWord))
        return false;
    return selection.left() == (isForward ? selection.root->nChars : 0) &&
           StripWrapperBoxes(BoxShownContent(selection.root))->is(BoxTypeNumber::GridBox);
}

// The line that a formula of a text stands on is that of the text.
bool goesOnAlongText(cellRecord const& cell, Selection const& selection, NMenuCommand motion)
{
    const bool isToEnd = motion == NMenuCommand::MoveLineEnd;
    if (!isToEnd && motion != NMenuCommand::MoveLineBeginning)
        return false;
    const bool isInText = cell.isInline() && cell.parentCell && cell.parentCell->type == CellType::Text;
    return isInText && selection.isCursor() && selection.left() == (isToEnd ? selection.root->nChars : 0);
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

Selection* SelectionInBoxes(NoteSelection& selection)
{
    auto* const boxes = selection.type == NoteSelection::Content
                            ? dynamic_cast<BoxSelection*>(selection.content.get())
                            : nullptr;
    return boxes ? &boxes->boxes : nullptr;
}

TypesetContent::TypesetContent(cellRecord& cell, BoxSlot content) : CellContent(cell)
{
    boxes = content->is(BoxTypeNumber::BoxDataBox) ? std::move(content) : MakeBoxDataBox(std::move(content));
    root().cell = &cell;
    root().position = place; // copies may have stood elsewhere
    joinNotebook();
}

TypesetContent::~TypesetContent() = default;

std::unique_ptr<CellContent> TypesetContent::read(cellRecord& cell, SYLink* link)
{
    BoxSlot boxes = SynaptorReadBoxData(link);
    return boxes ? std::make_unique<TypesetContent>(cell, std::move(boxes)) : nullptr;
}

std::unique_ptr<CellContent> TypesetContent::makeEmpty(cellRecord& cell)
{
    const DefaultFormat form = GetStyleDefaultFormatType(cell.style(), cell.isInline());
    return std::make_unique<TypesetContent>(cell, MakeBoxDataBox(MakeEmptyOperand(), form.name));
}

std::unique_ptr<CellContent> TypesetContent::duplicate(cellRecord& target) const
{
    auto copy = std::make_unique<TypesetContent>(target, boxes->clone());
    copy->units = units;
    return copy;
}

std::unique_ptr<CellContent> TypesetContent::duplicateSelected(ContentSelection const& selection,
                                                               cellRecord& target) const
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
    LexicalInfo const* const only = box.nChars == 1 ? StripWrapperBoxes(&box)->getLexInfo() : nullptr;
    return only && (only->implicit || only->placeholder);
}

std::size_t TypesetContent::dataSize() const
{
    return isEmptyPlace(root()) ? 0 : boxes->bytes();
}

char const* TypesetContent::formatName() const
{
    char const* const own = CellStyleSetsOption(cell.ownStyle(), CellStyleCommand::FormatType)
                                ? GetCellStyleString(cell.ownStyle(), CellStyleCommand::FormatType)
                                : nullptr;
    return own ? own : root().formatType();
}

void TypesetContent::markStylesInUse()
{
    MarkBoxStylesInUse(*boxes);
}

void TypesetContent::selectBeside(ContentSelection& selection, cellRecord const& inside, NMenuCommand motion)
{
    const RetryAction direction = RetryActionForCommand(motion);
    const bool isForward = direction == eRetryCursorForward;
    const bool isVertical = motion == NMenuCommand::MovePreviousLine || motion == NMenuCommand::MoveNextLine;
    Box& box = *inside.inlineHost->box;
    const int below = isVertical ? placeInNextRow(box, isForward) : -1;
    const ContentSelection::Range range = rangeOfInlineCell(inside);
    Selection& selected = boxesOf(selection);
    selected.setCursor(below >= 0 ? below : isForward ? range.end : range.start);
    selected.restructureAndCompute(direction);
}

std::vector<cellRecord*> TypesetContent::inlineCells() const
{
    std::vector<cellRecord*> cells;
    CellBoxes boxesWithCells;
    boxesWithCells.visit(*boxes, 0);
    for (CellBox const* const box : boxesWithCells.found)
        cells.push_back(&box->getCell());
    return cells;
}

cellRecord* TypesetContent::inlineCellAt(NPoint point) const
{
    if (!boxes->has(BoxMark::HoldsInlineCell))
        return nullptr;
    Selection hit(boxes.get(), cell);
    hit.setCursor(0);
    hit.type = SelectNone;
    PointToSelectionInfo info(point, boxes.get());
    boxes->pointToSelection(point, 0, hit, info);
    if (cellRecord* const entered = BoxSelection(hit).enteredCell().cell)
        return entered;
    // All of the item's room is the cell's.
    CellBoxes cells;
    cells.visit(*boxes, 0);
    for (CellBox const* const box : cells.found) {
        const int start = box->ncharOffsetInAncestor(boxes.get());
        const bool isBeside = hit.isCursor() && (hit.left() == start || hit.left() == start + box->nChars);
        if (isBeside && box->fillsGridItem())
            return &box->getCell();
    }
    return nullptr;
}

ContentSelection::Range TypesetContent::rangeOfInlineCell(cellRecord const& inside) const
{
    Box const* const box = inside.inlineHost->box;
    const int start = box->ncharOffsetInAncestor(boxes.get());
    return {start, start + box->nChars};
}

void TypesetContent::placeChanged()
{
    if (BoxSelection* const selection = ownSelection())
        selection->boxes.offsetGeometry(place.x - root().position.x, place.y - root().position.y);
    root().position = place;
}

void TypesetContent::format(ContentFormat const& format)
{
    FormatInfo info(cell);
    info.forceAll = isSheetChanged() || format.isForced;
    info.setFormatWidth(FormulaWidth(format.width));
    BoxSelection* const selection = ownSelection();
    info.selection = selection && selection->boxes.type > SelectNone ? &selection->boxes : nullptr;
    markInvalidCells();
    boxes->format(boxes, format.style, 0, &info);
    if (info.selection)
        selection->boxes.restructureAndCompute(eRetryNearest);
    if (!std::exchange(isPictureRead, true))
        picture = CachedPictureOf(cell);
    if (picture)
        pictureSize = SizeOfPicture(*picture, cell, format);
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
    for (cellRecord const* const inside : inlineCells())
        if (!IsCellValid(*inside))
            for (Box* box = inside->inlineHost->box; box; box = box->parent)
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

void TypesetContent::draw(NGraphics& graphics, NRect const& area, ContentSelection const* selection) const
{
    if (picture)
        return graphics.drawBitmap(picture.get(),
                                   NRect{place.x, place.y, place.x + pictureSize.x, place.y + pictureSize.y});
    // The place to fill is for who writes there, not for readers.
    if (!graphics.getWindow() && isEmptyPlace(root()))
        return;
    if (cell.isInline())
        drawInline(graphics, area);
    else
        QuorEditBoxRedraw(graphics, root(), area, cell);
    if (selection)
        drawSelection(graphics, boxesOf(*selection));
    DrawCoordinateMarkers(cell, graphics);
    ContentOverlay::drawOver(cell, graphics);
    flash.draw(graphics);
    if (tracker)
        tracker->draw(graphics);
}

void TypesetContent::drawSelection(NGraphics& graphics, Selection const& selection) const
{
    ControlBox const* const control =
        selection.activeHighlight && SelectionIsShown(selection) ? SelectedControl(selection) : nullptr;
    if (control) {
        const NRect bounds = selection.screenBounds();
        graphics.gsave();
        graphics.concatTransform(selection.baseTransform);
        PaintKeysFrame(graphics, bounds);
        if (auto const* const pane = dynamic_cast<LocatorPaneBox const*>(control)) {
            const NRect own = pane->boundingRect(0, 0);
            NRect point = pane->boundsOfKeyPoint();
            OffsetNRect(point, bounds.left - own.left, bounds.top - own.top);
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
    SelectionDrawInCell(graphics, selection);
    if (SelectionIsShown(selection))
        DrawSelectedElements(graphics, selection);
}

void TypesetContent::drawInline(NGraphics& graphics, NRect const& area) const
{
    TypedColor const& background = cell.formattedStyle->font->background;
    if (HasOwnGround(cell, background))
        FillBackgroundRect(graphics, cell, area, background);
    DrawBox(graphics, root(), 0, 0, cell, area);
}

std::unique_ptr<ContentSelection> TypesetContent::makeSelection()
{
    Selection selection(boxes.get(), cell);
    selection.activeHighlight = true;
    return std::make_unique<BoxSelection>(selection);
}

std::unique_ptr<ContentPress> TypesetContent::press(ContentSelection& selection, NPoint point, int clickCount,
                                                    bool isExtending)
{
    return std::make_unique<BoxPress>(boxesOf(selection), point, clickCount, isExtending);
}

int TypesetContent::length() const
{
    return boxes->nChars;
}

void TypesetContent::select(ContentSelection& selection, int start, int end)
{
    Selection& selected = boxesOf(selection);
    if (start < end)
        selected.setRange(start, end);
    else
        selected.setCursor(start);
    selected.restructureAndCompute(eRetryNearest);
}

NRect TypesetContent::selectionRect(ContentSelection const& selection) const
{
    return boxesOf(selection).screenBounds();
}

bool TypesetContent::isEditable(ContentSelection const& selection) const
{
    const auto isLocked = [](Box const* box) {
        return box && box->cstyle && !GetCellStyleBool(box->cstyle, CellStyleCommand::Editable);
    };
    Box const* const around = boxesOf(selection).enclosingBox();
    // All that a field holds can be changed as any part of it.
    return !isLocked(around) || (around->childCount() == 1 && !isLocked(around->child(0)));
}

PointedContent TypesetContent::pointAt(NPoint point) const
{
    return PointAtBoxes(*boxes, point);
}

bool TypesetContent::isInSelection(ContentSelection const& selection, NPoint point) const
{
    Selection const& selected = boxesOf(selection);
    return selected.type >= Rectangle && selected.type <= Rectangle3 &&
           std::ranges::any_of(selected.screenRects, [=](NRect const& rect) { return rect.contains(point); });
}

CompletionContext TypesetContent::completionContext(ContentSelection const& selection) const
{
    return FindCompletionContext(boxesOf(selection));
}

bool TypesetContent::findNext(ContentSelection& selection, ContentQuery const& query)
{
    FindDataRepresentations find(nullptr);
    find.text = query.formula.empty() ? query.text : query.formula;
    find.ignoresSpacing = true;
    find.ignoresCase = query.ignoresCase;
    find.isForward = query.isForward;
    return !query.text.empty() && FindNextMatch(boxesOf(selection), find);
}

bool TypesetContent::applyStyle(ContentSelection& selection, sCellStyle* options, char const* styleName)
{
    flash.end();
    RestyleSelection(boxesOf(selection), options, styleName);
    return true;
}

void TypesetContent::removeStyle(ContentSelection& selection, sCellStyle const* options)
{
    flash.end();
    RemoveStylesFromSelection(boxesOf(selection), options);
}

void TypesetContent::forEachSelectedStyle(ContentSelection const& selection,
                                          std::function<void(sCellStyle*)> const& visit) const
{
    ForEachSelectedStyle(boxesOf(selection), visit);
}

bool TypesetContent::insertBoxes(ContentSelection& selection, BoxSlot inserted)
{
    flash.end();
    PlaceAfterInsert(boxesOf(selection), std::move(inserted), PostSelectionType::After);
    return true;
}

bool TypesetContent::fillTemplate(ContentSelection& selection, BoxSlot box, bool selectsAll)
{
    flash.end();
    SubstituteIntoTemplate(boxesOf(selection), std::move(box), true, selectsAll);
    return true;
}

cellRecord* TypesetContent::insertCell(ContentSelection& selection, CellHandle inside)
{
    cellRecord* const inserted = inside.get();
    insertBoxes(selection, std::make_unique<CellBox>(MakeEmbeddedCell(std::move(inside))));
    return inserted;
}

std::unique_ptr<CellContent> TypesetContent::splitOff(ContentSelection& selection, cellRecord& target)
{
    DividedBoxes parts = DivideAtSelection(boxesOf(selection));
    if (!parts.before && !parts.after && !parts.selected)
        return nullptr;
    const auto partOrEmpty = [&](BoxSlot& part) {
        return part ? std::move(part) : MakeBoxDataBox(MakeEmptyOperand(), formatName());
    };
    flash.end();
    boxes = partOrEmpty(parts.before);
    root().cell = &cell;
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
    flash.start(boxesOf(selection), boxes->cstyle, [this] { endFlash(); });
}

void TypesetContent::endFlash()
{
    const CellScope scope(cell);
    flash.end();
}

// An edit has taken the caret somewhere else, where the eye has to find it.
void TypesetContent::showJump(Selection& caret)
{
    const bool hasJumped = caret.isCursor() && caret.caret == Selection::Caret::Jumped;
    const auto isOn = [this](CellStyleCommand option) { return cell.isOn(option); };
    if (!hasJumped || !isOn(CellStyleCommand::ShowCursorTracker) || !isOn(CellStyleCommand::ShowSelection))
        return;
    caret.caret = Selection::Caret::Settled;
    tracker.emplace(caret.screenBounds(), 1, cell.style(),
                    [this](NRect const& area) { cell.notebook().invalidate(cell, area); });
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
    if (!boxes->has(BoxMark::HoldsInlineCell) || !caret.isCursor())
        return false;
    Selection deleted = caret;
    const FoundBox beside =
        SelectOnLeftOrRightCore(deleted, MotionUnit::Character, isForward, UnitUse::Delete);
    if (!beside || !beside.box->is(BoxTypeNumber::CellBox))
        return false;
    caret.type = InlineCell;
    caret.box = const_cast<Box*>(beside.box);
    caret.limit = isForward ? Selection::Limit::InlineCellAhead : Selection::Limit::InlineCellBehind;
    return true;
}

// Behind the first or last character of a text in a graphic stands the text itself, which would go unseen.
static bool isAtEndOfInset(Selection const& caret, NMenuCommand command)
{
    using enum NMenuCommand;
    const bool isForward =
        command == DeleteNext || command == DeleteNextWord || command == DeleteNextExpression;
    const bool isBackward =
        command == DeletePrevious || command == DeletePreviousWord || command == DeletePreviousExpression;
    if (!caret.isCursor() || (!isForward && !isBackward))
        return false;
    const auto isInset = [](Box const& box) { return box.is(BoxTypeNumber::InsetBox); };
    const FoundBox inset = FindBoxAround(*caret.root, caret.left(), caret.left(), isInset);
    Box const* const words = inset ? inset.box->child(0) : nullptr;
    const int edge = isForward && words ? words->nChars : 0;
    return words && !isEmptyPlace(*words) &&
           caret.left() == inset.left + inset.box->ncharOffsetToChild(0) + edge;
}

// What a deleted structure leaves of all the formula goes on among the code around it.
static void keepOneOperand(cellRecord const& cell, Selection& selection)
{
    Selection all = selection;
    all.setRange(0, all.root->nChars);
    BoxSlot content = SelectionToBoxCopy(all);
    const int length = content ? content->nChars : 0;
    Neighbours around = NeighboursInCode(cell, all);
    around.isTorn = false; // it was a part while the structure was there
    KeepTogether(content, around);
    if (!content || content->nChars == length)
        return;
    const bool isCaretBefore = selection.left() == 0;
    selection = all;
    PlaceAfterInsert(selection, std::move(content),
                     isCaretBefore ? PostSelectionType::Before : PostSelectionType::After);
}

int TypesetContent::doCommand(ContentSelection& selection, NMenuCommand command, int count)
{
    flash.end();
    if (command == NMenuCommand::ExpressionLinewrap) {
        wrapLinesAnew();
        return 0;
    }
    const bool isDeleting = command == NMenuCommand::DeletePrevious || command == NMenuCommand::DeleteNext;
    // There are no lines, and only what is selected can be deleted.
    const bool isNothing = command == NMenuCommand::Linebreak ||
                           (UndoTypeOf(command) == UndoType::Deleting && !boxesOf(selection).isRange());
    if ((isNothing && boxesOf(selection).isInsideGraphics()) || isAtEndOfInset(boxesOf(selection), command))
        return 0;
    if (MakesStructure(command) && !SelectPlaceForWords(boxesOf(selection)))
        return 0;
    if (NudgeElement(*boxes, boxesOf(selection), command, count) ||
        (isDeleting && RemovePoints(boxesOf(selection))))
        return 0;
    const ActionProc action = FindEditingAction(command);
    const bool entersCell = (command == NMenuCommand::DeletePrevious && entersCellBeside(selection, false)) ||
                            (command == NMenuCommand::DeleteNext && entersCellBeside(selection, true));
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
int TypesetContent::moveSelection(ContentSelection& selection, NMenuCommand command, int count)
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
    NoteSelection& selection = cell.notebook().selection;
    return selection.type == NoteSelection::Content && selection.theCell == &cell &&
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
    return RecordBoxes([place = CellWay(cell)]() -> UndoableBoxes* {
        cellRecord* const found = place.find();
        return found ? dynamic_cast<TypesetContent*>(&CellScope(*found).shown()) : nullptr;
    });
}

void TypesetContent::exchangeBoxes(BoxSlot& others, SelectionSegments const& segments)
{
    const CellScope scope(cell);
    flash.end();
    root().cell = nullptr; // which may go before the history does
    std::swap(boxes, others);
    root().cell = &cell;
    NoteRestoredControls(*boxes, *others);
    CellChanged(cell);
    LayoutCell(cell);
    const int first = std::max(segments.first(), 0); // before anything was selected there is no place
    NoteSelectContent(cell.notebook(), cell, first, std::max(segments.last(), first));
    BoxSelection* const selection = ownSelection();
    if (selection && segments.nSegments() > 1) {
        selection->boxes.segments = segments;
        selection->boxes.restructureAndCompute(eRetryNearest);
    }
    FollowRestoredCaret(cell.notebook());
}

void TypesetContent::write(sNoteStreamOrSYLink& target, PutFileOptions const& options) const
{
    const bool isShort = options.isShownInCell
                             ? cell.isOn(CellStyleCommand::ShowShortBoxForm)
                             : cell.notebook().isOn(CellStyleCommand::PrivateNotebookOptionsShortBoxForm);
    BoxToNoteStreamInfo info;
    info.mode = isShort ? BoxTextMode::ExpressionOrFragment : BoxTextMode::Expression;
    if (target.theStream)
        boxes->writeToNoteStream(target.theStream, info);
    if (target.theLink)
        boxes->rawWriteToSynaptor(target.theLink, {});
}
