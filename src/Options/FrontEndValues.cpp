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

void RegisterDependency(FullFormEvaluationData& data, int* trigger)
{
    data.constantResult = false;
    if (data.dependencyCallback)
        data.dependencyCallback(data, trigger);
}

sCellStyle* OptionObjects::styleInForce(FullFormEvaluationData& data, ExprObject const*) const
{
    RegisterDependency(data, FrontEndOptionTrigger());
    sCellStyle* const own = data.context ? data.context->resolvedStyle : nullptr;
    return own ? own : GetGlobalCellStyle();
}

namespace {

// CurrentValue[item] or CurrentValue[object, item]. An item is a name, or a list of a name and what belongs
// to it: it names a value of the table or an option, with the keys of a value among the option's rules.
class Request
{
public:
    // Names stay as written, since many of them have a value themselves.
    Request(ExprObject const* call, FullFormEvaluationData& data)
    {
        if (call->isAtom() || call->length() < 1 || call->length() > 2)
            return;
        item = call->part(call->length());
        if (item->isList() && item->length() > 0) {
            std::vector<ExprRef> parts = {item->part(1)};
            for (int i = 2; i <= item->length(); ++i)
                parts.push_back(EvaluateInFrontEnd(item->part(i), data));
            item = MakeListExpr(std::span(parts));
        } else if (!item->isSymbolOrString()) {
            item = EvaluateInFrontEnd(item.get(), data);
        }
        if (call->length() == 2)
            object = EvaluateInFrontEnd(call->part(1), data);
        complete =
            object ? MakeFunctionExpr(call->head(), object, item) : MakeFunctionExpr(call->head(), item);
    }

    ExprRef object, item, complete;

    bool isValid() const { return complete != nullptr; }
    // Null for what names nothing.
    char const* name() const
    {
        ExprObject const* const first = item->isList() && item->length() > 0 ? item->part(1) : item.get();
        return first->isSymbolOrString() ? first->text() : nullptr;
    }
    char const* key(int place) const { return item->isList() ? item->text(place) : nullptr; }
};

ExprRef optionValue(Request const& request, FullFormEvaluationData& data, bool isAbsolute)
{
    const NMenuCommand option = OptionNumberFromName(request.name());
    if (option == NMenuCommand::None)
        return Symbol::Failed;
    sCellStyle const* const style = optionObjects->styleInForce(data, request.object.get());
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
    const Request request(call, data);
    if (!request.isValid())
        return nullptr;
    if (!request.name())
        return Symbol::Failed;
    if (FrontEndValueHandler const* const handler = FindFrontEndValue(request.name()))
        return handler->get(request.complete.get(), data);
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
    const Request request(call, data);
    if (!request.isValid() || !request.name())
        return nullptr;
    if (FrontEndValueHandler const* const handler = FindFrontEndValue(request.name()))
        return handler->set ? handler->set(request.complete.get(), value, data) : nullptr;
    const NMenuCommand option = OptionNumberFromName(request.name());
    const bool isSet =
        option != NMenuCommand::None && optionObjects->setOption(data, request.object.get(), option, value);
    return isSet ? value : nullptr;
}

ExprRef truthValue(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

ExprRef getControlActive(ExprObject const*, FullFormEvaluationData& data)
{
    RegisterDependency(data, ControlActiveTrigger());
    return truthValue(ControlActiveState());
}

ExprRef getSelectionOver(ExprObject const*, FullFormEvaluationData& data)
{
    if (!data.context || !data.context->hasObject())
        return Symbol::False;
    EvaluationContext& context = *data.context;
    SelectionOverListElement& object =
        AddSelectionOverObject({context.window(), context.notebook(), context.cell(), context.box()});
    RegisterDependency(data, &object.trigger);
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
    struct Reader
    {
        char const* name;
        FrontEndValueGetter get;
        FrontEndValueSetter set;
    };
    static constexpr Reader readers[] = {
        {"FrontEndValue", getCurrentValue, nullptr},
        {"CurrentValue", getCurrentValue, setCurrentValue},
        {"FrontEnd`CurrentValue", getCurrentValue, setCurrentValue},
        {"AbsoluteCurrentValue", getAbsoluteCurrentValue, setCurrentValue},
        {"FrontEnd`AbsoluteCurrentValue", getAbsoluteCurrentValue, setCurrentValue},
    };
    for (Reader const& reader : readers) {
        RegisterFrontEndValue(reader.name, reader.get, reader.set);
        RegisterEvaluatorFunction(reader.name, reader.get, true);
    }
}

FrontEndValueHandler const* OptionFrontEndServices::valueHandler(ExprObject const* symbol) const
{
    return handlerNamed(symbol->text());
}

bool OptionFrontEndServices::isKnownName(char const* name) const
{
    return IsCommandTableName(name);
}

FullFormEvaluationData::DependencyCallback OptionFrontEndServices::dependencyCallback() const
{
    return [](FullFormEvaluationData& data, int* trigger) {
        if (data.context)
            GetOptionTriggers().registerContext(*data.context, trigger);
    };
}
