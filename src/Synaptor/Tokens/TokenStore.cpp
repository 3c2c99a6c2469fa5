#include "Synaptor/Tokens/TokenStore.h"

#include <cstdlib>
#include <iterator>
#include <new>
#include <sys/mman.h>
#include <utility>

namespace {

constexpr std::size_t FirstBlockSize = 4 * 1024; // most streams in memory are short

// Beyond this the C library asks the system for fresh memory each time.
constexpr std::size_t FreshMemorySize = 32 << 20;
constexpr std::size_t HugePageSize = 2 << 20;

// Large pages save most of the time that fresh memory takes to appear.
std::shared_ptr<char> AllocateFreshBytes(std::size_t size)
{
    const std::size_t reserved = size + HugePageSize;
    void* const memory =
        mmap(nullptr, reserved, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED)
        throw std::bad_alloc();
    void* begin = memory;
    std::size_t room = reserved;
    std::align(HugePageSize, size, begin, room);
    madvise(begin, size, MADV_HUGEPAGE);
    const std::shared_ptr<void> owner(memory, [reserved](void* mapped) { munmap(mapped, reserved); });
    return {owner, static_cast<char*>(begin)};
}

// The short blocks of streams that have gone wait for the next ones, since most come and go one after the
// other. What a stream leaves behind would take their place in memory, so that each needed fresh one.
class SpareBlocks
{
public:
    constexpr SpareBlocks() = default;
    ~SpareBlocks()
    {
        while (char* const block = take())
            std::free(block);
        isOver = true;
    }

    char* take() { return count > 0 ? blocks[--count] : nullptr; }
    void giveBack(char* block)
    {
        if (count == std::size(blocks) || isOver)
            std::free(block);
        else
            blocks[count++] = block;
    }

private:
    char* blocks[8] = {}; // of streams within others
    std::size_t count = 0;
    bool isOver = false; // the thread ends
};
constinit thread_local SpareBlocks spare;

}

std::shared_ptr<char> AllocateTokenBytes(std::size_t size)
{
    if (size > FreshMemorySize)
        return AllocateFreshBytes(size);
    const bool isShort = size <= FirstBlockSize;
    char* bytes = isShort ? spare.take() : nullptr;
    if (!bytes)
        bytes = static_cast<char*>(std::malloc(std::max(size, FirstBlockSize)));
    if (!bytes)
        throw std::bad_alloc();
    if (isShort)
        return {bytes, [](char* block) { spare.giveBack(block); }};
    return {bytes, std::free};
}

// A long chain must not be released by one destructor inside the other.
TokenBlock::~TokenBlock()
{
    while (next && next.isLast())
        next = std::exchange(next->next, nullptr);
}

TokenStore::TokenStore() : last(BlockRef::make(AllocateTokenBytes(FirstBlockSize), 0)), lastComplete(last)
{
    at = last->bytes.get();
    limit = at + FirstBlockSize;
}

void TokenStore::linkBlock(BlockRef block)
{
    last->used = std::size_t(at - last->begin());
    block->start = last->start + last->used;
    last->next = block;
    last = std::move(block);
    at = last->bytes.get();
}

void TokenStore::beginBlock(std::size_t size)
{
    size = std::max(size, BlockSize);
    const std::shared_ptr<char> bytes = AllocateTokenBytes(size);
    goOnIn(bytes, bytes.get() + size);
}

void TokenStore::goOnIn(std::shared_ptr<char> memory, char* itsLimit)
{
    linkBlock(BlockRef::make(std::move(memory), 0));
    limit = itsLimit;
}

// What follows goes on in the rest of the memory that the tokens before it began.
void TokenStore::appendContents(std::shared_ptr<char> bytes, std::size_t size)
{
    const std::shared_ptr<char> rest(last->bytes, at);
    char* const restLimit = limit;
    linkBlock(BlockRef::make(std::move(bytes), 0));
    at += size;
    goOnIn(rest, restLimit);
}

void TokenStore::appendRun(std::shared_ptr<char> bytes, std::size_t size)
{
    linkBlock(BlockRef::make(std::move(bytes), 0));
    at += size;
    limit = at;
}

void TokenStore::completeBlocks()
{
    for (; lastComplete != last; lastComplete = lastComplete->next)
        lastComplete->readable = lastComplete->used;
}

void TokenStore::dropUnfinished(bool mayWriteOver)
{
    const std::shared_ptr<char> rest(last->bytes, at);
    const bool staysInBlock = mayWriteOver && last == lastComplete;
    last = lastComplete;
    last->next = nullptr;
    last->used = last->readable;
    at = last->bytes.get() + last->used;
    // What follows goes on behind the dropped bytes.
    if (!staysInBlock && rest.get() != at)
        goOnIn(rest, limit);
}

void TokenStore::clear()
{
    last = lastComplete = BlockRef::make(nullptr, 0);
    at = limit = nullptr;
}
