// An argument of a primitive that is neither a coordinate nor a box: an array, a range, a transformation. It
// is kept as it is written; what it comes to follows the Dynamic in it.
#pragma once

#include "Expressions/ExprObject.h"

class Box;
struct FormatPass;

// In the layout of the box that has it. Null as long as only a kernel knows the value.
ExprRef EvaluateArgument(ExprObject const* written, Box& owner, FormatPass const& info);

class EvaluatedArgument
{
public:
    // Null where there is none.
    ExprObject const* written() const { return source.get(); }
    void setWritten(ExprRef expression);

    ExprObject const* value() const { return present.get(); }
    // Whether the value is another one.
    bool update(Box& owner, FormatPass const& info);

private:
    ExprRef source, present;
    bool isDynamic = false;
};
