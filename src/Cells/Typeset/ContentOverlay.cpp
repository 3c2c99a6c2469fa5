#include "Cells/Typeset/ContentOverlay.h"

#include "Cells/CellRecord.h"
#include "Cells/InlineCell.h"
#include "Notebook/Notebook.h"

static ContentOverlay* current = nullptr;

ContentOverlay::ContentOverlay(cellRecord& cell, Draw draw) : cell(cell), draw(std::move(draw))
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
    if (cell)
        cell->notebook().invalidate(*cell, {0, 0, cell->measures.width, cell->measures.height});
}

void ContentOverlay::drawOver(cellRecord const& cell, NGraphics& graphics)
{
    if (current && current->cell.get() == &cell)
        current->draw(graphics);
}
