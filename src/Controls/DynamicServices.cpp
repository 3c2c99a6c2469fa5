#include "Controls/DynamicServices.h"

#include "Boxes/BoxMakers.h"
#include "Controls/DynamicModuleBox.h"
#include "Options/EvaluationContext.h"

namespace {

DynamicModuleBox* moduleFor(EvaluationData const& data)
{
    return data.context ? InnermostModuleAround(data.context->box()) : nullptr;
}

}

bool DynamicServices::isBoxName(char const* name) const
{
    return FindBoxType(name, BoxContext::Any);
}

ExprRef DynamicServices::moduleVariable(EvaluationData& data, ExprObject const* symbol) const
{
    DynamicModuleBox* const module = moduleFor(data);
    DynamicModuleBox::Variable* const variable = module ? module->find(symbol) : nullptr;
    if (!variable)
        return nullptr;
    RegisterDependency(data, &variable->trigger);
    return module->toKernelSymbols(variable->value);
}

bool DynamicServices::isModuleTarget(EvaluationData& data, ExprObject const* target) const
{
    DynamicModuleBox* const module = moduleFor(data);
    if (!module)
        return false;
    if (!target->isList())
        return module->find(target);
    for (int i = 1; i <= target->length(); ++i)
        if (!isModuleTarget(data, target->part(i)))
            return false;
    return target->length() > 0;
}

bool DynamicServices::setModuleVariable(EvaluationData& data, ExprObject const* target,
                                        ExprObject const* value) const
{
    if (!isModuleTarget(data, target))
        return false;
    DynamicModuleBox& module = *moduleFor(data);
    if (!target->isList()) {
        module.setVariable(*module.find(target), value);
        return true;
    }
    if (!value->isListOf(target->length()))
        return false;
    for (int i = 1; i <= target->length(); ++i)
        setModuleVariable(data, target->part(i), value->part(i));
    return true;
}

ExprRef DynamicServices::evaluateInKernel(EvaluationData& data, ExprObject const* expression) const
{
    data.constantResult = false;
    EvaluationData alone = data;
    alone.kernel = false;
    return IsAnsweredInFrontEnd(expression, alone) ? EvaluateInFrontEnd(expression, alone)
                                                   : ExprRef(expression);
}
