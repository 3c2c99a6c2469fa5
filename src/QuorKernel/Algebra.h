// What is exact, or has letters, goes to the algebra whole; decimal numbers are calculated here.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/System/AlgebraProgram.h"
#include "QuorKernel/AlgebraProcess.h"

class Algebra
{
public:
    // Without it the kernel calculates with decimal numbers alone.
    bool isInstalled() const { return isThere; }
    // It answers one question at a time. What is shown without its answer is worked out again when it is
    // free.
    bool isFree() const;
    void start() { process.start(); }

    // With all that the algebra has to say about it. Null, and a message, where there is no answer.
    ExprRef valueOf(ExprObject const* expression);

    // The user has chosen one of the answers to a question.
    void choose(int number) { chosen = number; }

private:
    class Turn;
    ExprRef answerTo(ExprObject const* expression);
    ExprRef answerOfUser(ExprObject const* question);

    bool const isThere = IsAlgebraInstalled();
    AlgebraProcess process;
    int chosen = 0;
    bool isAsked = false;
};

// Refuses to assume what is no condition: all that is calculated afterwards would be refused.
void ExamineAssumption(ExprObject const* name, ExprObject const* value);
// Whether a condition holds, where $Assumptions tell: 2 R < R does not for R > 0. The condition itself
// elsewhere.
ExprRef WithAssumptions(ExprRef const& condition);
