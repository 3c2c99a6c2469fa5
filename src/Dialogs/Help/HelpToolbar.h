// The toolbar of a help browser: back and forward, the field in which entries are looked up, and the entries
// before and after the one that shows.
#pragma once

#include "Dialogs/Help/HelpBrowser.h"
#include "Notebook/View/MacNoteToolbar.h"

class MacControl;

class HelpToolbar final : public MacNoteToolbar
{
public:
    HelpToolbar(std::shared_ptr<HelpIndex const> index, Notebook& page);

    HelpBrowser& browser() const { return *owned; }
    MacControl* field() const;

    void update(Notebook& notebook) override;
    Choice takeChoice(MacView const& control, bool isReturn) override;

private:
    std::vector<std::string> defaultItems() const override;

    FERef<HelpBrowser> const owned;
};
