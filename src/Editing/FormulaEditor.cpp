#include "Editing/FormulaEditor.h"

#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Drawing/CurrentGraphics.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionDrawing.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/KeyEventTranslation.h"

#include <utility>

class FormulaEditor::Operation
{
public:
    explicit Operation(FormulaEditor const& editor) : before(GetCellServices()) { SetCellServices(&editor); }
    ~Operation() { SetCellServices(&before); }
    Operation(Operation const&) = delete;
    Operation& operator=(Operation const&) = delete;

private:
    CellServices const& before;
};

FormulaEditor::FormulaEditor(BoxSlot content, CellStyle* style, FixCoord width)
    : outer(GetCellServices()), style(style ? style : DefaultSheetStyle("Input")), width(width),
      changedArea(InvertedRect)
{
    setContent(std::move(content));
}

FormulaEditor::~FormulaEditor() = default;

void FormulaEditor::setContent(BoxSlot content)
{
    const Operation operation(*this);
    std::optional<UndoScope> undo;
    if (boxes)
        undo.emplace(changes, UndoType::Single, 0, [this] { return record(); });
    if (!content)
        content = MakeEmptyOperand();
    press.reset();
    if (!content->is(BoxTypeNumber::BoxDataBox))
        content = MakeBoxDataBox(std::move(content));
    exchangeBoxes(content, {});
}

std::unique_ptr<UndoStep> FormulaEditor::record()
{
    return RecordBoxes([this]() -> UndoableBoxes* { return this; });
}

SelectionSegments FormulaEditor::undoableSelection() const
{
    return selected.segments;
}

void FormulaEditor::exchangeBoxes(BoxSlot& others, SelectionSegments const& segments)
{
    const Operation operation(*this);
    endFlash();
    std::swap(boxes, others);
    selected.reset(boxes.get(), nullptr);
    layOut();
    selected.activeHighlight = true;
    if (segments.first() < segments.last())
        selected.setRange(segments.first(), segments.last());
    else
        selected.setCaret(std::max(segments.first(), 0));
    selected.restructureAndCompute(RetryNearest);
    addChangedArea(LargeRect);
}

void FormulaEditor::setWidth(FixCoord newWidth)
{
    const Operation operation(*this);
    endFlash();
    width = newWidth;
    layOut();
    selected.restructureAndCompute(RetryNearest);
    addChangedArea(LargeRect);
}

void FormulaEditor::layOut()
{
    FormatPass info;
    info.setFormatWidth(ContentFormatWidth(selected.place));
    info.selection = selected.type > SelectNone ? &selected : nullptr;
    boxes->format(boxes, style, 0, &info);
}

int FormulaEditor::doCommand(CommandOrOption command, int count)
{
    endFlash();
    if ((command == CommandOrOption::Undo && changes.undo()) ||
        (command == CommandOrOption::Redo && changes.redo()))
        return 0;
    const EditingAction action = FindEditingAction(command);
    if (!action)
        return count;
    const Operation operation(*this);
    return run(action, command, count);
}

int FormulaEditor::run(EditingAction action, CommandOrOption command, int count)
{
    std::optional<UndoScope> undo;
    if (IsMovementCommand(command) || IsSelectionCommand(command))
        changes.endRun();
    else
        undo.emplace(changes, UndoTypeOf(command), 0, [this] { return record(); });
    const Selection before = selected;
    const int done = action(selected, count);
    if (command == CommandOrOption::SelectAll && done == 0) {
        selected.selectBox(boxes.get(), true);
        return 0;
    }
    // There is no other cell that the caret could go to.
    if (selected.type <= SelectNone && before.type > SelectNone) {
        selected = before;
        if (selected.isRange() && IsMovementCommand(command))
            selected.setCaret(command == CommandOrOption::MovePreviousLine ? before.left() : before.last());
        SettleSelection(selected, RetryNearest);
    }
    return count - done;
}

void FormulaEditor::typeText(std::u16string_view text)
{
    const Operation operation(*this);
    const UndoScope undo(changes, UndoType::Typing, 0, [this] { return record(); });
    endFlash();
    InsertText(selected, text);
    flash.start(selected, style, [this] { endFlash(); });
}

void FormulaEditor::endFlash()
{
    if (!flash.isShown())
        return;
    const Operation operation(*this);
    flash.end();
}

bool FormulaEditor::handleEvent(DesktopEvent const& event)
{
    switch (event.kind) {
    case EventKind::KeyDown:
    case EventKind::KeyRepeat:
    case EventKind::TextTyped:
        return handleKey(event);
    case EventKind::MouseDown:
    case EventKind::MouseDragged:
    case EventKind::MouseUp:
        return handleMouse(event);
    default:
        return false;
    }
}

bool FormulaEditor::handleKey(DesktopEvent const& event)
{
    constexpr int anyCellType = 0;
    const KeyContext context = selected.isGraphicsSelection() ? KeyContext::Graphics : KeyContext::Plain;
    bool isDone = false;
    for (CommandRecord const& record : TranslateKeyEvent(anyCellType, context, event)) {
        if (record.command == CommandOrOption::InsertChar) {
            typeText(record.text);
            isDone = true;
        } else {
            isDone = doCommand(record.command, record.count) < record.count || isDone;
        }
    }
    return isDone;
}

bool FormulaEditor::handleMouse(DesktopEvent const& event)
{
    const Operation operation(*this);
    const Point point = {event.location.x - origin.x, event.location.y - origin.y};
    if (event.kind == EventKind::MouseDown) {
        endFlash();
        changes.endRun();
        press.emplace(selected, point, event.clickCount, event.modifiers & ShiftKey);
        return true;
    }
    if (!press)
        return false;
    press->dragTo(point);
    if (event.kind == EventKind::MouseUp)
        press.reset();
    return true;
}

Rect FormulaEditor::bounds() const
{
    return {0, 0, boxes->width, boxes->ascent + boxes->descent};
}

void FormulaEditor::draw(Graphics& graphics, Rect const& area)
{
    const Operation operation(*this);
    const GraphicsScope port(graphics);
    RedrawCellContent(graphics, root(), area, selected.place);
    DrawSelectionInCell(graphics, selected);
    flash.draw(graphics);
}

Rect FormulaEditor::takeChangedArea()
{
    const Rect area = std::exchange(changedArea, InvertedRect);
    return area == InvertedRect ? EmptyRect : area;
}

void FormulaEditor::addChangedArea(Rect const& rect) const
{
    changedArea.unionWith(rect);
    if (areaChanged)
        areaChanged();
}
