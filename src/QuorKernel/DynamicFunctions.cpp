// Dynamic contents of notebooks: their values, the variables of their modules, their event handlers.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <optional>
#include <span>

namespace {

// SynchronousDynamicEvaluate[e, id, limit, clock] gives {value, whether it can change, {ids that changed}}.
ExprRef evaluateDynamic(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 3)
        return nullptr;
    Kernel& kernel = Kernel::running();
    DynamicObjects::Evaluation evaluation(kernel.dynamics, call->partInteger(2));
    ExprRef value;
    const TimeLimit limit(call->partReal(3));
    try {
        value = Evaluate(call->part(1));
    } catch (TimeOverSignal const& signal) {
        if (signal.limit != &limit)
            throw;
        value = Symbol::Aborted;
    }
    return MakeListExpr(value, evaluation.isConstant ? Symbol::False : Symbol::True,
                        kernel.dynamics.takeChanged());
}

ExprRef evaluateForObject(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    const ExprRef value = Evaluate(call->part(1));
    const ExprRef object = MakeFunctionExpr("NotebookInterfaceObject", call->part(2));
    Kernel::running().send("ReturnDynamicOutput", {object, value});
    return Symbol::Null;
}

std::vector<ExprRef> symbolsIn(ExprObject const* expression)
{
    return expression->isSymbol() ? std::vector<ExprRef>{expression} : ArgumentsOf(expression);
}

// Refresh[e, TrackedSymbols :> symbols, UpdateInterval :> seconds]
ExprRef refresh(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1)
        return nullptr;
    DynamicObjects& dynamics = Kernel::running().dynamics;
    std::optional<std::vector<ExprRef>> untouched;
    auto& trackedSymbols = dynamics.current() ? dynamics.current()->trackedSymbols : untouched;
    const Temporarily onlyInside(trackedSymbols);
    for (int i = 2; i <= call->length(); ++i) {
        ExprObject const* const option = call->part(i);
        if (!option->isRule() || !dynamics.current())
            continue;
        if (option->part(1) == BuiltinSymbol(Symbol::TrackedSymbols) &&
            option->part(2) != BuiltinSymbol(Symbol::All))
            trackedSymbols = symbolsIn(option->part(2));
        if (option->part(1) == BuiltinSymbol(Symbol::UpdateInterval) && option->part(2)->fitsMachineNumber())
            dynamics.updateAfter(option->partReal(2));
    }
    return Evaluate(call->part(1));
}

// Which variables an evaluation reads and changes.
class VariableRecord : public SymbolWatcher
{
public:
    VariableRecord() { Kernel::running().values.watchers.push_back(this); }
    ~VariableRecord() { std::erase(Kernel::running().values.watchers, this); }
    VariableRecord(VariableRecord const&) = delete;

    void symbolRead(ExprObject const* symbol) override { add(read, symbol); }
    void symbolChanged(ExprObject const* symbol) override { add(changed, symbol); }

    std::vector<ExprRef> read, changed;

private:
    static void add(std::vector<ExprRef>& symbols, ExprObject const* symbol)
    {
        if (!IsAmong(symbol, symbols))
            symbols.push_back(symbol);
    }
};

ExprRef moduleVariables(int id)
{
    const ExprRef listSymbol = MakeSymbolExpr("FE`DynamicModuleVariableList$" + std::to_string(id));
    ExprRef list = ValueOfName(listSymbol.get());
    return list && list->isList() ? list : ExprRef(SharedExprs().emptyList);
}

// Each stands in a Hold.
ExprObject const* heldSymbol(ExprObject const* variables, int i)
{
    ExprObject const* const held = variables->part(i);
    return held->length() == 1 ? held->part(1) : held;
}

// ExecuteInDynamicModule[updates, id, e] gives {value, {{k, new value}…}, {k…}}, the variables counted
// from 1.
ExprRef executeInModule(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 3)
        return nullptr;
    Kernel& kernel = Kernel::running();
    SymbolValues const& values = kernel.values;
    const int module = call->partInteger(2);
    {
        const Temporarily introduced(kernel.introduced, module);
        Evaluate(call->part(1));
    }
    const ModuleUses::Inside inside(kernel.moduleUses, module);
    VariableRecord record;
    // What it has set before it is stopped holds.
    const ExprRef value = kernel.carryOut(
        [&] { return kernel.carryOutRequest(call->part(3), [call] { return Evaluate(call->part(3)); }); });
    for (ExprRef const& symbol : record.read)
        kernel.moduleUses.noteRead(module, symbol.get());

    const ExprRef variables = moduleVariables(module);
    std::vector<ExprRef> changed, read;
    for (int i = 1; i <= variables->length(); ++i) {
        const ExprRef symbol = heldSymbol(variables.get(), i);
        if (IsAmong(symbol, record.read))
            read.push_back(MakeIntegerExpr(i));
        if (!IsAmong(symbol, record.changed))
            continue;
        const ExprRef newValue = values.get(symbol.get()).expression;
        changed.push_back(MakeListExpr(MakeIntegerExpr(i), newValue ? newValue : ExprRef(Symbol::noValue)));
    }
    return MakeListExpr(value, MakeListExpr(std::span(changed)), MakeListExpr(std::span(read)));
}

ExprRef setTracking(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !call->part(1)->isSymbol())
        return nullptr;
    Kernel::running().values.setTracked(call->part(1), call->part(2) != BuiltinSymbol(Symbol::True));
    return Symbol::Null;
}

// The module's symbol without the module's number at its end.
ExprRef plainVariable(ExprObject const* symbol, std::string const& id)
{
    std::string_view name = symbol->text();
    if (name.ends_with(id))
        name.remove_suffix(id.size());
    return MakeSymbolExpr(name);
}

// ModuleUses[{symbol = value, …}]: the module that is being introduced was saved with them.
ExprRef takeModuleUses(ExprObject const* call, EvaluationData&)
{
    Kernel& kernel = Kernel::running();
    if (call->length() != 1 || !call->part(1)->isList())
        return nullptr;
    for (ExprRef const& setting : ArgumentsOf(call->part(1)))
        if (const bool isDelayed = setting->isCallOf(Symbol::SetDelayed, 2);
            (isDelayed || setting->isCallOf(Symbol::Set, 2)) && setting->part(1)->isSymbol())
            kernel.moduleUses.bring(kernel.introduced, setting->part(1), {setting->part(2), isDelayed});
    return Symbol::Null;
}

// DynamicModuleInitializers[id, unsaved] gives Hold[{variable = value, …, ModuleUses[…]}].
ExprRef moduleInitializers(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    const int id = call->partInteger(1);
    const ExprRef variables = moduleVariables(id);
    std::vector<ExprRef> settings;
    for (int i = 1; i <= variables->length(); ++i) {
        ExprObject const* const symbol = heldSymbol(variables.get(), i);
        const SymbolValues::Value value = Kernel::running().values.get(symbol);
        if (value.expression && symbol->isSymbol() && !call->part(2)->contains(symbol))
            settings.push_back(MakeFunctionExpr(value.isDelayed ? Symbol::SetDelayed : Symbol::Set,
                                                plainVariable(symbol, std::to_string(id)), value.expression));
    }
    if (const ExprRef used = Kernel::running().moduleUses.settings(id); used->length() > 0)
        settings.push_back(MakeFunctionExpr("FE`ModuleUses", used));
    return MakeFunctionExpr(Symbol::Hold, MakeListExpr(std::span(settings)));
}

// A Dynamic inside a value that the front end needs whole.
ExprRef release(ExprObject const* call, EvaluationData&)
{
    return call->length() > 0 ? Evaluate(call->part(1)) : ExprRef(Symbol::Null);
}

ExprRef switchContext(ExprObject const* call, EvaluationData&)
{
    if (call->length() == 2 && call->part(2)->isSymbolOrString())
        Kernel::running().currentContext = call->text(2);
    return Symbol::Null;
}

// {{passUp, Hold[action]}, rest}, the innermost first; the first False ends it.
ExprRef runEventHandlers(ExprObject const* call, EvaluationData&)
{
    ExprObject const* handlers = call->length() ? call->part(1) : nullptr;
    while (handlers && handlers->isListOf(2) && handlers->part(1)->isListOf(2)) {
        ExprObject const* const held = handlers->part(1, 2);
        Evaluate(held->isCallOf(Symbol::Hold, 1) ? held->part(1) : held);
        if (handlers->part(1, 1) == BuiltinSymbol(Symbol::False))
            break;
        handlers = handlers->part(2);
    }
    return Symbol::Null;
}

// The symbol of a module, which shows that by its name.
ExprRef ownSymbol(ExprObject const* name)
{
    const std::string text = name->text();
    return text.ends_with("$$") ? ExprRef(name) : MakeSymbolExpr(text + "$$");
}

// DynamicModule[{x = 5, y}, content]: the variables are its own, which their names show by $$. The content is
// made with their values, and may give them others.
ExprRef makeModule(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 2 || !call->part(1)->isList())
        return nullptr;
    std::vector<ExprRef> names, own, variables;
    for (ExprRef const& given : ArgumentsOf(call->part(1))) {
        const bool hasValue = given->isCallOf(Symbol::Set, 2);
        ExprObject const* const name = hasValue ? given->part(1) : given.get();
        if (!name->isSymbol())
            return nullptr;
        own.push_back(ownSymbol(name));
        names.emplace_back(name);
        variables.push_back(hasValue ? MakeFunctionExpr(Symbol::Set, own.back(), Evaluate(given->part(2)))
                                     : own.back());
    }
    const ExprRef renamed = ExprReplaceAll(call, names, own); // its options name them, too
    const ExprRef made =
        Evaluate(MakeFunctionExpr("Block", MakeListExpr(std::span(variables)),
                                  MakeListExpr(ExprRef(renamed->part(2)), MakeListExpr(std::span(own))))
                     .get());
    if (!made->isListOf(2) || !made->part(2)->isListOf(int(own.size())))
        return nullptr;
    for (std::size_t i = 0; i < own.size(); ++i)
        if (ExprObject const* const value = made->part(2, int(i) + 1); value != own[i])
            variables[i] = MakeFunctionExpr(Symbol::Set, own[i], value);
    ExprRef module =
        ExprReplacePart(ExprReplacePart(renamed, 1, MakeListExpr(std::span(variables))), 2, made->part(1));
    return module == call ? nullptr : module;
}

// {value -> label, …}
std::vector<std::pair<ExprRef, ExprRef>> choicesIn(ExprObject const* list)
{
    std::vector<std::pair<ExprRef, ExprRef>> choices;
    for (ExprRef const& choice : ArgumentsOf(list))
        choices.emplace_back(choice->isRule() ? ExprRef(choice->part(1)) : choice,
                             LabelOfChoice(choice.get()));
    return choices;
}

struct Steered
{
    ExprRef variable, start;
    std::vector<ExprRef> row; // of the table of controls
};

// {x, least, most}, {x, least, most, step}, {x, {value, …}}; {x, start} or {x, start, label} may stand for x.
// Null variable: neither.
Steered readSteered(ExprObject const* given, std::string_view slider)
{
    if (!given->isList() || given->length() < 2)
        return {};
    ExprObject const* const head = given->part(1);
    const bool hasStart = head->isList() && head->length() > 1;
    Steered steered{hasStart ? head->part(1) : head, nullptr, {}};
    if (!steered.variable->isSymbol())
        return {};
    const std::string_view name = steered.variable->text();
    steered.row.push_back(hasStart && head->length() > 2 ? ExprRef(head->part(3))
                                                         : MakeStringExpr(name.substr(name.rfind('`') + 1)));
    const ExprRef first = Evaluate(given->part(2)),
                  value = MakeFunctionExpr(Symbol::Dynamic, steered.variable);
    const bool isChosen = first->isList() && first->length() > 0;
    if (!isChosen && given->length() < 3)
        return {};
    steered.start = hasStart ? Evaluate(head->part(2)) : isChosen ? choicesIn(first.get())[0].first : first;
    if (isChosen) {
        steered.row.push_back(MakeFunctionExpr("PopupMenu", value, first));
        return steered;
    }
    std::vector<ExprRef> range = {first};
    for (int i = 3; i <= given->length(); ++i)
        range.push_back(Evaluate(given->part(i)));
    steered.row.push_back(MakeFunctionExpr(MakeSymbolExpr(slider), value, MakeListExpr(std::span(range))));
    // As wide as ever, so that the slider stays under the pointer.
    steered.row.push_back(MakeFunctionExpr("InputField", value, MakeSymbolExpr("Number"),
                                           MakeRuleExpr(MakeSymbolExpr("FieldSize"), MakeIntegerExpr(5))));
    return steered;
}

// Manipulate[e, {a, 0, 1}, …]: e below controls for its variables. That a is also the one of f(x) = a x^2.
template <char const* Slider>
ExprRef steer(ExprObject const* call, EvaluationData&)
{
    std::vector<ExprRef> names, own, variables, rows, values;
    for (int i = 2; i <= call->length(); ++i) {
        const Steered steered = readSteered(call->part(i), Slider);
        if (!steered.variable)
            return nullptr;
        names.push_back(steered.variable);
        own.push_back(ownSymbol(steered.variable.get()));
        variables.push_back(MakeFunctionExpr(Symbol::Set, own.back(), steered.start));
        values.push_back(MakeFunctionExpr(Symbol::Set, names.back(), own.back()));
        rows.push_back(MakeListExpr(std::span(steered.row)));
    }
    if (rows.empty())
        return nullptr;
    const ExprRef controls = ExprReplaceAll(MakeListExpr(std::span(rows)).get(), names, own),
                  steered = MakeFunctionExpr("Block", MakeListExpr(std::span(values)),
                                             ExprReplaceAll(call->part(1), names, own));
    // A plot is as large as it would be alone.
    const ExprRef shown =
        MakeFunctionExpr("Style", MakeFunctionExpr(Symbol::Dynamic, steered),
                         MakeRuleExpr(MakeSymbolExpr("ImageSizeMultipliers"), MakeListExpr({1})));
    const ExprRef besideLabels =
        ParseStringToExpr("GridBoxAlignment -> {\"Columns\" -> {Right, Left, Left}}");
    const ExprRef parts[] = {MakeListExpr(MakeFunctionExpr("Grid", controls, besideLabels)),
                             MakeListExpr(shown)};
    const ExprRef panel =
        MakeFunctionExpr("Panel", MakeFunctionExpr("Grid", MakeListExpr(std::span<ExprRef const>(parts))));
    return MakeFunctionExpr("DynamicModule", MakeListExpr(std::span(variables)), panel);
}

// RadioButtonBar[x, choices]: a button for each, with its label behind it.
ExprRef makeRadioButtons(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !call->part(2)->isList())
        return nullptr;
    std::vector<ExprRef> row;
    for (auto const& [value, label] : choicesIn(call->part(2))) {
        const ExprRef button = MakeFunctionExpr("RadioButton", call->part(1), value);
        row.push_back(MakeFunctionExpr("Row", MakeListExpr(button, MakeStringExpr(" "), label)));
    }
    return MakeFunctionExpr("Row", MakeListExpr(std::span(row)), MakeStringExpr("   "));
}

// SetterBar[x, choices]
ExprRef makeSetters(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !call->part(2)->isList())
        return nullptr;
    std::vector<ExprRef> row;
    for (auto const& [value, label] : choicesIn(call->part(2)))
        row.push_back(MakeFunctionExpr("Setter", call->part(1), value, label));
    return MakeFunctionExpr("Row", MakeListExpr(std::span(row)));
}

// OpenerView[{title, content}, x]: the content shows while x is True. Without x it is closed at first. The
// opener stays the same one, as the keyboard may be at it, and closed the view is as high as its title.
ExprRef makeOpenerView(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 1 || call->length() > 2 || !call->part(1)->isListOf(2))
        return nullptr;
    ExprObject const* const given = call->length() > 1 ? call->part(2) : nullptr;
    const ExprRef variable = MakeSymbolExpr("isOpen$$");
    const ExprRef state = given && given->isCallOf(Symbol::Dynamic)
                              ? ExprRef(given)
                              : MakeFunctionExpr(Symbol::Dynamic, variable);
    const ExprRef nothing = ParseStringToExpr("Style[\"\", FontSize -> 1]");
    const ExprRef asHighAsContent = ParseStringToExpr("RowMinHeight -> 0");
    const ExprRef content =
        MakeFunctionExpr("Column", MakeListExpr(nothing, call->part(1, 2)), asHighAsContent);
    const ExprRef pane =
        MakeFunctionExpr("PaneSelector", MakeListExpr(MakeRuleExpr(Symbol::True, content)), state, nothing,
                         MakeRuleExpr(MakeSymbolExpr("ImageSize"), Symbol::Automatic));
    const ExprRef title = MakeFunctionExpr(
        "Row", MakeListExpr(MakeFunctionExpr("Opener", state), MakeStringExpr(" "), call->part(1, 1)));
    const ExprRef view = MakeFunctionExpr("Column", MakeListExpr(title, pane), asHighAsContent,
                                          ParseStringToExpr("RowSpacings -> 0"));
    if (given && given->isCallOf(Symbol::Dynamic))
        return view;
    const ExprRef start =
        MakeFunctionExpr(Symbol::Set, variable, given ? ExprRef(given) : ExprRef(Symbol::False));
    return MakeFunctionExpr("DynamicModule", MakeListExpr(start), view);
}

constexpr char SliderName[] = "Slider", AnimatorName[] = "Animator";

constexpr FunctionRow rows[] = {
    {"DynamicModule", makeModule, true},
    {"Manipulate", steer<SliderName>, true},
    {"Animate", steer<AnimatorName>, true},
    {"RadioButtonBar", makeRadioButtons},
    {"SetterBar", makeSetters},
    {"OpenerView", makeOpenerView},
    {"FrontEnd`SynchronousDynamicEvaluate", evaluateDynamic, true},
    {"Internal`DynamicEvaluate", evaluateDynamic, true},
    {"FrontEnd`AsynchronousDynamicEvaluate", evaluateForObject, true},
    {"Refresh", refresh, true},
    {"FrontEnd`ReleasedDynamic", release, true},
    {"FE`ExecuteInDynamicModule", executeInModule, true},
    {"FE`DynamicModuleInitializers", moduleInitializers, true},
    {"FE`ModuleUses", takeModuleUses, true},
    {"Internal`SetValueNoTrack", setTracking, true},
    {"FrontEnd`Private`SwitchCellContext", switchContext, true},
    {"FrontEnd`Private`ExecuteNestedEventFunctions", runEventHandlers, true},
};

}

void RegisterDynamicFunctions()
{
    RegisterFunctions(rows, Numbers::Decimal);
}
