#include "Expressions/Text/PlainExprReader.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Text/TextCharacters.h"
#include "Expressions/Text/TextDecoding.h"

#include <algorithm>
#include <bit>

namespace {

// Numbers of kept parts stand in reals that are none.
constexpr std::uint64_t keptMark = 0x7FF8'4B00'0000'0000;

}

PlainExprReader::PlainExprReader()
    : open(16), parts(256), list(FunctionBatch::partOf(BuiltinSymbol(Symbol::List)))
{}

PlainExprReader::~PlainExprReader()
{
    settle();
    for (const std::span<Part const> owned :
         {std::span<Part const>(parts.data(), count), std::span<Part const>(kept)})
        for (Part const& part : owned)
            ReleaseExpr(part.expression);
    ReleaseExpr(list.expression);
}

void PlainExprReader::settle()
{
    functions.enterWaiting();
    for (; firstWaiting < count; ++firstWaiting)
        FunctionBatch::settle(parts[firstWaiting]);
    for (; firstKeptWaiting < kept.size(); ++firstKeptWaiting)
        FunctionBatch::settle(kept[firstKeptWaiting]);
}

double PlainExprReader::keep(std::size_t part)
{
    kept.push_back(parts[part]);
    return std::bit_cast<double>(keptMark | (kept.size() - 1));
}

void PlainExprReader::settle(bool hasCopies)
{
    settle();
    isTakenOnce = !hasCopies;
}

bool PlainExprReader::take(double number, Part& part)
{
    const std::uint64_t index = std::bit_cast<std::uint64_t>(number) ^ keptMark;
    if (index >= kept.size())
        return false;
    part = kept[index];
    if (isTakenOnce)
        kept[index].expression = nullptr;
    else
        part.expression->retain();
    return true;
}

// A name, and the bracket behind it when it is a call's head. Gives the end, or null for a name that is more
// than that.
inline char const* PlainExprReader::readName(char const* at, std::size_t mostLevels)
{
    const TextBlock block(at);
    const int length = std::countr_zero(block.nameEnds() | 1u << TextBlock::size);
    char const* const end = at + length;
    if (length == TextBlock::size || *end == '\\' || *end < 0 || *end == '_')
        return nullptr;
    const bool isCall = *end == '[';
    if (isCall ? end[1] == '[' || depth >= mostLevels : depth == 0)
        return nullptr;
    if (isCall)
        pushOpening(end, ']');
    push(atoms.find(TokenKind::Symbol, {at, std::size_t(length)}));
    return end + isCall;
}

// The string that begins there; gives its end, or null when it never ends.
inline char const* PlainExprReader::readString(char const* at, char const* end)
{
    // In formulas most strings are one character long.
    int length = 1;
    if (at[2] != '"' || ClassOf(at[1]) == TextClass::Quote || ClassOf(at[1]) == TextClass::Escape ||
        at[1] == '\r') {
        length = std::countr_zero(TextBlock(at + 1).stringEnds() | 1u << TextBlock::size);
        if (length == TextBlock::size || at[1 + length] != '"')
            return readOtherString(at + 1, end);
    }
    push(atoms.find(TokenKind::ByteString, {at + 1, std::size_t(length)}));
    return at + length + 2;
}

char const* PlainExprReader::readOtherString(char const* at, char const* end)
{
    characters.clear();
    char const* const closing = DecodeTextString(at, end, characters);
    if (!closing)
        return nullptr;
    if (std::ranges::all_of(characters, [](char16_t c) { return c < 256; }))
        push(atoms.make(TokenKind::ByteString, std::string(characters.begin(), characters.end())));
    else
        push(FunctionBatch::partOf(MakeStringExprFromUnicode(characters)));
    return closing + 1;
}

inline void PlainExprReader::close()
{
    const std::size_t first = open[--depth].firstPart;
    const std::span own(&parts[first], count - first);
    Part function;
    if (!functions.add(own, function)) [[unlikely]] {
        settle();
        function = FunctionBatch::addSettled(own);
    }
    count = first;
    firstWaiting = std::min(firstWaiting, count);
    parts[count++] = function;
}

bool PlainExprReader::read(char const*& text, char const* end, std::size_t mostLevels)
{
    char const* at = text;
    char const* next = at;
    hasOperand = false;
    do {
        const char c = *at;
        if (c == '"') {
            next = readString(at, end);
        } else if (ClassOf(c) == TextClass::Letter) {
            next = readName(at, mostLevels);
            if (next && next[-1] == '[') {
                at = next;
                continue;
            }
        } else if (c == '{' && depth < mostLevels) {
            pushOpening(at++, '}');
            list.expression->retain();
            push(list);
            continue;
        } else if (c == ' ' || c == '\n') {
            ++at;
            continue;
        } else {
            break;
        }
        if (!next)
            break;
        at = next;
        // Behind an operand.
        while (depth > 0 && *at != ',') {
            if (*at == open[depth - 1].closing) {
                close();
            } else if (*at != ' ' && *at != '\n') {
                hasOperand = true;
                text = at;
                return true;
            }
            ++at;
        }
        if (depth > 0)
            at += 1 + (at[1] == ' ');
    } while (depth > 0);
    text = at;
    return count > 0;
}
