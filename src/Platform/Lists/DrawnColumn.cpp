#include "Platform/Lists/DrawnColumn.h"

#include "Platform/Toolkit/ProgramPainting.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

NListItem* rowAt(QModelIndex const& index)
{
    return static_cast<NListItem*>(index.internalPointer());
}

}

void DrawnColumn::paint(QPainter* painter, QStyleOptionViewItem const& option, QModelIndex const& index) const
{
    const bool isSelected = option.state & QStyle::State_Selected;
    const NRect area = ToNRect(QRect(QPoint(), option.rect.size()));
    PaintByProgram(
        *painter, option.rect, option.palette.brush(isSelected ? QPalette::Highlight : QPalette::Base),
        [&](NGraphics& graphics) { rowAt(index)->drawColumn(column_.tag, graphics, area, isSelected); });
}

QSize DrawnColumn::sizeHint(QStyleOptionViewItem const& option, QModelIndex const& index) const
{
    const QSize usual = QStyledItemDelegate::sizeHint(option, index);
    return {qMax(usual.width(), column_.width), qMax(usual.height(), column_.rowHeight)};
}

bool DrawnColumn::editorEvent(QEvent* event, QAbstractItemModel*, QStyleOptionViewItem const& option,
                              QModelIndex const& index)
{
    if (event->type() != QEvent::MouseButtonPress)
        return false;
    const FERef<NListItem> row(rowAt(index));
    const CallbackScope scope;
    const QPointF place = static_cast<QMouseEvent*>(event)->position() - option.rect.topLeft();
    return row->columnClicked(column_.tag, ToNPoint(place));
}
