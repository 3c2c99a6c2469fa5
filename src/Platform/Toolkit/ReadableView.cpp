#include "Platform/Toolkit/ReadableView.h"

#include "Platform/ReadableControls.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <algorithm>
#include <QAccessibleWidget>
#include <QPointer>
#include <vector>

namespace {

std::vector<ReadableControl> controlsIn(ViewWidget const* widget)
{
    auto const* const view = widget ? dynamic_cast<ReadableControls const*>(widget->view()) : nullptr;
    return view ? view->readableControls() : std::vector<ReadableControl>();
}

// The control of that number, whichever it is at the time.
class ReadableChild final : public QAccessibleInterface,
                            public QAccessibleActionInterface,
                            public QAccessibleValueInterface
{
public:
    ReadableChild(ViewWidget* widget, int number) : widget(widget), number(number) {}

    int place() const { return number; }
    bool isValid() const override { return widget && std::size_t(number) < controlsIn(widget).size(); }
    QObject* object() const override { return nullptr; }
    QWindow* window() const override { return widget ? widget->window()->windowHandle() : nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(widget); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(QAccessibleInterface const*) const override { return -1; }

    QString text(QAccessible::Text kind) const override
    {
        const ReadableControl told = control();
        return kind == QAccessible::Name    ? ToQString(told.name)
               : kind == QAccessible::Value ? ToQString(told.value)
                                            : QString();
    }
    void setText(QAccessible::Text, QString const&) override {}
    QRect rect() const override
    {
        const NRect area = control().area;
        const QPoint corner = widget ? widget->mapToGlobal(ToQPoint({area.left, area.top})) : QPoint();
        return {corner, ToQPoint({area.right, area.bottom}) + corner - ToQPoint({area.left, area.top})};
    }
    QAccessible::Role role() const override
    {
        constexpr QAccessible::Role roles[] = {
            QAccessible::Button,       QAccessible::CheckBox, QAccessible::RadioButton, QAccessible::ComboBox,
            QAccessible::EditableText, QAccessible::Slider,   QAccessible::PageTabList, QAccessible::Canvas};
        return roles[std::size_t(control().role)];
    }
    QAccessible::State state() const override
    {
        const ReadableControl told = control();
        QAccessible::State state;
        state.focusable = true;
        state.focused = told.hasKeys;
        state.disabled = !told.isEnabled;
        state.checkable =
            told.role == ReadableControl::Role::CheckBox || told.role == ReadableControl::Role::RadioButton;
        state.checked = told.isOn;
        state.editable = told.role == ReadableControl::Role::Field;
        state.hasPopup = told.role == ReadableControl::Role::Menu;
        return state;
    }
    void* interface_cast(QAccessible::InterfaceType type) override
    {
        if (type == QAccessible::ActionInterface)
            return static_cast<QAccessibleActionInterface*>(this);
        const bool hasNumber = control().role == ReadableControl::Role::Slider;
        return type == QAccessible::ValueInterface && hasNumber
                   ? static_cast<QAccessibleValueInterface*>(this)
                   : nullptr;
    }

    QStringList actionNames() const override
    {
        const ReadableControl::Role role = control().role;
        if (role == ReadableControl::Role::Field)
            return {setFocusAction()};
        if (role == ReadableControl::Role::Slider || role == ReadableControl::Role::Tabs)
            return {increaseAction(), decreaseAction(), setFocusAction()};
        return {pressAction(), setFocusAction()};
    }
    void doAction(QString const& name) override
    {
        auto* const view = widget ? dynamic_cast<ReadableControls*>(widget->view()) : nullptr;
        const CallbackScope scope;
        if (view)
            view->operateControl(number, name == pressAction()      ? ReadableAction::Press
                                         : name == increaseAction() ? ReadableAction::Increase
                                         : name == decreaseAction() ? ReadableAction::Decrease
                                                                    : ReadableAction::Select);
    }
    QStringList keyBindingsForAction(QString const&) const override { return {}; }

    QVariant currentValue() const override { return control().number; }
    void setCurrentValue(QVariant const&) override {}
    QVariant maximumValue() const override { return control().most; }
    QVariant minimumValue() const override { return control().least; }
    QVariant minimumStepSize() const override { return 0; }

private:
    ReadableControl control() const
    {
        const std::vector<ReadableControl> controls = controlsIn(widget);
        return std::size_t(number) < controls.size() ? controls[std::size_t(number)] : ReadableControl();
    }

    QPointer<ViewWidget> const widget;
    int const number;
};

class ReadableView final : public QAccessibleWidget, public QAccessibleTextInterface
{
public:
    explicit ReadableView(ViewWidget* widget) : QAccessibleWidget(widget, QAccessible::EditableText) {}
    ~ReadableView() override
    {
        for (const QAccessible::Id id : children)
            QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return int(controlsIn(view()).size()); }
    QAccessibleInterface* child(int number) const override
    {
        if (number < 0 || number >= childCount())
            return nullptr;
        while (int(children.size()) <= number)
            children.push_back(
                QAccessible::registerAccessibleInterface(new ReadableChild(view(), int(children.size()))));
        return QAccessible::accessibleInterface(children[std::size_t(number)]);
    }
    int indexOfChild(QAccessibleInterface const* child) const override
    {
        auto const* const known = dynamic_cast<ReadableChild const*>(child);
        return known ? known->place() : -1;
    }
    QAccessibleInterface* childAt(int x, int y) const override
    {
        for (int i = 0; i < childCount(); ++i)
            if (child(i)->rect().contains(x, y))
                return child(i);
        return nullptr;
    }
    QAccessibleInterface* focusChild() const override
    {
        const std::vector<ReadableControl> controls = controlsIn(view());
        const auto found = std::ranges::find_if(controls, &ReadableControl::hasKeys);
        return found == controls.end() ? nullptr : child(int(found - controls.begin()));
    }

    void* interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this)
                                                  : QAccessibleWidget::interface_cast(type);
    }
    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Name    ? ToQString(readable().name.view())
               : kind == QAccessible::Value ? ToQString(readable().text.view())
                                            : QAccessibleWidget::text(kind);
    }

    QString text(int start, int end) const override
    {
        return ToQString(readable().text.view()).mid(start, end - start);
    }
    int characterCount() const override { return readable().text.length(); }
    int cursorPosition() const override { return readable().end; }
    int selectionCount() const override { return readable().start != readable().end; }
    void selection(int, int* start, int* end) const override
    {
        const ReadableText shown = readable();
        *start = shown.start;
        *end = shown.end;
    }
    QString attributes(int, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }

    // The reader follows the user; it doesn't lead.
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
    void setCursorPosition(int) override {}
    void scrollToSubstring(int, int) override {}
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(QPoint const&) const override { return -1; }

private:
    ViewWidget* view() const { return static_cast<ViewWidget*>(widget()); }
    ReadableText readable() const { return view()->view() ? view()->view()->readableText() : ReadableText(); }

    mutable std::vector<QAccessible::Id> children; // made when somebody asks
};

QAccessibleInterface* readerOf(QString const&, QObject* object)
{
    auto* const widget = dynamic_cast<ViewWidget*>(object);
    const bool hasText = widget && widget->view() && !widget->view()->readableText().name.isEmpty();
    return hasText ? new ReadableView(widget) : nullptr;
}

}

void ServeScreenReaders()
{
    QAccessible::installFactory(readerOf);
}

void TellScreenReaders(MacView const& view)
{
    if (!QAccessible::isActive() || !view.widget())
        return;
    const ReadableText shown = view.readableText();
    QAccessibleTextUpdateEvent text(view.widget(), 0, QString(), ToQString(shown.text.view()));
    QAccessible::updateAccessibility(&text);
    QAccessibleTextCursorEvent caret(view.widget(), shown.end);
    QAccessible::updateAccessibility(&caret);
    QAccessibleInterface* const readable = QAccessible::queryAccessibleInterface(view.widget());
    QAccessibleInterface* const control = readable ? readable->focusChild() : nullptr;
    if (!control)
        return;
    QAccessibleEvent focus(control, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
    QAccessibleValueChangeEvent value(control, control->text(QAccessible::Value));
    QAccessible::updateAccessibility(&value);
}
