#include "Platform/Controls/DesktopControl.h"

#include "Platform/Controls/ControlBody.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/AltLetters.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QTimer>

DesktopControl::DesktopControl() : kind_(ControlKind::Text)
{}

DesktopControl::DesktopControl(DesktopWindow* window, Rect const& frame, ControlKind kind)
    : DesktopView(window, frame), kind_(kind)
{
    addBody();
    // Beside a document only what people type into takes the keyboard from it.
    const bool isTypedInto = kind == ControlKind::Field || kind == ControlKind::PasswordField ||
                             kind == ControlKind::SearchField || kind == ControlKind::TextArea;
    if (!isTypedInto)
        widget()->setFocusPolicy(Qt::NoFocus);
}

DesktopControl::DesktopControl(DesktopView* parent, ControlKind kind)
    : DesktopView(Container{parent->window(), parent->widget()}), kind_(kind)
{
    addBody();
    parent->addChild(this);
}

DesktopControl::~DesktopControl() = default;

void DesktopControl::addBody()
{
    body_ = ControlBody::make(kind_, [this](bool isDoubleClick) { tellWindow(isDoubleClick); });
    auto* const layout = new QHBoxLayout(widget());
    layout->setContentsMargins({});
    layout->addWidget(body_->widget());
    widget()->setFocusProxy(body_->widget());
}

ControlBody& DesktopControl::body() const
{
    static ControlBody nothing;
    return widget() ? *body_ : nothing;
}

void DesktopControl::tellWindow(bool isDoubleClick)
{
    if (!window())
        return;
    const CountedRef<DesktopControl> heldControl(this);
    const CountedRef<DesktopWindow> heldWindow(window());
    const CallbackScope scope;
    DesktopEvent event(EventKind::CommandProcess);
    event.window = heldWindow.get();
    event.view = this;
    event.setParameter(EventParameter::Command, command_);
    event.setParameter(EventParameter::Control, static_cast<DesktopView*>(this));
    event.setParameter(EventParameter::DoubleClick, isDoubleClick);
    heldWindow->handleEvent(event);
}

ControlKind DesktopControl::kind() const
{
    return kind_;
}

void DesktopControl::setCommand(int command)
{
    command_ = command;
}

int DesktopControl::value() const
{
    return body().value();
}

void DesktopControl::setValue(int value)
{
    body().setValue(value);
}

void DesktopControl::setRange(int least, int most)
{
    body().setRange(least, most);
}

void DesktopControl::setSteps(int page, int arrow)
{
    body().setSteps(page, arrow);
}

String DesktopControl::text() const
{
    return body().text();
}

bool DesktopControl::showsWholeText() const
{
    QWidget const* const widget = controlWidget();
    return widget && isVisible() &&
           widget->fontMetrics().horizontalAdvance(ToQString(text())) <= widget->width();
}

void DesktopControl::setText(std::u16string_view text)
{
    if (this->text() != text)
        body().setText(text);
}

void DesktopControl::setWithoutAltLetter()
{
    if (QWidget* const widget = controlWidget())
        widget->setProperty(WithoutAltLetter, true);
}

void DesktopControl::selectText(int start, int end)
{
    body().selectText(start, end);
}

void DesktopControl::setItems(std::span<const ControlItem> items)
{
    body().setItems(items);
}

int DesktopControl::itemCount() const
{
    return body().itemCount();
}

ControlItem DesktopControl::item(int index) const
{
    return index >= 1 && index <= itemCount() ? body().item(index) : ControlItem();
}

bool DesktopControl::chooseValue(std::u16string_view value)
{
    for (int i = 1; i <= itemCount(); ++i)
        if (item(i).value == value) {
            setValue(i);
            return true;
        }
    return false;
}

void DesktopControl::repeatEvery(double seconds)
{
    constexpr double milliseconds = 1000;
    auto* const button = qobject_cast<QPushButton*>(controlWidget());
    if (!button)
        return;
    button->setAutoRepeat(true);
    button->setAutoRepeatDelay(qRound(seconds * milliseconds));
    button->setAutoRepeatInterval(qRound(seconds * milliseconds));
}

void DesktopControl::flash()
{
    constexpr int FlashMilliseconds = 130;
    auto* const button = qobject_cast<QAbstractButton*>(controlWidget());
    if (!button)
        return;
    button->setDown(true);
    QTimer::singleShot(FlashMilliseconds, button, [button] { button->setDown(false); });
}

void DesktopControl::setScrollAction(ScrollAction action)
{
    body().setScrollAction(std::move(action));
}

QWidget* DesktopControl::controlWidget() const
{
    return body().widget();
}
