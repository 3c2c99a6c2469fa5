// What the evaluator asks of boxes: which names are boxes, and the variables of modules. Who knows kernels
// too derives from this.
#pragma once

#include "Options/FrontEndValues.h"

class DynamicServices : public OptionFrontEndServices
{
public:
    bool isBoxName(char const* name) const override;
    ExprRef moduleVariable(EvaluationData& data, ExprObject const* symbol) const override;
    bool isModuleTarget(EvaluationData& data, ExprObject const* target) const override;
    bool setModuleVariable(EvaluationData& data, ExprObject const* target,
                           ExprObject const* value) const override;
    // What only a kernel knows does not come back, and what shows stays.
    ExprRef evaluateInKernel(EvaluationData& data, ExprObject const* expression) const override;
};
