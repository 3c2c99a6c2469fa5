// Containers of expressions.
#pragma once

#include "Containers/Array.h"
#include "Expressions/ExprObject.h"

template <>
struct ReferenceHandle<ExprObject const>
{
    using Type = ExprRef;
};

// Elements whose two low bits hold a tag of their owner; an element is never a tag alone.
struct ExprPolicy : ElementDefaults<ExprObject const*>
{
    using Owned = ExprRef;
    static constexpr bool owns = true;

    static ExprObject const* untagged(ExprObject const* element)
    {
        return reinterpret_cast<ExprObject const*>(reinterpret_cast<std::uintptr_t>(element) &
                                                   ~std::uintptr_t(3));
    }
    static ExprObject const* store(ExprObject const* element)
    {
        RetainExpr(untagged(element));
        return element;
    }
    static void release(ExprObject const*& element) { ReleaseExpr(untagged(element)); }
    static ExprObject const* take(ExprRef element) { return element.detach(); }
    static ExprRef give(ExprObject const*& element) { return ExprRef::adopt(untagged(element)); }

    static bool equal(ExprObject const* a, ExprObject const* b) { return untagged(a) == untagged(b); }
    static std::uint32_t hash(ExprObject const* element)
    {
        return HashWord(reinterpret_cast<std::uintptr_t>(untagged(element)));
    }
};

using ExprArray = Array<ExprObject const*, ExprPolicy>;
