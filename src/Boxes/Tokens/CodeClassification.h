// What a row of code is: a rule, an assignment, a call that opens a scope, the list of names in one.
#pragma once

#include "Boxes/Tokens/CodeStructureContext.h"
#include "Options/EvaluationContext.h"

#include <string_view>

class RowBox;

struct CodeClass
{
    CodeConstruct construct = CodeConstruct::Unclassified;
    FunctionInfo const* function = nullptr;
    // The children up to this one declare names, or the arguments up to this one; -1 for none.
    int declaringEnd = -1;
    bool declaresByArgument = false;
    bool isDelayed = true;
    bool countsItself = false; // the row is the first argument itself
    bool isScopingList = false;
    // An assignment so many rows further in is one in the place of an argument; -1 leaves it as it is.
    int assignmentDepth = -1;

    bool isOpen() const { return construct != CodeConstruct::Unclassified; }
};

CodeClass ClassifyCodeRow(RowBox const& row, CodeStructureContext* outer, EvaluationContext& context);

// Questions about the children of such rows.
bool IsIgnoredInCode(Box const& box); // space, comments and what the parser put in
bool IsRuleArrow(std::u16string_view token);
bool ContainsRuleArrow(Box const& box);
// x : pattern
bool IsNamedPattern(RowBox const& row);
// Neither space nor a row of several arguments.
bool IsSingleArgument(Box const& box);
Box const* FirstSignificantChild(Box const& row);
// An integral, or a sum or product, with limits.
bool IsIntegralWithLimits(Box const& box);
bool IsSumWithLimits(Box const& box);
