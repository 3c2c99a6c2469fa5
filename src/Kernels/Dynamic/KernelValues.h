// Values that only a kernel can work out: of dynamic boxes, controls and options. What shows them asks while
// it is laid out, which is a walk: the question is entered, and the old value stays. The answers come in
// between two layouts, so a layout never waits for a kernel.
#pragma once

#include "Controls/DynamicServices.h"
#include "Kernels/Kernel.h"
#include "Options/EvaluationContext.h"

class NumberedObject;

class KernelValues final : public DynamicServices
{
public:
    bool mayRun(EvaluationData& data, ExprObject const* expression) const override;
    ExprRef evaluateInKernel(EvaluationData& data, ExprObject const* expression) const override;
    ExprRef cellContext() const override;
};

// What a kernel has answered for one of the object's values, without what belongs to the modules around it.
// The last one names the choices among which the user has asked for it.
ExprRef ValueForObject(NumberedObject const& object, ObjectValueNumber valueNumber, ExprRef answer,
                       int chosenValues = 0);

// Answers what the cell has asked for and must have at once; true when it is to be laid out again.
bool AnswerQuestionsOf(Cell& cell);
// The same with all that it has asked for.
bool AnswerAllQuestionsOf(Cell& cell);
// What the user has set so far goes to the kernels. Whatever he does next comes after it.
void SendActs(Launch launch = Launch::IfNeeded);
// What the kernel is to evaluate for an act that has waited in that task: it finds what there was when the
// user asked for it.
ExprRef WithEarlierValues(ExprRef act, KernelTask const& task);
// The idle task for all others, such as those that came before there was a kernel.
void AnswerQuestions();

// The program knows the object's value by itself. It shows with what its cell asks of kernels meanwhile.
void ShowWithAnswers(int object);
// A value that ends its kernel would end each new one, too: it is not asked again until somebody evaluates or
// changes its cell. True when the kernel, which ends by itself, was working out one.
[[nodiscard]] bool NoteKernelEnded(Kernel& kernel);

// What was answered before the value changed.
struct OutdatedValue;
void ForgetAnswer(OutdatedValue const& value);

// False for a kernel that does not start in time: what needs it has to do without.
bool AwaitStart(KernelRef kernel, LivePlace const& place);
// On the link that a busy kernel listens to, within the time that dynamic values have. Null when no answer
// came.
ExprRef EvaluateAtOnce(KernelRef kernel, LivePlace const& place, ExprRef const& expression, int object = 0);
