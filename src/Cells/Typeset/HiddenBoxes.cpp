#include "Cells/Typeset/HiddenBoxes.h"

#include "Boxes/Box.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

bool isHidden(Box const& box)
{
    // Before it was laid out only its own options tell.
    CellStyle const* const style = box.resolvedStyle ? box.resolvedStyle : box.ownOptions();
    return box.is(BoxTypeNumber::StyleBox) && style && AreWordsHidden(style);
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

bool AreWordsHidden(CellStyle const* style)
{
    return !GetCellStyleBool(style, StyleOption::ShowContents);
}

BoxSlot WithoutHiddenBoxes(Box const& root)
{
    if (!FindOuterBox(root, 0, root.characterCount, isHidden))
        return nullptr;
    BoxSlot shown = root.clone();
    takeOut(shown);
    return shown;
}
