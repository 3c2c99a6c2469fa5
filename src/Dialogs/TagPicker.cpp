#include "Dialogs/TagPicker.h"

#include "Platform/Dialogs/ItemDialog.h"

#include <algorithm>
#include <utility>

DesktopControl& TagPicker::item(int number) const
{
    return dialog.item(number);
}

void TagPicker::clear()
{
    item(items.without).setValue(1);
    item(items.field).setText({});
    item(items.list).setValue(0);
}

void TagPicker::choose(std::string const& tag)
{
    item(items.field).setText(String(tag));
    item(items.with).setValue(1);
}

void TagPicker::showTags(std::vector<std::string> tags)
{
    std::ranges::sort(tags);
    ShowTags(item(items.list), shown, std::move(tags));
}

void TagPicker::use(int used)
{
    if (used == items.with)
        return dialog.editItem(items.field);
    if (used == items.field) {
        item(items.list).setValue(0);
        item(items.with).setValue(1);
    } else if (used == items.list) {
        const int row = item(items.list).value();
        item(items.field).setText(item(items.list).item(row).text);
        item(row > 0 ? items.with : items.without).setValue(1);
    }
}

std::string TagPicker::tag() const
{
    return item(items.with).value() ? item(items.field).text().toLinkText() : std::string();
}

void ShowTags(DesktopControl& list, std::vector<std::string>& shown, std::vector<std::string> tags)
{
    if (std::exchange(shown, std::move(tags)) == shown)
        return;
    const int row = list.value();
    std::vector<ControlItem> rows;
    for (std::string const& tag : shown)
        rows.push_back({String(tag)});
    list.setItems(rows);
    list.setValue(std::min(row, int(shown.size())));
}
