// The part of a dialog that says in which notebook something is: this one, or another: two buttons, a field
// for the other's name, and a button to look for its file.
#pragma once

#include <string>

class DesktopControl;
class Notebook;
class ItemDialog;
class String;

class NotebookPicker
{
public:
    struct Items
    {
        int own, other, field, browse;
    };
    NotebookPicker(ItemDialog& dialog, Items const& items) : dialog(dialog), items(items) {}

    // The other one that was used last stays at hand in the same notebook, as for the lines of an index.
    void beginIn(Notebook const& from);
    void isUsedIn(Notebook const& from) const;
    void choose(String const& name);
    // Follows what the user has done with one of its items.
    void use(int item, Notebook const* from);
    bool isOther() const;
    // Of the other one, as it is typed.
    std::string name() const;

private:
    DesktopControl& item(int number) const;
    void browse(Notebook const& from);

    ItemDialog& dialog;
    const Items items;
};
