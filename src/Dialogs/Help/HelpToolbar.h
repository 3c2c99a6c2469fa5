// The toolbar of a help browser: back and forward, the field in which entries are looked up, and the entries
// before and after the one that shows.
#pragma once

#include "Dialogs/Help/HelpBrowser.h"
#include "Notebook/View/NotebookToolbar.h"

class DesktopControl;

class HelpToolbar final : public NotebookToolbar
{
public:
    HelpToolbar(std::shared_ptr<HelpIndex const> index, Notebook& page);

    HelpBrowser& browser() const { return *owned; }
    DesktopControl* field() const;

    void update(Notebook& notebook) override;
    Choice takeChoice(DesktopView const& control, bool isReturn) override;

private:
    std::vector<std::string> defaultItems() const override;

    CountedRef<HelpBrowser> const owned;
};
