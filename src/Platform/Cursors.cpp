#include "Platform/Cursors.h"

#include "Foundation/Everlasting.h"
#include "Platform/DesktopView.h"
#include "Platform/Toolkit/CursorImages.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <QApplication>
#include <QPointer>

namespace {

QWidget* widgetUnderMouse()
{
    const QPoint place = ToQPoint(InputQueue::shared().mousePosition());
    DesktopView* const view = ViewWidget::viewOf(QApplication::widgetAt(place));
    return view ? view->widget() : nullptr;
}

// Shows the cursor of its widget again at the next movement.
class HiddenCursor final : public QObject
{
public:
    void hide(QWidget* widget)
    {
        if (widget_ || !widget)
            return;
        widget_ = widget;
        shape_ = widget->cursor();
        widget->setCursor(Qt::BlankCursor);
        qApp->installEventFilter(this);
    }
    // Whether the widget's cursor is hidden; it then gets this one afterwards.
    bool keep(const QWidget* widget, QCursor const& cursor)
    {
        if (widget_ != widget)
            return false;
        shape_ = cursor;
        return true;
    }
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::MouseMove)
            return false;
        qApp->removeEventFilter(this);
        if (widget_)
            widget_->setCursor(shape_);
        widget_.clear();
        return false;
    }

private:
    QPointer<QWidget> widget_;
    QCursor shape_;
};

HiddenCursor& hiddenCursor()
{
    static Everlasting<HiddenCursor> only;
    return *only;
}

}

void SetMouseCursor(MouseCursor cursor)
{
    QWidget* const widget = widgetUnderMouse();
    if (!widget)
        return;
    const QCursor shape = CursorImage(cursor, widget->devicePixelRatioF());
    if (!hiddenCursor().keep(widget, shape))
        widget->setCursor(shape);
}

void HideCursorUntilMoved()
{
    hiddenCursor().hide(widgetUnderMouse());
}
