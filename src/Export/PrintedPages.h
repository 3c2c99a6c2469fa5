// A notebook on paper: a copy of it that is divided into pages, with what stands around the text of each.
//
//     PrintedPages pages(notebook, PrintedPart::All);
//     for (PrintedSheet const& sheet : pages.sheets())
//         pages.draw(graphics, sheet);
#pragma once

#include "Export/PageHeaders.h"
#include "Export/PaperDisplay.h"
#include "Platform/Printing/PrintJob.h"

#include <optional>
#include <vector>

class Graphics;
struct PDFLink;
struct CellStyle;

enum class PrintedPart
{
    All,
    Selection // the selected cells
};

struct PrintedSheet
{
    int page = 1;   // counted from 1
    int column = 0; // of those side by side, on which a wide page comes
};

// The smallest that holds the notebook's own pages, with room for what is printed beside them.
Rect PaperFor(CellStyle const* notebookStyle);

class PrintedPages
{
public:
    // The notebook stays as it is. Without any sheets, the user has stopped it or there is nothing to print.
    // Pages lie or stand as the paper does that the user has chosen for them, and may have other margins.
    PrintedPages(Notebook& notebook, PrintedPart part, Point chosenPaper = {},
                 std::optional<Rect> const& chosenMargins = {});

    int pageCount() const { return int(pages.size()); }
    // Of the first page and the last one.
    PageRange numbers() const;
    // All without a range; none for numbers that no page has.
    std::vector<PrintedSheet> sheets(std::vector<PageRange> const& ranges = {}) const;
    // Their numbers, for each cell of the notebook; none where there are no pages.
    std::vector<int> pagesOfCells() const;
    // The number of the first of them that has something wider than the paper; 0 for none.
    int firstCutPage(std::vector<PrintedSheet> const& sheets) const;
    // That they ask for.
    Point paper() const;
    // In the middle of the paper that there is, and smaller where that has less room.
    void draw(Graphics& graphics, PrintedSheet const& sheet, Point given);

    // Those that lead to the web, or to cells on the sheets. Drawn on such paper, they lie on their words.
    std::vector<PDFLink> links(std::vector<PrintedSheet> const& sheets, Point given) const;

private:
    // What of a cell is on one page, and where on it.
    struct Piece
    {
        Cell* cell;
        FixCoord from, to; // in the cell
        FixCoord top;      // from the top margin
    };
    using Page = std::vector<Piece>;

    bool layOut();
    void divide();
    FixCoord widthOf(Page const& page) const;
    int columnsOf(Page const& page) const;
    void drawPieces(Graphics& graphics, PrintedSheet const& sheet) const;

    LiveOwner<Notebook> const copy;
    std::optional<PaperDisplay> display;
    TextAreas areas;
    double scale = 1;    // of the text on its way to paper
    Point textSize = {}; // before that
    std::vector<Page> pages;
    std::optional<PrintedHeadersAndFooters> headers;
};
