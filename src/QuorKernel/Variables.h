// Gives the evaluator the values of this kernel's symbols.
#pragma once

#include "Expressions/FrontEndServices.h"

class Variables : public FrontEndServices
{
public:
    Variables() { SetFrontEndServices(this); }
    ~Variables() override { SetFrontEndServices(nullptr); }

    FrontEndValueHandler const* valueHandler(ExprObject const* symbol) const override;
};
