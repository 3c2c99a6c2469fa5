#include "Boxes/Tokens/CodeClassification.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <array>

namespace {

using enum CodeConstruct;

constexpr Unicode Integral = 0x222B, Sum = 0x2211, Product = 0x220F;

// The functions whose scopes the language itself knows.
struct ScopingFunction
{
    std::u16string_view name;
    CodeConstruct construct;
    std::string_view describedAs; // its arguments are those of this one
};
constexpr ScopingFunction scopingFunctions[] = {
    {u"Function", SingleFunctionCall, "Function"},
    {u"Compile", CompileCall, "Compile"},
    {u"Block", BlockCall, "Module"},
    {u"Module", ModuleCall, "Module"},
    {u"With", ModuleCall, "Module"},
    {u"DynamicModule", DynamicModuleCall, "DynamicModule"},
    {u"Dynamic", HeldCall, {}},
    {u"HoldForm", HeldCall, {}},
};

ScopingFunction const* findScopingFunction(std::u16string_view name)
{
    const auto found = std::ranges::find(scopingFunctions, name, &ScopingFunction::name);
    return found == std::end(scopingFunctions) ? nullptr : found;
}

constexpr bool isScopingCall(CodeConstruct construct)
{
    return construct >= BlockCall && construct <= CompileCall;
}
constexpr bool isCall(CodeConstruct construct)
{
    return construct >= CallWithDynamics && construct <= Call;
}

bool isAssignment(std::u16string_view token)
{
    return token == u"=" || token == u":=" || token == u"^=" || token == u"^:=" || token == u"=.";
}

bool beginsWithBrace(Box const* box)
{
    return box && box->characters().starts_with(u'{');
}

bool isRow(Box const* box)
{
    return box && box->is(BoxTypeNumber::RowBox);
}

class RowClassifier
{
public:
    RowClassifier(RowBox const& row, CodeStructureContext* outer, EvaluationContext& context)
        : row(row), outer(outer), context(context),
          isInTarget(outer && outer->construct == Assignment && outer->isDeclaring)
    {}

    CodeClass classify()
    {
        Box const* const first = StripWrapperBoxes(row.child(0));
        if (first->is(BoxTypeNumber::BasicBox)) {
            if (first->characters().starts_with(AliasDelimiterCharacter))
                return {.construct = AliasEscape};
            if (first->characters() == u"\\[")
                return {.construct = LongName};
        }
        if (outer && isScopingCall(outer->construct))
            return classifyScopingArguments();
        if (outer && isCall(outer->construct))
            return classifyArguments(outer->construct, outer->function, true);
        return scan();
    }

private:
    CodeClass classifyScopingArguments();
    CodeClass classifyArguments(CodeConstruct call, FunctionInfo const* function, bool countsItself) const;
    CodeClass scan();
    CodeClass finishCall(int bracket);
    CodeClass classifyOperator(std::u16string_view token, int index) const;
    void noteHead(Box const& child);
    void reconsiderHead(Box const& child, std::u16string_view token);
    bool isEvaluatedInHeld() const;
    FunctionInfo const* lookUp(std::string_view name) const
    {
        return GetEvaluationServices().functionInfo(context, name);
    }

    RowBox const& row;
    CodeStructureContext* const outer;
    EvaluationContext& context;
    bool const isInTarget; // on the left side of an assignment

    // The function that a bracket behind it would call.
    CodeConstruct head = Unclassified;
    FunctionInfo const* headFunction = nullptr;
    std::string_view headDescription;
    bool isAdjacent = true; // nothing has come between it and a bracket
    bool isScopingList = false;
};

// The arguments of Module and its like: a list of names, then code in which they hold.
CodeClass RowClassifier::classifyScopingArguments()
{
    const CodeConstruct call = outer->construct;
    Box const* const first = FirstSignificantChild(row);
    Box const* const inFirst = isRow(first) ? FirstSignificantChild(*first) : nullptr;
    const bool isFunction = call >= SingleFunctionCall;
    const bool declares = !first || (isRow(first) && (!inFirst || beginsWithBrace(inFirst))) ||
                          (isFunction ? !isRow(first) : beginsWithBrace(first));
    if (!declares) {
        outer->construct = Call;
        return {
            .construct = Arguments, .function = outer->function, .countsItself = true, .assignmentDepth = 2};
    }
    const CodeConstruct names = call == BlockCall      ? BlockNames
                                : call == FunctionCall ? FunctionParameters
                                                       : ModuleNames;
    return {.construct = names,
            .function = outer->function,
            .declaringEnd = 1,
            .declaresByArgument = true,
            .countsItself = true};
}

CodeClass RowClassifier::classifyArguments(CodeConstruct call, FunctionInfo const* function,
                                           bool countsItself) const
{
    CodeClass arguments{.function = function, .countsItself = countsItself, .assignmentDepth = 2};
    switch (call) {
    case CallWithDynamics:
    case CallWithLocals:
        if (row.child(0)->characters().starts_with(Integral) || IsIntegralWithLimits(*row.child(0))) {
            arguments.construct = CallWithDynamics;
            arguments.function = lookUp(EncodeLinkText({&Integral, 1}));
            arguments.assignmentDepth = 0;
            return arguments;
        }
        arguments.construct = call == CallWithDynamics ? ArgumentsWithDynamics : ArgumentsWithLocals;
        return arguments;
    case CallWithOptions:
        arguments.construct = ArgumentsWithOptions;
        return arguments;
    default:
        arguments.construct = Arguments;
        return arguments;
    }
}

CodeClass RowClassifier::scan()
{
    for (int i = 0; i < row.childCount(); ++i) {
        Box const& child = *row.child(i);
        const std::u16string_view token = child.characters();
        if (head != Unclassified) {
            if (token == u"[")
                return finishCall(i);
            reconsiderHead(child, token);
        }
        if (const CodeClass found = classifyOperator(token, i); found.isOpen())
            return found;
        if (!isInTarget && (token.starts_with(Integral) || IsIntegralWithLimits(child)))
            return {.construct = CallWithDynamics,
                    .function = lookUp(EncodeLinkText({&Integral, 1})),
                    .countsItself = true};
        if (!isInTarget && IsSumWithLimits(child))
            return {.construct = ArgumentsWithDynamics,
                    .function = lookUp(EncodeLinkText({&Sum, 1})),
                    .countsItself = true};
        if (token == u"&")
            return {.construct = FunctionBody};
        if (i + 1 < row.childCount() && !isInTarget && child.getLexicalClass() == SymbolLexicalClass)
            noteHead(child);
    }
    return {.isScopingList = isScopingList};
}

CodeClass RowClassifier::classifyOperator(std::u16string_view token, int index) const
{
    if (token.empty() || IsASCIILetter(token.front()))
        return {};
    if (IsRuleArrow(token) && !isInTarget) {
        const bool isImmediate = token == u"->" || token == u"\uF522";
        return {.construct = Rule, .declaringEnd = index, .isDelayed = !isImmediate, .countsItself = true};
    }
    if (token == u"/;")
        return {.construct = isInTarget ? AssignmentCondition : Condition,
                .declaringEnd = index,
                .countsItself = true};
    if (!isAssignment(token))
        return {};
    const bool isInitialValue =
        outer && outer->isDeclaring && (outer->construct == BlockNames || outer->construct == ModuleNames);
    return {.construct = isInitialValue ? InitialValue : Assignment,
            .declaringEnd = index,
            .isDelayed = isInitialValue || (token != u"=" && token != u"^="),
            .countsItself = true};
}

// What stands between a function and a bracket: after a space or an operand it may still be a call, behind
// other brackets it is none.
void RowClassifier::reconsiderHead(Box const& child, std::u16string_view token)
{
    if (IsIgnoredInCode(child)) {
        isAdjacent = isAdjacent && child.getLexicalClass()->type() != WhitespaceToken;
        return;
    }
    if (!isAdjacent)
        return;
    const bool isBracket = token == u"(" || token == u"{";
    const bool isGroup = isRow(&child) && child.child(0)->getLexicalClass()->type() == OpeningToken;
    if (!isBracket && !isGroup) {
        isAdjacent = false;
        return;
    }
    isScopingList = isScopingCall(head) || isCall(head);
    isAdjacent = isScopingList;
    head = Unclassified;
    headFunction = nullptr;
}

void RowClassifier::noteHead(Box const& child)
{
    const std::u16string_view name = child.characters();
    if (ScopingFunction const* const found = findScopingFunction(name)) {
        head = found->construct;
        headDescription = found->describedAs;
        return;
    }
    if (name == u"Evaluate") {
        if (isEvaluatedInHeld())
            head = EvaluatedPart;
        return;
    }
    FunctionInfo const* const function = lookUp(EncodeLinkText(name));
    if (!function)
        return;
    headFunction = function;
    headDescription = {};
    head = function->scoping == ScopingKind::Dynamic   ? CallWithDynamics
           : function->scoping == ScopingKind::Lexical ? CallWithLocals
           : !function->optionNames.empty()            ? CallWithOptions
                                                       : Call;
    isAdjacent = isAdjacent && !function->arguments.patterns.empty();
}

// Evaluate only counts as an argument of Dynamic or HoldForm: first in it, or behind a comma.
bool RowClassifier::isEvaluatedInHeld() const
{
    const auto holds = [](Box const* box) {
        if (!isRow(box))
            return false;
        ScopingFunction const* const found = findScopingFunction(box->child(0)->characters());
        return found && found->construct == HeldCall;
    };
    Box const* const around = row.parent;
    if (holds(around))
        return true;
    return isRow(around) && holds(around->parent) && BoxHoldsComma(*around);
}

CodeClass RowClassifier::finishCall(int bracket)
{
    if (!headDescription.empty())
        headFunction = lookUp(headDescription);
    CodeClass call{.construct = head, .function = headFunction, .countsItself = true};
    if (!isCall(head) && head < SingleFunctionCall)
        return call;

    Box const* argument = nullptr;
    for (int i = bracket + 1; i < row.childCount() && !argument; ++i)
        if (!IsIgnoredInCode(*row.child(i)))
            argument = row.child(i);
    const bool isSingle = argument && argument->characters() != u"]" && IsSingleArgument(*argument);
    if (head == SingleFunctionCall || head == CompileCall) {
        call.construct = FunctionCall;
        return isSingle ? CodeClass{.construct = FunctionBody, .function = headFunction} : call;
    }
    // With one argument there is no row of them.
    if (isSingle)
        return classifyArguments(head, headFunction, false);
    const bool isEmpty = argument && argument->characters() == u"]";
    return isEmpty ? CodeClass() : call;
}

}

CodeClass ClassifyCodeRow(RowBox const& row, CodeStructureContext* outer, EvaluationContext& context)
{
    return row.childCount() == 0 ? CodeClass() : RowClassifier(row, outer, context).classify();
}

bool IsIgnoredInCode(Box const& box)
{
    return BoxIsLexicalOperand(&box);
}

bool IsRuleArrow(std::u16string_view token)
{
    return token == u"->" || token == u":>" || token == u"\uF522" || token == u"\uF51F";
}

bool ContainsRuleArrow(Box const& box)
{
    return isRow(&box) && std::ranges::any_of(box.children(), [](BoxSlot const& child) {
               return IsRuleArrow(child->characters());
           });
}

bool IsNamedPattern(RowBox const& row)
{
    if (row.childCount() < 3 || !row.child(0)->is(BoxTypeNumber::BasicBox))
        return false;
    for (int i = 1; i + 1 < row.childCount(); ++i)
        if (!IsIgnoredInCode(*row.child(i)))
            return row.child(i)->characters() == u":";
    return false;
}

bool IsSingleArgument(Box const& box)
{
    return !IsIgnoredInCode(box) && !(isRow(&box) && BoxHoldsComma(box));
}

Box const* FirstSignificantChild(Box const& row)
{
    for (BoxSlot const& child : row.children())
        if (!IsIgnoredInCode(*child))
            return child.get();
    return nullptr;
}

namespace {

Unicode operatorWithLimits(Box const& box)
{
    const bool hasBoth =
        box.is(BoxTypeNumber::SubsuperscriptBox) || box.is(BoxTypeNumber::UnderoverscriptBox);
    const std::u16string_view base =
        hasBoth && box.child(0) ? box.child(0)->characters() : std::u16string_view();
    return base.size() == 1 ? base.front() : Unicode(0);
}

}

bool IsIntegralWithLimits(Box const& box)
{
    return operatorWithLimits(box) == Integral;
}

bool IsSumWithLimits(Box const& box)
{
    const Unicode sign = operatorWithLimits(box);
    return sign == Sum || sign == Product;
}
