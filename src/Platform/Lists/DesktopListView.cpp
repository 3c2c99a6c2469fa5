#include "Platform/Lists/DesktopListView.h"

#include "Platform/DesktopTheme.h"
#include "Platform/Lists/DrawnColumn.h"
#include "Platform/Lists/ListModel.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <algorithm>
#include <QColumnView>
#include <QEvent>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QTreeView>

namespace {

// Keys are for the whole row, whichever of its columns was clicked last.
class Tree final : public QTreeView
{
    bool edit(QModelIndex const& index, EditTrigger trigger, QEvent* event) override
    {
        const bool isKey = event && event->type() == QEvent::KeyPress;
        const Qt::ItemFlag wanted = trigger == EditKeyPressed ? Qt::ItemIsEditable : Qt::ItemIsUserCheckable;
        for (int column = 0; isKey && column < model()->columnCount(); ++column)
            if (const QModelIndex other = index.siblingAtColumn(column); other.flags() & wanted) {
                setCurrentIndex(other);
                return QTreeView::edit(other, trigger, event);
            }
        return QTreeView::edit(index, trigger, event);
    }
    void keyboardSearch(QString const& text) override
    {
        setCurrentIndex(currentIndex().siblingAtColumn(0));
        QTreeView::keyboardSearch(text);
    }
    // What was pressed and left shows it no longer.
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        QTreeView::mouseReleaseEvent(event);
        viewport()->update();
    }
};

// By itself the view only goes from one column to the next.
class Columns final : public QColumnView
{
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override
    {
        const QModelIndex current = currentIndex();
        if (!current.isValid())
            return model()->index(0, 0, {});
        if (action == MoveUp || action == MoveDown) {
            const int step = action == MoveUp ? -1 : 1;
            QModelIndex next = current.siblingAtRow(current.row() + step);
            while (next.isValid() && !(next.flags() & Qt::ItemIsSelectable))
                next = next.siblingAtRow(next.row() + step);
            return next.isValid() ? next : current;
        }
        const bool isBeyond = action == MoveRight && model()->rowCount(current) == 0;
        return isBeyond ? current : QColumnView::moveCursor(action, modifiers);
    }
    // A column that takes the keys would stop at what can't be selected, and lose them when it closes.
    QAbstractItemView* createColumn(QModelIndex const& index) override
    {
        QAbstractItemView* const column = QColumnView::createColumn(index);
        column->installEventFilter(this);
        column->viewport()->installEventFilter(this);
        return column;
    }
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // With each choice, which is painted, the toolkit lets Tab lead to that column, and it would miss
        // what is next.
        if (event->type() == QEvent::Paint) {
            setFocusProxy(nullptr);
            for (auto* const column : findChildren<QAbstractItemView*>())
                column->setFocusPolicy(Qt::ClickFocus);
        }
        if (event->type() == QEvent::FocusIn)
            QTimer::singleShot(0, this, [this] {
                setFocusProxy(nullptr);
                setFocus();
            });
        return QColumnView::eventFilter(watched, event);
    }
    // Those that lead nowhere are not for the window.
    void keyPressEvent(QKeyEvent* event) override
    {
        QColumnView::keyPressEvent(event);
        if (event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down)
            event->accept();
    }
};

QTreeView& treeOf(QAbstractItemView& view)
{
    return static_cast<QTreeView&>(view);
}

}

DesktopTableView::DesktopTableView(DesktopWindow* window, Rect const& frame, QAbstractItemView* view)
    : DesktopView(window, frame), view_(view), model_(std::make_unique<ListModel>())
{
    auto* const layout = new QHBoxLayout(widget());
    layout->setContentsMargins({});
    layout->addWidget(view);
    widget()->setFocusProxy(view);
    view->setModel(model_.get());
    view->setDragEnabled(true);
    view->setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::EditKeyPressed);
    QObject::connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, model_.get(),
                     [this] { selectionChanged(); });
}

DesktopTableView::~DesktopTableView()
{
    if (widget())
        view_->setModel(nullptr);
}

void DesktopTableView::setColumns(std::vector<ListColumn> columns)
{
    model_->setColumns(std::move(columns));
}

void DesktopTableView::addItem(CountedRef<ListItem> row, ListItem* parent)
{
    addItems({&row, 1}, parent);
}

void DesktopTableView::addItems(std::span<const CountedRef<ListItem>> rows, ListItem* parent)
{
    model_->add(parent, rows);
}

void DesktopTableView::removeItem(ListItem& row)
{
    const QScopedValueRollback<bool> selecting(isSelecting_, true);
    model_->remove(row);
}

void DesktopTableView::removeAll()
{
    const QScopedValueRollback<bool> selecting(isSelecting_, true);
    model_->clear();
    selected_.clear();
}

int DesktopTableView::count() const
{
    return model_->rowCount();
}

ListItem* DesktopTableView::itemAt(int index) const
{
    return index >= 1 && index <= count() ? model_->rootRow().rows()[std::size_t(index) - 1].get() : nullptr;
}

void DesktopTableView::selectRow(ListItem* row)
{
    if (!widget())
        return;
    const QScopedValueRollback<bool> selecting(isSelecting_, true);
    view_->selectionModel()->setCurrentIndex(model_->indexOf(row),
                                             QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

std::vector<ListItem*> DesktopTableView::selection() const
{
    std::vector<ListItem*> rows;
    if (widget())
        for (QModelIndex const& index : view_->selectionModel()->selectedRows())
            rows.push_back(model_->rowAt(index));
    return rows;
}

// A row may close the window, or change the list, when it hears of it.
void DesktopTableView::selectionChanged()
{
    std::vector<CountedRef<ListItem>> now;
    for (ListItem* const row : selection())
        now.emplace_back(row);
    const std::vector<CountedRef<ListItem>> before = std::exchange(selected_, now);
    if (isSelecting_)
        return;
    const CountedRef<DesktopTableView> held(this);
    const CallbackScope scope;
    const auto holds = [](auto const& rows, auto const& row) {
        return std::ranges::find(rows, row) != rows.end();
    };
    for (auto const& row : before)
        if (!holds(now, row))
            row->notify(ListNotification::Deselected);
    for (auto const& row : now)
        if (!holds(before, row))
            row->notify(ListNotification::Selected);
    if (!now.empty())
        now.back()->notify(ListNotification::SelectionChanged);
}

void DesktopTableView::setReadableName(std::u16string_view name)
{
    if (widget())
        view_->setAccessibleName(ToQString(name));
}

void DesktopTableView::setSorted(ColumnTag column, bool isAscending)
{
    const Qt::SortOrder order = isAscending ? Qt::AscendingOrder : Qt::DescendingOrder;
    const int place = model_->placeOf(column);
    if (place < 0 || !widget())
        return;
    auto* const tree = qobject_cast<QTreeView*>(view_);
    if (!tree)
        return model_->sort(place, order);
    // The user may choose another column by its title.
    tree->header()->setSortIndicator(place, order);
    tree->setSortingEnabled(true);
}

Rect DesktopTableView::columnBounds(ListItem const& row, ColumnTag column) const
{
    if (!widget())
        return EmptyRect;
    const QRect place = view_->visualRect(model_->indexOf(&row, model_->placeOf(column)));
    return ToRect(place.translated(view_->viewport()->mapTo(widget(), QPoint())));
}

void DesktopTableView::editColumn(ListItem& row, ColumnTag column)
{
    const QModelIndex place = model_->indexOf(&row, model_->placeOf(column));
    if (!widget() || !(model_->flags(place) & Qt::ItemIsEditable))
        return;
    view_->setCurrentIndex(place);
    view_->edit(place);
}

bool DesktopTableView::isEditing() const
{
    return widget() && view_->indexWidget(view_->currentIndex()) != nullptr;
}

DesktopListView::DesktopListView(DesktopWindow* window, Rect const& frame, std::vector<ListColumn> columns)
    : DesktopTableView(window, frame, new Tree)
{
    QTreeView& tree = treeOf(view());
    const bool hasTitles =
        std::ranges::any_of(columns, [](auto const& each) { return !each.title.isEmpty(); });
    tree.setHeaderHidden(!hasTitles);
    tree.setUniformRowHeights(true);
    const std::vector<ListColumn> shown = columns;
    setColumns(std::move(columns));
    for (std::size_t i = 0; i < shown.size(); ++i) {
        if (shown[i].width)
            tree.setColumnWidth(int(i), GrowWithLetters(shown[i].width));
        if (shown[i].isStretched) {
            tree.header()->setStretchLastSection(false);
            tree.header()->setSectionResizeMode(int(i), QHeaderView::Stretch);
        }
        if (shown[i].isDrawn)
            tree.setItemDelegateForColumn(int(i), new DrawnColumn(&tree, shown[i]));
    }
    const auto tell = [this](QModelIndex const& index, ListNotification what) {
        const CountedRef<ListItem> row(model().rowAt(index));
        const CallbackScope scope;
        row->notify(what);
    };
    QObject::connect(&tree, &QTreeView::expanded, &model(),
                     [tell](QModelIndex const& index) { tell(index, ListNotification::Opened); });
    QObject::connect(&tree, &QTreeView::collapsed, &model(),
                     [tell](QModelIndex const& index) { tell(index, ListNotification::Closed); });
}

void DesktopListView::openItem(ListItem& row, bool isOpen)
{
    if (widget())
        treeOf(view()).setExpanded(model().indexOf(&row), isOpen);
}

bool DesktopListView::isOpen(ListItem const& row) const
{
    return widget() && treeOf(view()).isExpanded(model().indexOf(&row));
}

void DesktopListView::setDoubleClickAction(std::function<void(ListItem& row)> action)
{
    QObject::connect(&view(), &QAbstractItemView::activated, &model(),
                     [this, action = std::move(action)](QModelIndex const& index) {
                         const CountedRef<ListItem> row(model().rowAt(index));
                         const CallbackScope scope;
                         const auto copy = action;
                         copy(*row);
                     });
}

DesktopColumnView::DesktopColumnView(DesktopWindow* window, Rect const& frame)
    : DesktopTableView(window, frame, new Columns)
{
    setColumns({{}});
}

std::vector<ListItem*> DesktopColumnView::selectionPath() const
{
    std::vector<ListItem*> path;
    const std::vector<ListItem*> selected = selection();
    for (ListItem* row = selected.empty() ? nullptr : selected.front(); row && row->parent();
         row = row->parent())
        path.insert(path.begin(), row);
    return path;
}

void DesktopColumnView::setSelectionPath(std::span<ListItem* const> path)
{
    for (ListItem* const row : path)
        selectRow(row);
    if (path.empty())
        selectRow(nullptr);
    // The columns before the last have selections of their own.
    for (auto* const column : view().findChildren<QAbstractItemView*>())
        for (ListItem* const row : path)
            if (const QModelIndex index = model().indexOf(row);
                row != path.back() && column->model() == &model() && column->rootIndex() == index.parent())
                column->selectionModel()->select(index, QItemSelectionModel::ClearAndSelect);
}
