#include "Platform/Lists/ListModel.h"

#include "Platform/Exchange/ExchangedData.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/WrittenText.h"

#include <algorithm>
#include <QIcon>

ListModel::ListModel() : root_(CountedRef<ListItem>::make())
{
    root_->model_ = this;
}

// Rows may be held by others.
ListModel::~ListModel()
{
    clear();
}

void ListModel::setColumns(std::vector<ListColumn> columns)
{
    beginResetModel();
    columns_ = std::move(columns);
    endResetModel();
}

int ListModel::placeOf(ColumnTag column) const
{
    const auto found = std::ranges::find(columns_, column, &ListColumn::tag);
    return found == columns_.end() ? -1 : int(found - columns_.begin());
}

void ListModel::takeOver(ListItem& row, ListItem* parent)
{
    row.parent_ = parent;
    row.model_ = parent ? this : nullptr;
    for (CountedRef<ListItem> const& below : row.rows_)
        takeOver(*below, parent ? &row : nullptr);
}

void ListModel::add(ListItem* parent, std::span<const CountedRef<ListItem>> rows)
{
    ListItem& above = parent ? *parent : *root_;
    if (rows.empty() || above.model_ != this)
        return;
    const int first = int(above.rows_.size());
    beginInsertRows(indexOf(&above), first, first + int(rows.size()) - 1);
    for (CountedRef<ListItem> const& row : rows) {
        above.rows_.push_back(row);
        takeOver(*row, &above);
    }
    endInsertRows();
    if (sortColumn_ < 0)
        return;
    for (CountedRef<ListItem> const& row : rows)
        sortBelow(*row);
    sortRows([&] { sortInside(above); });
}

void ListModel::remove(ListItem& row)
{
    if (!row.parent_ || row.model_ != this)
        return;
    ListItem& above = *row.parent_;
    const CountedRef<ListItem> held(&row);
    const int place = indexOf(&row).row();
    beginRemoveRows(indexOf(&above), place, place);
    above.rows_.erase(above.rows_.begin() + place);
    takeOver(row, nullptr);
    endRemoveRows();
}

void ListModel::clear()
{
    beginResetModel();
    for (CountedRef<ListItem> const& row : std::exchange(root_->rows_, {}))
        takeOver(*row, nullptr);
    endResetModel();
}

void ListModel::rowChanged(ListItem& row)
{
    if (&row != root_.get())
        Q_EMIT dataChanged(indexOf(&row), indexOf(&row, columnCount() - 1));
}

ListItem* ListModel::rowAt(QModelIndex const& index) const
{
    return index.isValid() ? static_cast<ListItem*>(index.internalPointer()) : root_.get();
}

QModelIndex ListModel::indexOf(const ListItem* row, int column) const
{
    if (!row || !row->parent_)
        return {};
    const auto place = std::ranges::find(row->parent_->rows_, row, &CountedRef<ListItem>::get);
    return createIndex(int(place - row->parent_->rows_.begin()), column, place->get());
}

QModelIndex ListModel::index(int row, int column, QModelIndex const& parent) const
{
    auto const& rows = rowAt(parent)->rows_;
    return row >= 0 && row < int(rows.size()) ? createIndex(row, column, rows[std::size_t(row)].get())
                                              : QModelIndex();
}

QModelIndex ListModel::parent(QModelIndex const& index) const
{
    return index.isValid() ? indexOf(rowAt(index)->parent_) : QModelIndex();
}

int ListModel::rowCount(QModelIndex const& parent) const
{
    return parent.column() > 0 ? 0 : int(rowAt(parent)->rows_.size());
}

int ListModel::columnCount(QModelIndex const&) const
{
    return int(columns_.size());
}

bool ListModel::hasChildren(QModelIndex const& parent) const
{
    return parent.column() <= 0 && rowAt(parent)->isContainer();
}

QVariant ListModel::data(QModelIndex const& index, int role) const
{
    const ListItem& row = *rowAt(index);
    ListColumn const& column = columns_[std::size_t(index.column())];
    switch (role) {
    case Qt::DisplayRole:
        return ToQString(row.columnText(column.tag));
    case Qt::EditRole:
        return ToQString(row.textToEdit(column.tag));
    case Qt::DecorationRole:
        return row.columnIcon(column.tag) ? QVariant(row.columnIcon(column.tag)->toolkitIcon()) : QVariant();
    case Qt::CheckStateRole:
        return column.isCheckBox && !row.isContainer()
                   ? QVariant(row.columnValue(column.tag) ? Qt::Checked : Qt::Unchecked)
                   : QVariant();
    default:
        return {};
    }
}

bool ListModel::setData(QModelIndex const& index, QVariant const& value, int role)
{
    const CountedRef<ListItem> row(rowAt(index));
    const ColumnTag tag = columns_[std::size_t(index.column())].tag;
    const bool isMarked = role == Qt::CheckStateRole && value.toInt() == Qt::Checked;
    WrittenText written;
    written.begin(row->columnText(tag));
    const String text = role == Qt::EditRole ? written.read(value.toString()) : row->columnText(tag);
    if (!row->columnEdited(tag, text, isMarked))
        return false;
    if (role == Qt::CheckStateRole)
        row->setColumnValue(tag, isMarked);
    else
        row->setColumnText(tag, text);
    return true;
}

QVariant ListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    const bool isTitle = orientation == Qt::Horizontal && role == Qt::DisplayRole;
    return isTitle ? QVariant(ToQString(columns_[std::size_t(section)].title)) : QVariant();
}

Qt::ItemFlags ListModel::flags(QModelIndex const& index) const
{
    if (!index.isValid())
        return {};
    const ListItem& row = *rowAt(index);
    ListColumn const& column = columns_[std::size_t(index.column())];
    Qt::ItemFlags flags = Qt::ItemIsDragEnabled;
    flags.setFlag(Qt::ItemIsEnabled, row.isEnabled());
    flags.setFlag(Qt::ItemIsSelectable, row.isSelectable());
    flags.setFlag(Qt::ItemIsEditable, column.isEditable && row.isEnabled() && row.isEditable(column.tag));
    flags.setFlag(Qt::ItemIsUserCheckable, column.isCheckBox && row.isEnabled());
    return flags;
}

void ListModel::sortInside(ListItem& row)
{
    const ColumnTag tag = columns_[std::size_t(sortColumn_)].tag;
    const int direction = sortOrder_ == Qt::AscendingOrder ? 1 : -1;
    std::ranges::stable_sort(
        row.rows_, [&](auto const& a, auto const& b) { return a->compareTo(*b, tag) * direction < 0; });
}

void ListModel::sortBelow(ListItem& row)
{
    sortInside(row);
    for (CountedRef<ListItem> const& below : row.rows_)
        sortBelow(*below);
}

// The views stay at the rows that they know.
void ListModel::sortRows(std::function<void()> const& sort)
{
    Q_EMIT layoutAboutToBeChanged();
    const QModelIndexList before = persistentIndexList();
    sort();
    QModelIndexList after;
    for (QModelIndex const& index : before)
        after.push_back(indexOf(rowAt(index), index.column()));
    changePersistentIndexList(before, after);
    Q_EMIT layoutChanged();
}

void ListModel::sort(int column, Qt::SortOrder order)
{
    if (column < 0 || column >= columnCount())
        return;
    sortColumn_ = column;
    sortOrder_ = order;
    sortRows([this] { sortBelow(*root_); });
}

QMimeData* ListModel::mimeData(QModelIndexList const& indexes) const
{
    ExchangedData drag;
    for (QModelIndex const& index : indexes)
        if (ExchangedItem item; index.column() == 0 && rowAt(index)->getExchangeFormats(item))
            drag.items.push_back(std::move(item));
    return drag.items.empty() ? nullptr : MakeMimeData(drag);
}
