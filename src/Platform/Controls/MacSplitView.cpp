#include "Platform/Controls/MacSplitView.h"

#include "Platform/Toolkit/ToolkitLoop.h"

#include <QHBoxLayout>
#include <QSplitter>

MacSplitView::MacSplitView(MacWindow* window, NRect const& frame, MacView* left, MacView* right)
    : MacView(window, frame), splitter_(new QSplitter)
{
    auto* const layout = new QHBoxLayout(widget());
    layout->setContentsMargins({});
    layout->addWidget(splitter_);
    for (MacView* const view : {left, right}) {
        addChild(view);
        splitter_->addWidget(view->widget());
    }
}

FixCoord MacSplitView::divider() const
{
    return widget() ? splitter_->sizes().front() * FixCoordsPerPoint : 0;
}

void MacSplitView::setDivider(FixCoord position)
{
    if (!widget())
        return;
    const int left = position / FixCoordsPerPoint;
    splitter_->setSizes({left, qMax(splitter_->width() - splitter_->handleWidth() - left, 0)});
}

void MacSplitView::setDividerAction(std::function<void(FixCoord position)> action)
{
    if (!widget())
        return;
    QObject::connect(splitter_, &QSplitter::splitterMoved, splitter_, [this, action = std::move(action)] {
        const FERef<MacSplitView> held(this);
        const CallbackScope scope;
        const auto copy = action;
        copy(divider());
    });
}
