// The way from text to expressions without tokens: lists and calls of plain names and strings, which is what
// boxes consist of. The text parser asks here where an operand begins. What is more than that (numbers,
// operators, comments, errors) it reads itself, and takes over the brackets that are open by then.
#pragma once

#include "Expressions/Links/AtomCache.h"
#include "Expressions/Objects/FunctionBatch.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class PlainExprReader
{
public:
    using Part = FunctionBatch::Part;

    // A list or call whose end was not met. Its parts are the head and what was read of its arguments.
    struct Opening
    {
        char const* position;
        std::size_t firstPart;
        char closing;
    };

    PlainExprReader();
    ~PlainExprReader();
    PlainExprReader(PlainExprReader const&) = delete;
    PlainExprReader& operator=(PlainExprReader const&) = delete;

    // Reads the list or call that begins at `at`, and stops early at whatever is not plain. False when none
    // begins there.
    bool read(char const*& at, char const* end, std::size_t mostLevels);
    // What the last reading left: without openings one part, the whole; else the openings, the outermost
    // first, and whether the last part has been read but nothing behind it.
    std::span<Opening const> openings() const { return {open.data(), depth}; }
    std::size_t partCount() const { return count; }
    bool isBehindOperand() const { return hasOperand; }

    // Keeps a part of the last reading. Its number stands for it among the tokens, as a real that no text
    // gives.
    double keep(std::size_t part);
    int levelsOf(std::size_t part) const { return parts[part].depth(); }
    void dropParts() { count = depth = firstWaiting = 0; }

    // From now on the kept parts are whole expressions, each asked for once, or more often when tokens were
    // copied.
    void settle(bool hasCopies);
    // The part with a reference for the caller. False for any other real.
    bool take(double number, Part& part);

private:
    void settle();
    char const* readName(char const* at, std::size_t mostLevels);
    char const* readString(char const* at, char const* end);
    char const* readOtherString(char const* at, char const* end);
    void push(Part part)
    {
        if (count == parts.size()) [[unlikely]]
            parts.resize(2 * count);
        parts[count++] = part;
    }
    void pushOpening(char const* position, char closing)
    {
        if (depth == open.size()) [[unlikely]]
            open.resize(2 * depth);
        open[depth++] = {position, count, closing};
    }
    void close();

    std::vector<Opening> open;
    std::size_t depth = 0;
    std::vector<Part> parts;
    std::size_t count = 0;
    std::size_t firstWaiting = 0; // no function in front of it waits in the batch
    bool hasOperand = false;
    std::vector<Part> kept;
    std::size_t firstKeptWaiting = 0;
    bool isTakenOnce = false;
    FunctionBatch functions;
    AtomCache atoms;
    Part const list;
    std::u16string characters;
};
