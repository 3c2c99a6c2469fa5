// The part of a dialog that names a cell by one of its tags, or none: two buttons, a field, and a list to
// choose from.
#pragma once

#include <string>
#include <vector>

class DesktopControl;
class ItemDialog;

class TagPicker
{
public:
    struct Items
    {
        int without, with, field, list;
    };
    TagPicker(ItemDialog& dialog, Items const& items) : dialog(dialog), items(items) {}

    void clear();
    void choose(std::string const& tag);
    void showTags(std::vector<std::string> tags);
    // Follows what the user has done with one of its items.
    void use(int item);
    // As link text; empty where none is wanted.
    std::string tag() const;

private:
    DesktopControl& item(int number) const;

    ItemDialog& dialog;
    const Items items;
    std::vector<std::string> shown;
};

// Fills a list where the tags are others than it shows. The chosen row stays, as long as there are so many.
void ShowTags(DesktopControl& list, std::vector<std::string>& shown, std::vector<std::string> tags);
