// The toolbar of a notebook's window. It shows the style and the alignment of what is selected, and changes
// them.
#pragma once

#include "Platform/Menus/DesktopToolbar.h"

class Notebook;

class NotebookToolbar : public DesktopToolbar
{
public:
    NotebookToolbar() : NotebookToolbar("notebook") {}

    // What the selection has by now.
    virtual void update(Notebook& notebook);
    enum class Choice
    {
        NotMine,
        Taken, // the keys go back to the cells
        IsTyping
    };
    // The user has used a control of the window, perhaps one of these.
    virtual Choice takeChoice(DesktopView const& control, bool isReturn);

protected:
    // One with further items, whose choice is kept by itself.
    explicit NotebookToolbar(std::string identifier);
    std::vector<std::string> defaultItems() const override;

private:
    void listStyles(Notebook& notebook);

    char const* shownStyle = nullptr;
    std::uint32_t stylesListed = 0; // the stamp of the notebook's styles
};
