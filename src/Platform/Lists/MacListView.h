// Lists and trees of rows in columns, and a row of lists in which each shows what the one before has
// selected.
#pragma once

#include "Platform/Lists/NListItem.h"
#include "Platform/MacView.h"

#include <functional>
#include <span>

class NListModel;
class QAbstractItemView;

struct ListColumn
{
    ColumnTag tag = ListColumnTag;
    NString title{};
    int width = 0;            // in points; 0 for as wide as the texts
    bool isStretched = false; // takes the room that others leave
    bool isEditable = false;
    bool isCheckBox = false;
    bool isDrawn = false; // by the rows themselves
    int rowHeight = 0;    // which these need, in points
};

// What both have in common. Rows count from 1; without a parent they are the outermost ones.
class MacTableView : public MacView
{
public:
    ~MacTableView() override;

    void addItem(FERef<NListItem> row, NListItem* parent = nullptr);
    void addItems(std::span<const FERef<NListItem>> rows, NListItem* parent = nullptr);
    void removeItem(NListItem& row);
    void removeAll();
    int count() const;
    NListItem* itemAt(int index) const;

    // What the program selects is told to no row.
    void selectRow(NListItem* row);
    std::vector<NListItem*> selection() const;

    // For screen readers.
    void setReadableName(std::u16string_view name);
    void setSorted(ColumnTag column, bool isAscending = true);
    // In the view's coordinates, as far as it shows.
    NRect columnBounds(NListItem const& row, ColumnTag column) const;
    // Lets the user change the text there.
    void editColumn(NListItem& row, ColumnTag column);
    bool isEditing() const;

protected:
    MacTableView(MacWindow* window, NRect const& frame, QAbstractItemView* view);
    void setColumns(std::vector<ListColumn> columns);
    QAbstractItemView& view() const { return *view_; }
    NListModel& model() const { return *model_; }

private:
    void selectionChanged();

    QAbstractItemView* const view_;
    const std::unique_ptr<NListModel> model_;
    std::vector<FERef<NListItem>> selected_;
    bool isSelecting_ = false;
};

class MacListView final : public MacTableView
{
public:
    MacListView(MacWindow* window, NRect const& frame, std::vector<ListColumn> columns = {{}});

    void openItem(NListItem& row, bool isOpen = true);
    bool isOpen(NListItem const& row) const;
    // Called when a row is clicked twice, or Return is pressed on it.
    void setDoubleClickAction(std::function<void(NListItem& row)> action);
};

class MacBrowserView final : public MacTableView
{
public:
    MacBrowserView(MacWindow* window, NRect const& frame);

    // From the outermost row to the selected one.
    std::vector<NListItem*> selectionPath() const;
    void setSelectionPath(std::span<NListItem* const> path);
};
