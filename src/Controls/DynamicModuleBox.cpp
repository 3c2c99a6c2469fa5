#include "Controls/DynamicModuleBox.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/VariableNames.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

using enum CommandOrOption;

int lastModule = 0;

std::vector<DynamicModuleBox*>& modulesInKernels()
{
    static Everlasting<std::vector<DynamicModuleBox*>> only;
    return *only;
}

// FE`x$$ for x$$; the cell's own context is left out.
ExprRef plainSymbolFor(ExprObject const* symbol, std::string const& suffix = {})
{
    constexpr std::string_view cellContext = "$CellContext`";
    std::string_view name = symbol->text() ? symbol->text() : "Null";
    if (name.starts_with(cellContext))
        name.remove_prefix(cellContext.size());
    return MakeSymbolExpr("FE`" + std::string(name) + suffix);
}

// FE`x$$12 in the module with number 12.
ExprRef kernelSymbolFor(ExprObject const* symbol, int module)
{
    return plainSymbolFor(symbol, std::to_string(module));
}

// Who watches variables knows them by the names that people gave them.
ExprRef withoutSuffix(ExprObject const* symbol)
{
    return MakeSymbolExpr(WrittenVariableName(symbol->text() ? symbol->text() : "Null"));
}

}

DynamicModuleBox::DynamicModuleBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues)), moduleNumber(++lastModule), original(moduleNumber)
{}

DynamicModuleBox::DynamicModuleBox(DynamicModuleBox const& other)
    : ConcreteBox(other), moduleNumber(++lastModule), original(other.original)
{
    for (Variable const& variable : other.own)
        own.push_back({variable.symbol, nullptr, variable.value});
    nameVariables();
}

std::unique_ptr<DynamicModuleBox> DynamicModuleBox::forNotebook(ExprObject const* variables,
                                                                ExprObject const* values)
{
    auto module = std::make_unique<DynamicModuleBox>(
        BoxTypeNumber::DynamicModuleBox, BoxOptionsRef(DefaultOptionsOf(BoxTypeNumber::DynamicModuleBox)));
    for (int i = 1; variables && variables->isList() && i <= variables->length(); ++i) {
        ExprObject const* const each = variables->part(i);
        const bool hasValue = each->isCallOf(Symbol::Set, 2);
        ExprObject const* const name = hasValue ? each->part(1) : each;
        if (name->text())
            module->own.push_back({MakeSymbolExpr(std::string(name->text()) + "$$"), nullptr,
                                   hasValue ? each->part(2) : nullptr});
    }
    module->nameVariables();
    module->setChild(0, MakePlaceholder());
    if (IsGivenCode(values))
        module->setOption(DynamicModuleBoxOptionsDynamicModuleValues, values);
    return module;
}

// The kernel is told when nobody asks for the box any more.
DynamicModuleBox::~DynamicModuleBox()
{
    std::erase(modulesInKernels(), this);
    if (atEnd)
        GetEvaluationServices().evaluateLater(introducedTo, withNewestValues(atEnd).get());
    for (Variable& variable : own)
        GetOptionTriggers().forget(&variable.trigger);
}

BoxSlot DynamicModuleBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    const ExprRef list = arguments.readExpr();
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    auto module = std::make_unique<DynamicModuleBox>(arguments.type().number, arguments.readOptions());
    for (int i = 1; list->isList() && i <= list->length(); ++i) {
        ExprObject const* const each = list->part(i);
        const bool hasValue = !each->isAtom() && each->length() == 2;
        ExprObject const* const symbol = each->part(1);
        if (!symbol || !symbol->isSymbolOrString())
            BoxArguments::fail(TextResource::MEDynamicModuleBoxBadVariable);
        module->own.push_back({symbol, nullptr, hasValue ? each->part(2) : nullptr});
    }
    module->nameVariables();
    module->setChild(0, std::move(content));
    module->recomputeMarks();
    return module;
}

void DynamicModuleBox::nameVariables()
{
    for (Variable& variable : own)
        variable.kernelSymbol = kernelSymbolFor(variable.symbol.get(), moduleNumber);
}

bool DynamicModuleBox::isListedIn(CommandOrOption option, Variable const& variable) const
{
    ExprObject const* const listed = optionValues()->option(option)->value();
    return listed && listed->contains(variable.symbol.get());
}

// The one that a reference in the options names. It may not lead back here.
DynamicModuleBox* DynamicModuleBox::namedAround() const
{
    ExprObject const* const reference =
        optionValues()->option(DynamicModuleBoxOptionsDynamicModuleParent)->value();
    Box* const named = IsGivenCode(reference) ? GetEvaluationServices().referredBox(reference) : nullptr;
    return named ? InnermostModuleAround(named) : nullptr;
}

DynamicModuleBox* DynamicModuleBox::moduleAround() const
{
    if (DynamicModuleBox* const named = namedAround()) {
        constexpr int longestChain = 100;
        int length = 0;
        DynamicModuleBox const* outer = named;
        while (outer && outer != this && ++length < longestChain) {
            DynamicModuleBox* const further = outer->namedAround();
            outer = further ? further : outer->moduleInTree();
        }
        if (!outer)
            return named;
    }
    return moduleInTree();
}

DynamicModuleBox* DynamicModuleBox::moduleInTree() const
{
    DynamicModuleBox* const around = InnermostModuleAround(parent);
    return around == this ? nullptr : around;
}

DynamicModuleBox::Variable* DynamicModuleBox::find(ExprObject const* symbol)
{
    for (DynamicModuleBox* module = this; module; module = module->moduleAround())
        for (Variable& variable : module->own)
            if (variable.symbol == symbol || variable.kernelSymbol == symbol)
                return &variable;
    return nullptr;
}

// Where closing saves by itself, what the user has set shall not be lost.
static bool countsAsEdit(CellStyle const* style)
{
    const Decision setting =
        style ? GetCellStyleKeyword<Decision>(style, StyleOption::VariableChangesAreEdits) : Decision::False;
    return setting == Decision::Automatic ? GetCellStyleBool(style, StyleOption::ClosingAutoSave)
                                          : setting == Decision::True;
}

// The variables are saved with the cell.
static void noteChangeInCell(CellStyle const* style)
{
    CellServices const& services = GetCellServices();
    if (countsAsEdit(style) && !IsBeingLaidOut(Place::current().cell))
        services.contentEdited(Place::current());
    else if (!NoLoopScope::isOpen()) // a walk lays the cell out anyhow
        services.valueShown(Place::current());
}

void DynamicModuleBox::setVariable(Variable& variable, ExprObject const* value)
{
    variable.isUnsent = true;
    ++variable.timesSet;
    storeVariable(variable, value);
}

void DynamicModuleBox::storeVariable(Variable& variable, ExprObject const* value)
{
    const ExprRef newValue = value ? fromKernelSymbols(value) : ExprRef();
    if (std::exchange(variable.value, newValue) == newValue)
        return;
    noteChangeInCell(resolvedStyle);
    if (!variable.isTracked)
        return;
    GetOptionTriggers().fire(&variable.trigger);
}

// Exchanges the names that two functions give the variables.
template <class Before, class After>
static ExprRef renamed(ExprRef expression, std::vector<DynamicModuleBox::Variable> const& variables,
                       Before before, After after)
{
    std::vector<ExprRef> from, to;
    for (DynamicModuleBox::Variable const& variable : variables) {
        from.emplace_back(std::invoke(before, variable));
        to.emplace_back(std::invoke(after, variable));
    }
    return ExprReplaceAll(std::move(expression), from, to);
}

// In this module and all around it.
ExprRef DynamicModuleBox::exchangeSymbols(ExprRef expression, ExprRef Variable::*before,
                                          ExprRef Variable::*after) const
{
    for (DynamicModuleBox const* module = this; module && expression; module = module->moduleAround())
        expression = renamed(std::move(expression), module->own, before, after);
    return expression;
}

ExprRef DynamicModuleBox::toKernelSymbols(ExprRef expression) const
{
    return exchangeSymbols(std::move(expression), &Variable::symbol, &Variable::kernelSymbol);
}

ExprRef DynamicModuleBox::fromKernelSymbols(ExprRef expression) const
{
    return exchangeSymbols(std::move(expression), &Variable::kernelSymbol, &Variable::symbol);
}

// The variables of the module, and what was saved with them for the kernel alone.
ExprRef DynamicModuleBox::introduction() const
{
    std::vector<ExprRef> symbols;
    for (Variable const& variable : own)
        symbols.push_back(MakeFunctionExpr(Symbol::Hold, variable.kernelSymbol));
    ExprRef known = MakeFunctionExpr(
        Symbol::Set, MakeSymbolExpr("FE`DynamicModuleVariableList$" + std::to_string(moduleNumber)),
        MakeListExpr(std::span(symbols)));
    ExprObject const* const saved =
        optionValues()->option(DynamicModuleBoxOptionsDynamicModuleValues)->written();
    const bool isSaved = saved && saved->isList() && saved->length() > 0;
    return isSaved ? MakeFunctionExpr("CompoundExpression", known, toKernelSymbols(saved)) : known;
}

// Nobody who watches the variable is told of a value that came from here.
ExprRef DynamicModuleBox::settingFor(Variable const& variable) const
{
    const auto silently = [&](Symbol isSilent) {
        return MakeFunctionExpr("Internal`SetValueNoTrack", variable.kernelSymbol, isSilent);
    };
    return MakeListExpr(
        silently(Symbol::True),
        variable.value ? MakeFunctionExpr(Symbol::Set, variable.kernelSymbol, toKernelSymbols(variable.value))
                       : MakeFunctionExpr("Unset", variable.kernelSymbol),
        silently(Symbol::False));
}

std::vector<DynamicModuleBox::Variable> DynamicModuleBox::allVariables() const
{
    std::vector<Variable> all;
    for (DynamicModuleBox const* module = this; module; module = module->moduleAround())
        all.insert(all.end(), module->own.begin(), module->own.end());
    return all;
}

ExprRef DynamicModuleBox::inTurn(ExprRef act, std::span<Variable const> then)
{
    std::vector<ExprRef> before, since;
    for (Variable const& old : then) {
        Variable const* const now = find(old.kernelSymbol.get());
        if (!now || now->timesSet == old.timesSet)
            continue;
        before.push_back(settingFor(old));
        since.push_back(settingFor(*now));
    }
    if (since.empty())
        return act;
    before.push_back(std::move(act));
    before.insert(before.end(), since.begin(), since.end());
    return MakeFunctionExpr("CompoundExpression", std::span(before));
}

ExprRef DynamicModuleBox::questionFor(ExprRef expression, int kernel)
{
    expression = toKernelSymbols(std::move(expression));
    std::vector<ExprRef> settings;
    const bool isKnown = std::exchange(introducedTo, kernel) == kernel;
    if (!isKnown) {
        settings.push_back(introduction());
        atEnd = lastAction();
        if (std::ranges::find(modulesInKernels(), this) == modulesInKernels().end())
            modulesInKernels().push_back(this);
    }
    hasNewValues = true;
    for (Variable& variable : own)
        if (std::exchange(variable.isUnsent, false) || !isKnown)
            settings.push_back(settingFor(variable));
    expression = MakeFunctionExpr("FE`ExecuteInDynamicModule", MakeListExpr(std::span(settings)),
                                  MakeIntegerExpr(moduleNumber), std::move(expression));
    DynamicModuleBox* const around = moduleAround();
    return around ? around->questionFor(std::move(expression), kernel) : expression;
}

ExprRef DynamicModuleBox::lastAction() const
{
    ExprObject const* const code = optionValues()->option(DynamicModuleBoxOptionsDeinitialization)->value();
    const bool isCopy = GetEvaluationServices().isCopy(Place::current().notebook);
    const bool doesNothing =
        isCopy || !IsGivenCode(code) ||
        (code->text() && code->isSymbol() && std::string_view(code->text()) == "Identity");
    return doesNothing ? nullptr
                       : MakeFunctionExpr("CompoundExpression", toKernelSymbols(code), Symbol::Null);
}

// What is around the box may have gone before it.
ExprRef DynamicModuleBox::withNewestValues(ExprRef const& action) const
{
    std::vector<ExprRef> steps;
    for (Variable const& variable : own)
        if (variable.isUnsent && variable.value)
            steps.push_back(
                MakeFunctionExpr(Symbol::Set, variable.kernelSymbol,
                                 renamed(variable.value, own, &Variable::symbol, &Variable::kernelSymbol)));
    steps.push_back(action);
    return MakeFunctionExpr("CompoundExpression", std::span(steps));
}

// A kernel may hold what is not to be evaluated again.
static ExprObject const* released(ExprObject const* expression)
{
    return expression->isCallOf(Symbol::Hold, 1) ? expression->part(1) : expression;
}

// {{k, new value}, …}, counted from 1
void DynamicModuleBox::takeChanged(ExprObject const* changed)
{
    for (int i = 1; i <= changed->length(); ++i) {
        ExprObject const* const each = changed->part(i);
        const int index = each->isListOf(2) ? each->partInteger(1) : 0;
        if (index < 1 || index > int(own.size()))
            continue;
        Variable& variable = own[std::size_t(index) - 1];
        ExprObject const* const value = each->part(2);
        if (!variable.isUnsent) // else the user has set it since
            storeVariable(variable, value == BuiltinSymbol(Symbol::noValue) ? nullptr : value);
    }
}

// {value, changed variables, read variables}
ExprRef DynamicModuleBox::valueIn(ExprRef answer, ReadVariable const& tellRead)
{
    if (DynamicModuleBox* const around = moduleAround())
        answer = around->valueIn(std::move(answer), tellRead);
    if (!answer->isListOf(3) || !released(answer->part(2))->isList() || !answer->part(3)->isList())
        return fromKernelSymbols(std::move(answer)); // it was not evaluated
    takeChanged(released(answer->part(2)));
    ExprObject const* const read = answer->part(3);
    for (int i = 1; i <= read->length(); ++i)
        if (const int index = read->partInteger(i); index >= 1 && index <= int(own.size()))
            tellRead(&own[std::size_t(index) - 1].trigger);
    return fromKernelSymbols(released(answer->part(1)));
}

void DynamicModuleBox::initialize(FormatPass const& info)
{
    if (!DynamicUpdatingOn(resolvedStyle))
        return;
    EvaluationContext context(info.place.at(*this));
    initialization.run(context, optionValues()->option(DynamicModuleBoxOptionsInitialization)->value(),
                       optionValues()->option(DynamicModuleBoxOptionsSynchronousInitialization)->boolValue());
}

// What is inside stays there: the row around the module cannot take it apart.
bool DynamicModuleBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                               CharacterRange& selected, EditReport* update)
{
    const bool isInside = right > 0 && left < characterCount && (left > 0 || right < characterCount);
    if (!isInside)
        return PassThroughBox::replace(slot, left, right, replacement, selected, update);
    ReplaceInPart(*this, 0, left, right, replacement, selected, update);
    TakeOverChange(*this, 0, update);
    takeMetrics(*child());
    return true;
}

void DynamicModuleBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    for (Variable& variable : own)
        variable.isTracked = !isListedIn(DynamicModuleBoxOptionsUntrackedVariables, variable);
    initialize(*info);
    if (introducedTo)
        GetEvaluationServices().objectNumber(
            info->place.at(*this)); // who saves the document finds it by this
    FormatPart(frame, *this, 0, frame.style());
    recomputeMarks();
    takeMetrics(*child());
}

// {x$$ = 0.5, y$$}
ExprRef DynamicModuleBox::variableList() const
{
    std::vector<ExprRef> list;
    for (Variable const& variable : own) {
        const bool isSaved = variable.value && !isListedIn(DynamicModuleBoxOptionsUnsavedVariables, variable);
        list.push_back(isSaved ? MakeFunctionExpr(Symbol::Set, variable.symbol, variable.value)
                               : variable.symbol);
    }
    return MakeListExpr(std::span(list));
}

ExprRef DynamicModuleBox::variablesAsNamed() const
{
    return renamed(variableList(), own, &Variable::symbol,
                   [](Variable const& variable) { return withoutSuffix(variable.symbol.get()); });
}

bool DynamicModuleBox::hasVariableNamed(std::string_view name) const
{
    return std::ranges::any_of(own, [=](Variable const& variable) {
        const ExprRef named = withoutSuffix(variable.symbol.get());
        return named->text() && named->text() == name;
    });
}

// What the kernel has.

ExprObject const* DynamicModuleBox::keptValues() const
{
    return optionValues()->option(DynamicModuleBoxOptionsDynamicModuleValues)->written();
}

void DynamicModuleBox::setKeptValues(ExprObject const* values)
{
    const ExprRef none = MakeListExpr();
    setOption(DynamicModuleBoxOptionsDynamicModuleValues, values ? values : none.get());
    introducedTo = 0; // the kernel has other ones
}

void DynamicModuleBox::setOption(CommandOrOption option, ExprObject const* newValue)
{
    std::unique_ptr<BoxOptions> changed = optionValues()->clone();
    changed->setOptionFromExpr(option, newValue);
    setOptionValues(BoxOptions::intern(std::move(changed)));
}

// Of other variables, which may have changed without the module.
static bool keepsUses(ExprObject const* kept)
{
    return kept && kept->isList() && kept->length() > 0 &&
           kept->part(kept->length())->hasHead("FE`ModuleUses");
}

ExprRef DynamicModuleBox::questionForSaving(int kernel) const
{
    if (introducedTo != kernel || (!hasNewValues && !keepsUses(keptValues())))
        return nullptr;
    ExprObject const* const unsaved =
        optionValues()->option(DynamicModuleBoxOptionsUnsavedVariables)->value();
    return MakeFunctionExpr("FE`DynamicModuleInitializers", MakeIntegerExpr(moduleNumber),
                            unsaved ? toKernelSymbols(unsaved) : ExprRef(Symbol::None));
}

// Hold[{FE`x$$ = 5, …}], or {} for none. Any other answer tells nothing.
bool DynamicModuleBox::keepValues(ExprRef const& answer)
{
    const bool isNone = answer && answer->isList() && answer->length() == 0;
    if (!answer || (!isNone && (answer->isAtom() || answer->length() != 1)))
        return false;
    hasNewValues = false;
    const ExprRef values = fromKernelSymbols(renamed(
        isNone ? MakeListExpr() : ExprRef(answer->part(1)), own,
        [](Variable const& variable) { return plainSymbolFor(variable.symbol.get()); }, &Variable::symbol));
    if (values == keptValues() || (!IsGivenCode(values.get()) && !IsGivenCode(keptValues())))
        return false;
    setOption(DynamicModuleBoxOptionsDynamicModuleValues, values.get());
    return true;
}

void DynamicModuleBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    SYPutFunction(link, type().name, 2 + CountOptionsToWrite(*this));
    variableList()->putToLink(link);
    child()->writeToLink(link, info);
    PutBoxOptions(*this, link);
}

void DynamicModuleBox::writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    WriteExprToTextStream(variableList().get(), stream, info.precedence);
    WriteStringToTextStream(stream, ", ");
    child()->writeToTextStream(stream, info);
}

std::vector<DynamicModuleBox*> const& ModulesInKernels()
{
    return modulesInKernels();
}

DynamicModuleBox* InnermostModuleAround(Box const* box)
{
    Box* found =
        box ? const_cast<Box*>(box)->findAncestorOfType(BoxTypeNumber::DynamicModuleBox, CrossCells::Yes)
            : nullptr;
    if (!found)
        found = GetCellServices().notebookModule(Place::current());
    return static_cast<DynamicModuleBox*>(found);
}

bool IsKeptAsAnswer(Box const& box, ExprObject const& dynamic)
{
    DynamicModuleBox const* const module = InnermostModuleAround(&box);
    if (!module || !box.resolvedStyle || dynamic.length() == 0 ||
        GetCellStyleKeyword<Decision>(box.resolvedStyle, StyleOption::VariableChangesAreEdits) ==
            Decision::False)
        return false;
    return std::ranges::any_of(module->allVariables(), [&](DynamicModuleBox::Variable const& variable) {
        return dynamic.part(1)->contains(variable.symbol.get());
    });
}
