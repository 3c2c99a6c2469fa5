// The option Initialization of dynamic boxes: code that each kernel runs once for a box, as soon as it may.
#pragma once

#include <optional>

class EvaluationContext;
class ExprObject;

class CodePerKernel
{
public:
    // For each layout of the box: the answer comes between two of them, and the next one notes it.
    void run(EvaluationContext& context, ExprObject const* code, bool isAwaited = true);

private:
    std::optional<int> doneIn; // the kernel; 0 when it took none
};

// What None, Null and {} are not.
bool IsGivenCode(ExprObject const* code);
