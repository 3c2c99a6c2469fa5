// The part of the text parser that stands behind an operand, and what becomes of operators and their
// operands.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/Text/TextDecoding.h"
#include "Expressions/Text/TextParser.h"
#include "Foundation/Assertions.h"

#include <algorithm>

namespace {

// Chains of comparisons may write an operand twice, and such chains may stand inside one another.
constexpr std::size_t mostCopiedBytes = 64 * 1024 * 1024;

bool isComparison(OperatorToken const& token)
{
    return token.headAfter >= Symbol::Equal && token.headAfter <= Symbol::UnsameQ;
}

std::string_view headName(Symbol head)
{
    return BuiltinSymbolRows[int(head)].name;
}

// The head that an operator puts in front of its operands: a symbol, or the operator's own text.
std::string headTokens(Symbol head, std::string_view spelling, int operands)
{
    return head == NoHead ? FunctionTokens(TokenKind::ByteString, spelling, operands)
                          : FunctionTokens(TokenKind::Symbol, headName(head), operands);
}

std::string timesMinusOne()
{
    constexpr char minusOne[] = {char(TokenKind::Integer), char(EncodeSigned(-1))};
    return FunctionTokens(TokenKind::Symbol, "Times", 2).append(minusOne, sizeof minusOne);
}

}

TextParser::Step TextParser::readOperator(char const*& at)
{
    switch (ClassOf(*at)) {
    case TextClass::Blank:
        ++at;
        return Step::Operator;
    case TextClass::LineEnd:
        if (endsAtLineEnd())
            return finishExpression(at);
        ++at;
        return Step::Operator;
    case TextClass::Comma:
        return readComma(at);
    case TextClass::Close:
        reduceAll();
        return readClose(at, innermost().commas + 1);
    case TextClass::End:
        reduceAll();
        return readEnd(at, innermost().commas + 1);
    case TextClass::Open:
        return readOpenBehindOperand(at);
    case TextClass::Escape: {
        if (joinsLines(at))
            return readJoin(at, Step::Operator);
        const TextCharacter character = DecodeTextCharacter(at, end());
        if (IsTextBlank(character.code)) {
            at += character.length;
            return Step::Operator;
        }
        if (const std::string_view spelling = OperatorOfCharacter(character.code); !spelling.empty())
            return readSpelledOperator(at, spelling, character.length);
        if (character.length > 0 || at[1] == '!' || at[1] == '(')
            return readProduct(at);
        break;
    }
    case TextClass::Operator:
        break;
    default:
        return readProduct(at);
    }
    if (*at == '.' && ClassOf(at[1]) == TextClass::Digit)
        return readProduct(at);
    return readSpelledOperator(at, {at, std::size_t(std::min<std::ptrdiff_t>(3, end() - at))}, 0);
}

// `length` says how long a single character is written that stands for the operator.
TextParser::Step TextParser::readSpelledOperator(char const*& at, std::string_view spelling, int length)
{
    OperatorToken const* token = FindOperatorToken(spelling);
    // "=.5" and "/.5" are no "=." and "/.".
    if (token && token->text.size() == 2 && token->text[1] == '.' && ClassOf(at[2]) == TextClass::Digit)
        token = FindOperatorToken(spelling.substr(0, 1));
    if (!token)
        return failAt(at);
    char const* const position = at;
    if (!token->after && token->before->type() == OperandToken)
        return readProduct(at);
    at += length ? length : int(token->text.size());
    LexicalClass const* const info = token->after;
    if (!info || info->scanMode != LexicalScan::Token)
        return fail(position, at);
    if (info->type() == InfixToken)
        return readInfix(position, *token, info);
    if (info->type() != PostfixToken)
        return fail(position, at);
    while (token->text == "'" && *at == '\'')
        ++at;
    return readPostfix({position, std::size_t(at - position)}, *token, info);
}

// Two operands side by side are multiplied.
TextParser::Step TextParser::readProduct(char const* at)
{
    return readInfix(at, *FindOperatorToken(std::string_view("*")), TimesLexicalClass);
}

TextParser::Step TextParser::readInfix(char const* at, OperatorToken const& token, LexicalClass const* info)
{
    reduceFor(token, info);
    if (status != ParserStatus::Read)
        return Step::End;

    PendingOperator* const last = isWaitingForNothing() ? nullptr : &operators.back();
    const bool isSameOperator = last && last->info == info && info->group == LexicalGroup::None;
    if (isSameOperator && !isComparison(token)) {
        ++last->operands;
        last->levels = std::max(last->levels, levelsOfOperand());
    } else if (const Step step = pushOperator({&token, info, at, operandStart, 2, levelsOfOperand(),
                                               last && isComparison(token) && isComparison(*last->token) &&
                                                   last->info->precedence == info->precedence});
               step == Step::End) {
        return step;
    }
    // What a minus sign takes away is the negative of all that binds tighter.
    static constexpr LexicalClass subtracted{.lexicalType = PrefixToken, .precedence = 430};
    if (token.text == "-")
        return pushOperator({&token, &subtracted, at, 0, 1, 0, false});
    return Step::Operand;
}

TextParser::Step TextParser::readPostfix(std::string_view spelling, OperatorToken const& token,
                                         LexicalClass const* info)
{
    reduceFor(token, info);
    if (status != ParserStatus::Read)
        return Step::End;
    const std::string head = "_" + std::string(token.text == "'" ? spelling : token.text);
    output.insert(operandStart, headTokens(token.headAfter, head, 1));
    finishOperator(operandStart, levelsOfOperand() + 1, spelling.data());
    return status == ParserStatus::Read ? Step::Operator : Step::End;
}

TextParser::Step TextParser::readOpenBehindOperand(char const*& at)
{
    if (at[0] == '(' && at[1] == '*')
        return skipComment(at) ? Step::Operator : Step::End;
    if (*at != '[')
        return readProduct(at);
    if (isTooDeep())
        return failAt(at);
    const bool isPart = at[1] == '[';
    const int levels = levelsOfOperand();
    open(isPart ? Bracket::Part : Bracket::CallOfOperand, operandStart, at, ']');
    innermost().levels = levels;
    at += isPart ? 2 : 1;
    return Step::Operand;
}

TextParser::Step TextParser::readComma(char const*& at)
{
    reduceAll();
    if (status != ParserStatus::Read || !reportProgress(at))
        return Step::End;
    Frame& frame = innermost();
    if (frame.bracket == Bracket::Everything && modes & ParseMode::One)
        return Step::End;
    if (frame.bracket == Bracket::Everything || frame.bracket == Bracket::Group)
        return failAt(at);
    ++frame.commas;
    ++at;
    return Step::Operand;
}

TextParser::Step TextParser::readClose(char const*& at, int arguments)
{
    if (status != ParserStatus::Read)
        return Step::End;
    Frame const& frame = innermost();
    if (frame.closing == 0) {
        if (frame.bracket == Bracket::Call)
            close(arguments);
        else if (!(modes & ParseMode::One))
            return failAt(at);
        return Step::End;
    }
    const int length = frame.bracket == Bracket::Part ? 2 : 1;
    if (*at != frame.closing || (length == 2 && at[1] != frame.closing))
        return failAt(at);
    close(arguments);
    at += length;
    return Step::Operator;
}

TextParser::Step TextParser::readEnd(char const* at, int arguments)
{
    if (status != ParserStatus::Read)
        return Step::End;
    if (at < end())
        return failAt(at);
    hasMetEnd = true;
    Frame const& frame = innermost();
    if (frame.closing != 0)
        return failAt(frame.opening);
    if (frame.bracket == Bracket::Call)
        close(arguments);
    return Step::End;
}

// A line end behind a complete expression outside of all brackets.
TextParser::Step TextParser::finishExpression(char const*& at)
{
    reduceAll();
    if (status != ParserStatus::Read || modes & ParseMode::One || !reportProgress(at))
        return Step::End;
    ++at;
    return Step::Operand;
}

bool TextParser::isBehindSemicolon() const
{
    return !isWaitingForNothing() && operators.back().info == SemicolonLexicalClass;
}

TextParser::Step TextParser::pushOperator(PendingOperator const& pending)
{
    const int nesting = (operators.empty() ? 0 : operators.back().nesting) + int(!pending.continuesChain);
    if (std::size_t(nesting) + depth > MaxExpressionDepth)
        return fail(pending.position, pending.position + pending.token->text.size());
    // Behind a^ a sign belongs to the exponent, and takes no more than that does: a^-1 . b is a^(-1) . b.
    const int around = isWaitingForNothing() ? 0 : operators.back().precedence;
    const bool isPrefix = pending.info->type() == PrefixToken;
    operators.push_back(pending);
    operators.back().precedence = std::max(int(pending.info->precedence), isPrefix ? around : 0);
    operators.back().nesting = nesting;
    ++innermost().operators;
    return Step::Operand;
}

// Finishes the operators that bind tighter than the one to come.
void TextParser::reduceFor(OperatorToken const& token, LexicalClass const* info)
{
    while (status == ParserStatus::Read && !isWaitingForNothing()) {
        PendingOperator const& last = operators.back();
        if (last.precedence < info->precedence)
            return;
        const bool goesOn = last.info == info && info->group == LexicalGroup::None;
        const bool isRight = info->group == LexicalGroup::Right || info->group == LexicalGroup::ChainsWithSet;
        const bool isChain = isComparison(token) && isComparison(*last.token);
        const bool isBetweenOperators =
            last.info->type() == InfixToken || last.precedence > last.info->precedence;
        if (last.precedence == info->precedence && isBetweenOperators && info->type() == InfixToken &&
            (goesOn || isRight || isChain))
            return;
        reduceLast();
    }
}

void TextParser::reduceAll()
{
    while (status == ParserStatus::Read && !isWaitingForNothing())
        reduceLast();
}

void TextParser::reduceLast()
{
    if (operators.back().info->type() == PrefixToken) {
        const PendingOperator last = operators.back();
        popOperators(1);
        applyPrefix(last);
        return;
    }
    if (isComparison(*operators.back().token)) {
        std::size_t first = operators.size() - 1;
        while (operators[first].continuesChain)
            --first;
        applyComparisons(first);
        popOperators(operators.size() - first);
        return;
    }
    const PendingOperator last = operators.back();
    popOperators(1);
    applyInfix(last);
}

void TextParser::applyPrefix(PendingOperator const& pending)
{
    if (pending.token->text == "+")
        return;
    if (pending.token->text == "-") {
        if (isNumber()) {
            negateNumber();
            return;
        }
        output.insert(operandStart, timesMinusOne());
    } else {
        const std::string head = std::string(pending.token->text) + "_";
        output.insert(operandStart, headTokens(pending.token->headBefore, head, 1));
    }
    finishOperator(operandStart, levelsOfOperand() + 1, pending.position);
}

void TextParser::applyInfix(PendingOperator const& pending)
{
    const std::string_view spelling = pending.token->text;
    const Place left = pending.left, right = operandStart;
    int levels = std::max(pending.levels, levelsOfOperand()) + 1;
    if (spelling == "@") {
        output.insert(left, FunctionTokens(1));
    } else if (spelling == "//") {
        output.moveLastTo(left, right);
        output.insert(left, FunctionTokens(1));
    } else if (spelling == "/") {
        output.insert(right, FunctionTokens(TokenKind::Symbol, "Power", 2));
        output.putInteger(-1);
        output.insert(left, FunctionTokens(TokenKind::Symbol, "Times", 2));
        ++levels;
    } else {
        output.insert(left, headTokens(pending.token->headAfter, spelling, pending.operands));
    }
    finishOperator(left, levels, pending.position);
}

// Neighbours of one comparison become one expression; different ones the And of all neighbours, for which the
// operands in the middle are written twice.
void TextParser::applyComparisons(std::size_t first)
{
    const std::span chain = std::span(operators).subspan(first);
    const Place left = chain[0].left;
    int levels = levelsOfOperand();
    for (PendingOperator const& pending : chain)
        levels = std::max(levels, pending.levels);
    const auto headOf = [](PendingOperator const& pending, std::size_t operands) {
        return headTokens(pending.token->headAfter, {}, int(operands));
    };
    if (std::ranges::all_of(chain, [&](auto const& pending) { return pending.token == chain[0].token; })) {
        output.insert(left, headOf(chain[0], chain.size() + 1));
        finishOperator(left, levels + 1, chain[0].position);
        return;
    }
    Place right = operandStart;
    for (std::size_t i = chain.size() - 1; i > 0; --i) {
        const Place middle = chain[i].left;
        copied += output.sizeOf(middle, right);
        if (copied > mostCopiedBytes) {
            fail(chain[i].position, chain[i].position + chain[i].token->text.size());
            return;
        }
        output.copyTo(right, middle, right);
        output.insert(right, headOf(chain[i], 2));
        right = middle;
    }
    output.insert(left, headOf(chain[0], 2));
    output.insert(left, FunctionTokens(TokenKind::Symbol, "And", int(chain.size())));
    finishOperator(left, levels + 2, chain[0].position);
}

// An operator's function holds what is nested in its operands one level deeper.
void TextParser::finishOperator(Place start, int levels, char const* position)
{
    operandStart = start;
    finishFunction(start, levels);
    if (std::size_t(levels) + depth > MaxExpressionDepth)
        fail(position, position + 1);
}

bool TextParser::isNumber() const
{
    if (composite == operandStart)
        return false;
    switch (TokenKind(*output.at(operandStart))) {
    case TokenKind::Integer:
    case TokenKind::LongInteger:
    case TokenKind::Real:
    case TokenKind::PreciseReal:
        return true;
    default:
        return false;
    }
}

// A number without its sign is still one.
void TextParser::negateNumber()
{
    char const* at = output.at(operandStart);
    TokenHead head;
    ReadTokenHead(at, at + LongestTokenHead, head);
    std::string digits;
    switch (head.kind) {
    case TokenKind::Real:
        output.cut(operandStart);
        output.putReal(-std::bit_cast<double>(head.number));
        return;
    case TokenKind::Integer:
        digits = std::to_string(DecodeSigned(head.number));
        break;
    default:
        at = output.at(output.endPlace()) - head.contents;
        digits.assign(at, head.contents);
    }
    output.cut(operandStart);
    CheckThat(putNumber(digits[0] == '-' ? digits.substr(1) : "-" + digits));
}
