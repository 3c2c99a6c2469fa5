// What the readers of markup share.
#pragma once

#include "Expressions/MakeExpr.h"

#include <span>
#include <vector>

// What can't be read is refused whole: half a formula would say something else.
struct UnreadMarkup
{};

// One level of the source; too many are refused.
class MarkupLevel
{
public:
    MarkupLevel()
    {
        constexpr int most = 200;
        if (depth >= most)
            throw UnreadMarkup();
        ++depth;
    }
    ~MarkupLevel() { --depth; }
    MarkupLevel(MarkupLevel const&) = delete;

private:
    static inline int depth = 0;
};

inline ExprRef RowOfBoxes(std::vector<ExprRef> boxes)
{
    if (boxes.size() == 1)
        return boxes[0];
    return boxes.empty() ? MakeStringExpr("") : MakeFunctionExpr("RowBox", MakeListExpr(std::span(boxes)));
}

// Two lines that mean their binomial coefficient, not a vector.
inline ExprRef BoxesOfBinomial(ExprRef const& above, ExprRef const& below)
{
    return MakeFunctionExpr(
        "TagBox", MakeFunctionExpr("GridBox", MakeListExpr(MakeListExpr(above), MakeListExpr(below))),
        MakeStringExpr("Binomial"));
}
