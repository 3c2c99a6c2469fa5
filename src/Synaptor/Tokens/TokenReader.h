// The reading end of a link: steps through the complete expressions of a store.
#pragma once

#include "Synaptor/Synaptor.h"
#include "Synaptor/Tokens/TokenStore.h"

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
    SYToken const* look() { return hasLooked || lookAhead() ? &looked : nullptr; }
    // Goes past the token looked at; the head and the arguments of a function come next, but an array goes
    // whole.
    void take() { goPast(head); }
    // Looks and takes in one.
    bool read(SYToken& token)
    {
        if (hasLooked) {
            token = looked;
            take();
            return true;
        }
        TokenHead next{};
        if (!decode(token, next))
            return false;
        goPast(next);
        return true;
    }
    // What most tokens are goes without a look: a function with its head, and a short string. False, with
    // nothing read, when something else comes.
    bool readShortFunction(std::string_view& head, int& argumentCount);
    bool readShortString(std::string_view& text);
    // The same as `take`, but an array is a function.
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
    // Reads short tokens that stand side by side, until the taker is done or one comes that it does not take:
    // openFunction(argumentCount), takeText(kind, bytes), takeInteger(value), takeReal(value). Sixteen bytes
    // can be read wherever a text begins.
    template <class Taker>
    void readShortTokens(Taker& taker);
    void countAsRead(std::uint64_t expressions)
    {
        hasLooked = false;
        position.isMovedOn = false;
        position.textOffset = 0;
        position.parts -= std::min(position.parts, expressions);
    }

    bool isBetweenPackets() const { return position.parts == 0; }
    std::uint64_t offset() const
    {
        return position.block->start + std::uint64_t(position.at - position.block->begin());
    }

    ReadPosition position;
    void seek(ReadPosition const& to);

private:
    bool lookAhead();
    bool decode(SYToken& token, TokenHead& next);
    TokenHead decodeLongToken(SYToken& token);
    void decodeArray(SYToken& token, TokenHead const& next, const char* contents);
    void decodeInArray(SYToken& token);
    void goPast(TokenHead const& next);
    void takeInArray();
    bool enterNextBlock();
    void enterContents();
    void stepInArray(std::int64_t elements);

    const char* end = nullptr; // of what is readable in the block
    SYToken looked;
    bool hasLooked = false;
    TokenHead head{}; // of the token looked at
    SYPackedArray packed{};
    std::vector<int> dimensions;
    std::u16string alignedText;
    std::shared_ptr<char> alignedElements;
};

inline bool TokenReader::decode(SYToken& token, TokenHead& next)
{
    token = {};
    if (position.array) {
        decodeInArray(token);
        return true;
    }
    if (position.at == end && !enterNextBlock())
        return false;

    // Most tokens are short: their kind, a number of one or two bytes, and perhaps so many characters.
    const auto* const bytes = reinterpret_cast<const unsigned char*>(position.at);
    const bool hasOneByte = bytes[1] < 0x80;
    const std::uint32_t number = hasOneByte ? bytes[1] : bytes[1] + (bytes[2] - 1u) * 0x80;
    next = {TokenKind(bytes[0]), hasOneByte ? 2u : 3u, number, 0};
    if (number >= OwnBlockSize || (!hasOneByte && bytes[2] >= 0x80)) {
        next = decodeLongToken(token);
    } else if (next.kind == TokenKind::Integer) {
        token.type = SYTypeInteger;
        token.machine = true;
        token.integer = DecodeSigned(number);
    } else if (next.kind == TokenKind::Function) {
        token.type = SYTypeFunction;
        token.argumentCount = int(number);
    } else if (next.kind == TokenKind::Symbol || next.kind == TokenKind::ByteString) {
        token.type = next.kind == TokenKind::Symbol ? SYTypeSymbol : SYTypeString;
        token.text = {position.at + next.length, number};
        next.contents = number;
    } else {
        next = decodeLongToken(token);
    }
    return true;
}

inline void TokenReader::goPast(TokenHead const& next)
{
    if (position.array)
        return takeInArray();
    countAsRead(1);
    position.parts += next.following();
    position.at += next.length;
    if (next.hasOwnBlock())
        enterContents();
    else
        position.at += next.contents;
}

inline bool TokenReader::readShortFunction(std::string_view& head, int& argumentCount)
{
    const char* const at = position.at;
    if (position.array || end - at < 4 || TokenKind(at[0]) != TokenKind::Function ||
        TokenKind(at[2]) != TokenKind::Symbol || std::uint8_t(at[1] | at[3]) >= 0x80)
        return false;
    argumentCount = at[1];
    head = {at + 4, std::size_t(at[3])};
    countAsRead(1);
    position.parts += std::uint64_t(argumentCount);
    position.at = head.data() + head.size();
    return true;
}

inline bool TokenReader::readShortString(std::string_view& text)
{
    const char* const at = position.at;
    if (position.array || end - at < 2 || TokenKind(at[0]) != TokenKind::ByteString ||
        std::uint8_t(at[1]) >= 0x80)
        return false;
    text = {at + 2, std::size_t(at[1])};
    countAsRead(1);
    position.at = text.data() + text.size();
    return true;
}

template <class Taker>
void TokenReader::readShortTokens(Taker& taker)
{
    constexpr std::ptrdiff_t longest = 2 + 0x7F + 16;
    if (position.array)
        return;
    const char* at = position.at;
    std::uint64_t parts = std::max<std::uint64_t>(position.parts, 1);
    while (end - at >= longest && !taker.isDone()) {
        const std::uint8_t number = std::uint8_t(at[1]);
        const TokenKind kind = TokenKind(at[0]);
        if (kind == TokenKind::Real) {
            taker.takeReal(ReadUnaligned<double>(at + 1));
            at += 1 + sizeof(double);
        } else if (kind == TokenKind::Integer) {
            std::uint64_t value;
            ReadVarint(++at, end, value);
            taker.takeInteger(DecodeSigned(value));
        } else if (number >= 0x80) {
            break;
        } else if (kind == TokenKind::ByteString || kind == TokenKind::Symbol) {
            taker.takeText(kind, {at + 2, number});
            at += 2 + number;
        } else if (kind == TokenKind::Function && taker.openFunction(number)) {
            parts += number + 1;
            at += 2;
        } else {
            break;
        }
        --parts;
    }
    if (at == position.at)
        return;
    countAsRead(0);
    position.at = at;
    position.parts = parts;
}

template <class Visit>
TokenRun TokenReader::takeRun(std::uint64_t& missing, Visit visit)
{
    TokenRun run{position.at, 0, nullptr};
    const char* at = position.at;
    while (missing > 0 && at != end) {
        TokenHead next;
        ReadStoredTokenHead(at, next);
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
