#include "Notebook/View/GroupOpeners.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/ControlInfo.h"
#include "Drawing/NGraphics.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>

// There is one mouse.
static LiveRef<cellRecord>& pressed()
{
    struct Pressed
    {
        LiveRef<cellRecord> cell;
    };
    static Everlasting<Pressed> only;
    return only->cell;
}

void NoteDrawGroupOpener(NGraphics& graphics, cellRecord const& cell)
{
    OpenerInfo info;
    info.bounds = cell.frame.opener;
    if (info.bounds.isEmpty())
        return;
    info.open = CellGroupState(cell) == GroupState::Open;
    info.pressed = pressed().get() == &cell;
    constexpr int generic = 2;
    info.genericRendering = GetCellStyleInt(cell.style(), CellStyleCommand::ControlsRendering) == generic;
    graphics.drawControl(info);
}

void SetPressedGroupOpener(cellRecord* cell)
{
    const LiveRef<cellRecord> before = std::exchange(pressed(), cell);
    if (before.get() == cell)
        return;
    for (cellRecord* const changed : {before.get(), cell})
        if (changed && changed->isLinked())
            changed->notebook().invalidate(*changed, changed->frame.opener);
}
