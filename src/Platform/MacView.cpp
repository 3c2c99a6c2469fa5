#include "Platform/MacView.h"

#include "Platform/MacWindow.h"
#include "Platform/Toolkit/ReadableView.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"
#include "Platform/Toolkit/WindowSurface.h"

#include <algorithm>
#include <QPointer>
#include <vector>

struct MacView::Toolkit
{
    QPointer<ViewWidget> widget;
    MacWindow* window = nullptr;
    MacView* parent = nullptr;
    std::vector<FERef<MacView>> children;
};

MacView::MacView() : toolkit_(std::make_unique<Toolkit>())
{}

MacView::MacView(MacWindow* window, NRect const& frame) : toolkit_(std::make_unique<Toolkit>())
{
    MacView* const parent = window->contentView();
    toolkit_->widget = new ViewWidget(*this, parent->widget());
    toolkit_->window = window;
    toolkit_->widget->setGeometry(ToQRect(frame));
    parent->addChild(this);
}

MacView::MacView(Container const& container) : toolkit_(std::make_unique<Toolkit>())
{
    toolkit_->widget = new ViewWidget(*this, container.widget);
    toolkit_->window = container.window;
}

MacView::~MacView()
{
    while (!toolkit_->children.empty())
        removeChild(toolkit_->children.back().get());
    if (ViewWidget* const widget = toolkit_->widget) {
        widget->detach();
        widget->hide();
        widget->deleteLater();
    }
}

void MacView::leaveWindow()
{
    for (FERef<MacView> const& child : toolkit_->children)
        child->leaveWindow();
    if (toolkit_->widget)
        toolkit_->widget->detach();
    toolkit_->widget.clear();
    toolkit_->window = nullptr;
}

void MacView::setWindow(MacWindow* window)
{
    if (toolkit_->window && toolkit_->window != window)
        toolkit_->window->forgetFrame(this);
    toolkit_->window = window;
    for (FERef<MacView> const& child : toolkit_->children)
        child->setWindow(window);
}

QWidget* MacView::widget() const
{
    return toolkit_->widget;
}

NRect MacView::bounds() const
{
    return toolkit_->widget ? ToNRect(toolkit_->widget->rect()) : EmptyRect;
}

NRect MacView::frame() const
{
    return toolkit_->widget ? ToNRect(toolkit_->widget->geometry()) : EmptyRect;
}

void MacView::setFrame(NRect const& frame)
{
    const bool isDeferred = toolkit_->window && toolkit_->window->deferFrame(this, frame);
    if (toolkit_->widget && !isDeferred)
        toolkit_->widget->setGeometry(ToQRect(frame));
}

NPoint MacView::convertPoint(NPoint const& point, const MacView* to) const
{
    if (!toolkit_->widget)
        return point;
    const NPoint origin = ToNPoint(toolkit_->widget->mapToGlobal(QPoint()));
    const NPoint onDesktop{point.x + origin.x, point.y + origin.y};
    return to ? to->convertFromDesktop(onDesktop) : onDesktop;
}

NPoint MacView::convertFromDesktop(NPoint const& point) const
{
    const NPoint origin = toolkit_->widget ? ToNPoint(toolkit_->widget->mapToGlobal(QPoint())) : NPoint();
    return {point.x - origin.x, point.y - origin.y};
}

NRect MacView::convertRect(NRect const& rect, const MacView* to) const
{
    const NPoint corner = convertPoint({rect.left, rect.top}, to);
    return {corner.x, corner.y, corner.x + rect.width(), corner.y + rect.height()};
}

MacWindow* MacView::window() const
{
    return toolkit_->window;
}

void MacView::addChild(MacView* child)
{
    if (!child || child->toolkit_->parent == this || !toolkit_->widget || !child->toolkit_->widget)
        return;
    const FERef<MacView> held(child);
    if (child->toolkit_->parent)
        child->toolkit_->parent->removeChild(child);
    if (child->toolkit_->widget->parentWidget() != toolkit_->widget)
        child->toolkit_->widget->setParent(toolkit_->widget);
    child->toolkit_->parent = this;
    child->setWindow(toolkit_->window);
    toolkit_->children.push_back(held);
    child->toolkit_->widget->show();
}

void MacView::removeChild(MacView* child)
{
    const auto found = std::ranges::find(toolkit_->children, child, &FERef<MacView>::get);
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

void MacView::setVisible(bool visible)
{
    if (toolkit_->window)
        toolkit_->widget->setVisible(visible);
}

bool MacView::isVisible() const
{
    return toolkit_->widget && !toolkit_->widget->isHidden();
}

void MacView::setEnabled(bool enabled)
{
    if (toolkit_->widget)
        toolkit_->widget->setEnabled(enabled);
}

bool MacView::isEnabled() const
{
    return toolkit_->widget && toolkit_->widget->isEnabled();
}

void MacView::setTooltip(std::u16string_view text)
{
    if (toolkit_->widget)
        toolkit_->widget->setToolTip(ToQString(text));
}

void MacView::setAcceptsDrags(bool accepts)
{
    if (toolkit_->widget)
        toolkit_->widget->setAcceptDrops(accepts);
}

void MacView::invalidate(NRect const& rect)
{
    if (toolkit_->window)
        toolkit_->window->invalidate(convertRect(rect, toolkit_->window->rootView()));
}

void MacView::invalidate()
{
    invalidate(bounds());
}

void MacView::setDrawingHeld(bool isHeld)
{
    if (QWidget* const shown = widget())
        shown->setUpdatesEnabled(!isHeld);
}

bool MacView::hasReader()
{
    return IsScreenReaderActive();
}

void MacView::readableTextChanged() const
{
    TellScreenReaders(*this);
}

bool MacView::handleEvent(MacEvent&)
{
    return false;
}

void MacView::draw(NGraphics&, NRect const&)
{}
