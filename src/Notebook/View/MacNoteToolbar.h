// The toolbar of a notebook's window. It shows the style and the alignment of what is selected, and changes
// them.
#pragma once

#include "Platform/Menus/MacToolbar.h"

class Notebook;

class MacNoteToolbar final : public MacToolbar
{
public:
    MacNoteToolbar();

    // What the selection has by now.
    void update(Notebook& notebook);
    // The user has chosen in one of its views; false when it is none of them.
    bool takeChoice(MacView const& control);

private:
    std::vector<std::string> defaultItems() const override;

    void listStyles(Notebook& notebook);

    char const* shownStyle = nullptr;
    std::uint32_t stylesListed = 0; // the stamp of the notebook's styles
};
