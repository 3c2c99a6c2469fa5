#include "Platform/Toolkit/ViewWidget.h"

#include "Platform/MacWindow.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/WindowSurface.h"

#include <QPaintEvent>

ViewWidget::ViewWidget(MacView& view, QWidget* parent) : QWidget(parent), view_(&view)
{}

MacView* ViewWidget::viewOf(QWidget* widget)
{
    for (; widget; widget = widget->parentWidget())
        if (auto* const found = dynamic_cast<ViewWidget*>(widget))
            return found->view();
    return nullptr;
}

// Only now is it known what kind of view it is.
void ViewWidget::configure()
{
    setAttribute(Qt::WA_OpaquePaintEvent, view_->drawsItself());
    setMouseTracking(view_->drawsItself());
    setFocusPolicy(view_->acceptsFocus() ? Qt::StrongFocus : Qt::NoFocus);
    setAttribute(Qt::WA_InputMethodEnabled, view_->acceptsFocus());
}

bool ViewWidget::pass(MacEvent& event) const
{
    const FERef<MacView> view(view_);
    const FERef<MacWindow> window(view_->window());
    const CallbackScope scope;
    event.view = view.get();
    event.window = window.get();
    return view->handleEvent(event);
}

bool ViewWidget::event(QEvent* event)
{
    if (!view_)
        return QWidget::event(event);
    MacEvent out = ToMacEvent(*event);
    switch (event->type()) {
    case QEvent::Polish:
        configure();
        break;
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        out.kind = EventKind::ViewFocusChanged;
        out.setParameter(EventParameter::Focused, event->type() == QEvent::FocusIn);
        break;
    case QEvent::Resize:
    case QEvent::Move:
        out.kind = EventKind::ViewBoundsChanged;
        break;
    default:
        break;
    }
    if (out.kind != EventKind::None && pass(out)) {
        event->accept();
        return true;
    }
    return QWidget::event(event);
}

void ViewWidget::paintEvent(QPaintEvent* event)
{
    if (!view_ || !view_->window() || !view_->drawsItself())
        return;
    const FERef<MacView> view(view_);
    const FERef<MacWindow> window(view_->window());
    const CallbackScope scope;
    window->windowSurface().paint(*view, event->region());
}

QVariant ViewWidget::inputMethodQuery(Qt::InputMethodQuery query) const
{
    if (query != Qt::ImCursorRectangle || !view_)
        return QWidget::inputMethodQuery(query);
    MacEvent question(EventKind::InputMethodPosition);
    NRect caret;
    return pass(question) && question.getParameter(EventParameter::CaretRect, caret) ? ToQRect(caret)
                                                                                     : QRect();
}
