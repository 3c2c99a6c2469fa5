#include "Platform/Controls/MacControl.h"

#include "Platform/Controls/ControlBody.h"
#include "Platform/MacEvent.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/AltLetters.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QTimer>

MacControl::MacControl() : kind_(ControlKind::Text)
{}

MacControl::MacControl(MacWindow* window, NRect const& frame, ControlKind kind)
    : MacView(window, frame), kind_(kind)
{
    addBody();
    // Beside a document only what people type into takes the keyboard from it.
    const bool isTypedInto = kind == ControlKind::Field || kind == ControlKind::PasswordField ||
                             kind == ControlKind::SearchField || kind == ControlKind::TextArea;
    if (!isTypedInto)
        widget()->setFocusPolicy(Qt::NoFocus);
}

MacControl::MacControl(MacView* parent, ControlKind kind)
    : MacView(Container{parent->window(), parent->widget()}), kind_(kind)
{
    addBody();
    parent->addChild(this);
}

MacControl::~MacControl() = default;

void MacControl::addBody()
{
    body_ = ControlBody::make(kind_, [this](bool isDoubleClick) { tellWindow(isDoubleClick); });
    auto* const layout = new QHBoxLayout(widget());
    layout->setContentsMargins({});
    layout->addWidget(body_->widget());
    widget()->setFocusProxy(body_->widget());
}

ControlBody& MacControl::body() const
{
    static ControlBody nothing;
    return widget() ? *body_ : nothing;
}

void MacControl::tellWindow(bool isDoubleClick)
{
    if (!window())
        return;
    const FERef<MacControl> heldControl(this);
    const FERef<MacWindow> heldWindow(window());
    const CallbackScope scope;
    MacEvent event(EventKind::CommandProcess);
    event.window = heldWindow.get();
    event.view = this;
    event.setParameter(EventParameter::Command, command_);
    event.setParameter(EventParameter::Control, static_cast<MacView*>(this));
    event.setParameter(EventParameter::DoubleClick, isDoubleClick);
    heldWindow->handleEvent(event);
}

ControlKind MacControl::kind() const
{
    return kind_;
}

void MacControl::setCommand(int command)
{
    command_ = command;
}

int MacControl::value() const
{
    return body().value();
}

void MacControl::setValue(int value)
{
    body().setValue(value);
}

void MacControl::setRange(int least, int most)
{
    body().setRange(least, most);
}

void MacControl::setSteps(int page, int arrow)
{
    body().setSteps(page, arrow);
}

NString MacControl::text() const
{
    return body().text();
}

bool MacControl::showsWholeText() const
{
    QWidget const* const widget = controlWidget();
    return widget && isVisible() &&
           widget->fontMetrics().horizontalAdvance(ToQString(text())) <= widget->width();
}

void MacControl::setText(std::u16string_view text)
{
    if (this->text() != text)
        body().setText(text);
}

void MacControl::setWithoutAltLetter()
{
    if (QWidget* const widget = controlWidget())
        widget->setProperty(WithoutAltLetter, true);
}

void MacControl::selectText(int start, int end)
{
    body().selectText(start, end);
}

void MacControl::setItems(std::span<const ControlItem> items)
{
    body().setItems(items);
}

int MacControl::itemCount() const
{
    return body().itemCount();
}

ControlItem MacControl::item(int index) const
{
    return index >= 1 && index <= itemCount() ? body().item(index) : ControlItem();
}

bool MacControl::chooseValue(std::u16string_view value)
{
    for (int i = 1; i <= itemCount(); ++i)
        if (item(i).value == value) {
            setValue(i);
            return true;
        }
    return false;
}

void MacControl::repeatEvery(double seconds)
{
    constexpr double milliseconds = 1000;
    auto* const button = qobject_cast<QPushButton*>(controlWidget());
    if (!button)
        return;
    button->setAutoRepeat(true);
    button->setAutoRepeatDelay(qRound(seconds * milliseconds));
    button->setAutoRepeatInterval(qRound(seconds * milliseconds));
}

void MacControl::flash()
{
    constexpr int FlashMilliseconds = 130;
    auto* const button = qobject_cast<QAbstractButton*>(controlWidget());
    if (!button)
        return;
    button->setDown(true);
    QTimer::singleShot(FlashMilliseconds, button, [button] { button->setDown(false); });
}

void MacControl::setScrollAction(ScrollAction action)
{
    body().setScrollAction(std::move(action));
}

QWidget* MacControl::controlWidget() const
{
    return body().widget();
}
