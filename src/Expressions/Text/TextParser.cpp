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
      output(text.size())
{
    frames.reserve(64);
    frames.push_back({0, text.data(), 0, 0, 0, Bracket::Everything, 0});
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
    Cursor cursor{text.data(), output.begin()};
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

void TextParser::open(Bracket bracket, Place start, char const* opening, char closing)
{
    frames.push_back({start, opening, std::uint32_t(operators.size()), 0, 0, bracket, closing});
}

// The bracket's last argument has been read.
void TextParser::close(int arguments)
{
    const Frame frame = frames.back();
    frames.pop_back();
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
        frames.back().levels = std::max(frames.back().levels, frame.levels);
        return;
    }
    finishFunction(frame.start, frame.levels + 1);
}

void TextParser::readTokens(Cursor cursor)
{
    Step next = Step::Operand;
    while (next != Step::End)
        next = next == Step::Operand ? readOperands(cursor) : readBehindOperand(cursor);
    output.end(cursor.out);
    stopped = cursor.text;
}

// The rarer tokens write through the output; a copy of the cursor leaves the original in registers.
template <TextParser::Step (TextParser::*read)(char const*&)>
inline TextParser::Step TextParser::readOther(Cursor& cursor)
{
    char const* at = cursor.text;
    output.end(cursor.out);
    const Step next = (this->*read)(at);
    cursor = {at, output.begin()};
    return next;
}

// What most text consists of is read here: short strings, names, small integers, openings of lists and calls.
// Comes back behind an operand.
inline TextParser::Step TextParser::readOperands(Cursor& cursor)
{
    for (;;) {
        cursor.out = output.room(cursor.out);
        operandStart = output.placeOf(cursor.out);
        switch (ClassOf(*cursor.text)) {
        case TextClass::Blank:
            ++cursor.text;
            continue;
        case TextClass::Quote: {
            const TextBlock block(cursor.text + 1);
            const int length = std::countr_zero(block.stringEnds() | 1u << TextBlock::size);
            if (cursor.text[1 + length] != '"' || length == TextBlock::size)
                break;
            cursor.out[0] = char(TokenKind::ByteString);
            cursor.out[1] = char(length);
            block.copyTo(cursor.out + 2);
            cursor.out += 2 + length;
            cursor.text += 2 + length;
            return Step::Operator;
        }
        case TextClass::Letter: {
            const TextBlock block(cursor.text);
            const int length = std::countr_zero(block.nameEnds() | 1u << TextBlock::size);
            char const* const end = cursor.text + length;
            if (length == TextBlock::size || *end == '\\' || *end < 0 || *end == '_')
                break;
            if (*end != '[' || end[1] == '[') {
                cursor.out[0] = char(TokenKind::Symbol);
                cursor.out[1] = char(length);
                block.copyTo(cursor.out + 2);
                cursor.out += 2 + length;
                cursor.text = end;
                return Step::Operator;
            }
            if (frames.size() > MaxExpressionDepth)
                break;
            open(Bracket::Call, operandStart, end, ']');
            cursor.out[0] = char(TokenKind::Function);
            cursor.out[1] = 0;
            cursor.out[2] = char(TokenKind::Symbol);
            cursor.out[3] = char(length);
            block.copyTo(cursor.out + 4);
            cursor.out += 4 + length;
            cursor.text = end + 1;
            continue;
        }
        case TextClass::Open:
            if (*cursor.text != '{' || frames.size() > MaxExpressionDepth)
                break;
            open(Bracket::Call, operandStart, cursor.text, '}');
            std::memcpy(cursor.out, listOpening, sizeof listOpening);
            cursor.out += sizeof listOpening;
            ++cursor.text;
            continue;
        default:
            break;
        }
        const Step next = readOther<&TextParser::readOperand>(cursor);
        if (next != Step::Operand)
            return next;
    }
}

// Goes on until an operand is expected again.
inline TextParser::Step TextParser::readBehindOperand(Cursor& cursor)
{
    for (;;) {
        Frame& frame = frames.back();
        const bool isPlain = frame.bracket == Bracket::Call && isWaitingForNothing();
        switch (ClassOf(*cursor.text)) {
        case TextClass::Blank:
            ++cursor.text;
            continue;
        case TextClass::Comma:
            if (!isPlain || cursor.text >= checkpoint)
                break;
            ++frame.commas;
            ++cursor.text;
            return Step::Operand;
        case TextClass::Close: {
            if (!isPlain || *cursor.text != frame.closing)
                break;
            const Place start = frame.start;
            const int levels = frame.levels + 1;
            output.setArgumentCount(start, frame.commas + 1);
            frames.pop_back();
            finishFunction(start, levels);
            operandStart = start;
            ++cursor.text;
            continue;
        }
        default:
            break;
        }
        const Step next = readOther<&TextParser::readOperator>(cursor);
        if (next != Step::Operator)
            return next;
    }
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
