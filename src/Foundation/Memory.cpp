#include "Foundation/Memory.h"

#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <sys/mman.h>

namespace {

constexpr std::size_t hugePage = 2 << 20;

// What FEAlloc keeps in front of a block.
struct BlockHeader
{
    std::size_t wholeSize;
};

static_assert(sizeof(BlockHeader) == BlockAlignment);

BlockHeader* headerOf(void* block)
{
    return static_cast<BlockHeader*>(block) - 1;
}

std::size_t sizeWithHeader(std::size_t size)
{
    std::size_t whole;
    if (__builtin_add_overflow(size, sizeof(BlockHeader), &whole))
        throw std::bad_alloc();
    return whole;
}

}

void* SmallBlocks::carve(std::size_t size)
{
    // Whoever has needed megabytes goes on in huge pages.
    constexpr std::size_t smallChunk = 64 * 1024, largeChunk = 2 * hugePage;
    static constinit thread_local std::size_t carved = 0;
    static constinit thread_local char* next = nullptr;
    static constinit thread_local char* end = nullptr;

    const std::size_t blockSize = std::max<std::size_t>(listFor(size), 1) * BlockAlignment;
    if (std::size_t(end - next) < blockSize) {
        const std::size_t chunkSize = carved < largeChunk ? smallChunk : largeChunk;
        next = static_cast<char*>(AllocateLargeBlock(chunkSize));
        end = next + chunkSize;
        carved += chunkSize;
    }
    next += blockSize;
    return next - blockSize;
}

void* AllocateLargeBlock(std::size_t size)
{
    // Going through megabytes at random is much faster in huge pages.
    void* block = nullptr;
    if (size < 2 * hugePage)
        block = std::malloc(std::max<std::size_t>(size, 1));
    else if (::posix_memalign(&block, hugePage, size) == 0)
        ::madvise(block, size, MADV_HUGEPAGE);
    if (!block)
        throw std::bad_alloc();
    return block;
}

void ReleaseLargeBlock(void* block, [[maybe_unused]] std::size_t size)
{
#ifdef __SANITIZE_ADDRESS__
    // Elsewhere a wrong size would put the block into a wrong free list.
    if (::malloc_usable_size(block) != std::max<std::size_t>(size, 1))
        std::abort();
#endif
    std::free(block);
}

void* FEReallocN(void* block, std::size_t oldSize, std::size_t newSize)
{
    if (block && !SmallBlocks::serves(std::min(oldSize, newSize))) {
        void* const moved = std::realloc(block, std::max<std::size_t>(newSize, 1));
        if (!moved)
            throw std::bad_alloc();
        MemoryUse::subtract(oldSize);
        MemoryUse::add(newSize);
        return moved;
    }
    void* const moved = FEAllocN(newSize);
    if (block) {
        std::memcpy(moved, block, std::min(oldSize, newSize));
        FEFreeN(block, oldSize);
    }
    return moved;
}

void* FEAlloc(std::size_t size)
{
    const std::size_t whole = sizeWithHeader(size);
    return ::new (FEAllocN(whole)) BlockHeader{whole} + 1;
}

void* FECalloc(std::size_t elementSize, std::size_t count)
{
    std::size_t size;
    if (__builtin_mul_overflow(elementSize, count, &size))
        throw std::bad_alloc();
    return std::memset(FEAlloc(size), 0, size);
}

void* FERealloc(void* block, std::size_t size)
{
    if (!block)
        return FEAlloc(size);
    const std::size_t whole = sizeWithHeader(size);
    BlockHeader* const header = headerOf(block);
    return ::new (FEReallocN(header, header->wholeSize, whole)) BlockHeader{whole} + 1;
}

void FEFree(void* block)
{
    if (block)
        FEFreeN(headerOf(block), headerOf(block)->wholeSize);
}

FEMemoryLimit::FEMemoryLimit(std::size_t additionalBytes)
    : outerPeak(MemoryUse::peak), outerLimit(MemoryUse::limit)
{
    if (isPassed())
        return;
    std::size_t limit;
    if (!__builtin_add_overflow(MemoryUse::current, additionalBytes, &limit))
        MemoryUse::limit = std::min(outerLimit, limit);
    MemoryUse::peak = MemoryUse::current;
}

FEMemoryLimit::~FEMemoryLimit()
{
    MemoryUse::peak = std::max(outerPeak, MemoryUse::peak);
    MemoryUse::limit = outerLimit;
}
