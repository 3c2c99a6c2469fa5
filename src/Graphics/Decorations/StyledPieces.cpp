#include "Graphics/Decorations/StyledPieces.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Expressions/MakeExpr.h"
#include "Options/Values/OptionStyles.h"

ExprObject const* SettledOption(FullFormPlusCache const& option)
{
    ExprObject const* const value = option.display();
    return value->isCallOf("FrontEndValueCache") && value->length() > 1 ? value->part(2) : value;
}

BoxSlot StyledPieces(std::span<ExprRef const> pieces, FullFormPlusCache const& defaults,
                     FullFormPlusCache const& own, int index)
{
    if (pieces.empty())
        return nullptr;
    BoxSlot box = BoxFromBoxExpr(MakeListExpr(pieces).get(), BoxContext::Graphics2D);
    for (FullFormPlusCache const* const option : {&own, &defaults})
        if (box)
            box = MakeStyleBox(std::move(box), StyleFromOptionCache(option, nullptr, nullptr, index));
    return box;
}

BoxSlot ListOfPieces(std::vector<BoxSlot> pieces)
{
    std::erase_if(pieces, [](BoxSlot const& piece) { return !piece; });
    return pieces.empty() ? nullptr : CreateBox(BoxTypeNumber::ListBox, pieces);
}
