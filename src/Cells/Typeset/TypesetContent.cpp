#include "Cells/Typeset/TypesetContent.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/EditingActions.h"
#include "Editing/Selecting/MouseSelection.h"
#include "Editing/SelectionDrawing.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"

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

}

TypesetContent::TypesetContent(cellRecord& cell, BoxSlot content) : CellContent(cell)
{
    boxes = content->is(BoxTypeNumber::BoxDataBox) ? std::move(content) : MakeBoxDataBox(std::move(content));
    root().cell = &cell;
}

TypesetContent::~TypesetContent() = default;

std::unique_ptr<CellContent> TypesetContent::read(cellRecord& cell, SYLink* link)
{
    BoxSlot boxes = SynaptorReadBoxData(link);
    return boxes ? std::make_unique<TypesetContent>(cell, std::move(boxes)) : nullptr;
}

std::unique_ptr<CellContent> TypesetContent::makeEmpty(cellRecord& cell)
{
    const DefaultFormat form = GetStyleDefaultFormatType(cell.effectiveStyle, cell.isInline());
    return std::make_unique<TypesetContent>(cell, MakeBoxDataBox(MakeEmptyOperand(), form.name));
}

std::unique_ptr<CellContent> TypesetContent::duplicate(cellRecord& target) const
{
    return std::make_unique<TypesetContent>(target, boxes->clone());
}

std::size_t TypesetContent::dataSize() const
{
    return boxes->bytes();
}

char const* TypesetContent::formatName() const
{
    return root().formatType();
}

void TypesetContent::markStylesInUse()
{
    MarkBoxStylesInUse(*boxes);
}

void TypesetContent::placeChanged()
{
    if (BoxSelection* const selection = ownSelection())
        selection->boxes.offsetGeometry(place.x - root().position.x, place.y - root().position.y);
    root().position = place;
}

void TypesetContent::format(ContentFormat const& format)
{
    FormatInfo info;
    info.forceAll = format.isForced;
    info.setFormatWidth(format.width);
    BoxSelection* const selection = ownSelection();
    info.selection = selection && selection->boxes.type > SelectNone ? &selection->boxes : nullptr;
    boxes->format(boxes, format.style, 0, &info);
    if (info.selection)
        selection->boxes.restructureAndCompute(eRetryNearest);
}

FixCoord TypesetContent::width() const
{
    constexpr FixCoord roomBehind = 4 * FixCoordsPerPoint;
    return boxes->width + (cell.isInline() ? 0 : roomBehind);
}

FixCoord TypesetContent::height() const
{
    return boxes->ascent + boxes->descent;
}

FixCoord TypesetContent::baseline() const
{
    return boxes->ascent;
}

void TypesetContent::draw(NRect const& area, ContentSelection const* selection) const
{
    QuorEditBoxRedraw(root(), area, *CurrentNotebookEnv);
    if (selection)
        SelectionDrawInCell(boxesOf(*selection));
}

std::unique_ptr<ContentSelection> TypesetContent::makeSelection()
{
    Selection selection(boxes.get(), CurrentNotebookEnv);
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
    Box const* const around = boxesOf(selection).enclosingBox();
    return !around || !around->cstyle || GetCellStyleBool(around->cstyle, CellStyleCommand::Editable);
}

void TypesetContent::typeText(ContentSelection& selection, std::u16string_view text)
{
    InsertText(boxesOf(selection), text);
}

int TypesetContent::doCommand(ContentSelection& selection, NMenuCommand command, int count)
{
    const ActionProc action = FindEditingAction(command);
    return action ? count - action(boxesOf(selection), count) : count;
}

// A motion that leads out of the content leaves the selection as it was.
int TypesetContent::moveSelection(ContentSelection& selection, NMenuCommand command, int count)
{
    Selection& selected = boxesOf(selection);
    const Selection before = selected;
    const int left = doCommand(selection, command, count);
    if (selected.type <= SelectNone && before.type > SelectNone)
        selected = before;
    return left;
}

BoxSelection* TypesetContent::ownSelection() const
{
    NoteSelection& selection = cell.notebook().selection;
    return selection.type == NoteSelection::Content && selection.theCell == &cell && !cell.textForm
               ? static_cast<BoxSelection*>(selection.content.get())
               : nullptr;
}

CharacterRange TypesetContent::undoableSelection() const
{
    BoxSelection const* const selection = ownSelection();
    return selection
               ? CharacterRange{selection->boxes.left(), selection->boxes.last() - selection->boxes.left()}
               : CharacterRange{};
}

std::unique_ptr<UndoStep> TypesetContent::recordUndo()
{
    return RecordBoxes(*this);
}

void TypesetContent::exchangeBoxes(BoxSlot& others, CharacterRange const& range)
{
    const CellScope scope(cell);
    std::swap(boxes, others);
    root().cell = &cell;
    CellChanged(cell);
    LayoutCell(cell);
    NoteSelectContent(cell.notebook(), cell, range.start, range.end());
}

void TypesetContent::write(sNoteStreamOrSYLink& target, PutFileOptions const&) const
{
    if (target.theStream)
        boxes->writeToNoteStream(target.theStream, {});
    if (target.theLink)
        boxes->rawWriteToSynaptor(target.theLink, {});
}
