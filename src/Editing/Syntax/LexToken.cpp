#include "Editing/Syntax/LexToken.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <array>
#include <string>

namespace {

// What a character begins.
enum class Start : std::uint8_t
{
    Operator,
    Symbol,
    Digit,
    Blank,
    LineEnd,
    Escape,
    Pattern,
    Slot,
    History,
    Parenthesis
};

constexpr std::array<Start, 128> asciiStarts = [] {
    std::array<Start, 128> starts{};
    starts.fill(Start::Symbol);
    const auto set = [&](std::string_view characters, Start start) {
        for (const char c : characters)
            starts[std::size_t(c)] = start;
    };
    set("!\"&')*+,-./:;<=>?@[]^{|}~", Start::Operator);
    set("0123456789", Start::Digit);
    set(" \t\v\x01", Start::Blank);
    set("\n\f\r", Start::LineEnd);
    set("\\", Start::Escape);
    set("_", Start::Pattern);
    set("#", Start::Slot);
    set("%", Start::History);
    set("(", Start::Parenthesis);
    return starts;
}();

constexpr bool isLineEnd(Unicode c)
{
    return c == '\n' || c == '\f' || c == '\r' || c == 0x2028 || c == 0x2029 ||
           c == IndentingNewlineCharacter;
}

// Letters, "$", backquotes and everything that the character table gives no class.
bool startsSymbol(Unicode c)
{
    return c < 128 ? asciiStarts[c] == Start::Symbol
                   : !LexicalClassFor(c) && !isLineEnd(c) && !IsWholeName(c);
}

// Such as °, –, ² and ₁, and the letters that are raised or lowered like these.
constexpr bool isSignOfText(Unicode c)
{
    return (c >= 0x00A6 && c <= 0x00BF && c != 0x00B5) || (c >= 0x02B0 && c <= 0x02FF) ||
           (c >= 0x1D2C && c <= 0x1DBF) || (c >= 0x2010 && c <= 0x209F);
}
// Digits belong to the name behind a letter, and begin a number behind a sign: 43°18.5'.
inline bool goesOnWithSymbol(Unicode c, Unicode before)
{
    if (c >= 128)
        return startsSymbol(c);
    return asciiStarts[c] == Start::Symbol ||
           (asciiStarts[c] == Start::Digit && (before < 128 || !isSignOfText(before)));
}

// Two characters of white space have a class of their own, by which rows know them.
constexpr bool isMark(Unicode c)
{
    return c == 0xF3B3 || c == 0xF3B4;
}
bool isBlank(Unicode c)
{
    if (c < 128)
        return asciiStarts[c] == Start::Blank;
    LexicalClass const* const info = LexicalClassFor(c);
    return info && info->type() == WhitespaceToken && !isLineEnd(c) && !isMark(c);
}
constexpr bool isNonBreaking(Unicode c)
{
    return c == 0x00A0 || c == 0x2060 || c == 0xF3A2;
}

// The operators of ASCII text that begin with each character, in the order of their texts.
class OperatorIndex
{
public:
    OperatorIndex()
    {
        for (OperatorToken const& token : OperatorTokens()) {
            std::span<OperatorToken const>& range = ranges[std::size_t(token.text.front())];
            range = {range.empty() ? &token : range.data(), range.size() + 1};
            for (const char c : token.text.substr(1))
                goesOnWith[std::size_t(c)] = true;
        }
    }

    // The longest one that begins the text.
    OperatorToken const* find(std::u16string_view text) const
    {
        const std::span<OperatorToken const> all = ranges[text.front()];
        const bool isAlone = text.size() < 2 || text[1] >= goesOnWith.size() || !goesOnWith[text[1]];
        if (isAlone && !all.empty() && all.front().text.size() == 1)
            return &all.front();
        OperatorToken const* found = nullptr;
        for (OperatorToken const& token : all)
            if (token.text.size() <= text.size() &&
                std::ranges::equal(token.text, text.substr(0, token.text.size())))
                found = &token;
        return found;
    }

private:
    std::array<std::span<OperatorToken const>, 128> ranges;
    std::array<bool, 128> goesOnWith{}; // within an operator
};
const OperatorIndex operatorIndex;

EscapedCharacter decodeDigits(std::u16string_view text, std::size_t start, std::size_t count, int base)
{
    if (text.size() < start + count)
        return {};
    int code = 0;
    for (const Unicode c : text.substr(start, count)) {
        const int digit = IsASCIIDigit(c) ? c - '0' : IsASCIILetter(c) ? ASCIIToLower(c) - 'a' + 10 : base;
        if (digit >= base)
            return {};
        code = code * base + digit;
    }
    return code < 0x10000 ? EscapedCharacter{Unicode(code), int(start + count)} : EscapedCharacter();
}

// The same where a character only has to be classed. A name that nobody knows here is one of another version,
// and counts as a letter, as every character without a class does.
EscapedCharacter decodeForClass(std::u16string_view text)
{
    const std::size_t unknown = UnknownCharacterNameLength(text);
    return unknown > 0 ? EscapedCharacter{u'a', int(unknown)} : DecodeCharacterEscape(text);
}

// Looking on without end would make a long row of stars slow.
constexpr std::size_t mostStarsAtCommentEnd = 400;

// Scans one token; `at` is the place reached.
class TokenScanner
{
public:
    TokenScanner(LexicalClass const* previous, std::u16string_view text, CellStyle const* style,
                 bool isOther = false)
        : previous(previous), text(text), style(style), isOther(isOther)
    {}

    LexedToken scan()
    {
        at = 1;
        LexicalClass const* const info = scanFrom(text.front());
        return {info, int(at)};
    }

private:
    Unicode peek(std::size_t distance = 0) const
    {
        return at + distance < text.size() ? text[at + distance] : Unicode(0);
    }
    bool accept(Unicode c)
    {
        if (peek() != c || at >= text.size())
            return false;
        ++at;
        return true;
    }
    void skipDigits()
    {
        while (IsASCIIDigit(peek()))
            ++at;
    }

    // Everything from here on follows the first character, however that was written.
    LexicalClass const* scanFrom(Unicode c);
    LexicalClass const* scanOperator(Unicode c);
    LexicalClass const* scanBlanks(Unicode c);
    LexicalClass const* scanEscape();
    LexicalClass const* scanNumber(bool isFraction);
    bool skipPrecisionMark();
    bool isOtherLanguage() const { return isOther || IsOtherLanguage(style); }
    LexicalClass const* scanSymbol();
    LexicalClass const* scanName();
    LexicalClass const* scanBlankPattern();
    bool skipSymbolCharacter();
    bool skipName();
    bool startsSymbolHere() const;
    bool acceptDefaultColon();

    LexicalClass const* const previous;
    std::u16string_view const text;
    CellStyle const* const style;
    bool const isOther; // the language, whatever the style says
    std::size_t at = 0;
};

LexicalClass const* TokenScanner::scanFrom(Unicode c)
{
    if (c >= 128) {
        LexicalClass const* const info = LexicalClassFor(c);
        if (isLineEnd(c))
            return NewlineLexicalClass;
        if (c == ContinuationCharacter)
            return isLineEnd(peek()) ? (++at, LineContinuationLexicalClass) : scanSymbol();
        if (!info)
            return IsWholeName(c) ? SymbolLexicalClass : scanSymbol();
        if (info->type() == WhitespaceToken && !isMark(c))
            return scanBlanks(c);
        return LexicalFormBehind(previous, info);
    }
    switch (asciiStarts[c]) {
    case Start::Symbol:
        return scanSymbol();
    case Start::Digit:
        return scanNumber(false);
    case Start::Blank:
        return scanBlanks(c);
    case Start::LineEnd:
        return NewlineLexicalClass;
    case Start::Escape:
        return scanEscape();
    case Start::Pattern:
        return isOtherLanguage() ? scanName() : scanBlankPattern();
    case Start::Slot: {
        LexicalClass const* const slot = scanOperator(c);
        if (!IsASCIIDigit(peek()))
            return slot;
        const bool isSequence = at > 1 && text[at - 1] == c && text[at - 2] == c;
        skipDigits();
        return isSequence ? NumberedSlotSequenceLexicalClass : NumberedSlotLexicalClass;
    }
    case Start::History:
        if (IsASCIILetter(peek()) && previous->expectsOperandAfter() && isOtherLanguage())
            return scanName();
        if (at >= text.size() || peek() == '%') {
            while (accept('%')) {
            }
            return OutRunLexicalClass;
        }
        skipDigits();
        return NumberedOutLexicalClass;
    case Start::Parenthesis:
        return accept('*') ? CommentOpenLexicalClass : OpenParenLexicalClass;
    case Start::Operator: {
        const bool quotesName = c == '\'' && startsSymbolHere() && previous->expectsOperandAfter();
        return quotesName && isOtherLanguage() ? scanName() : scanOperator(c);
    }
    }
    return DefaultLexicalClass;
}

LexicalClass const* TokenScanner::scanOperator(Unicode c)
{
    if (c == '.' && IsASCIIDigit(peek()))
        return scanNumber(true);
    if (c == '\'') {
        while (accept('\'')) {
        }
    } else if (c == '*' && peek() == '*') {
        // Stars before a parenthesis belong to the end of a comment.
        const std::u16string_view row = text.substr(at, mostStarsAtCommentEnd);
        const std::size_t stars = row.find_first_not_of(u'*');
        if (stars != row.npos && row[stars] == ')') {
            at += stars + 1;
            return CommentCloseLexicalClass;
        }
    }

    // Two brackets are two tokens: they may belong to two calls.
    const bool isBracket = c == '[' || c == ']';
    const Unicode window[] = {c, isBracket ? Unicode(0) : peek(0), peek(1)};
    OperatorToken const* token =
        operatorIndex.find({window, std::min(text.size() - at + 1, std::size(window))});
    // "x/.5" is a quotient, and "x=..." an equation.
    const bool endsInPoint = token->text.size() == 2 && token->text[1] == '.' && c != '.';
    if (endsInPoint && (IsASCIIDigit(peek(1)) || peek(1) == '.'))
        token = operatorIndex.find({window, 1});
    at += token->text.size() - 1;
    // The parser decides between the two forms of these.
    const bool isUndecided = token->text == "[" || token->text == "|" || token->text == ";";
    const bool expectsOperand = previous->expectsOperandAfter() && !isUndecided;
    return (expectsOperand || !token->after) && token->before ? token->before : token->after;
}

LexicalClass const* TokenScanner::scanBlanks(Unicode c)
{
    bool breaks = !isNonBreaking(c);
    while (at < text.size()) {
        const std::size_t length = text[at] == '\\' && at + 1 < text.size() ? 2 : 1;
        const Unicode next = text[at + length - 1];
        if (!isBlank(next))
            break;
        breaks |= !isNonBreaking(next);
        at += length;
    }
    return breaks ? WhitespaceLexicalClass : NonBreakingSpaceLexicalClass;
}

LexicalClass const* TokenScanner::scanEscape()
{
    const std::u16string_view escape = text.substr(at - 1);
    const Unicode next = peek();
    if (isLineEnd(next)) {
        ++at;
        return LineContinuationLexicalClass;
    }
    if (const EscapedCharacter escaped = decodeForClass(escape); escaped.length > 0) {
        at += std::size_t(escaped.length) - 1;
        if (next == '[' || startsSymbol(escaped.character))
            return scanFrom(escaped.character);
        // An operator that is written by its code stands alone.
        return TokenScanner(previous, {&escaped.character, 1}, style).scan().info;
    }
    OperatorToken const* const token = operatorIndex.find(escape.substr(0, 2));
    at += token->text.size() - 1;
    if (token->text.size() == 1 && (next == '.' || next == ':' || IsASCIIDigit(next)))
        return scanSymbol();
    return token->before ? token->before : token->after;
}

// Behind the first digit, or behind the point of a number without any before it.
LexicalClass const* TokenScanner::scanNumber(bool isFraction)
{
    const auto isAnyDigit = [](Unicode c) { return IsASCIIDigit(c) || IsASCIILetter(c); };
    skipDigits();
    if (!isFraction) {
        if (peek() == '^' && peek(1) == '^' && isAnyDigit(peek(2))) {
            at += 2;
            while (isAnyDigit(peek()))
                ++at;
            if (peek() == '.' && isAnyDigit(peek(1)))
                for (++at; isAnyDigit(peek());)
                    ++at;
        } else if (peek() == '.' && peek(1) != '.') {
            ++at;
            skipDigits();
        }
    }
    if (const std::size_t exponent = ExponentLength(text.substr(0, at), text.substr(at));
        exponent > 0 && isOtherLanguage()) {
        at += exponent;
        return NumberLexicalClass;
    }

    const bool hasMark = peek() == '`';
    if (hasMark && !skipPrecisionMark())
        return MarkedNumberLexicalClass;
    if (peek() != '*' || peek(1) != '^')
        return hasMark ? MarkedNumberLexicalClass : NumberLexicalClass;
    at += 2;
    const bool hasSign = peek() == '+' || peek() == '-';
    if (IsASCIIDigit(peek(hasSign))) {
        at += hasSign;
        skipDigits();
    }
    return MarkedNumberLexicalClass;
}

// One backquote or two, and perhaps a number, which may have a sign behind two. False when the number ends
// before all of that, because what follows is the context of a symbol.
bool TokenScanner::skipPrecisionMark()
{
    accept('`');
    const bool isAccuracy = peek() == '`';
    accept('`');
    const std::size_t behindMark = at;
    const bool hasSign = peek() == '+' || peek() == '-';
    if (hasSign && !isAccuracy)
        return true;
    if (hasSign && !IsASCIIDigit(peek(1)) && !(peek(1) == '.' && IsASCIIDigit(peek(2))))
        return true;
    at += hasSign;
    skipDigits();
    if (peek() == '.' && IsASCIIDigit(peek(1))) {
        ++at;
        skipDigits();
    }
    if (peek() != '`')
        return true;
    at = hasSign ? behindMark : behindMark - 1;
    return false;
}

bool TokenScanner::skipSymbolCharacter()
{
    if (at >= text.size())
        return false;
    if (text[at] != '\\') {
        if (!goesOnWithSymbol(text[at], text[at - 1]))
            return false;
        ++at;
        return true;
    }
    const EscapedCharacter escaped = decodeForClass(text.substr(at));
    if (escaped.length == 0 || !goesOnWithSymbol(escaped.character, text[at - 1]))
        return false;
    at += std::size_t(escaped.length);
    return true;
}

bool TokenScanner::startsSymbolHere() const
{
    if (at >= text.size())
        return false;
    if (text[at] != '\\')
        return startsSymbol(text[at]);
    const EscapedCharacter escaped = decodeForClass(text.substr(at));
    return escaped.length > 0 && startsSymbol(escaped.character);
}

// Behind a pattern's "_", if one stands there.
bool TokenScanner::skipName()
{
    if (IsWholeName(peek()))
        return ++at;
    if (!startsSymbolHere())
        return false;
    while (skipSymbolCharacter()) {
    }
    return true;
}

// A symbol, or the pattern that it begins.
LexicalClass const* TokenScanner::scanSymbol()
{
    while (skipSymbolCharacter()) {
    }
    if (peek() == '_' && isOtherLanguage())
        return scanName();
    if (!accept('_'))
        return SymbolLexicalClass;
    int blanks = 1;
    while (blanks < 3 && accept('_'))
        ++blanks;
    if (skipName())
        return acceptDefaultColon() ? HeadedDefaultPatternLexicalClass : HeadedPatternLexicalClass;
    if (blanks == 1 && peek() == '.' && peek(1) != '.') {
        ++at;
        return OptionalPatternLexicalClass;
    }
    return blanks < 3 && acceptDefaultColon() ? DefaultPatternLexicalClass : PatternLexicalClass;
}

LexicalClass const* TokenScanner::scanName()
{
    while (accept('_') || skipSymbolCharacter()) {
    }
    return SymbolLexicalClass;
}

// The colon before a pattern's default, and not one that begins an operator.
bool TokenScanner::acceptDefaultColon()
{
    if (peek() != ':' || peek(1) == ':' || peek(1) == '=' || peek(1) == '>')
        return false;
    ++at;
    return true;
}

LexicalClass const* TokenScanner::scanBlankPattern()
{
    int blanks = 1;
    while (blanks < 3 && accept('_'))
        ++blanks;
    if (skipName())
        return HeadedBlankLexicalClass;
    if (blanks == 1 && peek() == '.' && peek(1) != '.') {
        ++at;
        return OptionalBlankLexicalClass;
    }
    return blanks == 1   ? BlankLexicalClass
           : blanks == 2 ? BlankSequenceLexicalClass
                         : BlankNullSequenceLexicalClass;
}

// Special tokens.

// What ends even the rest of a line: line ends, scripts and everything of linear syntax.
bool endsRestOfLine(Unicode c)
{
    return c == RawBlank || (isLineEnd(c) && c != '\f') || c == 0xF350 || (c >= 0xF353 && c <= 0xF356) ||
           c == 0xF3AA || c == 0xF3AB || c == ScriptBaseCharacter || c == 0xF3B6 ||
           c == AliasDelimiterCharacter || IsLinearSyntaxCharacter(c);
}

// How far a file name goes. Within brackets it holds anything but space.
std::size_t fileNameLength(std::u16string_view text)
{
    constexpr std::string_view marks = "!$*-./:?\\_~";
    int depth = 0;
    std::size_t at = 0;
    for (; at < text.size() && !isBlank(text[at]) && !endsRestOfLine(text[at]); ++at) {
        const Unicode c = text[at];
        depth += int(c == '[') - int(c == ']');
        const bool isNamePart = goesOnWithSymbol(c, 0) || IsWholeName(c) ||
                                (c < 128 && marks.find(char(c)) != marks.npos) || c == '[' || c == ']';
        if (depth < 0 || (depth == 0 && !isNamePart))
            break;
    }
    return at;
}

// Most tokens in files are single characters, whose class depends on little.
class LoneCharacters
{
public:
    LoneCharacters()
    {
        for (Unicode c = 1; c < asciiStarts.size(); ++c)
            if (const Start start = asciiStarts[c];
                start == Start::Symbol || start == Start::Digit || start == Start::Operator)
                classes[c] = {TokenScanner(SymbolLexicalClass, {&c, 1}, nullptr).scan().info,
                              TokenScanner(LineStartLexicalClass, {&c, 1}, nullptr).scan().info};
    }

    // Null where more decides.
    LexicalClass const* find(Unicode c, LexicalClass const* previous) const
    {
        return c < classes.size() ? classes[c][previous->expectsOperandAfter()] : nullptr;
    }

private:
    std::array<std::array<LexicalClass const*, 2>, 128> classes{};
};

}

void InitLexicalClasses()
{
    // Whole names have none: π is a letter in Greek texts.
    for (int c = 0x2100; c < 0xF900; ++c)
        if (LexicalClass const* const info = BuiltinLexicalClass(Unicode(c));
            info && info != SymbolLexicalClass)
            AddCharacterClass(Unicode(c), info);
}

LexedToken LexToken(LexicalClass const* previous, std::u16string_view text, CellStyle const* style)
{
    static const LoneCharacters loneCharacters;
    if (text.size() == 1)
        if (LexicalClass const* const info = loneCharacters.find(text.front(), previous))
            return {info, 1};
    return text.empty() ? LexedToken() : TokenScanner(previous, text, style).scan();
}

bool IsOtherLanguage(CellStyle const* style)
{
    char const* const form =
        style ? GetCellStyleString(style, StyleOption::CommonDefaultFormatTypesInput) : nullptr;
    return form && std::string_view(form) == "TextForm" &&
           GetCellStyleBool(style, StyleOption::TraditionalFunctionNotation);
}

bool IsCodeInOtherLanguage(CellStyle const* style)
{
    return IsOtherLanguage(style) && GetCellStyleBool(style, StyleOption::Evaluatable);
}

LexicalClass const* ClassInOtherLanguages(std::u16string_view text)
{
    const LexedToken token = TokenScanner(LineStartLexicalClass, text, nullptr, true).scan();
    const bool isKnown = token.info == SymbolLexicalClass || token.info == NumberLexicalClass;
    return isKnown && std::size_t(token.length) == text.size() ? token.info : nullptr;
}

LexedToken LexSpecialToken(LexicalScan mode, std::u16string_view text, bool hasMore)
{
    const bool isAlias = mode == LexicalScan::AliasText;
    const std::size_t most = isAlias ? std::size_t(LongestShortNameLength()) + 1 : text.size();
    const std::size_t length =
        mode == LexicalScan::FileName
            ? fileNameLength(text)
            : std::size_t(std::ranges::find_if(text.substr(0, most), endsRestOfLine) - text.begin());
    const bool isTooLong = isAlias && length == most;
    if (length == text.size() && !isTooLong && hasMore) {
        const int wanted = isAlias ? int(most - length) : mode == LexicalScan::FileName ? 20 : 40;
        return {UndefinedLexicalClass, wanted};
    }
    if (isAlias) {
        const bool isClosed = length < text.size() && text[length] == AliasDelimiterCharacter;
        if (length == 0 || !isClosed)
            return {nullptr, int(std::max<std::size_t>(length, isClosed))};
        return {AliasTextLexicalClass, int(length)};
    }
    if (length == 0)
        return {};
    return {mode == LexicalScan::FileName ? FileNameLexicalClass : RestOfLineLexicalClass, int(length)};
}

LexedToken LexTokenInText(LexicalClass const* previous, std::u16string_view text, CellStyle const* style,
                          bool isQuoted, bool hasMore)
{
    const LexedToken token = LexToken(previous, text, style);
    if (previous->scanMode == LexicalScan::Token || token.info->type() == WhitespaceToken)
        return token;
    if (previous->scanMode != LexicalScan::AliasText && (isQuoted || token.info == DoubleQuoteLexicalClass))
        return token;
    const LexedToken special = LexSpecialToken(previous->scanMode, text, hasMore);
    return special.info ? special : token;
}

NamedCharacter LookupNamedCharacter(std::u16string_view text)
{
    constexpr std::size_t longestName = 127;
    std::string name;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const Unicode c = text[at];
        if (c == ']') {
            const int found = at > longestName ? -1 : CharacterNames().find(name);
            return {Unicode(std::max(found, 0)), int(at) + 1, true};
        }
        if (!IsASCIILetter(c) && !IsASCIIDigit(c))
            break;
        if (at < longestName)
            name += char(c);
    }
    return {};
}

std::size_t UnknownCharacterNameLength(std::u16string_view text)
{
    if (!text.starts_with(u"\\["))
        return 0;
    const NamedCharacter named = LookupNamedCharacter(text.substr(2));
    return named.character == 0 && named.length > 1 ? std::size_t(named.length) + 2 : 0;
}

EscapedCharacter DecodeCharacterEscape(std::u16string_view text)
{
    if (text.size() < 2)
        return {};
    switch (text[1]) {
    case '[': {
        const NamedCharacter named = LookupNamedCharacter(text.substr(2));
        return named.character ? EscapedCharacter{named.character, 2 + named.length} : EscapedCharacter();
    }
    case ':':
        return decodeDigits(text, 2, 4, 16);
    case '.':
        return decodeDigits(text, 2, 2, 16);
    default:
        return text[1] >= '0' && text[1] <= '7' ? decodeDigits(text, 1, 3, 8) : EscapedCharacter();
    }
}

std::size_t ExponentLength(std::u16string_view number, std::u16string_view rest)
{
    const Unicode mark = rest.empty() ? Unicode(0) : ASCIIToLower(rest.front());
    if (mark != 'e' && (mark != 'b' || number.find(u'.') == number.npos))
        return 0;
    const std::size_t start = rest.find_first_of(u"+-", 1) == 1 ? 2 : 1;
    const std::size_t end = std::min(rest.find_first_not_of(u"0123456789", start), rest.size());
    const bool goesOn = end < rest.size() && rest[end] == '_';
    return end > start && !goesOn ? end : 0;
}

int TrailingSymbolStart(std::u16string_view text)
{
    std::size_t start = text.size();
    while (start > 0 && goesOnWithSymbol(text[start - 1], 0) &&
           (start == text.size() || goesOnWithSymbol(text[start], text[start - 1])))
        --start;
    while (start < text.size() && IsASCIIDigit(text[start]))
        ++start;
    return int(start);
}

bool IsUnescaped(std::u16string_view text, std::size_t position)
{
    const std::size_t behind = text.substr(0, position).find_last_not_of(u'\\');
    const std::size_t backslashes = behind == text.npos ? position : position - behind - 1;
    return backslashes % 2 == 0;
}

LexicalClass const* ClassInBooks(LexicalClass const* info)
{
    constexpr Unicode TildeOperator = 0x223C;
    static LexicalClass const* const call = FindOperatorToken("~")->after;
    return info == call ? LexicalClassFor(TildeOperator) : info;
}
