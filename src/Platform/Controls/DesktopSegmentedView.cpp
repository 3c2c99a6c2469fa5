#include "Platform/Controls/DesktopSegmentedView.h"

#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QHBoxLayout>
#include <QToolButton>

DesktopSegmentedView::DesktopSegmentedView(DesktopWindow* window, Rect const& frame,
                                           std::span<const Segment> segments)
    : DesktopView(window, frame)
{
    auto* const row = new QHBoxLayout(widget());
    row->setContentsMargins({});
    row->setSpacing(0);
    for (Segment const& segment : segments) {
        auto* const button = new QToolButton;
        button->setText(ToQString(segment.label));
        button->setToolTip(ToQString(segment.label));
        if (segment.icon)
            button->setIcon(segment.icon->toolkitIcon());
        button->setFocusPolicy(Qt::TabFocus);
        QObject::connect(button, &QToolButton::clicked, button, [record = segment.record] {
            const CallbackScope scope;
            const CommandRecord copy = record;
            RunUserCommand(copy);
        });
        row->addWidget(button);
        buttons_.push_back(button);
        setSegmentEnabled(int(buttons_.size()) - 1, segment.isEnabled);
        setSegmentMarked(int(buttons_.size()) - 1, segment.isMarked);
    }
    row->addStretch(1);
}

void DesktopSegmentedView::setSegmentEnabled(int index, bool enabled)
{
    if (widget() && index >= 0 && index < int(buttons_.size()))
        buttons_[std::size_t(index)]->setEnabled(enabled);
}

void DesktopSegmentedView::setSegmentMarked(int index, bool marked)
{
    if (widget() && index >= 0 && index < int(buttons_.size()))
        buttons_[std::size_t(index)]->setDown(marked);
}
