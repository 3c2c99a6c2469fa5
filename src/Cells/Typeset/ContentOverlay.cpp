#include "Cells/Typeset/ContentOverlay.h"

#include "Cells/Cell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

static ContentOverlay* current = nullptr;

ContentOverlay::ContentOverlay(Cell& cell, Draw draw) : cell(cell), draw(std::move(draw))
{
    current = this;
}

ContentOverlay::~ContentOverlay()
{
    changed();
    if (current == this)
        current = nullptr;
}

void ContentOverlay::changed() const
{
    if (!cell)
        return;
    Cell& outermost = OutermostCell(*cell);
    outermost.notebook().invalidate(outermost, CellBounds(outermost));
}

void ContentOverlay::drawOver(Cell const& cell, Graphics& graphics)
{
    if (current && current->cell.get() == &cell)
        current->draw(graphics);
}
