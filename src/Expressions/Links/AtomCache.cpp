#include "Expressions/Links/AtomCache.h"

#include "Expressions/MakeExpr.h"

#include <algorithm>

ExprObject const* AtomCache::make(TokenKind kind, std::string_view text)
{
    if (!entries && held.size() >= worthwhile)
        entries = std::make_unique<std::array<Entry, 1 << (64 - indexShift)>>();
    if (kind == TokenKind::Symbol)
        return hold(MakeSymbolExpr(text));
    // Most bytes are the link text of their characters.
    const bool isLinkText = std::ranges::none_of(text, [](char c) { return c == '\\' || c == 0; });
    const std::span bytes(reinterpret_cast<std::uint8_t const*>(text.data()), text.size());
    return hold(isLinkText ? MakeStringExpr(text) : MakeStringExprFromBytes(bytes));
}
