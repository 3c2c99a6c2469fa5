#include "Platform/Toolkit/InputQueue.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <algorithm>
#include <limits>
#include <QApplication>
#include <QCursor>
#include <QEventLoop>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QTimer>
#include <QWheelEvent>
#include <QWidget>

// The toolkit's own ways in for input that does not come from the desktop.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, QPointF const& local, QPointF const& global,
                                      Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type,
                                      Qt::KeyboardModifiers modifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key,
                                    Qt::KeyboardModifiers modifiers, QString const& text, bool isRepeated,
                                    ushort count);
class Q_GUI_EXPORT QWindowSystemInterface
{
public:
    static void flushWindowSystemEvents(QEventLoop::ProcessEventsFlags flags);
};
QT_END_NAMESPACE

namespace {

bool isInput(QEvent::Type type)
{
    switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::InputMethod:
        return true;
    default:
        return false;
    }
}

// For shortcuts the toolkit looks up what the key means with the modifiers that are held by now. Where AltGr
// is up again, Ctrl-| would be another sign of the same key; without the key's number the sign itself counts.
bool isShortcutWithAltGr(QEvent const& event)
{
    if (event.type() != QEvent::ShortcutOverride && event.type() != QEvent::KeyPress)
        return false;
    constexpr quint32 AltGr = 0x80;
    auto const& press = static_cast<QKeyEvent const&>(event);
    return press.nativeModifiers() & AltGr && press.modifiers() & (Qt::ControlModifier | Qt::AltModifier);
}

bool isCommand(QKeyEvent const& key)
{
    return key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

bool isCommandPress(QEvent const& event)
{
    return event.type() == QEvent::KeyPress && isCommand(static_cast<QKeyEvent const&>(event));
}

InputQueue::PressedKey keyAsSent(QKeyEvent const& key)
{
    return {key.nativeScanCode(), quint32(key.timestamp())};
}

// Input comes to a window, only composed text goes straight to the widget with the focus.
QWindow* windowOf(QObject* receiver, QEvent::Type type)
{
    if (type != QEvent::InputMethod)
        return qobject_cast<QWindow*>(receiver);
    auto* const widget = qobject_cast<QWidget*>(receiver);
    return widget ? widget->window()->windowHandle() : nullptr;
}

// Some desktops give the keyboard to each new window, whatever it says.
QWindow* typedInto(QWindow* window)
{
    QWindow* const parent = window->transientParent();
    return parent && window->flags().testFlag(Qt::WindowDoesNotAcceptFocus) ? parent : window;
}

}

InputQueue& InputQueue::shared()
{
    static InputQueue queue;
    return queue;
}

bool InputQueue::eventFilter(QObject* receiver, QEvent* event)
{
    // A shortcut would run its command now; refused here, its key comes as an ordinary one.
    if (event->type() == QEvent::ShortcutOverride &&
        (PollScope::isActive() || isWindowComing() || areKeysHeld_ || isShortcutWithAltGr(*event) ||
         isWritingOn(*event) || (passing_ == QEvent::None && isAnyWaiting()))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowUnblocked)
        setBlocked(receiver, event->type() == QEvent::WindowBlocked);
    if (event->type() == QEvent::ShortcutOverride)
        shortcutAt_ = isCommand(*static_cast<QKeyEvent*>(event)) ? std::optional(Clock::now()) : std::nullopt;
    QWindow* const window = isInput(event->type()) ? windowOf(receiver, event->type()) : nullptr;
    if (!window)
        return false;
    if (event->type() == QEvent::MouseButtonPress) {
        shortcutAt_.reset();
        coming_ = nullptr;
    }
    if (!event->isPointerEvent() && passing_ == QEvent::None && isWindowComing()) {
        keep(coming_, *event);
        return true;
    }
    // The toolkit adds it to the second press, and does so again when that one is handed on.
    if (event->type() == QEvent::MouseButtonDblClick)
        return static_cast<QMouseEvent*>(event)->timestamp() != passedPress_;
    if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress) {
        mousePosition_ = static_cast<QMouseEvent*>(event)->globalPosition();
        hasSeenMouse_ = true;
    }
    if (event->type() == QEvent::InputMethod && passing_ == QEvent::None) {
        if (isWrittenAlready(*static_cast<QInputMethodEvent*>(event)))
            return true;
        keepKeysBefore();
    }
    if (isWritingOn(*event)) {
        keepForWriter(*event);
        return true;
    }
    if (passing_ == QEvent::None)
        noteWriting(window, *event);
    if (mustWait(*event)) {
        keep(window, *event);
        return true;
    }
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease)
        CountClick(*static_cast<QMouseEvent*>(event));
    if (event->type() == QEvent::MouseButtonPress) {
        auto const& press = *static_cast<QMouseEvent*>(event);
        pressed_ = press.button();
        passedPress_ = press.timestamp();
    }
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress)
        ResetMessageCounts(); // what the user does now is answered, however often it was
    return false;
}

bool InputQueue::isHeld(QEvent const& event) const
{
    return areKeysHeld_ && !event.isPointerEvent() &&
           ToDesktopEvent(event).kind != EventKind::ModifiersChanged;
}

void InputQueue::noteWriting(QWindow* window, QEvent const& event)
{
    if (event.type() == QEvent::MouseButtonPress)
        isWriting_ = false;
    else if (event.type() == QEvent::InputMethod)
        isWriting_ = true;
    else if (event.type() == QEvent::KeyPress) {
        auto const& key = static_cast<QKeyEvent const&>(event);
        if (!key.text().isEmpty())
            isWriting_ =
                key.text().front().isPrint() && !isCommand(key) && !QApplication::activePopupWidget();
    } else {
        return;
    }
    overlookedAt_.reset();
    if (isWriting_ && written_ != typedInto(window)) {
        written_ = typedInto(window);
        isWrittenBlocked_ = false;
    }
}

void InputQueue::leaveKeysToWriter()
{
    if (isWriting_)
        overlookedAt_ = Clock::now();
}

bool InputQueue::isWritingOn(QEvent const& event) const
{
    constexpr std::chrono::seconds Pause(1);
    return isWriting_ && overlookedAt_ && written_ && passing_ == QEvent::None && !event.isPointerEvent() &&
           Clock::now() - *overlookedAt_ < Pause;
}

void InputQueue::keepForWriter(QEvent const& event)
{
    if (event.type() != QEvent::KeyRelease)
        overlookedAt_ = Clock::now();
    keep(written_, event);
    kept_.back().isBlocked = isWrittenBlocked_;
}

// The toolkit may send a move ahead of the event that is handed on.
bool InputQueue::mustWait(QEvent const& event)
{
    const QEvent::Type type = event.type();
    if (passing_ != QEvent::None && (type == passing_ || type == QEvent::MouseMove)) {
        if (type == passing_)
            passing_ = QEvent::None;
        return false;
    }
    return PollScope::isActive() || isHeld(event) || isAnyWaiting() || isShortcutWithAltGr(event);
}

bool InputQueue::isAnyWaiting() const
{
    return std::ranges::any_of(kept_, [this](Kept const& kept) { return isDue(kept); });
}

void InputQueue::setBlocked(QObject* window, bool isBlocked)
{
    if (window == written_) {
        isWrittenBlocked_ = isBlocked;
        if (!isBlocked)
            overlookedAt_.reset();
    }
    if (isBlocked && window == coming_)
        coming_ = nullptr;
    bool isCommandWaiting = false;
    for (Kept& kept : kept_)
        if (kept.window == window) {
            kept.isBlocked = isBlocked;
            isCommandWaiting = isCommandWaiting || isCommandPress(*kept.event);
        }
    if (isBlocked || kept_.empty())
        return;
    if (isCommandWaiting)
        awaitKeyboard(qobject_cast<QWindow*>(window));
    releaseLater();
}

// The toolkit hands composed text on as soon as it has read its last key. Keys that it read before may still
// wait.
void InputQueue::keepKeysBefore()
{
    const PollScope scope;
    QWindowSystemInterface::flushWindowSystemEvents(QEventLoop::AllEvents);
}

bool InputQueue::isWrittenAlready(QInputMethodEvent const& composed)
{
    if (composed.preeditString().isEmpty() && composed.commitString().isEmpty())
        return false;
    return composed.commitString() == std::exchange(composedBefore_, {}) &&
           composed.preeditString().isEmpty();
}

// The toolkit writes the place of each event into the one before, and into what was cloned from it.
static std::unique_ptr<QEvent> copyOf(QEvent const& event)
{
    std::unique_ptr<QEvent> copy(event.clone());
    if (event.isSinglePointEvent()) {
        QEventPoint& point = static_cast<QSinglePointEvent&>(*copy).point(0);
        point = QEventPoint(point.id(), point.state(), point.scenePosition(), point.globalPosition());
    }
    return copy;
}

void InputQueue::keep(QWindow* window, QEvent const& event)
{
    kept_.push_back({event.isPointerEvent() ? window : typedInto(window), copyOf(event)});
    if (event.type() == QEvent::MouseButtonPress) {
        // The toolkit has seen this press: at the same time again, it would take it for a double click.
        auto& press = static_cast<QMouseEvent&>(*kept_.back().event);
        press.setTimestamp(press.timestamp() - 1);
    }
    releaseLater();
}

void InputQueue::putBack(QWindow* window, QEvent const& event)
{
    keep(window, event);
    std::ranges::rotate(kept_, kept_.end() - 1);
}

// Asks again until the keyboard has changed its window, or that has taken too long.
void InputQueue::waitForWindow()
{
    constexpr std::chrono::milliseconds Soon(10);
    QTimer::singleShot(Soon, this, [this] {
        if (isWindowComing())
            waitForWindow();
    });
}

void InputQueue::releaseLater()
{
    if (!std::exchange(isReleaseDue_, true))
        GetMainLoop()->call([this] { release(); });
}

void InputQueue::holdKeys(bool hold)
{
    areKeysHeld_ = hold;
    if (!hold && !kept_.empty())
        releaseLater();
}

void InputQueue::release()
{
    isReleaseDue_ = false;
    while (!PollScope::isActive()) {
        const auto first = std::ranges::find_if(kept_, [this](Kept const& kept) { return isDue(kept); });
        if (first == kept_.end())
            return;
        const Kept next = std::move(*first);
        kept_.erase(first);
        if (!next.window)
            continue;
        pass(next.window, *next.event);
    }
    releaseLater();
}

bool InputQueue::pollUntil(std::function<bool()> const& isDone, std::int64_t milliseconds)
{
    const PollScope scope;
    QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    if (milliseconds == 0 || isDone())
        return isDone();
    isPassingShortcut_ = false; // what comes up after a wait asks about that
    bool isLate = false;
    QTimer limit;
    limit.setSingleShot(true);
    QObject::connect(&limit, &QTimer::timeout, &limit, [&] { isLate = true; });
    if (milliseconds > 0)
        limit.start(int(qMin<std::int64_t>(milliseconds, std::numeric_limits<int>::max())));
    while (!isLate && !isDone())
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers | QEventLoop::WaitForMoreEvents);
    return isDone();
}

void InputQueue::pass(QWindow* window, QEvent& event)
{
    passing_ = event.type();
    const bool isKey = passing_ == QEvent::KeyPress || passing_ == QEvent::KeyRelease;
    passingKey_ = isKey ? keyAsSent(static_cast<QKeyEvent const&>(event)) : PressedKey();
    isPassingShortcut_ = isCommandPress(event);
    SendToWindow(window, event);
    passing_ = QEvent::None;
    passingKey_ = {};
    isPassingShortcut_ = false;
}

// How long the desktop may take for a window.
static constexpr std::chrono::seconds Patience(1);

bool InputQueue::isWindowComing()
{
    const bool isThere = coming_ == QGuiApplication::focusWindow();
    if (coming_ && (isThere || Clock::now() - comesSince_ >= Patience)) {
        coming_ = nullptr;
        releaseLater();
    }
    return coming_;
}

void InputQueue::awaitKeyboard(QWindow* window)
{
    if (window == QGuiApplication::focusWindow())
        return;
    coming_ = window;
    comesSince_ = Clock::now();
    waitForWindow();
}

void InputQueue::handKeysTo(QWindow* window)
{
    const bool followsShortcut = shortcutAt_ && Clock::now() - *shortcutAt_ < Patience;
    if ((!isPassingShortcut_ && !followsShortcut) || !window)
        return;
    awaitKeyboard(window);
    for (Kept& kept : kept_)
        if (!kept.event->isPointerEvent()) {
            kept.window = window;
            kept.isBlocked = false;
        }
    releaseLater();
}

InputQueue::PressedKey InputQueue::keyOf(QKeyEvent const& press) const
{
    return press.nativeScanCode() || !passingKey_.number ? keyAsSent(press) : passingKey_;
}

bool InputQueue::find(Wanted const& isWanted, bool remove, DesktopEvent* found)
{
    for (auto kept = kept_.begin(); kept != kept_.end(); ++kept) {
        const DesktopEvent event = ToDesktopEvent(*kept->event);
        if (!isWanted(event))
            continue;
        if (found)
            *found = event;
        if (remove)
            kept_.erase(kept);
        return true;
    }
    return false;
}

std::optional<DesktopEvent> InputQueue::takeRelease(Qt::MouseButton button)
{
    const auto release = std::ranges::find_if(kept_, [button](Kept const& kept) {
        return kept.event->type() == QEvent::MouseButtonRelease &&
               static_cast<QMouseEvent const&>(*kept.event).button() == button;
    });
    if (release == kept_.end())
        return {};
    CountClick(static_cast<QMouseEvent const&>(*release->event));
    const DesktopEvent taken = ToDesktopEvent(*release->event);
    const auto isMovement = [](Kept const& kept) { return kept.event->type() == QEvent::MouseMove; };
    kept_.erase(std::remove_if(kept_.begin(), release, isMovement), release + 1);
    return taken;
}

void InputQueue::removeUntil(Wanted const& isUnwanted, Wanted const& isEnd)
{
    for (auto kept = kept_.begin(); kept != kept_.end();) {
        const DesktopEvent event = ToDesktopEvent(*kept->event);
        if (isEnd(event))
            return;
        kept = isUnwanted(event) ? kept_.erase(kept) : kept + 1;
    }
}

Point InputQueue::mousePosition() const
{
    return ToPoint(hasSeenMouse_ ? mousePosition_ : QPointF(QCursor::pos()));
}

void SendToWindow(QWindow* window, QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove: {
        auto const& mouse = static_cast<QMouseEvent const&>(event);
        const auto type =
            event.type() == QEvent::MouseButtonDblClick ? QEvent::MouseButtonPress : event.type();
        qt_handleMouseEvent(window, mouse.scenePosition(), mouse.globalPosition(), mouse.buttons(),
                            mouse.button(), type, mouse.modifiers(), int(mouse.timestamp()));
        return;
    }
    case QEvent::Wheel: {
        auto const& wheel = static_cast<QWheelEvent const&>(event);
        QWheelEvent turn(wheel.scenePosition(), wheel.globalPosition(), wheel.pixelDelta(),
                         wheel.angleDelta(), wheel.buttons(), wheel.modifiers(), wheel.phase(),
                         wheel.inverted(), wheel.source(), wheel.pointingDevice());
        turn.setTimestamp(wheel.timestamp());
        QCoreApplication::sendEvent(window, &turn);
        return;
    }
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        auto const& key = static_cast<QKeyEvent const&>(event);
        qt_handleKeyEvent(window, key.type(), key.key(), key.modifiers(), key.text(), key.isAutoRepeat(),
                          ushort(key.count()));
        return;
    }
    case QEvent::InputMethod:
        if (QObject* const focus = window->focusObject())
            QCoreApplication::sendEvent(focus, &event);
        return;
    default:
        QCoreApplication::sendEvent(window, &event);
    }
}
