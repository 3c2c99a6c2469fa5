#include "Boxes/Wrappers/TransparentBox.h"

#include "Boxes/FormatFrame.h"
#include "Boxes/Wrappers/Highlighting.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"

void TransparentBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    frame.formatChildren();
    takeMetrics(*child());
}

bool TransparentBox::drawFunc(int x, int y, int position, DrawData& data)
{
    return DrawWithHighlight(*this, x, y, position, data);
}

bool TransparentBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                             UpdateInfo* update)
{
    return ReplaceInParts(*this, left, right, replacement, selected, update);
}

BoxSlot TransparentBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                             BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const bool isContent = left == type().charactersBefore && right == nChars - type().charactersAfter;
    if (!isContent || replacement)
        return IsolationBox::boxSplitLeftAndRight(std::move(self), left, right, line, std::move(replacement),
                                                  shift, info);
    shift = -1;
    return nullptr;
}

sCellStyle* StyleWithPermission(sCellStyle* style, CellStyleCommand option, int permission)
{
    const bool isGiven = permission != OptionCode::AutomaticState && permission != OptionCode::Inherited;
    return isGiven ? SetCellStyleBool(style, option, permission != OptionCode::False) : style;
}
