#include "Expressions/Text/TextParser.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Text/TextDecoding.h"

#include <algorithm>

namespace {

constexpr std::size_t shortestStepOfProgress = 512;

// A function's opening with a place for its count, then the head List.
constexpr char listOpening[8] = {
    char(TokenKind::Function), 0, char(TokenKind::Symbol), 4, 'L', 'i', 's', 't'};

}

TextParser::TextParser(std::string_view text, ParseMode modes, bool isCut)
    : text(text), modes(modes), isCut(isCut), stopped(text.data()), checkpoint(text.data() + text.size() + 1),
      output(text.size()), frames(32)
{
    frames[0] = {0, text.data(), 0, 0, 0, Bracket::Everything, 0};
}

void TextParser::setProgress(ParseProgress callback, void* data)
{
    if (!callback || text.size() <= shortestStepOfProgress)
        return;
    progress = callback;
    progressData = data;
    progressStep = std::max(text.size() / 100, shortestStepOfProgress);
    checkpoint = text.data() + progressStep;
}

ParserStatus TextParser::parse()
{
    Cursor cursor{text.data(), output.begin(), nullptr};
    if (begin(cursor))
        readTokens(cursor);
    return status;
}

// What must stand, or may stand, in front of everything else.
bool TextParser::begin(Cursor& cursor)
{
    char const*& at = cursor.text;
    while (skipBlank(at))
        ;
    if (modes & ParseMode::Notebook) {
        char const* end = at;
        if (scanName(end) != "Notebook") {
            status = ParserStatus::Unreadable;
            return false;
        }
    }
    if (modes & ParseMode::Sequence) {
        if (*at == ',')
            ++at;
        std::memcpy(cursor.out, listOpening, sizeof listOpening);
        open(Bracket::Call, 0, at, 0);
        cursor.out += sizeof listOpening;
    }
    return true;
}

// The bracket's last argument has been read.
void TextParser::close(int arguments)
{
    const Frame frame = innermost();
    --depth;
    operandStart = frame.start;
    switch (frame.bracket) {
    case Bracket::Call:
        output.setArgumentCount(frame.start, arguments);
        break;
    case Bracket::CallOfOperand:
        output.insert(frame.start, FunctionTokens(arguments));
        break;
    case Bracket::Part:
        output.insert(frame.start, FunctionTokens(TokenKind::Symbol, "Part", arguments + 1));
        break;
    default:
        innermost().levels = std::max(innermost().levels, frame.levels);
        return;
    }
    finishFunction(frame.start, frame.levels + 1);
}

// The rarer tokens write through the output. They get a copy of the cursor, so that the original need not
// have an address.
template <TextParser::Step (TextParser::*read)(char const*&)>
TextParser::Step TextParser::readOther(Cursor& cursor)
{
    char const* text = cursor.text;
    operandStart = output.placeOf(cursor.operand);
    output.end(cursor.out);
    const Step next = (this->*read)(text);
    cursor.text = text;
    cursor.out = output.begin();
    cursor.operand = output.at(operandStart);
    return next;
}

inline bool TextParser::readShortString(Cursor& cursor)
{
    // In formulas most strings are one character long; the processor goes on without waiting for the search.
    if (cursor.text[2] == '"' && ClassOf(cursor.text[1]) != TextClass::Quote &&
        ClassOf(cursor.text[1]) != TextClass::Escape && cursor.text[1] != '\r') {
        cursor.out[0] = char(TokenKind::ByteString);
        cursor.out[1] = 1;
        cursor.out[2] = cursor.text[1];
        cursor.out += 3;
        cursor.text += 3;
        return true;
    }
    const TextBlock block(cursor.text + 1);
    const int length = std::countr_zero(block.stringEnds() | 1u << TextBlock::size);
    if (cursor.text[1 + length] != '"' || length == TextBlock::size)
        return false;
    cursor.out[0] = char(TokenKind::ByteString);
    cursor.out[1] = char(length);
    block.copyTo(cursor.out + 2);
    cursor.out += 2 + length;
    cursor.text += 2 + length;
    return true;
}

// A symbol, or the opening of a call with its head: then `operand` is null, since it has only begun.
inline bool TextParser::readShortName(Cursor& cursor)
{
    const TextBlock block(cursor.text);
    const int length = std::countr_zero(block.nameEnds() | 1u << TextBlock::size);
    char const* const end = cursor.text + length;
    if (length == TextBlock::size || *end == '\\' || *end < 0 || *end == '_')
        return false;
    char* out = cursor.out;
    if (*end == '[') {
        if (end[1] == '[' || isTooDeep())
            return false;
        open(Bracket::Call, output.placeOf(out), end, ']');
        out[0] = char(TokenKind::Function);
        out[1] = 0;
        out += 2;
        cursor.operand = nullptr;
    }
    out[0] = char(TokenKind::Symbol);
    out[1] = char(length);
    block.copyTo(out + 2);
    cursor.out = out + 2 + length;
    cursor.text = end + (cursor.operand == nullptr);
    return true;
}

inline bool TextParser::readListOpening(Cursor& cursor)
{
    if (*cursor.text != '{' || isTooDeep())
        return false;
    open(Bracket::Call, output.placeOf(cursor.out), cursor.text, '}');
    std::memcpy(cursor.out, listOpening, sizeof listOpening);
    cursor.out += sizeof listOpening;
    ++cursor.text;
    return true;
}

// The end of a list or call whose last argument is no operator's.
inline bool TextParser::readPlainClosing(Cursor& cursor)
{
    const Frame& frame = innermost();
    if (*cursor.text != frame.closing || !frame.isPlain())
        return false;
    const Place start = frame.start;
    const int levels = frame.levels + 1;
    output.setArgumentCount(start, frame.commas + 1);
    --depth;
    finishFunction(start, levels);
    cursor.operand = output.at(start);
    ++cursor.text;
    return true;
}

void TextParser::putPlainPart(Cursor& cursor, std::size_t part)
{
    cursor.out = output.room(cursor.out);
    cursor.operand = cursor.out;
    const int levels = plainParts->levelsOf(part);
    const double number = plainParts->keep(part);
    *cursor.out = char(TokenKind::Real);
    std::memcpy(cursor.out + 1, &number, sizeof number);
    cursor.out += 1 + sizeof number;
    if (levels > 0)
        finishFunction(output.placeOf(cursor.operand), levels);
}

// A list or call as an expression. Where it is not plain, the brackets open there become the parser's own.
// Afterwards `operand` is null when an operand comes next.
bool TextParser::readPlainParts(Cursor& cursor)
{
    if (!plainParts->read(cursor.text, end(), MaxExpressionDepth - depth))
        return false;
    const std::span openings = plainParts->openings();
    std::size_t part = 0;
    for (std::size_t i = 0; i < openings.size(); ++i) {
        const std::size_t behind =
            i + 1 < openings.size() ? openings[i + 1].firstPart : plainParts->partCount();
        cursor.out = output.room(cursor.out);
        open(Bracket::Call, output.placeOf(cursor.out), openings[i].position, openings[i].closing);
        innermost().commas = int(behind - part) - 1;
        *cursor.out++ = char(TokenKind::Function);
        *cursor.out++ = 0;
        for (; part < behind; ++part)
            putPlainPart(cursor, part);
    }
    if (openings.empty())
        putPlainPart(cursor, 0);
    else if (plainParts->isBehindOperand())
        --innermost().commas;
    else
        cursor.operand = nullptr;
    return true;
}

// What most text consists of is read on the spot: short strings and names, openings and ends of lists and
// calls, commas, blanks.
void TextParser::readTokens(Cursor cursor)
{
    Step next = Step::Operand;
    while (next != Step::End) {
        while (next == Step::Operand) {
            cursor.out = output.room(cursor.out);
            cursor.operand = cursor.out;
            const char c = *cursor.text;
            if (plainParts && (c == '{' || ClassOf(c) == TextClass::Letter)) [[unlikely]] {
                // A copy again, so that the cursor itself stays in registers.
                Cursor moved = cursor;
                const bool isRead = readPlainParts(moved);
                cursor = moved;
                if (isRead) {
                    next = cursor.operand ? Step::Operator : Step::Operand;
                    continue;
                }
            }
            if (c == '"' && readShortString(cursor))
                next = Step::Operator;
            else if (ClassOf(c) == TextClass::Letter && readShortName(cursor))
                next = cursor.operand ? Step::Operator : Step::Operand;
            else if (c == '{' && readListOpening(cursor))
                ;
            else if (c == ' ')
                ++cursor.text;
            else
                next = readOther<&TextParser::readOperand>(cursor);
        }
        while (next == Step::Operator) {
            const char c = *cursor.text;
            if (c == ',' && innermost().isPlain() && cursor.text < checkpoint) {
                ++innermost().commas;
                cursor.text += 1 + (cursor.text[1] == ' ');
                next = Step::Operand;
            } else if (c == innermost().closing && readPlainClosing(cursor))
                ;
            else if (c == ' ')
                ++cursor.text;
            else
                next = readOther<&TextParser::readOperator>(cursor);
        }
    }
    output.end(cursor.out);
    stopped = cursor.text;
}

bool TextParser::reportProgress(char const* at)
{
    if (at < checkpoint)
        return true;
    checkpoint = at + progressStep;
    if (!progress(progressData, at - text.data(), long(text.size())))
        return true;
    status = ParserStatus::Stopped;
    return false;
}

TextParser::Step TextParser::fail(char const* first, char const* last)
{
    status = ParserStatus::SyntaxError;
    error = {first, std::size_t(std::max(last, first + 1) - first)};
    return Step::End;
}
