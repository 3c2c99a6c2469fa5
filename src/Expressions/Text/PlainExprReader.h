// The way from text to expressions without tokens: lists and calls of plain names, strings and rules of the
// two, which is what boxes consist of. The text parser asks here where an operand begins. What is more than
// that (numbers, operators, comments, errors) it reads itself, and takes over the brackets that are open by
// then.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/AtomCache.h"
#include "Expressions/Objects/ExprClasses.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class PlainExprReader
{
public:
    // A list or call whose end was not met. Its parts are the head and what was read of its arguments.
    struct Opening
    {
        char const* position;
        std::size_t firstPart;
        char closing;
    };

    PlainExprReader();
    PlainExprReader(PlainExprReader const&) = delete;
    PlainExprReader& operator=(PlainExprReader const&) = delete;

    // Reads the list or call that begins at `at`, and stops early at whatever is not plain. False when none
    // begins there.
    bool read(char const*& at, char const* end, std::size_t mostLevels);
    // What the last reading left: without openings one part, the whole; else the openings, the outermost
    // first, and whether the last part has been read but nothing behind it.
    std::span<Opening const> openings() const { return {open.data() + 1, depth}; }
    std::size_t partCount() const { return count; }
    bool isBehindOperand() const { return hasOperand; }

    // Keeps a part of the last reading, as the caller must do with each. Its number stands for it among the
    // tokens, as a real that no text gives.
    double keep(std::size_t part);
    int levelsOf(std::size_t part) const { return ExprAccess::of(parts[part]).levels(); }

    // The part that the number stands for; null for any other real.
    ExprObject const* take(double number) const;

private:
    // Where reading stands, and the ends of the two stacks: kept in registers.
    struct Cursor
    {
        char const* text;
        ExprObject const** part;
        Opening* opening;
    };
    enum class Step
    {
        Operand,
        Separator,
        End
    };

    Step readOperand(Cursor& cursor);
    Step readSeparator(Cursor& cursor);
    Step readName(Cursor& cursor);
    Step readString(Cursor& cursor);
    ExprObject const* readOtherString(char const*& at);
    ExprObject const* readRule(char const*& at, ExprObject const* name);
    void makeRoom(Cursor& cursor);
    void openBracket(Cursor& cursor, ExprObject const* head, char closing);
    void closeBracket(Cursor& cursor);

    char const* end = nullptr;
    std::vector<Opening> open; // from the second on
    Opening* lastOpening = nullptr;
    std::size_t depth = 0;
    // Borrowed, or new and without any reference: nothing is released while text is read.
    std::vector<ExprObject const*> parts;
    std::size_t count = 0;
    bool hasOperand = false;
    std::vector<ExprRef> kept;

    AtomCache atoms;
    ExprObject const* const list = BuiltinSymbol(Symbol::List);
    ExprObject const* const rowHead = atoms.make(TokenKind::Symbol, "RowBox");
    std::u16string characters;
};
