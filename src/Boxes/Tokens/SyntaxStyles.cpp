#include "Boxes/Tokens/SyntaxStyles.h"

#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CodeStructureContext.h"
#include "Expressions/ExprObject.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/TextResourceNames.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

namespace {

using enum CodeConstruct;
using enum StyleOption;
using enum TextResource;

// What a token says about names.
struct TokenName
{
    explicit TokenName(BasicBox const& token) : text(token.characters())
    {
        isMark = text == u"=" || text == u";";
        const std::size_t blank = text.find(u'_');
        if (blank == text.npos) {
            isPlain = token.getLexicalClass() == SymbolLexicalClass;
            return;
        }
        const std::size_t blanks = std::min(text.find_first_not_of(u'_', blank), text.size()) - blank;
        kind = blanks >= 3 ? NameKind::NullSequence : blanks == 2 ? NameKind::Sequence : NameKind::Plain;
        isPattern = blank > 0;
        isPlain = !isPattern;
        text = isPattern ? text.substr(0, blank) : text.substr(blanks);
    }

    std::u16string_view text;
    NameKind kind = NameKind::Plain;
    bool isPattern = false;
    bool isPlain = false;
    bool isMark = false; // no name, but scopes have an opinion of it
};

// Goes from the innermost scope outward. On the way the token enters the names that it declares, and gets the
// style of what it is there.
class ScopeWalk
{
public:
    ScopeWalk(TokenName const& name, CodeHints const& hints, AutoStyle& style)
        : name(name), hints(hints), style(style)
    {}

    void run()
    {
        for (CodeStructureContext* scope = hints.scopes; scope; scope = outerOf(scope)) {
            isInFunction = isInFunction || scope->construct == FunctionBody;
            if (!hasDeclared)
                declareIn(*scope);
            const bool isOtherSide = scope->isDeclaring && !name.isPattern && isRuleLike(scope->construct);
            if (!isOtherSide && !styleIn(*scope))
                break;
        }
    }

    bool isStyled = false;
    bool isInFunction = false;

private:
    static bool isRuleLike(CodeConstruct construct) { return construct == Rule || construct == Assignment; }

    void declareIn(CodeStructureContext& scope);
    // False ends the walk.
    bool styleIn(CodeStructureContext const& scope);
    void styleFound(CodeStructureContext const& scope);
    void styleOption(CodeStructureContext const& scope);
    CodeStructureContext* outerOf(CodeStructureContext* scope);

    void highlight(StyleOption isHighlighted, StyleOption styleOption, TextResource reason)
    {
        isStyled = style.highlight(isHighlighted, styleOption, reason) || isStyled;
    }
    void styleConflict()
    {
        highlight(AutoStyleOptionsHighlightLocalScopeConflicts, AutoStyleOptionsLocalScopeConflictStyle,
                  autoStyleReasonLocalScopeConflict);
    }
    // Of a function's own variables; those used before the function runs are suspicious.
    void styleFunctionVariable()
    {
        if (isOutOfOrder)
            highlight(AutoStyleOptionsHighlightOrderOfEvaluationConflicts,
                      AutoStyleOptionsOrderOfEvaluationConflictStyle,
                      autoStyleReasonOrderOfEvaluationConflict);
        else
            highlight(AutoStyleOptionsHighlightFunctionLocalVariables,
                      AutoStyleOptionsFunctionLocalVariableStyle, autoStyleReasonFunctionLocalVariable);
    }

    TokenName const& name;
    CodeHints const& hints;
    AutoStyle& style;

    bool hasDeclared = false;
    bool isInInitialValue = false; // x in {x = x}: the name is not yet declared there
    // Scopes further in that have the name.
    bool isFound = false, isInBlock = false, isInModule = false, isInRule = false;
    bool isArgumentsLast = false;
    // The name is used where it is held, but not evaluated.
    bool isEvaluated = false, isOutOfOrder = false;
};

void ScopeWalk::declareIn(CodeStructureContext& scope)
{
    constexpr CodeConstructs closed = {Assignment,          Condition,          HeldCall,
                                       EvaluatedPart,       BlockNames,         ModuleNames,
                                       ArgumentsWithLocals, FunctionParameters, ArgumentsWithDynamics};
    constexpr CodeConstructs patternSides = {Rule, Assignment, Condition};
    const CodeConstruct construct = scope.construct;
    if (construct == InitialValue) {
        isInInitialValue = !scope.isDeclaring;
        if (scope.isDeclaring && !name.isMark && scope.outer)
            scope.outer->declare(name.text, name.kind);
        hasDeclared = true;
    } else if (construct == AssignmentCondition) {
        if (scope.isDeclaring && name.isPattern) {
            scope.declare(name.text, name.kind);
            if (scope.outer)
                scope.outer->declare(name.text, name.kind);
        }
        hasDeclared = true;
    } else if (construct == HeldCall || construct == EvaluatedPart || name.isMark || !scope.isDeclaring) {
        hasDeclared = closed.has(construct);
    } else {
        if (name.isPattern == patternSides.has(construct))
            scope.declare(name.text, name.kind);
        hasDeclared = !patternSides.has(construct);
    }
}

bool ScopeWalk::styleIn(CodeStructureContext const& scope)
{
    if (name.text == u"=" && name.isMark) {
        const bool isTested = hints.assignmentDepth > 0 && scope.construct != Call && scope.function &&
                              scope.function->tests.first != 0 &&
                              style.isOn(AutoStyleOptionsHighlightUnwantedAssignments);
        if (isTested && scope.function->tests.contains(scope.argumentCount)) {
            style.layOver(AutoStyleOptionsUnwantedAssignmentStyle, autoStyleReasonUnwantedAssignment);
            isStyled = true;
        }
        return isTested || !scope.function;
    }
    if (name.isMark) {
        if (hints.checksGraphics)
            highlight(AutoStyleOptionsHighlightGraphicsCompatibilityProblems,
                      AutoStyleOptionsGraphicsCompatibilityProblemStyle,
                      autoStyleReasonGraphicsCompatibilityProblem);
        return true;
    }

    constexpr CodeConstructs withoutNames = {
        InitialValue, BlockCall,   DynamicModuleCall, ModuleCall,     SingleFunctionCall,
        FunctionCall, CompileCall, CallWithDynamics,  CallWithLocals, CallWithOptions};
    if (!scope.find(name.text))
        styleOption(scope);
    else if (!withoutNames.has(scope.construct) && (scope.isDeclaring || scope.isDelayed))
        styleFound(scope);
    return true;
}

void ScopeWalk::styleFound(CodeStructureContext const& scope)
{
    const CodeConstruct construct = scope.construct;
    const bool isRule = isRuleLike(construct);
    const bool isDeclaredHere = scope.isDeclaring && isInInitialValue;
    const bool hidesInner =
        ((isInBlock || isInModule) && (isRule || construct == BlockNames || construct == ModuleNames ||
                                       construct == FunctionParameters)) ||
        (isInRule && (construct == Assignment || construct == FunctionParameters ||
                      (construct == Rule && !scope.isDeclaring)));
    if (name.isPattern && isRule && !scope.isDeclaring)
        styleConflict();
    else if (isFound && hidesInner && style.isOn(AutoStyleOptionsHighlightLocalScopeConflicts))
        styleConflict();
    else if (construct == BlockNames) {
        if (!isInModule && !isArgumentsLast && !isDeclaredHere) {
            if (isOutOfOrder)
                styleFunctionVariable();
            else
                highlight(AutoStyleOptionsHighlightFunctionLocalVariables,
                          AutoStyleOptionsFunctionLocalVariableStyle, autoStyleReasonLocalVariable);
        }
    } else if (construct == ModuleNames) {
        if (!isArgumentsLast && !isDeclaredHere)
            highlight(AutoStyleOptionsHighlightLocalVariables, AutoStyleOptionsLocalVariableStyle,
                      autoStyleReasonLocalVariable);
    } else if (construct == ArgumentsWithDynamics) {
        if (!isStyled && !scope.isOption)
            styleFunctionVariable();
    } else if (construct == ArgumentsWithLocals) {
        if (!isStyled)
            highlight(AutoStyleOptionsHighlightFunctionLocalVariables,
                      AutoStyleOptionsFunctionLocalVariableStyle, autoStyleReasonFunctionLocalVariable);
    } else {
        highlight(AutoStyleOptionsHighlightPatternVariables, AutoStyleOptionsPatternVariableStyle,
                  autoStyleReasonPatternVariable);
    }

    isFound = true;
    isArgumentsLast = construct == ArgumentsWithDynamics || construct == ArgumentsWithLocals;
    isInBlock = isInBlock || construct == BlockNames;
    isInModule = isInModule || construct == ModuleNames;
    isInRule = isInRule || isRule || construct == FunctionParameters;
}

// The name of an option that the function does not have: it stands on the left of a rule among the arguments.
void ScopeWalk::styleOption(CodeStructureContext const& scope)
{
    const bool isOptionName = hints.scopes->construct == Rule && hints.scopes->isDeclaring;
    if (!isOptionName || !scope.isOption || !scope.isBeforeSeparator || !scope.function ||
        scope.function->optionNames.empty() || !style.isOn(AutoStyleOptionsHighlightUnknownOptions))
        return;
    const std::string option = EncodeLinkText(name.text.substr(name.text.rfind(u'`') + 1));
    if (std::ranges::find(scope.function->optionNames, FindInternedText(option)) ==
        scope.function->optionNames.end())
        style.layOver(AutoStyleOptionsUnknownOptionStyle, autoStyleReasonUnknownOption);
    isStyled = true;
}

CodeStructureContext* ScopeWalk::outerOf(CodeStructureContext* scope)
{
    if (scope->construct == AssignmentCondition)
        scope = scope->outer;
    if (!scope)
        return nullptr;
    if (scope->construct == EvaluatedPart)
        isEvaluated = true;
    if (scope->construct == HeldCall) {
        isOutOfOrder = isOutOfOrder || !isEvaluated;
        isEvaluated = false;
    }
    return scope->outer;
}

void styleSyntaxError(AutoStyle& style)
{
    if (style.isOn(EmphasizeSyntaxErrors))
        style.highlight(AutoStyleOptionsHighlightEmphasizedSyntaxErrors,
                        AutoStyleOptionsEmphasizedSyntaxErrorStyle, autoStyleReasonSyntaxError);
    else
        style.highlight(AutoStyleOptionsHighlightSyntaxErrors, AutoStyleOptionsSyntaxErrorStyle,
                        autoStyleReasonSyntaxError);
}

// Within an unfinished alias or long name: whether there is such a character.
bool isCharacterName(CodeConstruct construct, std::u16string_view name)
{
    const std::string text = EncodeLinkText(name);
    return construct == AliasEscape ? LookupShortName(text).has_value() : CharacterNames().find(text) >= 0;
}

// Words of strings and comments are no symbols.
bool isInText(BasicBox const& token)
{
    for (Box const* around = token.parent; around; around = around->parent) {
        if (around->is(BoxTypeNumber::TextBox))
            return true;
        if (!around->is(BoxTypeNumber::RowBox))
            continue;
        if (static_cast<RowBox const*>(around)->isComment())
            return true;
    }
    return false;
}

// The style that names of a context have.
ExprObject const* contextStyle(ExprObject const* styles, char const* context)
{
    ExprObject const* general = nullptr;
    for (int i = 1; i <= styles->length(); ++i) {
        ExprObject const* const key = styles->part(i, 1);
        if (key && key->isString() && std::string_view(key->text()) == context)
            return styles->part(i, 2);
        if (key && key->isSymbol() && std::string_view(key->text()) == "Automatic")
            general = styles->part(i, 2);
    }
    return general;
}

}

bool StyleByScope(BasicBox const& token, FormatPass& info, AutoStyle& style)
{
    if (!ShowsSyntaxStyles(style.style()) || !IsCodeStyle(style.style()))
        return false;
    TokenName name(token);
    const LexicalClass* const lexicalClass = token.getLexicalClass();
    if (!name.isMark && (lexicalClass->type() != OperandToken || lexicalClass->implicit))
        return false;

    const bool isSlot = token.characters().front() == u'#';
    CodeStructureContext* const innermost = info.handed.code.scopes;
    ScopeWalk walk(name, info.handed.code, style);
    if (innermost && (name.isPattern || name.isPlain || name.isMark || isSlot)) {
        if (std::exchange(innermost->isPatternName, false))
            name.isPattern = true;
        if (innermost->construct == AliasEscape || innermost->construct == LongName) {
            if (!isCharacterName(innermost->construct, name.text))
                style.highlight(AutoStyleOptionsHighlightUndefinedSymbols,
                                AutoStyleOptionsMisspelledWordStyle, autoStyleReasonMisspelledWord);
            walk.isStyled = true;
        }
        if (!isInText(token))
            walk.run();
    } else if (name.text == u";" && info.handed.code.checksGraphics) {
        style.highlight(AutoStyleOptionsHighlightGraphicsCompatibilityProblems,
                        AutoStyleOptionsGraphicsCompatibilityProblemStyle,
                        autoStyleReasonGraphicsCompatibilityProblem);
    }

    const bool isVariable =
        name.isPlain && GetCellServices().isNotebookVariable(style.context(), EncodeLinkText(name.text));
    if (isVariable && style.highlight(AutoStyleOptionsHighlightNotebookVariables,
                                      AutoStyleOptionsFunctionNotebookStyle, autoStyleReasonNotebookVariable))
        walk.isStyled = true;
    if (isSlot) {
        if (walk.isInFunction)
            style.layOver(AutoStyleOptionsPatternVariableStyle, autoStyleReasonPatternVariable);
        else
            styleSyntaxError(style);
    }
    return walk.isStyled;
}

void StyleByKernel(BasicBox const& token, AutoStyle& style)
{
    if (token.getLexicalClass() != SymbolLexicalClass || !ShowsSyntaxStyles(style.style()) ||
        !IsCodeStyle(style.style()) || isInText(token))
        return;
    EvaluationServices const& services = GetEvaluationServices();
    if (!services.hasSymbols(style.context())) {
        style.highlight(AutoStyleOptionsHighlightNoKernelPresent, AutoStyleOptionsNoKernelPresentStyle,
                        autoStyleReasonNoKernelPresent);
        return;
    }
    bool isShadowed = false;
    FunctionInfo const* const symbol =
        services.functionInfo(style.context(), EncodeLinkText(token.characters()), &isShadowed);
    if (isShadowed && style.highlight(AutoStyleOptionsHighlightSymbolShadowing,
                                      AutoStyleOptionsSymbolShadowingStyle, autoStyleReasonSymbolShadowing))
        return;
    if (!symbol || !symbol->isKnown) {
        style.highlight(AutoStyleOptionsHighlightUndefinedSymbols, AutoStyleOptionsUndefinedSymbolStyle,
                        autoStyleReasonUndefinedSymbol);
    } else if (style.isOn(AutoStyleOptionsHighlightSymbolContexts)) {
        ExprObject const* const styles = GetCellStyleExpr(style.style(), AutoStyleOptionsSymbolContextStyles);
        if (ExprObject const* const value = contextStyle(styles, symbol->context))
            style.layOver(value, autoStyleReasonSymbolContext);
    }
}

void StyleSyntaxError(AutoStyle& style)
{
    if (ShowsSyntaxStyles(style.style()) && IsCodeStyle(style.style()))
        styleSyntaxError(style);
}
