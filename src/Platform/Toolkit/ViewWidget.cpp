#include "Platform/Toolkit/ViewWidget.h"

#include "Foundation/System/MainLoop.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/Toolkit/DeadKeys.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ReadableView.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/WindowOrder.h"
#include "Platform/Toolkit/WindowSurface.h"

#include <QDropEvent>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QPaintEvent>

ViewWidget::ViewWidget(DesktopView& view, QWidget* parent) : QWidget(parent), view_(&view)
{}

DesktopView* ViewWidget::viewOf(QWidget* widget)
{
    for (; widget; widget = widget->parentWidget())
        if (auto* const found = dynamic_cast<ViewWidget*>(widget))
            return found->view();
    return nullptr;
}

// While the view is being made, it is not known yet of what kind it is.
void ViewWidget::configure()
{
    setAttribute(Qt::WA_OpaquePaintEvent, view_->drawsItself());
    setMouseTracking(view_->drawsItself());
    if (!focusProxy()) // a control inside of it has a policy of its own, which this would change
        setFocusPolicy(view_->acceptsFocus() ? Qt::StrongFocus : Qt::NoFocus);
    setAttribute(Qt::WA_InputMethodEnabled, view_->acceptsFocus());
}

bool ViewWidget::pass(DesktopEvent& event) const
{
    const CountedRef<DesktopView> view(view_);
    const CountedRef<DesktopWindow> window(view_->window());
    const CallbackScope scope;
    event.view = view.get();
    event.window = window.get();
    if (!PollScope::isActive())
        return view->handleEvent(event);
    // A walk through the document may be going on: what the view only hears of comes afterwards.
    if (event.kind == EventKind::ViewFocusChanged || event.kind == EventKind::ViewBoundsChanged)
        GetMainLoop()->call([view, event]() mutable {
            if (view->window())
                view->handleEvent(event);
        });
    return false;
}

bool ViewWidget::passDrag(QEvent& event) const
{
    DesktopEvent out(EventKind::DragLeft);
    if (event.type() == QEvent::DragLeave) {
        pass(out);
        return true;
    }
    if (event.type() != QEvent::DragEnter && event.type() != QEvent::DragMove && event.type() != QEvent::Drop)
        return false;
    // Entering is a kind of moving, which is a kind of dropping.
    auto& drag = static_cast<QDropEvent&>(event);
    const OfferedData offered(drag.mimeData());
    out.kind = event.type() == QEvent::Drop ? EventKind::Dropped : EventKind::DragMoved;
    out.location = ToPoint(QPointF(mapToGlobal(drag.position().toPoint())));
    out.modifiers = ToEventModifiers(drag.modifiers());
    out.setParameter(EventParameter::Offered, &offered);
    out.setParameter(EventParameter::DropAction,
                     drag.proposedAction() == Qt::CopyAction ? DropAction::Copy : DropAction::Move);
    DropAction action = DropAction::None;
    if (pass(out))
        out.getParameter(EventParameter::DropAction, action);
    drag.setDropAction(action == DropAction::Copy   ? Qt::CopyAction
                       : action == DropAction::Move ? Qt::MoveAction
                                                    : Qt::IgnoreAction);
    drag.setAccepted(action != DropAction::None);
    return true;
}

// What else a shortcut may mean that nothing has as it is; no key for other presses. Where a sign needs
// Shift, Shift is no part of the shortcut, and the keys of digits do without it.
static QKeyCombination otherShortcut(QKeyEvent const& press)
{
    constexpr quint32 KeyOfOne = 10, KeyOfZero = 19;
    const quint32 number = InputQueue::shared().keyOf(press).number;
    const Qt::KeyboardModifiers modifiers = press.modifiers() & ~Qt::ShiftModifier;
    const bool isDigit = IsASCIIDigit(press.key());
    if (modifiers != Qt::AltModifier && modifiers != Qt::ControlModifier)
        return Qt::Key(0);
    if (press.modifiers() & Qt::ShiftModifier)
        return isDigit || IsASCIIPunctuation(press.key()) ? modifiers | Qt::Key(press.key()) : Qt::Key(0);
    if (isDigit || number < KeyOfOne || number > KeyOfZero)
        return Qt::Key(0);
    return modifiers | (number == KeyOfZero ? Qt::Key_0 : Qt::Key(Qt::Key_1 + number - KeyOfOne));
}

// Of the keypad, where people write numbers with it. In formulas numbers have a point.
static bool isDecimalComma(QKeyEvent const& press)
{
    return press.modifiers() == Qt::KeypadModifier && press.text() == QLatin1String(",");
}

bool ViewWidget::event(QEvent* event)
{
    if (!view_)
        return QWidget::event(event);
    if (passDrag(*event))
        return true;
    DesktopEvent out = ToDesktopEvent(*event);
    switch (event->type()) {
    case QEvent::Show:
    case QEvent::Enter:
        configure();
        break;
    case QEvent::FocusIn:
        // When keys have led out of the menus the toolkit activates the window anew, and that raises it.
        if (view_->window())
            WindowOrder::keepPalettesAbove(*view_->window());
        TellScreenReadersOfFocus(*this, static_cast<QFocusEvent*>(event)->reason() == Qt::PopupFocusReason);
        [[fallthrough]];
    case QEvent::FocusOut:
        // Behind an open menu the view stays what keys are for. What else takes them meanwhile ends with it.
        if (event->type() == QEvent::FocusOut &&
            static_cast<QFocusEvent*>(event)->reason() == Qt::PopupFocusReason)
            return QWidget::event(event);
        out.kind = EventKind::ViewFocusChanged;
        out.setParameter(EventParameter::Focused, event->type() == QEvent::FocusIn);
        break;
    case QEvent::KeyPress:
        if (joinsDeadKey(*static_cast<QKeyEvent*>(event)))
            return true;
        if (DeadKeys::shared().endsPower(*static_cast<QKeyEvent*>(event)))
            return true;
        if (const int lost = DeadKeys::shared().lostBefore(*static_cast<QKeyEvent*>(event))) {
            DesktopEvent sign = ToDesktopEvent(QKeyEvent(QEvent::KeyPress, lost, Qt::NoModifier));
            pass(sign);
        }
        if (isDecimalComma(*static_cast<QKeyEvent*>(event)) && typesFormula()) {
            out.keyCode = Qt::Key_Period;
            out.text = String(u".");
        }
        [[fallthrough]];
    case QEvent::KeyRelease:
        if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Control || DeadKeys::areHidden())
            QGuiApplication::inputMethod()->update(Qt::ImEnabled);
        break;
    case QEvent::InputMethod:
        if (const auto power =
                DeadKeys::shared().powerIn(static_cast<QInputMethodEvent*>(event)->commitString());
            power && typesFormula())
            out.text = ToString(*power);
        break;
    case QEvent::MouseButtonRelease:
        if (DeadKeys::areHidden())
            QGuiApplication::inputMethod()->update(Qt::ImEnabled);
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (view_->window())
            WindowOrder::keepPalettesAbove(*view_->window());
        break;
    case QEvent::MouseMove:
        isHovered_ = true;
        break;
    case QEvent::Leave:
        // The mouse is elsewhere; that may be a window in front of this one.
        if (std::exchange(isHovered_, false) && view_->drawsItself()) {
            out.kind = EventKind::MouseMoved;
            constexpr FixCoord farAway = -(1 << 24);
            out.location = {farAway, farAway};
        }
        break;
    case QEvent::Resize:
    case QEvent::Move:
        if (view_->drawsItself())
            view_->invalidate(); // what is new in it has old pixels
        out.kind = EventKind::ViewBoundsChanged;
        break;
    default:
        break;
    }
    if (out.kind != EventKind::None && pass(out)) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::KeyPress)
        if (const QKeyCombination other = otherShortcut(*static_cast<QKeyEvent*>(event)); other.key()) {
            QKeyEvent press(QEvent::KeyPress, other.key(), other.keyboardModifiers());
            InputQueue::shared().pass(window()->windowHandle(), press);
            return true;
        }
    return QWidget::event(event);
}

void ViewWidget::paintEvent(QPaintEvent* event)
{
    if (!view_ || !view_->window() || !view_->drawsItself())
        return;
    const CountedRef<DesktopView> view(view_);
    const CountedRef<DesktopWindow> window(view_->window());
    const CallbackScope scope;
    window->windowSurface().paint(*view, event->region());
}

// The toolkit's own input method would take a dead key out of a shortcut, such as Ctrl-^ on many keyboards,
// and make a letter of x^a. Others leave shortcuts alone.
bool ViewWidget::isInputMethodOff() const
{
    static const QString method = qEnvironmentVariable("QT_IM_MODULE");
    if (!method.isEmpty() && method != QLatin1String("compose"))
        return false;
    if (DeadKeys::shared().isShortcut() || QGuiApplication::queryKeyboardModifiers() & Qt::ControlModifier)
        return true;
    return (DeadKeys::shared().isPower() || DeadKeys::areHidden()) && view_ && typesFormula();
}

// A dead key comes as a key where the input method was off when it was read. In formulas the one for powers
// is a sign, and stays one.
bool ViewWidget::joinsDeadKey(QKeyEvent const& press)
{
    const bool isPower = press.key() == Qt::Key_Dead_Circumflex;
    if (!DeadKeys::shared().isJoining() && (isPower ? typesFormula() : !DeadKeys::areHidden()))
        return false;
    const std::optional<QString> joined = DeadKeys::shared().join(press);
    if (joined && !joined->isEmpty()) {
        QInputMethodEvent composed;
        composed.setCommitString(*joined);
        DesktopEvent typed = ToDesktopEvent(composed);
        pass(typed);
    }
    return joined.has_value();
}

bool ViewWidget::typesFormula() const
{
    bool isFormula = false;
    DesktopEvent question(EventKind::InputMethodPosition);
    question.setParameter(EventParameter::IsFormula, isFormula);
    pass(question);
    return question.getParameter(EventParameter::IsFormula, isFormula) && isFormula;
}

QVariant ViewWidget::inputMethodQuery(Qt::InputMethodQuery query) const
{
    if (query == Qt::ImEnabled && isInputMethodOff())
        return false;
    if (query != Qt::ImCursorRectangle || !view_)
        return QWidget::inputMethodQuery(query);
    DesktopEvent question(EventKind::InputMethodPosition);
    Rect caret;
    return pass(question) && question.getParameter(EventParameter::CaretRect, caret) ? ToQRect(caret)
                                                                                     : QRect();
}
