// A stream of whole tokens in a chain of blocks, written at its end. What nobody refers to any more at its
// front goes away by itself. Readers see only complete expressions.
#pragma once

#include "Synaptor/Tokens/TokenFormat.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>

struct TokenBlock;

// One reference to a block. A link belongs to one thread, with all that it has handed out, so the references
// are counted by a plain number.
class BlockRef
{
public:
    constexpr BlockRef() = default;
    constexpr BlockRef(std::nullptr_t) {}
    template <class... Arguments>
    static BlockRef make(Arguments&&... arguments);
    BlockRef(BlockRef const& other);
    BlockRef(BlockRef&& other) noexcept : block(std::exchange(other.block, nullptr)) {}
    ~BlockRef();
    BlockRef& operator=(BlockRef other) noexcept
    {
        std::swap(block, other.block);
        return *this;
    }

    TokenBlock* operator->() const { return block; }
    explicit operator bool() const { return block != nullptr; }
    bool isLast() const;
    friend bool operator==(BlockRef const&, BlockRef const&) = default;

private:
    TokenBlock* block = nullptr;
};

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
    BlockRef next;
    int references = 0;

    const char* begin() const { return bytes.get(); }
};

template <class... Arguments>
BlockRef BlockRef::make(Arguments&&... arguments)
{
    BlockRef made;
    made.block = new TokenBlock(std::forward<Arguments>(arguments)...);
    made.block->references = 1;
    return made;
}
inline BlockRef::BlockRef(BlockRef const& other) : block(other.block)
{
    if (block)
        ++block->references;
}
inline BlockRef::~BlockRef()
{
    if (block && --block->references == 0)
        delete block;
}
inline bool BlockRef::isLast() const
{
    return block->references == 1;
}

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
