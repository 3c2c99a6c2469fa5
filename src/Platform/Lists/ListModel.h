// The rows of a list as the toolkit's views ask for them. For the platform's own sources only.
#pragma once

#include "Platform/Lists/DesktopListView.h"

#include <QAbstractItemModel>

class ListModel final : public QAbstractItemModel
{
public:
    ListModel();
    ~ListModel() override;

    void setColumns(std::vector<ListColumn> columns);
    int placeOf(ColumnTag column) const; // -1 for none

    // Null stands for the root.
    void add(ListItem* parent, std::span<const CountedRef<ListItem>> rows);
    void remove(ListItem& row);
    void clear();
    void rowChanged(ListItem& row);

    ListItem& rootRow() const { return *root_; }
    ListItem* rowAt(QModelIndex const& index) const;
    QModelIndex indexOf(const ListItem* row, int column = 0) const;

    QModelIndex index(int row, int column, QModelIndex const& parent) const override;
    QModelIndex parent(QModelIndex const& index) const override;
    int rowCount(QModelIndex const& parent = {}) const override;
    int columnCount(QModelIndex const& parent = {}) const override;
    bool hasChildren(QModelIndex const& parent = {}) const override;
    QVariant data(QModelIndex const& index, int role) const override;
    bool setData(QModelIndex const& index, QVariant const& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(QModelIndex const& index) const override;
    void sort(int column, Qt::SortOrder order) override;
    QMimeData* mimeData(QModelIndexList const& indexes) const override;

private:
    void takeOver(ListItem& row, ListItem* parent);
    void sortInside(ListItem& row);
    void sortBelow(ListItem& row);
    void sortRows(std::function<void()> const& sort);

    const CountedRef<ListItem> root_;
    std::vector<ListColumn> columns_;
    int sortColumn_ = -1;
    Qt::SortOrder sortOrder_ = Qt::AscendingOrder;
};
