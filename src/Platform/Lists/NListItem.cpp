#include "Platform/Lists/NListItem.h"

#include "Platform/Lists/NListModel.h"

void NListItem::changed()
{
    if (model_)
        model_->rowChanged(*this);
}

void NListItem::setColumnText(ColumnTag tag, std::u16string_view text)
{
    columns_[tag].text = NString(text);
    changed();
}

NString NListItem::columnText(ColumnTag tag) const
{
    const auto column = columns_.find(tag);
    return column == columns_.end() ? NString() : column->second.text;
}

void NListItem::setColumnIcon(ColumnTag tag, FERef<MacIcon> icon)
{
    columns_[tag].icon = std::move(icon);
    changed();
}

MacIcon* NListItem::columnIcon(ColumnTag tag) const
{
    const auto column = columns_.find(tag);
    return column == columns_.end() ? nullptr : column->second.icon.get();
}

void NListItem::setColumnValue(ColumnTag tag, bool value)
{
    columns_[tag].value = value;
    changed();
}

bool NListItem::columnValue(ColumnTag tag) const
{
    const auto column = columns_.find(tag);
    return column != columns_.end() && column->second.value;
}

void NListItem::setContainer(bool isContainer)
{
    isContainer_ = isContainer;
    changed();
}

void NListItem::setSelectable(bool isSelectable)
{
    isSelectable_ = isSelectable;
    changed();
}

void NListItem::setEnabled(bool isEnabled)
{
    isEnabled_ = isEnabled;
    changed();
}

int NListItem::compareTo(NListItem const& other, ColumnTag tag) const
{
    return columnText(tag).compare(other.columnText(tag), false);
}
