#include "Boxes/Tokens/CodeStructure.h"

#include "Boxes/RowBox.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/LocalNames.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

using enum CodeConstruct;
using enum StyleOption;

// Calls whose arguments a row of their own counts.
constexpr CodeConstructs scopingCalls = {BlockCall,        DynamicModuleCall, ModuleCall,      CompileCall,
                                         CallWithDynamics, CallWithLocals,    CallWithOptions, Call};

bool highlightsSyntaxErrors(CellStyle const* style)
{
    return ShowsSyntaxStyles(style) &&
           GetCellStyleBool(style, GetCellStyleBool(style, EmphasizeSyntaxErrors)
                                       ? AutoStyleOptionsHighlightEmphasizedSyntaxErrors
                                       : AutoStyleOptionsHighlightSyntaxErrors);
}

bool isContinuedLine(std::u16string_view token)
{
    return token.size() == 2 && token[0] == '\\' &&
           (token[1] == '\n' || token[1] == '\r' || token[1] == 0xF363);
}

}

RowCodeStructure::RowCodeStructure(RowBox const& row, CellStyle* style, FormatPass& info)
    : row(row), info(info), evaluation(info.place.at(row)), outer(info.handed.code.scopes),
      found(ClassifyCodeRow(row, outer, evaluation))
{
    CodeHints& code = info.handed.code;
    if (code.assignmentDepth > 0)
        --code.assignmentDepth;
    if (found.assignmentDepth >= 0)
        code.assignmentDepth = found.assignmentDepth;

    own.construct = found.construct;
    own.function = found.function;
    own.isDelayed = found.isDelayed;
    own.outer = outer;
    if (found.isOpen())
        code.scopes = &own;
    if (found.construct == ArgumentsWithDynamics || found.construct == ArgumentsWithLocals)
        collectNames();
    readLimits();
    own.argumentCount = found.countsItself;
    if (outer && IsNamedPattern(row))
        outer->isPatternName = true;
    // In the text around a formula stands what it lacks.
    if (found.construct != AliasEscape && highlightsSyntaxErrors(style) && !IsOtherLanguage(style))
        findUnmatchedBrackets(style);
}

RowCodeStructure::~RowCodeStructure()
{
    info.handed.code.scopes = outer;
    info.drewGraphics = found.isOpen() && own.function && own.function->drawsAsSideEffect;
    if (found.isOpen() && outer && scopingCalls.has(outer->construct)) {
        outer->hasSequence = outer->hasSequence || own.hasSequence;
        outer->argumentCount = std::max(outer->argumentCount, own.argumentCount);
    }
}

// The names that hold in all arguments, whichever of them declares them.
void RowCodeStructure::collectNames()
{
    FunctionInfo const* const function = own.function;
    if (!function || function->scoping == ScopingKind::None)
        return;
    hasNames = true;
    const VariableKind kind = function->variableKind;
    if (kind == VariableKind::SumOrProduct) {
        if (Box const* const first = FirstSignificantChild(row))
            CollectLocalNames(own, *first, kind);
        return;
    }
    if (kind == VariableKind::Differential) {
        for (int i = row.childCount(); i-- > 0;)
            if (!IsIgnoredInCode(*row.child(i)) && !CollectLocalNames(own, *row.child(i), kind))
                return;
        return;
    }
    int argument = 1;
    for (BoxSlot const& child : row.children()) {
        if (child->getLexicalClass() == CommaLexicalClass)
            ++argument;
        else if (argument >= function->variableFirst &&
                 (function->variableLast < 0 || argument <= function->variableLast))
            CollectLocalNames(own, *child, kind);
    }
}

void RowCodeStructure::readLimits()
{
    if (own.function) {
        minimum = own.function->arguments.minimum;
        maximum = own.function->arguments.maximum;
    } else if (outer && std::exchange(outer->handsElement, false)) {
        isElement = true;
        found.countsItself = true;
        minimum = outer->listTemplate->minimum;
        maximum = outer->listTemplate->maximum;
    } else if (outer && row.childCount() > 1 && std::exchange(outer->handsList, false)) {
        isList = row.child(0)->characters() == u"{";
        isOpenList = isList && row.childCount() == 2 && row.child(1)->characters() != u"}";
    }
}

// Only the ends of a row can lack their partner: what stands between them has been parsed with them.
void RowCodeStructure::findUnmatchedBrackets(CellStyle const* style)
{
    const int last = row.childCount() - 1;
    if (row.is(BoxTypeNumber::TextBox)) {
        const bool isClosed = last > 0 && row.child(last)->getLexicalClass() == DoubleQuoteLexicalClass;
        unmatchedFirst = isClosed ? -1 : 0;
        return;
    }
    int first = 0;
    while (first < last - 1) {
        LexicalClass const* const info = row.child(first)->getLexicalClass();
        if (info->type() <= MatchfixToken && !info->implicit)
            break;
        ++first;
    }
    LexicalClass const* const opening = row.child(first)->getLexicalClass();
    LexicalClass const* const closing = row.child(last)->getLexicalClass();
    const bool isBetweenBars = first < last && opening->type() == MatchfixToken && closing == opening;
    if (isBetweenBars)
        return;
    if (opening->opens()) {
        const bool isClosed = closing->type() == ClosingToken && !GetCellStyleBool(style, DelimiterMatching);
        if (isClosed || ClosingLexicalClass(opening) == closing)
            return;
        unmatchedFirst = first;
    } else if (opening->type() == ClosingToken || opening->type() == MatchfixToken ||
               opening == AliasDelimiterLexicalClass) {
        unmatchedFirst = first;
    }
    if (closing->type() == ClosingToken || closing->type() == MatchfixToken || closing->opens())
        unmatchedLast = last;
}

CellStyle* RowCodeStructure::beforeChild(int index, CellStyle* childStyle)
{
    Box const& child = *row.child(index);
    LexicalClass const* const lexicalClass = child.getLexicalClass();
    countArgument(child);
    if (found.isOpen())
        noteRole(child, index);
    if (lexicalClass == CommaLexicalClass) {
        weighsNext = true;
        own.isBeforeSeparator = false;
        if (outer)
            outer->isBeforeSeparator = false;
    }
    hintSyntax(child, index);
    if (outer && isList && index > 0 && (isOpenList || index + 1 < row.childCount()))
        outer->handsElement = outer->listTemplate != nullptr;

    if (lexicalClass->type() == CallOpeningToken)
        return childStyle;
    if (lexicalClass->type() == ClosingToken) {
        if (lacksArguments() && ShowsSyntaxStyles(childStyle) &&
            GetCellStyleBool(childStyle, AutoStyleOptionsHighlightMissingArguments)) {
            missing = {own.function, own.argumentCount, endsInSeparator(index)};
            info.handed.code.missing = &missing;
        }
        return childStyle;
    }
    if (isExcess(child) && ShowsSyntaxStyles(childStyle) &&
        GetCellStyleBool(childStyle, AutoStyleOptionsHighlightExcessArguments)) {
        AutoStyle style(child, SetCellStyleBool(childStyle, ShowSyntaxStyles, false), info);
        style.layOver(AutoStyleOptionsExcessArgumentStyle, TextResource::autoStyleReasonExcessArgument);
        return style.style();
    }
    handOnTemplate();
    return childStyle;
}

void RowCodeStructure::afterChild(int index)
{
    CodeHints& code = info.handed.code;
    code.inSyntaxError = false;
    code.inScopingList = false;
    code.missing = nullptr;
    code.checksGraphics = std::exchange(info.drewGraphics, false);
    own.isPatternName = false;
    if (!isElement && row.child(index)->getLexicalClass()->type() == CallOpeningToken)
        weighsNext = true;
}

void RowCodeStructure::countArgument(Box const& child)
{
    if (!weighsNext || child.getLexicalClass()->type() == ClosingToken || IsIgnoredInCode(child))
        return;
    own.argumentCount += ArgumentWeight(child, info.handed.code.scopes, own.hasSequence);
    weighsNext = false;
    hasWeighed = true;
}

void RowCodeStructure::noteRole(Box const& child, int index)
{
    const int place = found.declaresByArgument ? own.argumentCount : index;
    own.isDeclaring = !hasNames && found.declaringEnd >= 0 && place <= found.declaringEnd;
    const bool takesOptions = found.construct == ArgumentsWithDynamics ||
                              found.construct == ArgumentsWithLocals ||
                              found.construct == ArgumentsWithOptions;
    own.isOption = takesOptions && own.function && !own.function->optionNames.empty() &&
                   own.argumentCount > own.function->arguments.minimum && ContainsRuleArrow(child);
    own.isBeforeSeparator = own.isOption;
}

// Operators at an end of their row lack an operand, unless they are text in a string.
void RowCodeStructure::hintSyntax(Box const& child, int index)
{
    const bool isFirst = index == 0, isLast = index + 1 == row.childCount();
    const bool isUnmatched = index == unmatchedFirst || index == unmatchedLast;
    LexicalClass const* const lexicalClass = child.getLexicalClass();
    CodeHints& code = info.handed.code;
    code.inScopingList = found.isScopingList;
    switch (row.is(BoxTypeNumber::TextBox) ? OperandToken : lexicalClass->type()) {
    case PrefixToken:
        code.inSyntaxError = isLast;
        break;
    case InfixToken:
        code.inSyntaxError = (isFirst || isLast) && lexicalClass != SemicolonLexicalClass &&
                             !isContinuedLine(child.characters()) && !IsIgnoredInCode(child);
        break;
    case PostfixToken:
        code.inSyntaxError = isFirst;
        break;
    default:
        code.inSyntaxError = isUnmatched;
    }
}

// A list in the place of an argument that is described as one.
void RowCodeStructure::handOnTemplate()
{
    if (!found.isOpen() || !own.function)
        return;
    int position = 0;
    for (ArgumentPattern const& pattern : own.function->arguments.patterns) {
        if (++position != own.argumentCount && !pattern.isSequence)
            continue;
        if (pattern.isList) {
            own.handsList = true;
            own.handsElement = false;
            own.listTemplate = &pattern.elements;
        }
        return;
    }
}

bool RowCodeStructure::isExcess(Box const& child) const
{
    const bool isCallRow =
        found.construct == CallWithDynamics || found.construct == CallWithLocals || found.construct == Call;
    if (isCallRow || maximum == ArgumentTemplate::Unlimited)
        return false;
    return own.argumentCount > maximum - int(child.getLexicalClass() == CommaLexicalClass);
}

bool RowCodeStructure::lacksArguments() const
{
    if (own.argumentCount >= minimum || own.hasSequence || !own.function)
        return false;
    const bool countsHere = found.construct >= ArgumentsWithDynamics && found.construct <= ModuleNames;
    return (!isElement && (own.argumentCount > 0 || hasWeighed) && countsHere) ||
           scopingCalls.has(found.construct);
}

// Whether a comma stands before the closing bracket.
bool RowCodeStructure::endsInSeparator(int closing) const
{
    const auto lastIn = [](Box const& holder, int end) -> Box const* {
        while (--end >= 0)
            if (!IsIgnoredInCode(*holder.child(end)))
                return holder.child(end);
        return nullptr;
    };
    Box const* const arguments = lastIn(row, closing);
    Box const* const last = arguments ? lastIn(*arguments, arguments->childCount()) : nullptr;
    return last && last->getLexicalClass() == CommaLexicalClass;
}
