// Where the program's own objects and blocks live. Small blocks come from free lists kept by size, large
// ones from the C library. Main thread only; a request that cannot be met throws std::bad_alloc.
//
// FEAlloc remembers a block's size in front of it. The N forms save that: their caller names the size again.
// Every block is aligned to 8 bytes.
//
// Each thread has lists and counts of its own. A block may be freed on another thread than it came from, but
// what a thread has freed goes with it: threads that come and go should leave this memory alone.
#pragma once

#include <algorithm>
#include <cstddef>
#include <new>

void* FEAlloc(std::size_t size);
// Zeroed room for `count` elements.
void* FECalloc(std::size_t elementSize, std::size_t count);
void* FERealloc(void* block, std::size_t size);
void FEFree(void* block);

void* FEAllocN(std::size_t size);
void* FEReallocN(void* block, std::size_t oldSize, std::size_t newSize);
void FEFreeN(void* block, std::size_t size);

// The bytes handed out and not yet freed.
std::size_t zgetinuse();

constexpr std::size_t BlockAlignment = 8;

// Counts the memory in use, and remembers the most there was since the innermost limit was set.
class MemoryUse
{
public:
    static void add(std::size_t size)
    {
        current += size;
        peak = std::max(peak, current);
    }
    static void subtract(std::size_t size) { current -= size; }

private:
    friend std::size_t zgetinuse();
    friend class FEMemoryLimit;

    static inline constinit thread_local std::size_t current = 0;
    static inline constinit thread_local std::size_t peak = 0;
    static inline constinit thread_local std::size_t limit = std::size_t(-1);
};

// Lets the memory in use grow by this many bytes while it lives. Nothing is refused beyond that: whoever can
// stop the work asks whether the limit was passed. Limits nest, and an outer one holds for the inner too.
class FEMemoryLimit
{
public:
    explicit FEMemoryLimit(std::size_t additionalBytes);
    ~FEMemoryLimit();
    FEMemoryLimit(FEMemoryLimit const&) = delete;
    FEMemoryLimit& operator=(FEMemoryLimit const&) = delete;

    static bool isPassed() { return MemoryUse::peak > MemoryUse::limit; }

private:
    std::size_t outerPeak, outerLimit;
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

inline void* FEAllocN(std::size_t size)
{
    void* const block = SmallBlocks::serves(size) ? SmallBlocks::allocate(size) : AllocateLargeBlock(size);
    MemoryUse::add(size);
    return block;
}

inline void FEFreeN(void* block, std::size_t size)
{
    if (!block)
        return;
    MemoryUse::subtract(size);
    if (SmallBlocks::serves(size))
        SmallBlocks::release(block, size);
    else
        ReleaseLargeBlock(block, size);
}

inline std::size_t zgetinuse()
{
    return MemoryUse::current;
}
