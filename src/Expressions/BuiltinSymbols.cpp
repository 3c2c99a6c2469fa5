#include "Expressions/BuiltinSymbols.h"

#include "Containers/Map.h"
#include "Expressions/MakeExpr.h"

ExprObject const* BuiltinSymbolExprs[BuiltinSymbolCount];

namespace {

Map<ExprObject const*, ExprSymbolClass> symbolClasses(ExprSymbolClass::None);

}

void InitBuiltinSymbols()
{
    if (BuiltinSymbolExprs[0])
        return;
    for (int i = 0; i < BuiltinSymbolCount; ++i) {
        BuiltinSymbolExprs[i] = MakeSymbolExpr(BuiltinSymbolRows[i].name).detach();
        symbolClasses.put(BuiltinSymbolExprs[i], BuiltinSymbolRows[i].symbolClass, false);
    }
}

ExprSymbolClass SymbolClass(ExprObject const* symbol)
{
    InitBuiltinSymbols();
    return symbolClasses.get(symbol);
}

BuiltinConstants const& SharedExprs()
{
    const auto pair = [](Symbol first, Symbol second) { return MakeListExpr(first, second); };
    static BuiltinConstants const constants = {
        .emptyList = MakeListExpr().detach(),
        .zeroReal = MakeRealExpr(0).detach(),
        .slotOne = MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1)).detach(),
        .black = MakeFunctionExpr(Symbol::GrayLevel, MakeIntegerExpr(0)).detach(),
        .infinity = MakeFunctionExpr(Symbol::DirectedInfinity, MakeIntegerExpr(1)).detach(),
        .minusInfinity = MakeFunctionExpr(Symbol::DirectedInfinity, MakeIntegerExpr(-1)).detach(),
        .leftTop = pair(Symbol::Left, Symbol::Top).detach(),
        .leftBottom = pair(Symbol::Left, Symbol::Bottom).detach(),
        .rightTop = pair(Symbol::Right, Symbol::Top).detach(),
        .rightBottom = pair(Symbol::Right, Symbol::Bottom).detach(),
        .leftCenter = pair(Symbol::Left, Symbol::Center).detach(),
        .rightCenter = pair(Symbol::Right, Symbol::Center).detach(),
        .centerTop = pair(Symbol::Center, Symbol::Top).detach(),
        .centerBottom = pair(Symbol::Center, Symbol::Bottom).detach(),
        .centerCenter = pair(Symbol::Center, Symbol::Center).detach(),
        .emptyString = MakeStringExpr("").detach(),
        .newlineString = MakeStringExpr("\n").detach(),
        .ellipsisString = MakeStringExpr("\\:2026").detach(),
        .outputString = MakeStringExpr("Output").detach(),
        .neutralString = MakeStringExpr("Neutral").detach(),
        .automaticString = MakeStringExpr("Automatic").detach(),
        .bitmapString = MakeStringExpr("Bitmap").detach(),
        .compressedBitmapString = MakeStringExpr("CompressedBitmap").detach(),
        .macintoshSoundString = MakeStringExpr("MacintoshSound").detach(),
        .waitString = MakeStringExpr("Wait").detach(),
        .overlayString = MakeStringExpr("Overlay").detach(),
        .preemptiveString = MakeStringExpr("Preemptive").detach(),
        .interruptString = MakeStringExpr("Interrupt").detach(),
    };
    return constants;
}
