#include "Expressions/Text/PlainExprReader.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprTable.h"
#include "Expressions/Text/ExpressionCharacters.h"
#include "Expressions/Text/TextDecoding.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// Numbers of kept parts stand in reals that are none.
constexpr std::uint64_t keptMark = 0x7FF8'4B00'0000'0000;

// Most boxes begin like this.
constexpr std::string_view rowOpening = "RowBox[{";

// Deeper brackets are the text parser's, which asks again for what stands in them.
constexpr std::size_t deepestNesting = 64;

}

PlainExprReader::PlainExprReader() : open(deepestNesting + 1), parts(256)
{}

double PlainExprReader::keep(std::size_t part)
{
    kept.emplace_back(parts[part]);
    return std::bit_cast<double>(keptMark | (kept.size() - 1));
}

ExprObject const* PlainExprReader::take(double number) const
{
    const std::uint64_t index = std::bit_cast<std::uint64_t>(number) ^ keptMark;
    return index < kept.size() ? kept[index].get() : nullptr;
}

// For an operand, or a head and the list behind it.
inline void PlainExprReader::makeRoom(Cursor& cursor)
{
    if (parts.data() + parts.size() - cursor.part >= 2) [[likely]]
        return;
    const std::ptrdiff_t used = cursor.part - parts.data();
    parts.resize(2 * parts.size());
    cursor.part = parts.data() + used;
}

inline void PlainExprReader::openBracket(Cursor& cursor, ExprObject const* head, char closing)
{
    *++cursor.opening = {cursor.text++, std::size_t(cursor.part - parts.data()), closing};
    *cursor.part++ = head;
}

inline void PlainExprReader::closeBracket(Cursor& cursor)
{
    ExprObject const** const head = &parts[cursor.opening--->firstPart];
    *head = ExprTable::borrowFunction(ExprKind::Function, {head, cursor.part});
    cursor.part = head + 1;
}

inline PlainExprReader::Step PlainExprReader::readName(Cursor& cursor)
{
    const int length = std::countr_zero(TextBlock(cursor.text).nameEnds() | 1u << TextBlock::size);
    char const* const behind = cursor.text + length;
    if (length == TextBlock::size || *behind == '\\' || *behind < 0 || *behind == '_')
        return Step::End;
    const bool isCall = *behind == '[';
    if (isCall ? behind[1] == '[' || cursor.opening >= lastOpening : cursor.opening == open.data())
        return Step::End;
    ExprObject const* const name = atoms.find(TokenKind::Symbol, {cursor.text, std::size_t(length)});
    cursor.text = behind;
    if (isCall) {
        openBracket(cursor, name, ']');
        return Step::Operand;
    }
    char const* at = behind;
    *cursor.part++ = readRule(at, name);
    cursor.text = at;
    return Step::Separator;
}

// The rule that has this name and a string, and is a whole argument; else the name.
[[gnu::noinline]] ExprObject const* PlainExprReader::readRule(char const*& at, ExprObject const* name)
{
    char const* next = at + (*at == ' ');
    if (next[0] != '-' || next[1] != '>')
        return name;
    next += 2 + (next[2] == ' ');
    ExprObject const* const value = *next == '"' ? readOtherString(next) : nullptr;
    if (!value || (*next != ',' && ClassOf(*next) != TextClass::Close))
        return name;
    at = next;
    ExprObject const* const rule[] = {BuiltinSymbol(Symbol::Rule), name, value};
    return ExprTable::borrowFunction(ExprKind::Function, rule);
}

inline PlainExprReader::Step PlainExprReader::readString(Cursor& cursor)
{
    // In formulas most strings are one character long. Those that are known here need no decoding.
    char const* at = cursor.text;
    if (ExprObject const* const known = at[2] == '"' ? atoms.knownCharacter(at[1]) : nullptr) [[likely]] {
        *cursor.part++ = known;
        cursor.text += 3;
        return Step::Separator;
    }
    ExprObject const* const string = readOtherString(at);
    if (!string)
        return Step::End;
    *cursor.part++ = string;
    cursor.text = at;
    return Step::Separator;
}

// Null when it never ends.
[[gnu::noinline]] ExprObject const* PlainExprReader::readOtherString(char const*& at)
{
    char const* const first = at + 1;
    const int length = std::countr_zero(TextBlock(first).stringEnds() | 1u << TextBlock::size);
    if (length < TextBlock::size && first[length] == '"') {
        at = first + length + 1;
        return atoms.find(TokenKind::ByteString, {first, std::size_t(length)});
    }
    characters.clear();
    char const* const closing = DecodeTextString(first, end, characters);
    if (!closing)
        return nullptr;
    at = closing + 1;
    return atoms.hold(MakeStringExprFromUnicode(characters));
}

inline PlainExprReader::Step PlainExprReader::readOperand(Cursor& cursor)
{
    const char c = *cursor.text;
    if (c == '"')
        return readString(cursor);
    if (std::memcmp(cursor.text, rowOpening.data(), rowOpening.size()) == 0 &&
        cursor.opening + 1 < lastOpening) {
        cursor.text += rowOpening.find('[');
        openBracket(cursor, rowHead, ']');
        openBracket(cursor, list, '}');
        return Step::Operand;
    }
    if (ClassOf(c) == TextClass::Letter)
        return readName(cursor);
    if (c == '{' && cursor.opening < lastOpening) {
        openBracket(cursor, list, '}');
        return Step::Operand;
    }
    if (c != ' ' && c != '\n')
        return Step::End;
    ++cursor.text;
    return Step::Operand;
}

inline PlainExprReader::Step PlainExprReader::readSeparator(Cursor& cursor)
{
    for (; cursor.opening > open.data(); ++cursor.text) {
        const char c = *cursor.text;
        if (c == ',') {
            ++cursor.text;
            if (*cursor.text == ' ')
                ++cursor.text;
            return Step::Operand;
        }
        if (c == cursor.opening->closing)
            closeBracket(cursor);
        else if (c != ' ' && c != '\n')
            break;
    }
    hasOperand = true;
    return Step::End;
}

[[gnu::flatten]] bool PlainExprReader::read(char const*& text, char const* textEnd, std::size_t mostLevels)
{
    end = textEnd;
    lastOpening = &open[std::min(mostLevels, deepestNesting)];
    hasOperand = false;
    Cursor cursor = {text, parts.data(), open.data()};
    for (Step step = Step::Operand; step != Step::End;) {
        makeRoom(cursor);
        step = readOperand(cursor);
        if (step == Step::Separator)
            step = readSeparator(cursor);
    }
    text = cursor.text;
    count = std::size_t(cursor.part - parts.data());
    depth = std::size_t(cursor.opening - open.data());
    return count > 0;
}
