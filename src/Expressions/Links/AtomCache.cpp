#include "Expressions/Links/AtomCache.h"

#include "Expressions/MakeExpr.h"

#include <algorithm>

AtomCache::~AtomCache()
{
    if (entries)
        for (Entry const& entry : *entries)
            ReleaseExpr(entry.part.expression);
}

AtomCache::Part AtomCache::make(TokenKind kind, std::string_view text)
{
    if (!entries && ++made == worthwhile)
        entries = std::make_unique<std::array<Entry, 1 << (64 - indexShift)>>();
    if (kind == TokenKind::Symbol)
        return FunctionBatch::partOf(MakeSymbolExpr(text));
    // Most bytes are the link text of their characters.
    const bool isLinkText = std::ranges::none_of(text, [](char c) { return c == '\\' || c == 0; });
    const std::span bytes(reinterpret_cast<std::uint8_t const*>(text.data()), text.size());
    return FunctionBatch::partOf(isLinkText ? MakeStringExpr(text) : MakeStringExprFromBytes(bytes));
}

void AtomCache::replace(Entry& entry, Key const& key, std::string_view text)
{
    const Part part = make(TokenKind(key.kindAndLength >> 8), text);
    ReleaseExpr(entry.part.expression);
    entry = {key, part};
}
