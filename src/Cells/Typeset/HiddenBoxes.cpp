#include "Cells/Typeset/HiddenBoxes.h"

#include "Boxes/Box.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/CellLegibility.h"
#include "Options/CellStyle.h"
#include "Options/Place.h"
#include "Options/StyleOptionNumbers.h"

namespace {

bool isHidden(Box const& box)
{
    if (!box.is(BoxTypeNumber::StyleBox))
        return false;
    if (box.resolvedStyle)
        return AreWordsHidden(box.resolvedStyle, Place::current().notebook);
    // Before it was laid out only its own options tell.
    CellStyle const* const style = box.ownOptions();
    return style && !GetCellStyleBool(style, StyleOption::ShowContents);
}

void takeOut(BoxSlot& slot)
{
    if (isHidden(*slot)) {
        Box* const parent = slot->parent;
        slot = MakeEmptyOperand();
        slot->parent = parent;
        return;
    }
    for (BoxSlot& child : slot->children())
        if (child)
            takeOut(child);
}

}

BoxSlot WithoutHiddenBoxes(Box const& root)
{
    if (!FindOuterBox(root, 0, root.characterCount, isHidden))
        return nullptr;
    BoxSlot shown = root.clone();
    takeOut(shown);
    return shown;
}
