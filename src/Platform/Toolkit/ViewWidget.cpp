#include "Platform/Toolkit/ViewWidget.h"

#include "Platform/MacWindow.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/WindowSurface.h"

#include <QInputMethodEvent>
#include <QPaintEvent>
#include <QTextFormat>

namespace {

InputMethodRange::Style styleOf(QInputMethodEvent::Attribute const& attribute)
{
    if (attribute.type == QInputMethodEvent::Cursor)
        return InputMethodRange::Caret;
    const bool isConverted =
        attribute.value.value<QTextFormat>().toCharFormat().background().style() != Qt::NoBrush;
    return isConverted ? InputMethodRange::ConvertedText : InputMethodRange::RawText;
}

// The fixed part of a composed text, then the part that may still change.
MacEvent composedText(QInputMethodEvent const& event)
{
    const bool isPlain = event.preeditString().isEmpty() && !event.commitString().isEmpty();
    MacEvent out(isPlain ? EventKind::TextTyped : EventKind::InputMethodUpdate);
    out.text = ToNString(event.commitString() + event.preeditString());
    const int fixed = int(event.commitString().size());
    out.setParameter(EventParameter::CommitLength, fixed);
    std::vector<InputMethodRange> ranges;
    for (QInputMethodEvent::Attribute const& attribute : event.attributes())
        if (attribute.type == QInputMethodEvent::Cursor || attribute.type == QInputMethodEvent::TextFormat)
            ranges.push_back({fixed + attribute.start, attribute.length, styleOf(attribute)});
    out.setParameter(EventParameter::InputRanges, std::move(ranges));
    return out;
}

}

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
    case QEvent::InputMethod:
        out = composedText(static_cast<QInputMethodEvent const&>(*event));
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
    if (!view_ || !view_->drawsItself())
        return;
    const FERef<MacWindow> window(view_->window());
    const CallbackScope scope;
    window->windowSurface().paint(*view_, event->region());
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
