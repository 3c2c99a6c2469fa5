// The pages that someone has followed links through in one window. Each comes back as it was left: the place,
// the selected cell, and which groups were open.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"

#include <string>
#include <vector>

class Notebook;

// For notebooks whose pages are no files of their own: shows one again by its link.
void SetLinkedPages(bool (*show)(Notebook& notebook, std::string const& link));

// The next page in the same window. Options that WindowPersistentStyles names stay as they are, and so does a
// style sheet in whose place the file has none.
[[nodiscard]] bool ReadNextFile(LiveRef<Notebook> notebook, std::string const& path);

class PageHistory
{
public:
    // With the page that shows.
    explicit PageHistory(Notebook& notebook);

    // Follows a link to another file, which takes the place of the page in the same window. False when it
    // can't be read, or the user keeps what was changed here.
    bool visit(std::string const& file, std::string const& link);
    // When the notebook shows another file by now, that becomes a page; those that were ahead are forgotten.
    void advance(std::string const& link);
    // The link has brought another page, whatever file that is from.
    void addPage(std::string const& link);
    // From the files as they are by now.
    bool showAgain();
    // What the page looks like now; a link takes the place of the one it has.
    void recordPlace(std::string const* link = nullptr);
    // False, with the same page shown, when there are not so many, the file has gone, or the user keeps what
    // was changed here.
    bool goBack(int pages) { return move(-pages); }
    bool goForward(int pages) { return move(pages); }

    // One page, and no link has led to it.
    bool isFresh() const { return pages.size() == 1 && pages.front().link.empty(); }

    // Rules from a page's distance to its title, or to its file, the nearest page first.
    ExprRef backList(bool asFiles) const { return list(-1, asFiles); }
    ExprRef forwardList(bool asFiles) const { return list(1, asFiles); }
    // All pages, the newest first, in the styles of menus, with what goes to them: the place in the list, or
    // the command.
    ExprRef menuList(bool asNumbers) const;
    ExprRef currentLink() const;
    // A string that a kernel gives the page; anything else takes it away.
    void setLink(ExprObject const* link);

private:
    struct Page
    {
        std::string file, title, link;
        int selectedCell = -1;
        ExprRef taggingRules;
        std::vector<std::pair<std::int64_t, bool>> groups; // the cellID of each head, and whether it was open
    };
    bool move(int distance);
    bool show(Page const& page);
    Page describe(std::string const& link) const;
    void restore(Page const& page);
    ExprRef list(int step, bool asFiles) const;

    Notebook& notebook;
    std::vector<Page> pages;
    int current = 0;
    ExprRef givenLink;
};
