// Lists and trees of rows in columns, and a row of lists in which each shows what the one before has
// selected.
#pragma once

#include "Platform/DesktopView.h"
#include "Platform/Lists/ListItem.h"

#include <functional>
#include <span>

class ListModel;
class QAbstractItemView;

struct ListColumn
{
    ColumnTag tag = ListColumnTag;
    String title{};
    int width = 0;            // in points; 0 for as wide as the texts
    bool isStretched = false; // takes the room that others leave
    bool isEditable = false;
    bool isCheckBox = false;
    bool isDrawn = false; // by the rows themselves
    int rowHeight = 0;    // which these need, in points
};

// What both have in common. Rows count from 1; without a parent they are the outermost ones.
class DesktopTableView : public DesktopView
{
public:
    ~DesktopTableView() override;

    void addItem(CountedRef<ListItem> row, ListItem* parent = nullptr);
    void addItems(std::span<const CountedRef<ListItem>> rows, ListItem* parent = nullptr);
    void removeItem(ListItem& row);
    void removeAll();
    int count() const;
    ListItem* itemAt(int index) const;

    // What the program selects is told to no row.
    void selectRow(ListItem* row);
    std::vector<ListItem*> selection() const;

    // For screen readers.
    void setReadableName(std::u16string_view name);
    void setSorted(ColumnTag column, bool isAscending = true);
    // In the view's coordinates, as far as it shows.
    Rect columnBounds(ListItem const& row, ColumnTag column) const;
    // Lets the user change the text there.
    void editColumn(ListItem& row, ColumnTag column);
    bool isEditing() const;

protected:
    DesktopTableView(DesktopWindow* window, Rect const& frame, QAbstractItemView* view);
    void setColumns(std::vector<ListColumn> columns);
    QAbstractItemView& view() const { return *view_; }
    ListModel& model() const { return *model_; }

private:
    void selectionChanged();

    QAbstractItemView* const view_;
    const std::unique_ptr<ListModel> model_;
    std::vector<CountedRef<ListItem>> selected_;
    bool isSelecting_ = false;
};

class DesktopListView final : public DesktopTableView
{
public:
    DesktopListView(DesktopWindow* window, Rect const& frame, std::vector<ListColumn> columns = {{}});

    void openItem(ListItem& row, bool isOpen = true);
    bool isOpen(ListItem const& row) const;
    // Called when a row is clicked twice, or Return is pressed on it.
    void setDoubleClickAction(std::function<void(ListItem& row)> action);
};

class DesktopColumnView final : public DesktopTableView
{
public:
    DesktopColumnView(DesktopWindow* window, Rect const& frame);

    // From the outermost row to the selected one.
    std::vector<ListItem*> selectionPath() const;
    void setSelectionPath(std::span<ListItem* const> path);
};
