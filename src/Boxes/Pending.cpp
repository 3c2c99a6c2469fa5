// So that tests link while these are still being built. Whoever lands one of them deletes it here.
#include "Boxes/FormatInfo.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/BoxSplit.h"
#include "Layout/Lines/LineWrapBox.h"

void LineWrapIfNeeded(BoxSlot&, FormatInfo*)
{}
void BoxSplit(BoxSlot& slot, int, int, BoxSlot replacement, CharacterRange& selected, UpdateInfo*,
              sCellStyle* style)
{
    slot = replacement ? std::move(replacement) : MakeEmptyOperand();
    selected = {slot->nChars, 0};
    FormatBox(slot, style);
}
BoxSlot BoxSplitLeft(BoxSlot, int, LineDEQueue&, BoxSlot replacement, SplitInfo const&)
{
    return replacement;
}
BoxSlot BoxSplitRight(BoxSlot, int, LineDEQueue&, BoxSlot replacement, bool, bool, SplitInfo const&)
{
    return replacement;
}
