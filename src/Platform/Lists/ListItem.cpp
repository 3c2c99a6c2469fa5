#include "Platform/Lists/ListItem.h"

#include "Platform/Lists/ListModel.h"

void ListItem::changed()
{
    if (model_)
        model_->rowChanged(*this);
}

void ListItem::setColumnText(ColumnTag tag, std::u16string_view text)
{
    columns_[tag].text = String(text);
    changed();
}

String ListItem::columnText(ColumnTag tag) const
{
    const auto column = columns_.find(tag);
    return column == columns_.end() ? String() : column->second.text;
}

void ListItem::setColumnIcon(ColumnTag tag, CountedRef<DesktopIcon> icon)
{
    columns_[tag].icon = std::move(icon);
    changed();
}

DesktopIcon* ListItem::columnIcon(ColumnTag tag) const
{
    const auto column = columns_.find(tag);
    return column == columns_.end() ? nullptr : column->second.icon.get();
}

void ListItem::setColumnValue(ColumnTag tag, bool value)
{
    columns_[tag].value = value;
    changed();
}

bool ListItem::columnValue(ColumnTag tag) const
{
    const auto column = columns_.find(tag);
    return column != columns_.end() && column->second.value;
}

void ListItem::setContainer(bool isContainer)
{
    isContainer_ = isContainer;
    changed();
}

void ListItem::setSelectable(bool isSelectable)
{
    isSelectable_ = isSelectable;
    changed();
}

void ListItem::setEnabled(bool isEnabled)
{
    isEnabled_ = isEnabled;
    changed();
}

int ListItem::compareTo(ListItem const& other, ColumnTag tag) const
{
    return columnText(tag).compare(other.columnText(tag), false);
}
