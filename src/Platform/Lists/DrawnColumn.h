// A column of a list that the rows draw themselves. For the platform's own sources only.
#pragma once

#include "Platform/Lists/DesktopListView.h"

#include <QStyledItemDelegate>

class DrawnColumn final : public QStyledItemDelegate
{
public:
    DrawnColumn(QObject* owner, ListColumn const& column) : QStyledItemDelegate(owner), column_(column) {}

    void paint(QPainter* painter, QStyleOptionViewItem const& option,
               QModelIndex const& index) const override;
    QSize sizeHint(QStyleOptionViewItem const& option, QModelIndex const& index) const override;
    bool editorEvent(QEvent* event, QAbstractItemModel* model, QStyleOptionViewItem const& option,
                     QModelIndex const& index) override;

private:
    const ListColumn column_;
    QPersistentModelIndex pressed_;
};
