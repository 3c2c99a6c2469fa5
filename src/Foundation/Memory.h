// Where the program's own objects and blocks live. Small blocks come from free lists kept by size, large
// ones from the C library. Main thread only; a request that cannot be met throws std::bad_alloc.
//
// Whoever frees a block names its size again. Every block is aligned to 8 bytes.
//
// Each thread has lists and counts of its own. A block may be freed on another thread than it came from, but
// what a thread has freed goes with it: threads that come and go should leave this memory alone.
#pragma once

#include <cstddef>
#include <new>

void* AllocateBlock(std::size_t size);
void* ResizeBlock(void* block, std::size_t oldSize, std::size_t newSize);
void ReleaseBlock(void* block, std::size_t size);

// The bytes handed out and not yet freed.
std::size_t BytesInUse();

constexpr std::size_t BlockAlignment = 8;

class MemoryUse
{
public:
    static void add(std::size_t size) { current += size; }
    static void subtract(std::size_t size) { current -= size; }

private:
    friend std::size_t BytesInUse();

    static inline constinit thread_local std::size_t current = 0;
};

// The free lists, one for each size in steps of BlockAlignment.
class SmallBlocks
{
public:
    static constexpr std::size_t largest = 1016;

    // The address sanitizer only watches blocks that it hands out itself, so there it gets them all.
    static constexpr bool serves([[maybe_unused]] std::size_t size)
    {
#ifdef __SANITIZE_ADDRESS__
        return false;
#else
        return size <= largest;
#endif
    }

    static void* allocate(std::size_t size)
    {
        FreeBlock*& first = firstFree[listFor(size)];
        FreeBlock* const block = first;
        if (!block) [[unlikely]]
            return carve(size);
        first = block->next;
        // The next request will read it.
        __builtin_prefetch(first);
        return block;
    }

    static void release(void* block, std::size_t size)
    {
        FreeBlock*& first = firstFree[listFor(size)];
        first = ::new (block) FreeBlock{first};
    }

private:
    friend class FreePages;

    struct FreeBlock
    {
        FreeBlock* next;
    };

    static constexpr std::size_t listFor(std::size_t size)
    {
        return (size + BlockAlignment - 1) / BlockAlignment;
    }

    static void* carve(std::size_t size);

    static inline constinit thread_local FreeBlock* firstFree[largest / BlockAlignment + 1] = {};
};

void* AllocateLargeBlock(std::size_t size);
void ReleaseLargeBlock(void* block, std::size_t size);

inline void* AllocateBlock(std::size_t size)
{
    void* const block = SmallBlocks::serves(size) ? SmallBlocks::allocate(size) : AllocateLargeBlock(size);
    MemoryUse::add(size);
    return block;
}

inline void ReleaseBlock(void* block, std::size_t size)
{
    if (!block)
        return;
    MemoryUse::subtract(size);
    if (SmallBlocks::serves(size))
        SmallBlocks::release(block, size);
    else
        ReleaseLargeBlock(block, size);
}

inline std::size_t BytesInUse()
{
    return MemoryUse::current;
}
