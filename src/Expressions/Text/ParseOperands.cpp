// The part of the text parser that stands where an operand is expected.
#include "Expressions/NumberExpr.h"
#include "Expressions/Text/TextDecoding.h"
#include "Expressions/Text/TextParser.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

TextParser::Step TextParser::readOperand(char const*& at)
{
    switch (ClassOf(*at)) {
    case TextClass::Blank:
        ++at;
        return Step::Operand;
    case TextClass::LineEnd:
        if (endsAtLineEnd() && isBehindSemicolon())
            return readMissingOperand(at);
        ++at;
        return Step::Operand;
    case TextClass::Quote:
        return readString(at);
    case TextClass::Letter:
        return readName(at);
    case TextClass::Digit:
        return readNumber(at);
    case TextClass::Comma:
    case TextClass::Close:
    case TextClass::End:
        return readMissingOperand(at);
    case TextClass::Open:
        if (*at != '(')
            return failAt(at);
        if (at[1] == '*')
            return skipComment(at) ? Step::Operand : Step::End;
        if (isTooDeep())
            return failAt(at);
        open(Bracket::Group, operandStart, at++, ')');
        return Step::Operand;
    case TextClass::Escape: {
        if (joinsLines(at))
            return readJoin(at, Step::Operand);
        const TextCharacter character = DecodeTextCharacter(at, end());
        if (IsTextBlank(character.code)) {
            at += character.length;
            return Step::Operand;
        }
        if (at[0] == '\\' && (at[1] == '!' || at[1] == '('))
            return readLinearSyntax(at);
        if (IsLinearSyntaxCharacter(character.code))
            return readLinearSyntax(at);
        if (const std::string_view spelling = OperatorOfCharacter(character.code); !spelling.empty())
            return readOperatorOperand(at, spelling, character.length);
        return character.length > 0 ? readName(at) : failAt(at);
    }
    default:
        if (*at == '.' && ClassOf(at[1]) == TextClass::Digit)
            return readNumber(at);
        return readOperatorOperand(at, {at, std::size_t(std::min<std::ptrdiff_t>(3, end() - at))}, 0);
    }
}

// An operator in front of its operand, or one that is an operand. `length` says how long a single character
// is written that stands for the operator.
TextParser::Step TextParser::readOperatorOperand(char const*& at, std::string_view spelling, int length)
{
    OperatorToken const* const token = FindOperatorToken(spelling);
    LexicalClass const* const info = token ? token->before : nullptr;
    if (info && info->type() == OperandToken) {
        if (*at == '_')
            return readPattern(at, {});
        if (*at == '#' || *at == '%')
            return readSlot(at);
    }
    char const* const position = at;
    if (!info || info->type() != PrefixToken || info->scanMode != LexicalScan::Token) {
        // Nothing has to follow a semicolon.
        if (token && token->after && isBehindSemicolon())
            return readMissingOperand(at);
        return fail(at, at + (length ? length : int(token ? token->text.size() : 1)));
    }
    at += length ? length : int(token->text.size());
    return pushOperator({token, info, position, operandStart, 1, 0, false});
}

// A missing argument is Null, and so is what does not follow a semicolon.
TextParser::Step TextParser::readMissingOperand(char const*& at)
{
    Frame const& frame = innermost();
    const bool isArgument = frame.bracket != Bracket::Everything && frame.bracket != Bracket::Group;
    if (isBehindSemicolon() || (isArgument && isWaitingForNothing() && (*at == ',' || frame.commas > 0))) {
        output.putSymbol("Null");
        return Step::Operator;
    }
    if (!isWaitingForNothing()) {
        hasMetEnd = hasMetEnd || at >= end();
        return failAt(at < end() ? at : operators.back().position);
    }
    if (ClassOf(*at) == TextClass::End)
        return readEnd(at, 0);
    return isArgument && *at != ',' ? readClose(at, 0) : failAt(at);
}

TextParser::Step TextParser::readString(char const*& at)
{
    char const* const opening = at++;
    char const* plainEnd = at;
    unsigned ends = 0;
    while ((ends = TextBlock(plainEnd).stringEnds()) == 0 && plainEnd < end())
        plainEnd += TextBlock::size;
    plainEnd += std::countr_zero(ends | 1u << TextBlock::size);
    if (plainEnd < end() && *plainEnd == '"') {
        output.putText(TokenKind::ByteString, {at, std::size_t(plainEnd - at)});
        at = plainEnd + 1;
        return Step::Operator;
    }
    bytes.clear();
    if (char const* const closing = DecodeByteString(at, end(), bytes)) {
        output.putText(TokenKind::ByteString, bytes);
        at = closing + 1;
        return Step::Operator;
    }
    characters.clear();
    char const* const closing = DecodeTextString(at, end(), characters);
    if (!closing) {
        hasMetEnd = true;
        return fail(opening, end());
    }
    output.putCharacters(characters);
    at = closing + 1;
    return Step::Operator;
}

TextParser::Step TextParser::readLinearSyntax(char const*& at)
{
    characters.clear();
    char const* const behind = DecodeLinearSyntax(at, end(), characters);
    if (!behind) {
        hasMetEnd = true;
        return fail(at, end());
    }
    const std::size_t opening = characters.starts_with(RawInterpret) ? 1 : 0;
    if (characters[opening] != RawOpen)
        return failAt(at);
    output.putCharacters(characters);
    at = behind;
    return Step::Operator;
}

namespace {

bool isDigitOfAnyBase(char c)
{
    return c != '$' && c != '`' && IsNameCharacter(c);
}

// Digits with at most one point; a point before another one belongs to neither side.
template <class IsDigit>
char const* skipDigits(char const* at, IsDigit isDigit)
{
    while (isDigit(*at))
        ++at;
    if (*at != '.' || at[1] == '.')
        return at;
    for (++at; isDigit(*at);)
        ++at;
    return at;
}

bool isDecimal(char c)
{
    return ClassOf(c) == TextClass::Digit;
}

bool beginsAmount(char const* at)
{
    return isDecimal(*at) || (*at == '.' && isDecimal(at[1]));
}

// One backquote, or one or two and a number. Only behind two it may have a sign: 3.`-9 is a difference.
char const* skipPrecision(char const* at)
{
    bool const isAccuracy = at[1] == '`';
    char const* amount = at + 1 + isAccuracy;
    if (isAccuracy && (*amount == '+' || *amount == '-'))
        ++amount;
    return beginsAmount(amount) ? skipDigits(amount, isDecimal) : at + 1;
}

char const* skipNumber(char const* at)
{
    char const* const start = at;
    while (isDecimal(*at))
        ++at;
    if (at > start && at[0] == '^' && at[1] == '^' &&
        (isDigitOfAnyBase(at[2]) || (at[2] == '.' && isDigitOfAnyBase(at[3]))))
        at = skipDigits(at + 2, isDigitOfAnyBase);
    else
        at = skipDigits(start, isDecimal);
    if (*at == '`')
        at = skipPrecision(at);
    if (at[0] == '*' && at[1] == '^') {
        char const* const exponent = at + 2 + (at[2] == '+' || at[2] == '-');
        if (isDecimal(*exponent))
            for (at = exponent; isDecimal(*at);)
                ++at;
    }
    return at;
}

}

TextParser::Step TextParser::readNumber(char const*& at)
{
    char const* const start = at;
    at = skipNumber(at);
    return putNumber({start, std::size_t(at - start)}) ? Step::Operator : fail(start, at);
}

// False for what is no number, such as a digit that its base does not have.
bool TextParser::putNumber(std::string_view number)
{
    const NumberValue value = ReadNumber(number);
    switch (value.kind) {
    case NumberValue::Integer:
        output.putInteger(value.integer);
        return true;
    case NumberValue::Real:
        output.putReal(value.real);
        return true;
    case NumberValue::LongInteger:
        output.putText(TokenKind::LongInteger, value.text);
        return true;
    case NumberValue::PreciseReal:
        output.putText(TokenKind::PreciseReal, value.text);
        return true;
    default:
        return false;
    }
}

TextParser::Step TextParser::readName(char const*& at)
{
    char const* const start = at;
    const std::string_view symbol = scanName(at);
    if (symbol.empty() || symbol.size() > LongestSymbol)
        return fail(start, std::max(at, start + 1));
    if (*at == '_')
        return readPattern(at, std::string(symbol));
    if (*at != '[' || at[1] == '[') {
        output.putSymbol(symbol);
        return Step::Operator;
    }
    if (isTooDeep())
        return failAt(at);
    open(Bracket::Call, operandStart, at++, ']');
    output.putFunction(symbol, 0);
    return Step::Operand;
}

// The name in link text. Some characters are names by themselves.
std::string_view TextParser::scanName(char const*& at)
{
    char const* const start = at;
    while (IsNameCharacter(*at))
        ++at;
    if (ClassOf(*at) != TextClass::Escape)
        return {start, std::size_t(at - start)};

    name.assign(start, at);
    for (bool isWhole = false; !isWhole && at < end();) {
        if (IsNameCharacter(*at)) {
            name += *at++;
            continue;
        }
        if (ClassOf(*at) != TextClass::Escape)
            break;
        const TextCharacter character = DecodeTextCharacter(at, end());
        const bool isLetter = character.code >= 128 ? !IsTextBlank(character.code) &&
                                                          OperatorOfCharacter(character.code).empty() &&
                                                          !IsLinearSyntaxCharacter(character.code)
                                                    : IsNameCharacter(char(character.code));
        isWhole = character.code < 0x10000 && IsWholeName(Unicode(character.code));
        if (character.length == 0 || !isLetter || (isWhole && !name.empty()))
            break;
        std::u16string units;
        AppendCharacter(units, character.code);
        for (const char16_t unit : units)
            AppendLinkText(name, unit);
        at += character.length;
    }
    return name;
}

// "_", "_h", "_.", and the same behind a name, which makes them named patterns.
TextParser::Step TextParser::readPattern(char const*& at, std::string patternName)
{
    int mark = 0;
    while (mark < 3 && at[mark] == '_')
        ++mark;
    char const* const position = at;
    at += mark;
    const bool isOptional = mark == 1 && *at == '.';
    char const* headEnd = at;
    const std::string head(isOptional || ClassOf(*at) == TextClass::Digit ? std::string_view()
                                                                          : scanName(headEnd));

    int levels = 1;
    if (isOptional) {
        output.putFunction("Optional", 1);
        ++at;
        ++levels;
    }
    if (!patternName.empty()) {
        output.putFunction("Pattern", 2);
        output.putSymbol(patternName);
        ++levels;
    }
    constexpr std::string_view blanks[] = {"Blank", "BlankSequence", "BlankNullSequence"};
    output.putFunction(blanks[mark - 1], head.empty() ? 0 : 1);
    if (!head.empty()) {
        output.putSymbol(head);
        at = headEnd;
    }
    finishOperator(operandStart, levels, position);

    const bool hasDefault = *at == ':' && at[1] != ':' && at[1] != '=' && at[1] != '>';
    if (!hasDefault || patternName.empty() || isOptional || mark == 3)
        return status == ParserStatus::Read ? Step::Operator : Step::End;
    static constexpr LexicalClass defaultInfo{
        .lexicalType = InfixToken, .group = LexicalGroup::Right, .precedence = 1000};
    static constexpr OperatorToken defaultToken{":", nullptr, &defaultInfo, NoHead, Symbol::Optional};
    return pushOperator({&defaultToken, &defaultInfo, at++, operandStart, 2, levels, false});
}

// "#", "#2", "##", "##2", "%", "%2", and a run of "%".
TextParser::Step TextParser::readSlot(char const*& at)
{
    char const* const position = at;
    const char sign = *at;
    const std::size_t most = sign == '#' ? 2 : std::size_t(end() - at);
    std::size_t signs = 0;
    while (signs < most && at[signs] == sign)
        ++signs;
    at += signs;
    char const* const digits = at;
    if (sign == '#' || signs == 1)
        while (isDecimal(*at))
            ++at;
    const bool isNumbered = at > digits;

    if (sign == '#' && signs == 2)
        output.putTokens(FunctionTokens(TokenKind::ByteString, "##", isNumbered));
    else
        output.putFunction(sign == '#' ? "Slot" : "Out", isNumbered || sign == '#' || signs > 1);
    if (isNumbered) {
        if (!putNumber({digits, std::size_t(at - digits)}))
            return fail(digits, at);
    } else if (sign == '#' && signs == 1) {
        output.putInteger(1);
    } else if (signs > 1 && sign == '%') {
        output.putInteger(-std::int64_t(signs));
    }
    finishOperator(operandStart, 1, position);
    return status == ParserStatus::Read ? Step::Operator : Step::End;
}

bool TextParser::joinsLines(char const* at) const
{
    return *at == '\\' && LineEndLength(at + 1, end()) > 0;
}

TextParser::Step TextParser::readJoin(char const*& at, Step next)
{
    if (!joinsAreBlanks) {
        hasMetJoin = true;
        return Step::End;
    }
    at += 1 + LineEndLength(at + 1, end());
    return next;
}

bool TextParser::skipBlank(char const*& at)
{
    const TextClass textClass = ClassOf(*at);
    if (textClass == TextClass::Blank || textClass == TextClass::LineEnd) {
        ++at;
        return true;
    }
    if (at[0] == '(' && at[1] == '*')
        return skipComment(at);
    if (textClass != TextClass::Escape)
        return false;
    const TextCharacter character = DecodeTextCharacter(at, end());
    if (character.length == 0 || !IsTextBlank(character.code))
        return false;
    at += character.length;
    return true;
}

// Comments nest, and quotes mean nothing inside them.
bool TextParser::skipComment(char const*& at)
{
    char const* const opening = at;
    at += 2;
    for (int depth = 1; at < end();) {
        if (at[0] == '*' && at[1] == ')') {
            at += 2;
            if (--depth == 0)
                return true;
        } else if (at[0] == '(' && at[1] == '*') {
            at += 2;
            ++depth;
        } else {
            ++at;
        }
    }
    hasMetEnd = true;
    fail(opening, end());
    return false;
}
