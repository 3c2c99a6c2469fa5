#include "Platform/EventUtilities.h"

#include "Foundation/Ticks.h"
#include "Foundation/Transform2D.h"
#include "Platform/Application.h"
#include "Platform/DesktopView.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <QApplication>
#include <QGuiApplication>
#include <QInputMethod>
#include <QStyleHints>

namespace {

bool isKeyHeld(const DesktopEvent* event, EventModifier key)
{
    return (event ? event->modifiers : GetCurrentModifiers()) & key;
}

bool isButtonHeld()
{
    return QGuiApplication::mouseButtons() != Qt::NoButton;
}

bool isCommandPeriod(DesktopEvent const& event)
{
    return event.kind == EventKind::KeyDown && event.keyCode == Qt::Key_Period && event.modifiers & CtrlKey;
}

Point inNotebook(Point point, const DesktopView* view, double magnification)
{
    if (view)
        point = view->convertFromDesktop(point);
    return magnification == 1 ? point
                              : Point{FixCoord(point.x / magnification), FixCoord(point.y / magnification)};
}

}

std::uint16_t GetCurrentModifiers()
{
    return ModifiersHeld();
}

void FillEventFromInput(DesktopEvent& event)
{
    event.time = TickCount();
    event.location = InputQueue::shared().mousePosition();
    event.view = ViewWidget::viewOf(QApplication::widgetAt(ToQPoint(event.location)));
    event.window = event.view ? event.view->window() : nullptr;
    event.button = isButtonHeld() ? MouseButton::Primary : MouseButton::None;
    event.setCurrentModifiers();
}

int GetHeldMouseButtons(int mask)
{
    const Qt::MouseButtons held = QGuiApplication::mouseButtons();
    const int bits = (held & Qt::LeftButton ? 1 : 0) | (held & Qt::RightButton ? 2 : 0) |
                     (held & Qt::MiddleButton ? 4 : 0);
    return bits & mask;
}

bool IsMouseButtonHeld()
{
    return isButtonHeld();
}

Point GetMousePosition(const DesktopView* view, double magnification)
{
    return inNotebook(InputQueue::shared().mousePosition(), view, magnification);
}

Point GetEventPosition(const DesktopView* view, double magnification, const DesktopEvent* event,
                       const Transform2D* transform)
{
    const Point point =
        event ? inNotebook(event->location, view, magnification) : GetMousePosition(view, magnification);
    return transform ? transform->inverseMapFixPoint(point) : point;
}

bool IsUserWriting()
{
    return InputQueue::shared().isWriting();
}

bool IsShiftKeyHeld(const DesktopEvent* event)
{
    return isKeyHeld(event, ShiftKey);
}

bool IsAltKeyHeld(const DesktopEvent* event)
{
    return isKeyHeld(event, AltKey);
}

bool FindQueuedEvent(std::function<bool(DesktopEvent const&)> const& isWanted)
{
    InputQueue& queue = InputQueue::shared();
    return queue.pollUntil([&] { return queue.find(isWanted, false); }, 0);
}

bool TakeQueuedEscape()
{
    return InputQueue::shared().find(
        [](DesktopEvent const& event) {
            return event.kind == EventKind::KeyDown && event.keyCode == Qt::Key_Escape;
        },
        true);
}

void DiscardQueuedKeys()
{
    InputQueue::shared().pollUntil([] { return true; }, 0);
    InputQueue::shared().removeUntil(
        [](DesktopEvent const& event) {
            return event.kind == EventKind::KeyDown || event.kind == EventKind::KeyRepeat ||
                   event.kind == EventKind::KeyUp;
        },
        [](DesktopEvent const& event) { return event.kind == EventKind::MouseDown; });
}

bool IsInterruptPending()
{
    return FindQueuedEvent(
        [](DesktopEvent const& event) { return isCommandPeriod(event) || StopsProgress(event); });
}

void DiscardInterrupts()
{
    InputQueue& queue = InputQueue::shared();
    queue.pollUntil([] { return true; }, 0);
    while (queue.find(isCommandPeriod, true)) {
    }
}

bool IsProgramInBackground()
{
    return QGuiApplication::applicationState() != Qt::ApplicationActive;
}

void ResetInputMethod(std::u16string_view written)
{
    if (!qGuiApp)
        return;
    InputQueue::shared().passOverOnce(ToQString(written));
    QGuiApplication::inputMethod()->reset();
}

void Beep()
{
    QApplication::beep();
}
