// The help browser: a notebook's window that shows pages of the documentation, with the index in columns
// above them and a toolbar in which people look things up.
#pragma once

#include "Dialogs/Help/HelpColumns.h"
#include "Foundation/LiveRef.h"

#include <optional>
#include <string>
#include <string_view>

class HelpToolbar;
class DesktopWindow;
class Notebook;

class HelpBrowser final : public CountedObject
{
public:
    // Null, after a message, without documentation. The window is hidden until the browser comes forward.
    static HelpBrowser* make();
    // In that notebook's window; without one the first that is open. Null when there is none.
    static HelpBrowser* find(Notebook const* notebook = nullptr);
    static void closeAll();

    Notebook* notebook() const;
    HelpColumns& columns() const { return *shownColumns; }
    HelpIndex const& helpIndex() const { return *index; }
    void bringForward();

    // Shows the page of what is found for the text. A top category, by its name, is searched first. False,
    // after a message, when there is none.
    bool lookUp(std::string_view category, std::string_view text);
    // Shows where it stands, and leaves the page.
    void chooseWhileTyping(std::string_view text);
    bool showEntry(int entry);
    // Unless one shows already.
    bool showFirstPage();
    void showEntryBeside(bool isForward);

    // The page that the link stands for in the history of a browser's notebook.
    static bool showLink(Notebook& notebook, std::string const& link);

    // After options have changed.
    void placeColumns();

    // For the toolbar, which owns it.
    HelpBrowser(std::shared_ptr<HelpIndex const> index, Notebook& page, HelpToolbar& tools);
    ~HelpBrowser() override;

private:
    int findEntry(std::string_view category, std::string_view text) const;
    bool showPage(int entry);

    std::shared_ptr<HelpIndex const> const index;
    LiveRef<Notebook> const page;
    HelpToolbar& tools;
    CountedRef<HelpColumns> const shownColumns;
    std::optional<bool> areColumnsShown; // as the user's options said last
};

bool OpenHelpBrowser(std::string_view text = {}, bool alwaysNew = false);
void InitHelpBrowser();
