#include "Platform/DesktopView.h"

#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/ReadableView.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"
#include "Platform/Toolkit/WindowSurface.h"

#include <algorithm>
#include <QPointer>
#include <vector>

struct DesktopView::Toolkit
{
    QPointer<ViewWidget> widget;
    DesktopWindow* window = nullptr;
    DesktopView* parent = nullptr;
    std::vector<CountedRef<DesktopView>> children;
};

DesktopView::DesktopView() : toolkit_(std::make_unique<Toolkit>())
{}

DesktopView::DesktopView(DesktopWindow* window, Rect const& frame) : toolkit_(std::make_unique<Toolkit>())
{
    DesktopView* const parent = window->contentView();
    toolkit_->widget = new ViewWidget(*this, parent->widget());
    toolkit_->window = window;
    toolkit_->widget->setGeometry(ToQRect(frame));
    parent->addChild(this);
}

DesktopView::DesktopView(Container const& container) : toolkit_(std::make_unique<Toolkit>())
{
    toolkit_->widget = new ViewWidget(*this, container.widget);
    toolkit_->window = container.window;
}

DesktopView::~DesktopView()
{
    while (!toolkit_->children.empty())
        removeChild(toolkit_->children.back().get());
    if (ViewWidget* const widget = toolkit_->widget) {
        widget->detach();
        widget->hide();
        widget->deleteLater();
    }
}

void DesktopView::leaveWindow()
{
    for (CountedRef<DesktopView> const& child : toolkit_->children)
        child->leaveWindow();
    if (toolkit_->widget)
        toolkit_->widget->detach();
    toolkit_->widget.clear();
    toolkit_->window = nullptr;
}

void DesktopView::setWindow(DesktopWindow* window)
{
    if (toolkit_->window && toolkit_->window != window)
        toolkit_->window->forgetFrame(this);
    toolkit_->window = window;
    for (CountedRef<DesktopView> const& child : toolkit_->children)
        child->setWindow(window);
}

QWidget* DesktopView::widget() const
{
    return toolkit_->widget;
}

Rect DesktopView::bounds() const
{
    return toolkit_->widget ? ToRect(toolkit_->widget->rect()) : EmptyRect;
}

Rect DesktopView::frame() const
{
    return toolkit_->widget ? ToRect(toolkit_->widget->geometry()) : EmptyRect;
}

void DesktopView::setFrame(Rect const& frame)
{
    const bool isDeferred = toolkit_->window && toolkit_->window->deferFrame(this, frame);
    if (toolkit_->widget && !isDeferred)
        toolkit_->widget->setGeometry(ToQRect(frame));
}

Point DesktopView::convertPoint(Point const& point, const DesktopView* to) const
{
    if (!toolkit_->widget)
        return point;
    const Point origin = ToPoint(toolkit_->widget->mapToGlobal(QPoint()));
    const Point onDesktop{point.x + origin.x, point.y + origin.y};
    return to ? to->convertFromDesktop(onDesktop) : onDesktop;
}

Point DesktopView::convertFromDesktop(Point const& point) const
{
    const Point origin = toolkit_->widget ? ToPoint(toolkit_->widget->mapToGlobal(QPoint())) : Point();
    return {point.x - origin.x, point.y - origin.y};
}

Rect DesktopView::convertRect(Rect const& rect, const DesktopView* to) const
{
    const Point corner = convertPoint({rect.left, rect.top}, to);
    return {corner.x, corner.y, corner.x + rect.width(), corner.y + rect.height()};
}

DesktopWindow* DesktopView::window() const
{
    return toolkit_->window;
}

void DesktopView::addChild(DesktopView* child)
{
    if (!child || child->toolkit_->parent == this || !toolkit_->widget || !child->toolkit_->widget)
        return;
    const CountedRef<DesktopView> held(child);
    if (child->toolkit_->parent)
        child->toolkit_->parent->removeChild(child);
    if (child->toolkit_->widget->parentWidget() != toolkit_->widget)
        child->toolkit_->widget->setParent(toolkit_->widget);
    child->toolkit_->parent = this;
    child->setWindow(toolkit_->window);
    toolkit_->children.push_back(held);
    child->toolkit_->widget->show();
}

void DesktopView::removeChild(DesktopView* child)
{
    const auto found = std::ranges::find(toolkit_->children, child, &CountedRef<DesktopView>::get);
    if (found == toolkit_->children.end())
        return;
    child->toolkit_->parent = nullptr;
    child->setWindow(nullptr);
    // The parent's widget would take the other one along when it goes.
    if (ViewWidget* const widget = child->toolkit_->widget) {
        widget->hide();
        widget->setParent(nullptr);
    }
    toolkit_->children.erase(found);
}

void DesktopView::setVisible(bool visible)
{
    if (toolkit_->window)
        toolkit_->widget->setVisible(visible);
}

bool DesktopView::isVisible() const
{
    return toolkit_->widget && !toolkit_->widget->isHidden();
}

void DesktopView::setEnabled(bool enabled)
{
    if (toolkit_->widget)
        toolkit_->widget->setEnabled(enabled);
}

bool DesktopView::isEnabled() const
{
    return toolkit_->widget && toolkit_->widget->isEnabled();
}

void DesktopView::setTooltip(std::u16string_view text)
{
    if (toolkit_->widget)
        toolkit_->widget->setToolTip(ToQString(text));
}

void DesktopView::setAcceptsDrags(bool accepts)
{
    if (toolkit_->widget)
        toolkit_->widget->setAcceptDrops(accepts);
}

void DesktopView::invalidate(Rect const& rect)
{
    if (toolkit_->window)
        toolkit_->window->invalidate(convertRect(rect, toolkit_->window->rootView()));
}

void DesktopView::invalidate()
{
    invalidate(bounds());
}

void DesktopView::setDrawingHeld(bool isHeld)
{
    if (QWidget* const shown = widget())
        shown->setUpdatesEnabled(!isHeld);
}

bool DesktopView::hasReader()
{
    return IsScreenReaderActive();
}

void DesktopView::readableTextChanged() const
{
    TellScreenReaders(*this);
}

bool DesktopView::handleEvent(DesktopEvent&)
{
    return false;
}

void DesktopView::draw(Graphics&, Rect const&)
{}
