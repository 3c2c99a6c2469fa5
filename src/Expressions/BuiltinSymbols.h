// The symbols and constants that code names, made once and never released, so that they are compared by
// address. Their rows stand in resources/symbols.tsv, which gives each a constant: Symbol::Automatic.
#pragma once

#include "Expressions/BuiltinSymbolNames.h"
#include "Expressions/ExprObject.h"

// What the evaluator does with a call of the symbol, or with the symbol itself when it is a value.
enum class ExprSymbolClass : std::uint8_t
{
    None,     // a symbol without a row
    Value,    // nothing: it is a complete value
    Head,     // evaluates the arguments and keeps the head
    Held,     // leaves the whole expression as it is
    Answered, // answers it
    Kernel,   // never answers it: the name belongs to the kernel
    Reader    // is never asked: readers recognise the name in data, or write it there
};

struct BuiltinSymbolRow
{
    char const* name;
    ExprSymbolClass symbolClass;
};
extern BuiltinSymbolRow const BuiltinSymbolRows[BuiltinSymbolCount];

// Only the first call builds the table. Everything here that needs it calls this itself.
void InitBuiltinSymbols();

extern ExprObject const* BuiltinSymbolExprs[BuiltinSymbolCount];

inline ExprObject const* BuiltinSymbol(Symbol symbol)
{
    if (!BuiltinSymbolExprs[0]) [[unlikely]]
        InitBuiltinSymbols();
    return BuiltinSymbolExprs[int(symbol)];
}

ExprSymbolClass SymbolClass(ExprObject const* symbol);

inline bool operator==(ExprRef const& expression, Symbol symbol)
{
    return expression.get() == BuiltinSymbol(symbol);
}

// Constants that many share. The pairs are lists of two symbols, the strings are their own text.
struct BuiltinConstants
{
    ExprObject const* emptyList;
    ExprObject const* zeroReal;
    ExprObject const* slotOne;
    ExprObject const* black;
    ExprObject const *infinity, *minusInfinity;

    ExprObject const *leftTop, *leftBottom, *rightTop, *rightBottom, *leftCenter, *rightCenter;
    ExprObject const *centerTop, *centerBottom, *centerCenter;

    ExprObject const *emptyString, *newlineString, *ellipsisString;
    ExprObject const *outputString, *neutralString, *automaticString;
    ExprObject const *bitmapString, *compressedBitmapString, *macintoshSoundString;
    ExprObject const *waitString, *overlayString, *preemptiveString, *interruptString;
};
BuiltinConstants const& SharedExprs();
