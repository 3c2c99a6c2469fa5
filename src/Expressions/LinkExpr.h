// Expressions onto a link and off it.
#pragma once

#include "Expressions/ExprObject.h"

// Builds expressions of one head itself, straight from the link.
class SubExpressionConstructor
{
public:
    virtual ~SubExpressionConstructor() = default;

    virtual char const* headName() const = 0;
    // The link stands behind the head. Null leaves the expression to the ordinary reader, which then starts
    // again at the head.
    virtual ExprRef construct(SYLink* link, int argumentCount) = 0;
};

// The next expression; null when there is none or it is damaged, and the link's error says why.
ExprRef ReadExprFromLink(SYLink* link, SubExpressionConstructor* constructor = nullptr);
