#include "Boxes/Wrappers/TransparentBox.h"

#include "Boxes/FormatFrame.h"
#include "Boxes/Wrappers/Highlighting.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"

void TransparentBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    frame.formatChildren();
    takeMetrics(*child());
}

bool TransparentBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return DrawWithHighlight(*this, x, y, position, data);
}

bool TransparentBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                             EditReport* update)
{
    return ReplaceInParts(*this, left, right, replacement, selected, update);
}

BoxSlot TransparentBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                    int& shift, SplitOptions const& info)
{
    const bool isContent =
        left == type().charactersBefore && right == characterCount - type().charactersAfter;
    if (!isContent || replacement)
        return IsolationBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift,
                                         info);
    shift = -1;
    return nullptr;
}

CellStyle* StyleWithPermission(CellStyle* style, StyleOption option, Decision permission)
{
    const bool isGiven = permission != Decision::Automatic && permission != Decision::Inherited;
    return isGiven ? SetCellStyleBool(style, option, permission != Decision::False) : style;
}
