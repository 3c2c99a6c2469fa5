#include "Platform/Toolkit/ReadableView.h"

#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <QAccessibleWidget>

namespace {

class ReadableView final : public QAccessibleWidget, public QAccessibleTextInterface
{
public:
    explicit ReadableView(ViewWidget* widget) : QAccessibleWidget(widget, QAccessible::EditableText) {}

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
    ReadableText readable() const
    {
        MacView const* const view = static_cast<ViewWidget*>(widget())->view();
        return view ? view->readableText() : ReadableText();
    }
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
}
