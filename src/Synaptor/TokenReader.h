// The reading end of a link: steps through the complete expressions of a store.
#pragma once

#include "Synaptor/Synaptor.h"
#include "Synaptor/TokenStore.h"

#include <memory>
#include <optional>
#include <vector>

// Where reading stands inside a packed array whose opening was read: its rows and numbers come one by one.
struct ArrayPosition
{
    std::shared_ptr<char> data;
    SYElementKind kind;
    std::vector<int> dimensions;
    std::int64_t count;
    std::int64_t index = 0; // the next number
    std::size_t level = 1;  // how many of its functions are open
    bool headIsNext = true;
};

// Where reading stands. A copy keeps all that follows it.
struct ReadPosition
{
    BlockRef block;
    const char* at = nullptr;
    std::uint64_t parts = 0; // expressions that complete the packet begun; 0 between packets
    std::optional<ArrayPosition> array;
    bool isMovedOn = false; // SYGetNext has come to the next token, which is not read yet
    // Of the next token's text, so many characters were read in pieces, and so much was left in that form.
    std::size_t textOffset = 0;
    std::size_t textLeft = 0;
    int textForm = 0;
};

// Tokens that stand side by side; the last may have contents in a block of their own.
struct TokenRun
{
    const char* begin;
    std::size_t size;
    BlockRef contents;
};

class TokenReader
{
public:
    explicit TokenReader(BlockRef first);

    // The next token, which stays where it is; null when no complete expression is left.
    SYToken const* look()
    {
        if (hasLooked)
            return &token;
        return decodeNext();
    }
    // Goes past the token looked at; the head and the arguments of a function come next, but an array goes
    // whole.
    void take();
    // The same, but an array is a function.
    void open();
    bool hasMore();
    // What keeps the elements of the array looked at.
    std::shared_ptr<char> arrayOwner() const;
    // Goes past this many expressions.
    bool skip(std::uint64_t expressions);
    // Goes past side-by-side tokens until `missing` expressions are complete. Calls visit(head, missing) for
    // each. Not inside an array; the caller counts the expressions as read first.
    template <class Visit>
    TokenRun takeRun(std::uint64_t& missing, Visit visit);
    void countAsRead(std::uint64_t expressions);

    bool isBetweenPackets() const { return position.parts == 0; }
    std::uint64_t offset() const
    {
        return position.block->start + std::uint64_t(position.at - position.block->begin());
    }

    ReadPosition position;
    void seek(ReadPosition const& to);

private:
    SYToken const* decodeNext();
    SYToken const* decodeInArray();
    void decodeArray(const char* at, const char* contents);
    bool enterNextBlock();
    void enterContents();
    void stepInArray(std::int64_t elements);

    const char* end = nullptr; // of what is readable in the block
    SYToken token;
    TokenHead head{}; // of the token looked at
    bool hasLooked = false;
    SYPackedArray packed{};
    std::vector<int> dimensions;
    std::u16string alignedText;
    std::shared_ptr<char> alignedElements;
};

template <class Visit>
TokenRun TokenReader::takeRun(std::uint64_t& missing, Visit visit)
{
    TokenRun run{position.at, 0, nullptr};
    const char* at = position.at;
    while (missing > 0 && at != end) {
        TokenHead next;
        ReadTokenHead(at, end, next);
        missing += next.following() - 1;
        visit(next, missing);
        at += next.length;
        if (next.hasOwnBlock()) {
            run.size = std::size_t(at - run.begin);
            enterContents();
            run.contents = position.block;
            return run;
        }
        at += next.contents;
    }
    run.size = std::size_t(at - run.begin);
    position.at = at;
    return run;
}
