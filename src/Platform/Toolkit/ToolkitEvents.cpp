#include "Platform/Toolkit/ToolkitEvents.h"

#include "Foundation/Ticks.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/DeadKeys.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QStyleHints>
#include <QTextFormat>
#include <QWheelEvent>
#include <QWidget>
#include <QWindow>

#include <optional>

namespace {

constexpr std::pair<Qt::KeyboardModifier, EventModifier> ModifierPairs[] = {
    {Qt::ControlModifier, CtrlKey},
    {Qt::ShiftModifier, ShiftKey},
    {Qt::AltModifier, AltKey},
    {Qt::MetaModifier, SuperKey},
};

Qt::KeyboardModifier modifierOfKey(int key)
{
    switch (key) {
    case Qt::Key_Control:
        return Qt::ControlModifier;
    case Qt::Key_Shift:
        return Qt::ShiftModifier;
    case Qt::Key_Alt:
        return Qt::AltModifier;
    case Qt::Key_Meta:
        return Qt::MetaModifier;
    default:
        return Qt::NoModifier;
    }
}

// The event of a modifier key may still tell what was held before, and so does the toolkit until the next
// one.
std::optional<Qt::KeyboardModifiers> modifiersAfterKey;

MouseButton buttonOf(Qt::MouseButton button, Qt::KeyboardModifiers modifiers)
{
    if (button == Qt::NoButton)
        return MouseButton::None;
    if (button == Qt::RightButton || (button == Qt::LeftButton && modifiers & Qt::MetaModifier))
        return MouseButton::Secondary;
    return button == Qt::LeftButton ? MouseButton::Primary : MouseButton::Other;
}

Qt::MouseButton toQtButton(MouseButton button)
{
    switch (button) {
    case MouseButton::None:
        return Qt::NoButton;
    case MouseButton::Primary:
        return Qt::LeftButton;
    case MouseButton::Secondary:
        return Qt::RightButton;
    case MouseButton::Other:
        return Qt::MiddleButton;
    }
    return Qt::NoButton;
}

// The toolkit tells of double clicks; this counts on.
class ClickCounter
{
public:
    void count(QMouseEvent const& event)
    {
        const QPointF distance = event.globalPosition() - place_;
        const bool isNear =
            distance.manhattanLength() <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
        if (event.type() == QEvent::MouseButtonRelease) {
            if (!isNear)
                button_ = Qt::NoButton; // a drag is no click, and the next press none that follows it
            return;
        }
        const bool isSoon =
            event.timestamp() - time_ <= quint64(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        count_ = isNear && isSoon && event.button() == button_ ? count_ + 1 : 1;
        place_ = event.globalPosition();
        time_ = event.timestamp();
        button_ = event.button();
    }
    int current() const { return count_; }

private:
    QPointF place_;
    quint64 time_ = 0;
    Qt::MouseButton button_ = Qt::NoButton;
    int count_ = 0;
};

ClickCounter clicks;

void readMouse(QMouseEvent const& event, DesktopEvent& out)
{
    out.location = ToPoint(event.globalPosition());
    out.button = buttonOf(event.button(), event.modifiers());
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        out.kind = EventKind::MouseDown;
        out.clickCount = clicks.current();
        break;
    case QEvent::MouseButtonRelease:
        out.kind = EventKind::MouseUp;
        out.clickCount = clicks.current();
        break;
    default:
        out.kind = event.buttons() == Qt::NoButton ? EventKind::MouseMoved : EventKind::MouseDragged;
        out.button = event.buttons() & Qt::LeftButton    ? buttonOf(Qt::LeftButton, event.modifiers())
                     : event.buttons() & Qt::RightButton ? MouseButton::Secondary
                     : event.buttons()                   ? MouseButton::Other
                                                         : MouseButton::None;
    }
}

void readKey(QKeyEvent const& event, DesktopEvent& out)
{
    // The toolkit has a key of its own for Tab with Shift.
    const int key = event.key() == Qt::Key_Backtab ? int(Qt::Key_Tab) : event.key();
    // A dead key that comes here as a key waits for no letter.
    out.keyCode = SignOfDeadKey(key);
    const bool isTyped = out.keyCode != key && !(event.modifiers() & Qt::ControlModifier);
    out.text = isTyped ? String(std::u16string(1, char16_t(out.keyCode))) : ToString(event.text());
    if (const Qt::KeyboardModifier changed = modifierOfKey(event.key())) {
        out.kind = EventKind::ModifiersChanged;
        modifiersAfterKey = event.modifiers();
        modifiersAfterKey->setFlag(changed, event.type() == QEvent::KeyPress);
        out.modifiers = ToEventModifiers(*modifiersAfterKey);
    } else if (event.type() == QEvent::KeyRelease)
        out.kind = EventKind::KeyUp;
    else
        out.kind = event.isAutoRepeat() ? EventKind::KeyRepeat : EventKind::KeyDown;
}

InputMethodRange::Style styleOf(QInputMethodEvent::Attribute const& attribute)
{
    if (attribute.type == QInputMethodEvent::Cursor)
        return InputMethodRange::Caret;
    const bool isConverted =
        attribute.value.value<QTextFormat>().toCharFormat().background().style() != Qt::NoBrush;
    return isConverted ? InputMethodRange::ConvertedText : InputMethodRange::RawText;
}

// The fixed part of a composed text, then the part that may still change.
void readComposedText(QInputMethodEvent const& event, DesktopEvent& out)
{
    const bool isPlain = event.preeditString().isEmpty() && !event.commitString().isEmpty();
    out.kind = isPlain ? EventKind::TextTyped : EventKind::InputMethodUpdate;
    out.text = ToString(event.commitString() + event.preeditString());
    const int fixed = int(event.commitString().size());
    out.setParameter(EventParameter::CommitLength, fixed);
    std::vector<InputMethodRange> ranges;
    for (QInputMethodEvent::Attribute const& attribute : event.attributes())
        if (attribute.type == QInputMethodEvent::Cursor || attribute.type == QInputMethodEvent::TextFormat)
            ranges.push_back({fixed + attribute.start, attribute.length, styleOf(attribute)});
    out.setParameter(EventParameter::InputRanges, std::move(ranges));
}

void readWheel(QWheelEvent const& event, DesktopEvent& out)
{
    constexpr double UnitsPerNotch = 120;
    out.kind = EventKind::MouseWheel;
    out.location = ToPoint(event.globalPosition());
    out.setParameter(EventParameter::ScrollDelta, ToPoint(event.pixelDelta()));
    const QPointF notches = QPointF(event.angleDelta()) / UnitsPerNotch;
    out.setParameter(EventParameter::ScrollNotches, FloatPoint{notches.x(), notches.y()});
}

}

void CountClick(QMouseEvent const& event)
{
    clicks.count(event);
}

std::uint16_t ToEventModifiers(Qt::KeyboardModifiers modifiers)
{
    int bits = 0;
    for (auto const& [modifier, bit] : ModifierPairs)
        if (modifiers & modifier)
            bits |= bit;
    return std::uint16_t(bits);
}

Qt::KeyboardModifiers ToKeyboardModifiers(std::uint16_t modifiers)
{
    Qt::KeyboardModifiers keys;
    for (auto const& [modifier, bit] : ModifierPairs)
        if (modifiers & bit)
            keys |= modifier;
    return keys;
}

std::uint16_t ModifiersHeld()
{
    return ToEventModifiers(modifiersAfterKey.value_or(QGuiApplication::keyboardModifiers()));
}

DesktopEvent ToDesktopEvent(QEvent const& event)
{
    DesktopEvent out;
    out.time = TickCount();
    if (event.isInputEvent()) {
        out.modifiers = ToEventModifiers(static_cast<QInputEvent const&>(event).modifiers());
        modifiersAfterKey.reset();
    }
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
        readMouse(static_cast<QMouseEvent const&>(event), out);
        break;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        readKey(static_cast<QKeyEvent const&>(event), out);
        break;
    case QEvent::Wheel:
        readWheel(static_cast<QWheelEvent const&>(event), out);
        break;
    case QEvent::InputMethod:
        readComposedText(static_cast<QInputMethodEvent const&>(event), out);
        break;
    default:
        break;
    }
    return out;
}

void SendInput(DesktopEvent const& event)
{
    DesktopWindow* const target = event.window ? event.window : GetFrontWindow();
    QWindow* const window = target ? target->toolkitWidget()->windowHandle() : nullptr;
    if (!window)
        return;
    const Qt::KeyboardModifiers modifiers = ToKeyboardModifiers(event.modifiers);
    const QPointF global(FixCoordToPoints(event.location.x), FixCoordToPoints(event.location.y));
    const QPointF local = window->mapFromGlobal(global);
    const Qt::MouseButton button = toQtButton(event.button);
    const auto sendMouse = [&](QEvent::Type type, Qt::MouseButton changed, Qt::MouseButtons held) {
        QMouseEvent mouse(type, local, global, changed, held, modifiers);
        mouse.setTimestamp(quint64(event.time) * 1000 / TicksPerSecond);
        SendToWindow(window, mouse);
    };
    const auto sendKey = [&](QEvent::Type type, bool isRepeated) {
        QKeyEvent key(type, event.keyCode, modifiers, ToQString(event.text), isRepeated);
        SendToWindow(window, key);
    };
    switch (event.kind) {
    case EventKind::MouseDown:
        return sendMouse(QEvent::MouseButtonPress, button, button);
    case EventKind::MouseUp:
        return sendMouse(QEvent::MouseButtonRelease, button, Qt::NoButton);
    case EventKind::MouseMoved:
        return sendMouse(QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
    case EventKind::MouseDragged:
        return sendMouse(QEvent::MouseMove, Qt::NoButton, button);
    case EventKind::KeyDown:
        return sendKey(QEvent::KeyPress, false);
    case EventKind::KeyRepeat:
        return sendKey(QEvent::KeyPress, true);
    case EventKind::KeyUp:
        return sendKey(QEvent::KeyRelease, false);
    default:
        return;
    }
}
