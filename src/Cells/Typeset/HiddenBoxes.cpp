#include "Cells/Typeset/HiddenBoxes.h"

#include "Boxes/Box.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/PlainLooks.h"
#include "Options/CellStyle.h"
#include "Options/Place.h"
#include "Options/StyleOptionNumbers.h"

namespace {

bool isHidden(Box const& box)
{
    if (!box.is(BoxTypeNumber::StyleBox))
        return false;
    if (box.cstyle)
        return AreWordsHidden(box.cstyle, Place::current().notebook);
    // Before it was laid out only its own options tell.
    sCellStyle const* const style = box.ownOptions();
    return style && !GetCellStyleBool(style, CellStyleCommand::ShowContents);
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
    if (!FindOuterBox(root, 0, root.nChars, isHidden))
        return nullptr;
    BoxSlot shown = root.clone();
    takeOut(shown);
    return shown;
}
