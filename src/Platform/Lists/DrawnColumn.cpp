#include "Platform/Lists/DrawnColumn.h"

#include "Platform/DesktopTheme.h"
#include "Platform/Toolkit/ProgramPainting.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QEvent>
#include <QGuiApplication>
#include <QPainter>

namespace {

ListItem* rowAt(QModelIndex const& index)
{
    return static_cast<ListItem*>(index.internalPointer());
}

}

void DrawnColumn::paint(QPainter* painter, QStyleOptionViewItem const& option, QModelIndex const& index) const
{
    const bool isSelected = option.state & QStyle::State_Selected;
    const bool isPressed = pressed_ == index && QGuiApplication::mouseButtons() & Qt::LeftButton;
    const ListItem::DrawnState state{isSelected, isPressed};
    const Rect area = ToRect(QRect(QPoint(), option.rect.size()));
    // The ground of a row that can't be used is that of the others.
    const auto group = option.state & QStyle::State_Active ? QPalette::Active : QPalette::Inactive;
    PaintByProgram(*painter, option.rect,
                   option.palette.brush(group, isSelected ? QPalette::Highlight : QPalette::Base),
                   [&](Graphics& graphics) { rowAt(index)->drawColumn(column_.tag, graphics, area, state); });
}

QSize DrawnColumn::sizeHint(QStyleOptionViewItem const& option, QModelIndex const& index) const
{
    const QSize usual = QStyledItemDelegate::sizeHint(option, index);
    return {qMax(usual.width(), GrowWithLetters(column_.width)),
            qMax(usual.height(), GrowWithLetters(column_.rowHeight))};
}

bool DrawnColumn::editorEvent(QEvent* event, QAbstractItemModel* model, QStyleOptionViewItem const&,
                              QModelIndex const& index)
{
    const bool isPress =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!isPress && event->type() != QEvent::MouseButtonRelease)
        return false;
    const bool isClick = !isPress && pressed_ == index;
    pressed_ = isPress ? index : QModelIndex();
    Q_EMIT model->dataChanged(index, index);
    if (isClick) {
        const CountedRef<ListItem> row(rowAt(index));
        const CallbackScope scope;
        row->columnClicked(column_.tag);
    }
    return true;
}
