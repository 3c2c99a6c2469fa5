#include "Platform/Toolkit/ReadableView.h"

#include "Platform/ReadableControls.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <algorithm>
#include <QAccessibleWidget>
#include <QPointer>
#include <QRegularExpression>
#include <vector>

namespace {

ReaderOfEvents otherReader = nullptr;

void send(QAccessibleEvent& event)
{
    if (otherReader)
        otherReader(event);
    else
        QAccessible::updateAccessibility(&event);
}

ReadableControls const* controlsOf(ViewWidget const* widget)
{
    return widget ? dynamic_cast<ReadableControls const*>(widget->view()) : nullptr;
}

// One thing in all windows has the keys.
std::vector<ReadableControl> controlsIn(ViewWidget const* widget)
{
    ReadableControls const* const view = controlsOf(widget);
    std::vector<ReadableControl> controls = view ? view->readableControls() : std::vector<ReadableControl>();
    for (ReadableControl& control : controls)
        control.hasKeys &= widget->hasFocus();
    return controls;
}

// What has come to the text since it was another one, line by line and field by field.
QString newIn(QString const& present, QString const& before)
{
    static const QRegularExpression ends(QStringLiteral("[\\n\\t]+"));
    QStringList known = before.split(ends), added;
    for (QString const& part : present.split(ends))
        if (!known.removeOne(part) && !part.trimmed().isEmpty())
            added.push_back(part.trimmed());
    return added.join(QStringLiteral(", "));
}

// The reader follows the user; it doesn't lead.
class FollowedText : public QAccessibleTextInterface
{
public:
    QString attributes(int, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
    void setCursorPosition(int) override {}
    void scrollToSubstring(int, int) override {}
    int offsetAtPoint(QPoint const&) const override { return -1; }
};

// What a reader has heard of a text, who gets only what is new.
struct ToldText
{
    void tell(QAccessibleInterface* teller, QString const& present, int caretNow, bool isOneWord)
    {
        int first = 0, last = 0; // characters that are the same at both ends
        const int least = isOneWord && text != present ? 0 : int(std::min(text.size(), present.size()));
        while (first < least && text[first] == present[first])
            ++first;
        while (last < least - first && text[text.size() - last - 1] == present[present.size() - last - 1])
            ++last;
        const QString before = text.mid(first, text.size() - last - first),
                      now = present.mid(first, present.size() - last - first);
        const bool isOther = !before.isEmpty() || !now.isEmpty();
        text = present;
        if (isOther) {
            QAccessibleTextUpdateEvent change(teller, first, before, now);
            send(change);
        }
        if (std::exchange(caret, caretNow) != caretNow || isOther) {
            QAccessibleTextCursorEvent place(teller, caret);
            send(place);
        }
    }

    QString text;
    int caret = 0;
};

// What a view tells of, with nothing inside.
class ReadablePart : public QAccessibleInterface
{
public:
    explicit ReadablePart(ViewWidget* widget) : widget(widget) {}

    bool isValid() const override { return widget; }
    QObject* object() const override { return nullptr; }
    QWindow* window() const override { return widget ? widget->window()->windowHandle() : nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(widget); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(QAccessibleInterface const*) const override { return -1; }

protected:
    QPointer<ViewWidget> const widget;
};

// One control as long as it stands at its place: readers keep what they have asked, and ask about others
// anew.
class ReadableChild final : public ReadablePart,
                            public QAccessibleActionInterface,
                            public QAccessibleValueInterface,
                            public QAccessibleEditableTextInterface,
                            public FollowedText
{
public:
    ReadableChild(ViewWidget* widget, int number, ReadableControl control)
        : ReadablePart(widget), number(number), told(std::move(control))
    {}

    int place() const { return number; }
    bool isAbout(ReadableControl const& control) const
    {
        return control.role == told.role && control.name == told.name;
    }
    bool isValid() const override
    {
        const std::vector<ReadableControl> controls = controlsIn(widget);
        return std::size_t(number) < controls.size() && isAbout(controls[std::size_t(number)]);
    }

    // What readers keep, which others change too: who chooses one of three leaves another one.
    void tellChanges(ReadableControl const& present)
    {
        const ReadableControl before = std::exchange(told, present);
        QAccessible::State changed;
        changed.checked = before.isOn != present.isOn;
        changed.disabled = before.isEnabled != present.isEnabled;
        if (changed.checked || changed.disabled) {
            QAccessibleStateChangeEvent state(this, changed);
            send(state);
        }
        if (before.value == present.value || hasText(present))
            return;
        QAccessibleEvent description(this, QAccessible::DescriptionChanged);
        QAccessibleValueChangeEvent value(this, text(QAccessible::Value));
        if (valueInterface())
            send(value);
        else
            send(description);
    }

    QString text(QAccessible::Text kind) const override
    {
        const ReadableControl present = control();
        const bool isDescribed = !hasText(present) && !hasNumber(present);
        return kind == QAccessible::Name                         ? ToQString(present.name)
               : kind == QAccessible::Value                      ? ToQString(present.value)
               : kind == QAccessible::Description && isDescribed ? ToQString(present.value)
                                                                 : QString();
    }
    void setText(QAccessible::Text kind, QString const& wanted) override
    {
        auto* const view = widget ? dynamic_cast<ReadableControls*>(widget->view()) : nullptr;
        const CallbackScope scope;
        if (view && kind == QAccessible::Value)
            view->setField(number, wanted.toStdU16String());
    }
    void replaceText(int start, int end, QString const& text) override
    {
        setText(QAccessible::Value, ToQString(control().value).replace(start, end - start, text));
    }
    void insertText(int place, QString const& text) override { replaceText(place, place, text); }
    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    QRect rect() const override
    {
        const Rect area = control().area;
        const QPoint corner = widget ? widget->mapToGlobal(ToQPoint({area.left, area.top})) : QPoint();
        return {corner, ToQPoint({area.right, area.bottom}) + corner - ToQPoint({area.left, area.top})};
    }
    QAccessible::Role role() const override
    {
        constexpr QAccessible::Role roles[] = {
            QAccessible::Button,      QAccessible::CheckBox,     QAccessible::RadioButton,
            QAccessible::ComboBox,    QAccessible::EditableText, QAccessible::Slider,
            QAccessible::PageTabList, QAccessible::Canvas,       QAccessible::ProgressBar};
        return roles[std::size_t(control().role)];
    }
    QAccessible::State state() const override
    {
        const ReadableControl present = control();
        QAccessible::State state;
        state.focusable = present.isEnabled && present.role != ReadableControl::Role::Progress;
        state.focused = present.hasKeys;
        state.disabled = !present.isEnabled;
        state.checkable = present.role == ReadableControl::Role::CheckBox ||
                          present.role == ReadableControl::Role::RadioButton;
        state.checked = present.isOn;
        state.editable = present.role == ReadableControl::Role::Field;
        state.hasPopup = present.role == ReadableControl::Role::Menu;
        return state;
    }
    void* interface_cast(QAccessible::InterfaceType type) override
    {
        if (type == QAccessible::ActionInterface)
            return static_cast<QAccessibleActionInterface*>(this);
        const ReadableControl present = control();
        if (type == QAccessible::TextInterface && hasText(present))
            return static_cast<QAccessibleTextInterface*>(this);
        if (type == QAccessible::EditableTextInterface && present.role == ReadableControl::Role::Field)
            return static_cast<QAccessibleEditableTextInterface*>(this);
        return type == QAccessible::ValueInterface && hasNumber(present)
                   ? static_cast<QAccessibleValueInterface*>(this)
                   : nullptr;
    }

    QString text(int start, int end) const override
    {
        return ToQString(control().value).mid(start, end - start);
    }
    int characterCount() const override { return int(control().value.size()); }
    int cursorPosition() const override { return control().end; }
    int selectionCount() const override { return control().start != control().end; }
    void selection(int, int* start, int* end) const override
    {
        const ReadableControl present = control();
        *start = present.start;
        *end = present.end;
    }
    QRect characterRect(int) const override { return rect(); }

    QStringList actionNames() const override
    {
        const ReadableControl::Role role = control().role;
        if (!state().focusable)
            return {};
        if (role == ReadableControl::Role::Field)
            return {setFocusAction()};
        if (role == ReadableControl::Role::Slider || role == ReadableControl::Role::Tabs)
            return {increaseAction(), decreaseAction(), setFocusAction()};
        return {pressAction(), setFocusAction()};
    }
    void doAction(QString const& name) override
    {
        const ReadableAction action = name == pressAction()      ? ReadableAction::Press
                                      : name == increaseAction() ? ReadableAction::Increase
                                      : name == decreaseAction() ? ReadableAction::Decrease
                                                                 : ReadableAction::Select;
        const auto operate = [place = widget, which = number, action] {
            auto* const view = place ? dynamic_cast<ReadableControls*>(place->view()) : nullptr;
            const CallbackScope scope;
            if (view)
                view->operateControl(which, action);
        };
        // The reader waits for an answer, and what these open stays open until the user has chosen.
        const ReadableControl::Role role = control().role;
        const bool mayOpen = role == ReadableControl::Role::Menu || role == ReadableControl::Role::Button;
        if (mayOpen && widget && action == ReadableAction::Press)
            QMetaObject::invokeMethod(widget, operate, Qt::QueuedConnection);
        else
            operate();
    }
    QStringList keyBindingsForAction(QString const&) const override { return {}; }

    QVariant currentValue() const override { return control().number; }
    void setCurrentValue(QVariant const& wanted) override
    {
        auto* const view = widget ? dynamic_cast<ReadableControls*>(widget->view()) : nullptr;
        const CallbackScope scope;
        if (view)
            view->setSlider(number, wanted.toDouble());
    }
    QVariant maximumValue() const override { return control().most; }
    QVariant minimumValue() const override { return control().least; }
    QVariant minimumStepSize() const override { return 0; }

private:
    static bool hasText(ReadableControl const& control)
    {
        return control.role == ReadableControl::Role::Field || control.role == ReadableControl::Role::Menu;
    }
    static bool hasNumber(ReadableControl const& control)
    {
        return control.role == ReadableControl::Role::Slider ||
               control.role == ReadableControl::Role::Progress;
    }
    ReadableControl control() const
    {
        const std::vector<ReadableControl> controls = controlsIn(widget);
        return std::size_t(number) < controls.size() ? controls[std::size_t(number)] : ReadableControl();
    }

    int const number;
    ReadableControl told; // as readers have last heard of it
};

// What the use of a control has changed beside it. Readers stay with the control, and would miss it.
class ReadableOutcome final : public ReadablePart
{
public:
    using ReadablePart::ReadablePart;

    void tell(QString const& changed)
    {
        outcome = changed;
        QAccessibleEvent shown(this, QAccessible::ObjectShow);
        send(shown);
    }

    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Name ? outcome : QString();
    }
    void setText(QAccessible::Text, QString const&) override {}
    QRect rect() const override { return {}; }
    QAccessible::Role role() const override { return QAccessible::Notification; }
    QAccessible::State state() const override { return {}; }

private:
    QString outcome;
};

class ReadableView final : public QAccessibleWidget, public FollowedText
{
public:
    explicit ReadableView(ViewWidget* widget)
        : QAccessibleWidget(widget, QAccessible::EditableText),
          outcome(QAccessible::registerAccessibleInterface(new ReadableOutcome(widget)))
    {}
    ~ReadableView() override
    {
        QAccessible::deleteAccessibleInterface(outcome);
        for (const QAccessible::Id id : children)
            QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return int(controlsIn(view()).size()); }
    QAccessibleInterface* child(int number) const override
    {
        const std::vector<ReadableControl> controls = controlsIn(view());
        return number < 0 || number >= int(controls.size()) ? nullptr
                                                            : childFor(number, controls[std::size_t(number)]);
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

    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.focused = state.focused && !focusChild();
        return state;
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
    QRect characterRect(int) const override { return rect(); }

    // What has changed of the controls, and of what has the keys: one of them, or the text.
    void tellChanges()
    {
        const std::vector<ReadableControl> controls = controlsIn(view());
        for (std::size_t i = 0; i < std::min(controls.size(), children.size()); ++i)
            if (ReadableChild* const known = knownChild(i); known && known->isAbout(controls[i]))
                known->tellChanges(controls[i]);
        const auto found = std::ranges::find_if(controls, &ReadableControl::hasKeys);
        const bool hasControl = found != controls.end();
        QAccessibleInterface* const teller = hasControl ? childFor(int(found - controls.begin()), *found)
                                                        : static_cast<QAccessibleInterface*>(this);
        const QString text = ToQString(hasControl ? found->value : std::u16string(readable().text.view()));
        const QAccessible::Id id = QAccessible::uniqueId(teller);
        if (std::exchange(toldTeller, id) != id) {
            toldText = {text, -1};
            QAccessibleEvent focus(teller, QAccessible::Focus);
            send(focus);
        }
        tellOutcome(hasControl);
        if (teller->textInterface())
            toldText.tell(teller, text, hasControl ? found->end : readable().end,
                          hasControl && found->role == ReadableControl::Role::Menu);
    }

    // Readers were at a menu, or have heard from the toolkit that keys are for the view.
    void tellFocus(bool isAfterMenu)
    {
        toldTeller = isAfterMenu ? 0 : QAccessible::uniqueId(this);
        tellChanges();
    }

private:
    void tellOutcome(bool isWanted)
    {
        ReadableControls const* const shown = controlsOf(view());
        if (!shown)
            return;
        const ReadableSurroundings before = std::exchange(around, shown->aroundControls());
        const QString changed =
            before.place == around.place ? newIn(ToQString(around.text), ToQString(before.text)) : QString();
        if (isWanted && !changed.isEmpty())
            static_cast<ReadableOutcome*>(QAccessible::accessibleInterface(outcome))->tell(changed);
    }

    ViewWidget* view() const { return static_cast<ViewWidget*>(widget()); }
    ReadableText readable() const { return view()->view() ? view()->view()->readableText() : ReadableText(); }

    ReadableChild* knownChild(std::size_t number) const
    {
        return static_cast<ReadableChild*>(QAccessible::accessibleInterface(children[number]));
    }
    QAccessibleInterface* childFor(int number, ReadableControl const& control) const
    {
        const std::size_t place = std::size_t(number);
        if (children.size() <= place)
            children.resize(place + 1);
        if (ReadableChild* const known = knownChild(place); known && known->isAbout(control))
            return known;
        // It may be asked at this moment.
        QMetaObject::invokeMethod(
            qApp, [old = children[place]] { QAccessible::deleteAccessibleInterface(old); },
            Qt::QueuedConnection);
        children[place] =
            QAccessible::registerAccessibleInterface(new ReadableChild(view(), number, control));
        return knownChild(place);
    }

    mutable std::vector<QAccessible::Id> children; // made when somebody asks
    QAccessible::Id toldTeller = 0;                // whom a reader has last heard of
    ToldText toldText;
    QAccessible::Id const outcome;
    ReadableSurroundings around; // when a reader has last heard of it
};

// The toolkit takes a window that is no class of its own for mere layout, which readers pass over.
QAccessibleInterface* readerOfWindow(QWidget* widget)
{
    const Qt::WindowType type = widget->windowType();
    const bool isDialog = type == Qt::Dialog || type == Qt::Sheet;
    return isDialog || type == Qt::Window || type == Qt::Tool
               ? new QAccessibleWidget(widget, isDialog ? QAccessible::Dialog : QAccessible::Window)
               : nullptr;
}

QAccessibleInterface* readerOf(QString const& className, QObject* object)
{
    if (className == QLatin1String("QWidget") && static_cast<QWidget*>(object)->isWindow())
        return readerOfWindow(static_cast<QWidget*>(object));
    auto* const widget = dynamic_cast<ViewWidget*>(object);
    const bool hasText = widget && widget->view() && !widget->view()->readableText().name.isEmpty();
    return hasText ? new ReadableView(widget) : nullptr;
}

// Null where nobody reads.
ReadableView* readableViewOf(QWidget* widget)
{
    return widget && IsScreenReaderActive()
               ? dynamic_cast<ReadableView*>(QAccessible::queryAccessibleInterface(widget))
               : nullptr;
}

}

void ServeScreenReaders()
{
    QAccessible::installFactory(readerOf);
}

void ReadEventsInstead(ReaderOfEvents reader)
{
    otherReader = reader;
}

bool IsScreenReaderActive()
{
    return otherReader || QAccessible::isActive();
}

void TellScreenReaders(DesktopView const& view)
{
    if (ReadableView* const reader = readableViewOf(view.widget()))
        reader->tellChanges();
}

void TellScreenReadersOfFocus(QWidget& widget, bool isAfterMenu)
{
    if (!IsScreenReaderActive())
        return;
    const auto tell = [&widget, isAfterMenu] {
        ReadableView* const reader = widget.hasFocus() ? readableViewOf(&widget) : nullptr;
        if (reader)
            reader->tellFocus(isAfterMenu);
    };
    QMetaObject::invokeMethod(&widget, tell, Qt::QueuedConnection); // the toolkit tells at the end
}
