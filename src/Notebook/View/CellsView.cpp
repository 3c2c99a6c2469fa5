#include "Notebook/View/CellsView.h"

#include "Boxes/EvaluationServices.h"
#include "Drawing/WindowArea.h"
#include "Notebook/Clipboard/SelectedText.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/ContextMenus.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventTracker.h"
#include "Platform/EventUtilities.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/MousePress.h"

CellsView::CellsView(DesktopWindow* window, Rect const& frame, Notebook& notebook)
    : DrawnView(window, frame), notebook(notebook),
      pointer(notebook, [this](std::u16string_view text) { return showStatus(text); })
{}

Rect CellsView::area() const
{
    return window() ? FromWindowArea(*window(), bounds()) : bounds();
}

Point CellsView::pointOf(DesktopEvent const& event) const
{
    return GetEventPosition(this, window() ? window()->magnification() : 1, &event);
}

bool CellsView::showStatus(std::u16string_view text)
{
    return tellStatus && tellStatus(text);
}

void CellsView::followPointer(DesktopEvent const& event)
{
    const Point point = pointOf(event);
    if (!area().contains(point))
        return pointer.end();
    Cell* const cell = cellAt(point);
    const bool isBelow = !cell || placeOf(*cell).y + cell->measures.height <= point.y;
    pointer.moveTo(isBelow ? nullptr : cell, isBelow ? point : inCell(*cell, point), event.location);
}

Point CellsView::wheelMovement(DesktopEvent const& event)
{
    constexpr int stepsPerNotch = 3;
    Point movement;
    FloatPoint notches = {};
    event.getParameter(EventParameter::ScrollDelta, movement);
    event.getParameter(EventParameter::ScrollNotches, notches);
    if (notches.x != 0 || notches.y != 0)
        movement = {FixCoord(notches.x * stepsPerNotch * SidewaysStep),
                    FixCoord(notches.y * stepsPerNotch * LeastStep)};
    if (event.modifiers & ShiftKey && movement.x == 0)
        std::swap(movement.x, movement.y);
    return movement;
}

void CellsView::pasteSelectedText(DesktopEvent const& event)
{
    const Point point = pointOf(event);
    Cell* const cell = cellAt(point);
    const std::optional<std::string> text = cell ? GetSelectedText() : std::nullopt;
    if (text && !text->empty())
        PasteSelectedText(notebook, {cell, inCell(*cell, point)}, *text);
}

// Trackers and event functions may close the notebook.
bool CellsView::handleEvent(DesktopEvent& event)
{
    EventTrackerList& trackers = EventTrackerList::shared();
    const LiveRef<Notebook> open = notebook;
    const auto offer = [&] { return !open || GetEvaluationServices().offerEvent(notebook, nullptr, event); };
    switch (event.kind) {
    case EventKind::ModifiersChanged:
        return trackers.trackModifiersChanged(TrackerPhase::Before) || offer();
    case EventKind::MouseMoved:
        if (!trackers.trackMouseMoved(window(), event, TrackerPhase::Before) && !offer())
            followPointer(event);
        return true;
    case EventKind::MouseDown:
        pointer.end();
        if (trackers.trackMouseDown(window(), &event, TrackerPhase::Before) || !open)
            return true;
        if (event.button == MouseButton::Secondary)
            OpenContextMenu(*this, notebook, event);
        else if (event.button == MouseButton::Other)
            pasteSelectedText(event);
        else
            BeginNotebookPress(*this, notebook, event);
        BeginPressOfListener(open ? this : nullptr);
        return true;
    default:
        return DrawnView::handleEvent(event);
    }
}
