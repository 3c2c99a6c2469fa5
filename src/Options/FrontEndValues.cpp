#include "Options/FrontEndValues.h"

#include "Containers/InternTable.h"
#include "Containers/Map.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/VersionInformation.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/OptionRules.h"

#include <algorithm>

namespace {

using FrontEndValueTable = Map<void const*, FrontEndValueHandler>;

FrontEndValueTable& table()
{
    static Everlasting<FrontEndValueTable> only;
    return *only;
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
    table().putOrReplace(InternText(name), {getter, setter});
}

FrontEndValueHandler const* FindFrontEndValue(std::string_view name)
{
    if (FrontEndValueHandler const* const own = handlerNamed(InternText(name)))
        return own;
    if (name.starts_with(FrontEndContext))
        return handlerNamed(InternText(name.substr(FrontEndContext.size())));
    return handlerNamed(InternText(std::string(FrontEndContext) + std::string(name)));
}

void SetOptionObjects(OptionObjects const* objects)
{
    optionObjects = objects ? objects : &noObjects;
}

OptionObjects const& GetOptionObjects()
{
    return *optionObjects;
}

void RegisterDependency(EvaluationData& data, int* trigger)
{
    data.constantResult = false;
    if (data.dependencyCallback)
        data.dependencyCallback(data, trigger);
}

CellStyle* OptionObjects::styleInForce(EvaluationData& data, ExprObject const*) const
{
    RegisterDependency(data, FrontEndOptionTrigger());
    CellStyle* const own = data.context ? data.context->resolvedStyle : nullptr;
    return own ? own : GetGlobalCellStyle();
}

namespace {

// CurrentValue[item] or CurrentValue[object, item]. An item is a name, or a list of a name and what belongs
// to it: it names a value of the table or an option, with the keys of a value among the option's rules.
class Request
{
public:
    // Names stay as written, since many of them have a value themselves.
    Request(ExprObject const* call, EvaluationData& data)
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
};

bool isOptionGroup(CommandOrOption option)
{
    return CommandValueClass(option) == OptionClass::Group;
}

// The option that a request names, and the keys that lead to a part of its value.
struct OptionPlace
{
    explicit OptionPlace(Request const& request) : option(OptionNumberFromName(request.name()))
    {
        for (int i = 2; request.item->isList() && i <= request.item->length(); ++i)
            keys.emplace_back(request.item->part(i));
        if (std::ranges::any_of(keys, [](ExprRef const& key) { return !key->isSymbolOrString(); })) {
            option = CommandOrOption::None;
        } else if (isGroup() && !keys.empty()) {
            // The options of a group stand under their own names.
            option = OptionNumberFromName(keys.front()->text(), option);
            keys.erase(keys.begin());
        }
    }

    bool isValid() const { return option != CommandOrOption::None; }
    bool isGroup() const { return isValid() && isOptionGroup(option); }

    CommandOrOption option;
    std::vector<ExprRef> keys;
};

// The rules with the value under these keys.
ExprRef withValueUnder(ExprRef const& rules, std::span<ExprRef const> keys, ExprObject const* value)
{
    if (keys.empty())
        return value;
    const ExprRef list = rules && rules->isList() ? rules : MakeListExpr();
    const int place = PlaceOfRule(list.get(), keys[0]->text());
    const ExprRef before = place ? ExprRef(list->part(place, 2)) : ExprRef();
    ExprRef rule = MakeRuleExpr(place ? ExprRef(list->part(place, 1)) : keys[0],
                                withValueUnder(before, keys.subspan(1), value));
    return place ? ExprReplacePart(list, place, std::move(rule)) : ExprAppend(list, std::move(rule));
}

ExprRef valueInForce(CellStyle const* style, CommandOrOption option, bool isAbsolute)
{
    OptionValue const* const value = CellStyleOptionValue(style, option);
    if (!value)
        return nullptr;
    return isAbsolute ? value->display() : value->value();
}

// {"SubOption" -> value, …}
ExprRef groupInForce(CellStyle const* style, CommandOrOption group, bool isAbsolute)
{
    std::vector<ExprRef> rules;
    for (CommandOrOption each = firstPublicStyleOption; each <= lastPublicStyleOption; each = each + 1)
        if (CommandGroup(each) == group)
            if (ExprRef value = valueInForce(style, each, isAbsolute))
                rules.push_back(MakeRuleExpr(MakeStringExpr(CommandOwnName(each)), std::move(value)));
    return MakeListExpr(std::span(rules));
}

ExprRef optionValue(Request const& request, EvaluationData& data, bool isAbsolute)
{
    const OptionPlace place(request);
    if (!place.isValid())
        return Symbol::Failed;
    CellStyle const* const style = optionObjects->styleInForce(data, request.object.get());
    if (!style)
        return Symbol::Failed;
    ExprRef value = OptionInForce(style, place.option, isAbsolute);
    for (ExprRef const& key : place.keys) {
        const int found = PlaceOfRule(value.get(), key->text());
        value = found ? ExprRef(value->part(found, 2)) : ExprRef();
    }
    return value ? value : Symbol::Failed;
}

// The whole value of an option of which a part is to be changed.
ExprRef changedValue(Request const& request, OptionPlace const& place, ExprObject const* part,
                     EvaluationData data)
{
    if (place.keys.empty())
        return part;
    data.dependencyCallback = nullptr;
    CellStyle const* const style = optionObjects->styleInForce(data, request.object.get());
    return withValueUnder(style ? valueInForce(style, place.option, false) : nullptr, place.keys, part);
}

ExprRef currentValue(ExprObject const* call, EvaluationData& data, bool isAbsolute)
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

ExprRef getCurrentValue(ExprObject const* call, EvaluationData& data)
{
    return currentValue(call, data, false);
}

ExprRef getAbsoluteCurrentValue(ExprObject const* call, EvaluationData& data)
{
    return currentValue(call, data, true);
}

ExprRef setCurrentValue(ExprObject const* call, ExprObject const* value, EvaluationData& data)
{
    const Request request(call, data);
    if (!request.isValid() || !request.name())
        return nullptr;
    if (FrontEndValueHandler const* const handler = FindFrontEndValue(request.name()))
        return handler->set ? handler->set(request.complete.get(), value, data) : nullptr;
    const OptionPlace place(request);
    const bool isSet =
        place.isValid() && optionObjects->setOption(data, request.object.get(), place.option,
                                                    changedValue(request, place, value, data).get());
    return isSet ? value : nullptr;
}

ExprRef truthValue(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

ExprRef getControlActive(ExprObject const*, EvaluationData& data)
{
    RegisterDependency(data, ControlActiveTrigger());
    return truthValue(ControlActiveState());
}

ExprRef getSelectionOver(ExprObject const*, EvaluationData& data)
{
    if (!data.context || !data.context->hasObject())
        return Symbol::False;
    EvaluationContext& context = *data.context;
    SelectionOverObject& object = AddSelectionOverObject({context.notebook(), context.cell(), context.box()});
    RegisterDependency(data, &object.trigger);
    return truthValue(object.isOver);
}

ExprRef getVersionNumber(ExprObject const*, EvaluationData&)
{
    return MakeStringExpr(GetShortVersionString());
}

}

ExprRef OptionInForce(CellStyle const* style, CommandOrOption option, bool isAbsolute)
{
    return isOptionGroup(option) ? groupInForce(style, option, isAbsolute)
                                 : valueInForce(style, option, isAbsolute);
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

EvaluationData::DependencyCallback OptionFrontEndServices::dependencyCallback() const
{
    return [](EvaluationData& data, int* trigger) {
        if (data.context)
            GetOptionTriggers().registerContext(*data.context, trigger);
    };
}
