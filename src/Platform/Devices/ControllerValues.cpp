#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Options/FrontEndValues.h"
#include "Platform/Devices/ControllerList.h"

#include <algorithm>

namespace {

bool isSelectedBy(Controller const& controller, std::string_view word)
{
    if (word == ControllerTypeKeyword(ControllerType::External))
        return controller.type() <= ControllerType::External;
    return !word.empty() &&
           (word == ControllerTypeKeyword(controller.type()) || word == controller.productName() ||
            word == DeviceKindName(controller.deviceKind()));
}

// By a number from 1 on, or the first one that a word fits.
Controller* controllerOf(ExprObject const& selection)
{
    ControllerSet const& set = ControllerSet::shared();
    if (selection.isMachineInteger())
        return set.controller(selection.integerValue() - 1);
    for (int i = 0; selection.isString() && i < set.count(); ++i)
        if (isSelectedBy(*set.controller(i), selection.text()))
            return set.controller(i);
    return nullptr;
}

ExprRef connectedControllers(ExprObject const*, EvaluationData& data)
{
    RegisterDependency(data, ConnectedControllersTrigger());
    ControllerSet const& set = ControllerSet::shared();
    std::vector<ExprRef> infos;
    for (int i = 0; i < set.count(); ++i)
        infos.push_back(set.controller(i)->info());
    return MakeListExpr(infos);
}

ExprRef stateOf(Controller& controller, EvaluationData& data)
{
    controller.registerDependency(data);
    return controller.state();
}

ExprRef allStates(EvaluationData& data)
{
    ControllerSet const& set = ControllerSet::shared();
    std::vector<ExprRef> states;
    for (int i = 0; i < set.count(); ++i)
        states.push_back(stateOf(*set.controller(i), data));
    return MakeListExpr(states);
}

// CurrentValue[object, {name, selection}]; of a list of selections the first that fits a controller counts.
ExprRef controllerState(ExprObject const* request, EvaluationData& data)
{
    RegisterDependency(data, ConnectedControllersTrigger());
    ExprObject const* const selection = request->length() > 1 ? request->part(2, 2) : nullptr;
    const auto selects = [](ExprObject const& part) { return part.isString() || part.isMachineInteger(); };
    if (!selection || !(selects(*selection) || selection->isList()))
        return allStates(data);
    if (!selection->isList()) {
        Controller* const controller = controllerOf(*selection);
        return controller ? stateOf(*controller, data) : ExprRef(Symbol::Failed);
    }
    for (int i = 1; i <= selection->length(); ++i)
        if (!selects(*selection->part(i)))
            return allStates(data);
    for (int i = 1; i <= selection->length(); ++i)
        if (Controller* const controller = controllerOf(*selection->part(i)))
            return stateOf(*controller, data);
    return Symbol::Failed;
}

// FrontEnd`SetControllerState[selection, rules]
ExprRef setControllerState(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2 || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    const ExprRef rules =
        call->part(2)->isRule() ? MakeListExpr(ExprRef(call->part(2))) : ExprRef(call->part(2));
    Controller* const controller = controllerOf(*call->part(1));
    return controller && rules->isList() && controller->setState(*rules) ? rules : ExprRef(Symbol::Failed);
}

template <class Set>
bool setForceOfAll(Set set)
{
    ControllerSet const& controllers = ControllerSet::shared();
    bool isSet = false;
    for (int i = controllers.count() - 1; i >= 0; --i)
        isSet |= set(*controllers.controller(i));
    return isSet;
}

// FrontEnd`SetControllerForce[force], a number, a vector, or a field of vectors on a grid
ExprRef setControllerForce(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 1 || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    const ExprRef given(call->part(1));
    if (given->arrayShape(4, ElementTest::Any))
        return setForceOfAll([&](Controller& controller) { return controller.setForceField(given); })
                   ? given
                   : ExprRef(Symbol::Failed);
    double force[3];
    for (int i = 0; i < 3; ++i)
        force[i] = !given->isList()      ? given->realValue()
                   : i < given->length() ? given->partReal(i + 1)
                   : i > 0               ? force[i - 1]
                                         : 0;
    if (!setForceOfAll(
            [&](Controller& controller) { return controller.setForce(force[0], force[1], force[2]); }))
        std::ranges::fill(force, 0);
    return MakeListExpr({force[0], force[1], force[2]});
}

}

void InitControllers()
{
    RegisterFrontEndValue("FrontEnd`CurrentValue`ConnectedControllers", connectedControllers);
    RegisterFrontEndValue("ConnectedControllers", connectedControllers);
    for (char const* const name :
         {"ControllerState", "ControllerData", "FrontEnd`CurrentValue`ControllerState",
          "FrontEnd`CurrentValue`ControllerData"})
        RegisterFrontEndValue(name, controllerState);
    RegisterEvaluatorFunction("FrontEnd`SetControllerState", setControllerState);
    RegisterEvaluatorFunction("FrontEnd`SetControllerForce", setControllerForce);
}
