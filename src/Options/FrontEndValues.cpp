#include "Options/FrontEndValues.h"

#include "Containers/InternTable.h"
#include "Containers/NMap.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/VersionInformation.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"

#include <cstring>

namespace {

using FrontEndValueTable = NMap<void const*, FrontEndValueHandler>;

FrontEndValueTable& table()
{
    return Everlasting<FrontEndValueTable>();
}

FrontEndValueHandler const* handlerNamed(char const* internedName)
{
    auto const* const entry = table().findNode(internedName);
    return entry ? &entry->value : nullptr;
}

const OptionObjects noObjects;
OptionObjects const* optionObjects = &noObjects;

constexpr std::string_view FrontEndContext = "FrontEnd`";

}

void RegisterFrontEndValue(char const* name, FrontEndValueGetter getter, FrontEndValueSetter setter)
{
    table().putOrReplace(InternCString(name), {getter, setter});
}

FrontEndValueHandler const* FindFrontEndValue(std::string_view name)
{
    if (FrontEndValueHandler const* const own = handlerNamed(InternCString(name)))
        return own;
    if (name.starts_with(FrontEndContext))
        return handlerNamed(InternCString(name.substr(FrontEndContext.size())));
    return handlerNamed(InternCString(std::string(FrontEndContext) + std::string(name)));
}

void SetOptionObjects(OptionObjects const* objects)
{
    optionObjects = objects ? objects : &noObjects;
}

OptionObjects const& GetOptionObjects()
{
    return *optionObjects;
}

sCellStyle* OptionObjects::styleInForce(EvaluationContext& context, ExprObject const*) const
{
    GetOptionTriggers().registerContext(context, FrontEndOptionTrigger());
    return context.resolvedStyle ? context.resolvedStyle : GetGlobalCellStyle();
}

namespace {

// What is asked for: an item of the table, an option, or what stands under keys in an option's rules.
struct Request
{
    ExprObject const* object = nullptr;
    ExprObject const* item = nullptr;

    explicit Request(ExprObject const* call)
        : object(call->length() > 1 ? call->part(1) : nullptr), item(call->part(call->length()))
    {}

    char const* name() const
    {
        ExprObject const* const first = item->isList() && item->length() > 0 ? item->part(1) : item;
        return first->isSymbolOrString() ? first->text() : nullptr;
    }
    char const* key(int place) const { return item->isList() ? item->text(place) : nullptr; }
};

ExprRef optionValue(Request const& request, FullFormEvaluationData& data, bool isAbsolute)
{
    const NMenuCommand option = OptionNumberFromName(request.name());
    if (option == NMenuCommand::None)
        return Symbol::Failed;
    EvaluationContext plain;
    sCellStyle const* const style =
        optionObjects->styleInForce(data.context ? *data.context : plain, request.object);
    data.constantResult = false;
    if (!style)
        return Symbol::Failed;
    if (char const* const key = request.key(2))
        return CellStyleSubValue(style, option, key, request.key(3));
    FullFormPlusCache const* const value = CellStyleOptionValue(style, option);
    if (!value)
        return Symbol::Failed;
    return isAbsolute ? value->display() : value->value();
}

ExprRef currentValue(ExprObject const* call, FullFormEvaluationData& data, bool isAbsolute)
{
    if (call->isAtom() || call->length() < 1 || call->length() > 2)
        return {};
    const Request request(call);
    if (!request.name())
        return Symbol::Failed;
    if (FrontEndValueHandler const* const handler = FindFrontEndValue(request.name()))
        return handler->get(call, data);
    return optionValue(request, data, isAbsolute);
}

ExprRef getCurrentValue(ExprObject const* call, FullFormEvaluationData& data)
{
    return currentValue(call, data, false);
}

ExprRef getAbsoluteCurrentValue(ExprObject const* call, FullFormEvaluationData& data)
{
    return currentValue(call, data, true);
}

ExprRef setCurrentValue(ExprObject const* call, ExprObject const* value, FullFormEvaluationData& data)
{
    if (call->isAtom() || call->length() < 1 || call->length() > 2)
        return {};
    const Request request(call);
    if (!request.name())
        return {};
    if (FrontEndValueHandler const* const handler = FindFrontEndValue(request.name()))
        return handler->set ? handler->set(call, value, data) : ExprRef();
    EvaluationContext plain;
    const NMenuCommand option = OptionNumberFromName(request.name());
    const bool isSet =
        option != NMenuCommand::None &&
        optionObjects->setOption(data.context ? *data.context : plain, request.object, option, value);
    return isSet ? ExprRef(value) : ExprRef();
}

void registerContext(FullFormEvaluationData& data, int* trigger)
{
    data.constantResult = false;
    if (data.context)
        GetOptionTriggers().registerContext(*data.context, trigger);
}

ExprRef truthValue(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

ExprRef getControlActive(ExprObject const*, FullFormEvaluationData& data)
{
    registerContext(data, ControlActiveTrigger());
    return truthValue(ControlActiveState());
}

ExprRef getSelectionOver(ExprObject const*, FullFormEvaluationData& data)
{
    if (!data.context || !data.context->hasObject())
        return Symbol::False;
    EvaluationContext& context = *data.context;
    SelectionOverListElement& object =
        AddSelectionOverObject({context.window(), context.notebook(), context.cell(), context.box()});
    registerContext(data, &object.trigger);
    return truthValue(object.isOver);
}

ExprRef getVersionNumber(ExprObject const*, FullFormEvaluationData&)
{
    return MakeStringExpr(GetShortVersionString());
}

}

void RegisterFrontEndValueSymbols()
{
    RegisterFrontEndValue("$ControlActive", getControlActive);
    RegisterFrontEndValue("SelectionOver", getSelectionOver);
    RegisterFrontEndValue("$VersionNumber", getVersionNumber);
    RegisterFrontEndValue("FrontEndValue", getCurrentValue);
    for (char const* name : {"CurrentValue", "FrontEnd`CurrentValue"})
        RegisterFrontEndValue(name, getCurrentValue, setCurrentValue);
    for (char const* name : {"AbsoluteCurrentValue", "FrontEnd`AbsoluteCurrentValue"})
        RegisterFrontEndValue(name, getAbsoluteCurrentValue);
}

FrontEndValueHandler const* OptionFrontEndServices::valueHandler(ExprObject const* symbol) const
{
    return handlerNamed(symbol->text());
}

bool OptionFrontEndServices::isKnownName(char const* name) const
{
    return IsCommandTableName(name);
}
