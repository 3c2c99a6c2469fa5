#include "Platform/EventUtilities.h"

#include "Foundation/Ticks.h"
#include "Foundation/Transform2D.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/MacQuorvelline.h"
#include "Platform/MacView.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <QApplication>
#include <QGuiApplication>
#include <QInputMethod>
#include <QStyleHints>

namespace {

bool isKeyHeld(const MacEvent* event, EventModifier key)
{
    return (event ? event->modifiers : GetCurrentModifiers()) & key;
}

bool isButtonHeld()
{
    return QGuiApplication::mouseButtons() != Qt::NoButton;
}

bool isCommandPeriod(MacEvent const& event)
{
    return event.kind == EventKind::KeyDown && event.keyCode == Qt::Key_Period &&
           event.modifiers & CommandKey;
}

NPoint inNotebook(NPoint point, const MacView* view, double magnification)
{
    if (view)
        point = view->convertFromDesktop(point);
    return magnification == 1 ? point
                              : NPoint{FixCoord(point.x / magnification), FixCoord(point.y / magnification)};
}

}

std::uint16_t GetCurrentModifiers()
{
    return ModifiersHeld();
}

void InitFEEvent(MacEvent& event)
{
    event.time = TickCount();
    event.location = InputQueue::shared().mousePosition();
    event.view = ViewWidget::viewOf(QApplication::widgetAt(ToQPoint(event.location)));
    event.window = event.view ? event.view->window() : nullptr;
    event.button = isButtonHeld() ? MouseButton::Primary : MouseButton::None;
    event.setCurrentModifiers();
}

int FEGetButtonState(int mask)
{
    const Qt::MouseButtons held = QGuiApplication::mouseButtons();
    const int bits = (held & Qt::LeftButton ? 1 : 0) | (held & Qt::RightButton ? 2 : 0) |
                     (held & Qt::MiddleButton ? 4 : 0);
    return bits & mask;
}

bool FEButtonDown()
{
    return isButtonHeld();
}

NPoint GetFEMouse(const MacView* view, double magnification)
{
    return inNotebook(InputQueue::shared().mousePosition(), view, magnification);
}

NPoint GetFEEventMouse(const MacView* view, double magnification, const MacEvent* event,
                       const Transform2D* transform)
{
    const NPoint point =
        event ? inNotebook(event->location, view, magnification) : GetFEMouse(view, magnification);
    return transform ? transform->inverseMapFixPoint(point) : point;
}

bool IsUserWriting()
{
    return InputQueue::shared().isWriting();
}

bool FEShiftKeyDown(const MacEvent* event)
{
    return isKeyHeld(event, ShiftKey);
}

bool FEOptionKeyDown(const MacEvent* event)
{
    return isKeyHeld(event, OptionKey);
}

bool FindQueuedEvent(std::function<bool(MacEvent const&)> const& isWanted)
{
    InputQueue& queue = InputQueue::shared();
    return queue.pollUntil([&] { return queue.find(isWanted, false); }, 0);
}

void DiscardQueuedKeys()
{
    InputQueue::shared().pollUntil([] { return true; }, 0);
    InputQueue::shared().removeUntil(
        [](MacEvent const& event) {
            return event.kind == EventKind::KeyDown || event.kind == EventKind::KeyRepeat ||
                   event.kind == EventKind::KeyUp;
        },
        [](MacEvent const& event) { return event.kind == EventKind::MouseDown; });
}

bool CommandPeriodPending()
{
    return FindQueuedEvent(
        [](MacEvent const& event) { return isCommandPeriod(event) || StopsProgress(event); });
}

void DiscardCommandPeriods()
{
    InputQueue& queue = InputQueue::shared();
    queue.pollUntil([] { return true; }, 0);
    while (queue.find(isCommandPeriod, true)) {
    }
}

bool FEIsBackgroundProcess()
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
