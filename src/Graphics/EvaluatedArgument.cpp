#include "Graphics/EvaluatedArgument.h"

#include "Boxes/FormatPass.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/OptionValue.h"

ExprRef EvaluateArgument(ExprObject const* written, Box& owner, FormatPass const& info)
{
    EvaluationContext context(info.place.at(owner));
    OptionValueRequest request;
    request.option = CommandOrOption::FEFullFormNumericalPreserveScaled;
    request.owner = &owner;
    const OptionValueRef answer = MakeOptionValue(context, written, request);
    return answer ? ExprRef(answer->value()) : nullptr;
}

// Arrays are numbers already.
void EvaluatedArgument::setWritten(ExprRef expression)
{
    source = std::move(expression);
    const bool isArray = source && (source->isPackedArray() || source->isSparseArray());
    isDynamic = source && !isArray && source->containsDynamic();
    present = isArray ? source : nullptr;
}

bool EvaluatedArgument::update(Box& owner, FormatPass const& info)
{
    if (!source || (present && !isDynamic))
        return false;
    ExprRef value = EvaluateArgument(source.get(), owner, info);
    if (!value || value == present)
        return false;
    present = std::move(value);
    return true;
}
