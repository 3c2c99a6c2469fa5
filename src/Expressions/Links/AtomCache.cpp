#include "Expressions/Links/AtomCache.h"

#include "Expressions/MakeExpr.h"

#include <algorithm>

ExprObject const* AtomCache::make(TokenKind kind, std::string_view text)
{
    if (!entries && held.size() >= worthwhile)
        entries = std::make_unique<Entries>();
    if (kind == TokenKind::Symbol)
        return hold(MakeSymbolExpr(text));
    // Most bytes are the link text of their characters.
    const bool isLinkText = std::ranges::none_of(text, [](char c) { return c == '\\' || c == 0; });
    const std::span bytes(reinterpret_cast<std::uint8_t const*>(text.data()), text.size());
    return hold(isLinkText ? MakeStringExpr(text) : MakeStringExprFromBytes(bytes));
}

void AtomCache::replace(Entry& entry, Key const& key, std::string_view text)
{
    const TokenKind kind = TokenKind(key.kindAndLength >> 8);
    entry = {key, make(kind, text)};
    if (kind == TokenKind::ByteString && text.size() == 1)
        entries->characters[std::uint8_t(text.front())] = entry.atom;
}
