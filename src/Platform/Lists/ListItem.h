// A row of a list, with rows below it when it is a container.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/String.h"
#include "Platform/Menus/DesktopIcon.h"

#include <map>
#include <vector>

struct ExchangedItem;
class Graphics;
class ListModel;

// Names a column in all rows and views.
using ColumnTag = std::uint32_t;
constexpr ColumnTag ListColumnTag = 0x4C697374;

enum class ListNotification
{
    Selected,
    Deselected,
    Opened, // a container that has no rows yet may add them now
    Closed,
    SelectionChanged // of the whole view; told to the last row of the selection
};

class ListItem : public CountedObject
{
public:
    ListItem() = default;
    explicit ListItem(std::u16string_view text) { setColumnText(ListColumnTag, text); }

    void setColumnText(ColumnTag tag, std::u16string_view text);
    String columnText(ColumnTag tag) const;
    void setColumnIcon(ColumnTag tag, CountedRef<DesktopIcon> icon);
    DesktopIcon* columnIcon(ColumnTag tag) const;
    // Of a column of check boxes.
    void setColumnValue(ColumnTag tag, bool value);
    bool columnValue(ColumnTag tag) const;

    void setContainer(bool isContainer);
    bool isContainer() const { return isContainer_ || !rows_.empty(); }
    void setSelectable(bool isSelectable);
    bool isSelectable() const { return isSelectable_; }
    void setEnabled(bool isEnabled);
    bool isEnabled() const { return isEnabled_; }

    ListItem* parent() const { return parent_; }
    std::vector<CountedRef<ListItem>> const& rows() const { return rows_; }

    // Only what the user does is told.
    virtual void notify(ListNotification) {}
    // The user has changed a text or a check box; false puts the old one back.
    virtual bool columnEdited(ColumnTag, std::u16string_view /*text*/, bool /*value*/) { return false; }
    // In a column that can be edited: whether this row's text can, and what the user then finds there.
    virtual bool isEditable(ColumnTag) const { return true; }
    virtual String textToEdit(ColumnTag tag) const { return columnText(tag); }
    // In a column that the rows draw: the area begins at the origin.
    struct DrawnState
    {
        bool isSelected = false, isPressed = false;
    };
    virtual void drawColumn(ColumnTag, Graphics& /*graphics*/, Rect const& /*area*/, DrawnState) {}
    // The mouse was pressed and released there, or Return pressed on the row in place of that.
    virtual void columnClicked(ColumnTag) {}
    // Below, at or above 0; by itself by the texts.
    virtual int compareTo(ListItem const& other, ColumnTag tag) const;
    // Fills what a drag of the row carries; false when it cannot be dragged.
    virtual bool getExchangeFormats(ExchangedItem&) { return false; }

private:
    friend class ListModel;

    struct Column
    {
        String text;
        CountedRef<DesktopIcon> icon;
        bool value = false;
    };
    void changed();

    std::map<ColumnTag, Column> columns_;
    std::vector<CountedRef<ListItem>> rows_;
    ListItem* parent_ = nullptr;
    ListModel* model_ = nullptr;
    bool isContainer_ = false, isSelectable_ = true, isEnabled_ = true;
};
