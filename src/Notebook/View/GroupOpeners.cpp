#include "Notebook/View/GroupOpeners.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/ControlInfo.h"
#include "Drawing/Graphics.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>

// There is one mouse.
static LiveRef<Cell>& pressed()
{
    struct Pressed
    {
        LiveRef<Cell> cell;
    };
    static Everlasting<Pressed> only;
    return only->cell;
}

void DrawGroupOpener(Graphics& graphics, Cell const& cell)
{
    OpenerInfo info;
    info.bounds = cell.frame.opener;
    if (info.bounds.isEmpty())
        return;
    info.open = CellGroupState(cell) == GroupState::Open;
    info.pressed = pressed().get() == &cell;
    info.genericRendering = GetCellStyleKeyword<ControlsRendering>(
                                cell.style(), StyleOption::ControlsRendering) == ControlsRendering::Generic;
    graphics.drawControl(info);
}

void SetPressedGroupOpener(Cell* cell)
{
    const LiveRef<Cell> before = std::exchange(pressed(), cell);
    if (before.get() == cell)
        return;
    for (Cell* const changed : {before.get(), cell})
        if (changed && changed->isLinked())
            changed->notebook().invalidate(*changed, changed->frame.opener);
}
