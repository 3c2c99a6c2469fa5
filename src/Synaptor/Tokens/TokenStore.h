// A stream of whole tokens in a chain of blocks, written at its end. What nobody refers to any more at its
// front goes away by itself. Readers see only complete expressions.
#pragma once

#include "Synaptor/Tokens/TokenFormat.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>

// A token never straddles two blocks, but for contents that have a block of their own after its head.
struct TokenBlock
{
    TokenBlock(std::shared_ptr<char> memory, std::uint64_t streamOffset)
        : bytes(std::move(memory)), start(streamOffset)
    {}
    ~TokenBlock();

    std::shared_ptr<char> bytes; // contents are shared by all streams they were transferred to
    std::uint64_t start;         // the stream offset of its first byte
    std::size_t used = 0;        // final once there is a next block
    std::size_t readable = 0;    // bytes of complete expressions
    std::shared_ptr<TokenBlock> next;

    const char* begin() const { return bytes.get(); }
};
using BlockRef = std::shared_ptr<TokenBlock>;

class TokenStore
{
public:
    TokenStore();
    TokenStore(TokenStore const&) = delete;

    // Room of so many bytes at least is made at once.
    static constexpr std::size_t BlockSize = 64 * 1024;

    bool hasRoom(std::size_t size) const { return std::size_t(limit - at) >= size; }
    // Where the next bytes go; they become part of the stream with `advance`.
    char* room(std::size_t size)
    {
        if (!hasRoom(size))
            beginBlock(size);
        return at;
    }
    void advance(char* end) { at = end; }
    void append(const char* bytes, std::size_t size)
    {
        char* const to = room(size);
        std::memcpy(to, bytes, size);
        advance(to + size);
    }
    void appendContents(std::shared_ptr<char> bytes, std::size_t size);
    // Tokens in a block of their own, or the contents of the last token of such a block.
    void appendRun(std::shared_ptr<char> bytes, std::size_t size);

    // All that was written becomes readable.
    void completeExpression()
    {
        if (lastComplete != last)
            completeBlocks();
        last->readable = std::size_t(at - last->begin());
    }
    // Forgets what was written since. Whoever holds its blocks still finds the bytes unchanged, unless they
    // may be written over.
    void dropUnfinished(bool mayWriteOver = false);
    // Forgets all. Nothing can be written any more.
    void clear();

    BlockRef const& lastBlock() const { return last; }
    std::uint64_t completeSize() const { return lastComplete->start + lastComplete->readable; }
    std::uint64_t unfinishedSize() const
    {
        return last->start + std::uint64_t(at - last->begin()) - completeSize();
    }

private:
    void beginBlock(std::size_t size);
    void goOnIn(std::shared_ptr<char> memory, char* itsLimit);
    void linkBlock(BlockRef block);
    void completeBlocks();

    char* at = nullptr; // the end of the stream, in the last block
    char* limit = nullptr;
    BlockRef last, lastComplete;
};

// Aligned for any element. The system provides the memory as it is written to, whatever size is asked for.
std::shared_ptr<char> AllocateTokenBytes(std::size_t size);
