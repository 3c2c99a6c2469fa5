// Paper in the place of a window: on which page each cell of a copied notebook is.
#pragma once

#include "Notebook/View/PageBreaks.h"
#include "Notebook/WindowlessDisplay.h"

class PaperDisplay final : public WindowlessDisplay
{
public:
    using WindowlessDisplay::WindowlessDisplay;

    PageBreaks breaks;
    PaperPlace drawn; // the page that headers and footers stand on

private:
    bool isPaper() const override { return true; }
    PaperPlace placeOnPaper(Cell const& cell) const override
    {
        PaperPlace place = drawn;
        if (!cell.isLinked())
            return place;
        place.page = breaks.pageOf(cell);
        place.firstCell = nullptr;
        return place;
    }
};
