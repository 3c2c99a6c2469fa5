#include "Foundation/Memory.h"

#include "Foundation/FreePages.h"

#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <sys/mman.h>
#include <utility>
#include <vector>

namespace {

constexpr std::size_t hugePage = 2 << 20;

// Where small blocks are cut from.
struct Range
{
    char* start = nullptr;
    char* end = nullptr;

    std::size_t size() const { return std::size_t(end - start); }
};
constinit thread_local Range present;

// In huge pages; each begins with this.
struct LargeChunk
{
    static constexpr std::size_t size = 2 * hugePage;

    LargeChunk* before;
};
constinit thread_local LargeChunk* lastLargeChunk = nullptr;

// Ranges whose pages were given back, to be used before new memory. Each begins with this.
struct ReturnedRange
{
    ReturnedRange* next;
    char* end;
};
constinit thread_local ReturnedRange* returned = nullptr;

}

void* SmallBlocks::carve(std::size_t size)
{
    // Whoever has needed megabytes goes on in huge pages.
    constexpr std::size_t smallChunk = 64 * 1024;
    static constinit thread_local std::size_t carved = 0;

    const std::size_t blockSize = std::max<std::size_t>(listFor(size), 1) * BlockAlignment;
    if (present.size() < blockSize && returned) {
        ReturnedRange const* const range = std::exchange(returned, returned->next);
        present = {reinterpret_cast<char*>(const_cast<ReturnedRange*>(range)), range->end};
    } else if (present.size() < blockSize) {
        const bool isLarge = carved >= LargeChunk::size;
        const std::size_t chunkSize = isLarge ? LargeChunk::size : smallChunk;
        present.start = static_cast<char*>(AllocateLargeBlock(chunkSize));
        present.end = present.start + chunkSize;
        carved += chunkSize;
        if (isLarge) {
            lastLargeChunk = ::new (present.start) LargeChunk{lastLargeChunk};
            present.start += sizeof(LargeChunk);
        }
    }
    present.start += blockSize;
    return present.start - blockSize;
}

namespace {

// The free blocks that begin in a part of a large chunk. There is nothing else between the first and the last
// of them when they fill that room.
struct Span : Range
{
    static constexpr std::uintptr_t length = 64 * 1024;

    std::size_t free = 0;

    bool isEmpty() const { return free > length / 2 && free == size(); }
};

// Those of all large chunks.
class Spans
{
public:
    Spans()
    {
        std::size_t chunks = 0;
        for (LargeChunk const* chunk = lastLargeChunk; chunk; chunk = chunk->before)
            ++chunks;
        spans.resize(chunks * spansInChunk);
        places.resize(std::bit_ceil(4 * chunks + 1));
        std::uint32_t index = 0;
        for (LargeChunk const* chunk = lastLargeChunk; chunk; chunk = chunk->before)
            for (std::size_t half = 0; half < LargeChunk::size / hugePage; ++half, index += spansInPage) {
                const std::uintptr_t page = reinterpret_cast<std::uintptr_t>(chunk) / hugePage + half;
                placeOf(page) = {page, index};
            }
    }

    std::vector<Span> const& all() const { return spans; }
    // Null for a block that is in none.
    Span* of(void const* block)
    {
        const auto address = reinterpret_cast<std::uintptr_t>(block);
        Place const& place = placeOf(address / hugePage);
        return place.page ? &spans[place.index + address % hugePage / Span::length] : nullptr;
    }

private:
    static constexpr std::size_t spansInPage = hugePage / Span::length;
    static constexpr std::size_t spansInChunk = LargeChunk::size / Span::length;

    struct Place
    {
        std::uintptr_t page = 0;
        std::uint32_t index = 0;
    };
    // Where the page stands, or where it would.
    Place& placeOf(std::uintptr_t page)
    {
        const std::size_t mask = places.size() - 1;
        std::size_t at = page & mask;
        while (places[at].page != 0 && places[at].page != page)
            at = (at + 1) & mask;
        return places[at];
    }

    std::vector<Span> spans;
    std::vector<Place> places;
};

}

void FreePages::giveBack()
{
    using Block = SmallBlocks::FreeBlock;
    constexpr std::size_t lists = std::size(SmallBlocks::firstFree);
    if (!lastLargeChunk)
        return;
    Spans spans;

    // Side by side: the next block of one list is fetched while those of the others are looked at.
    const auto forEachBlock = [&](auto visit) {
        Block* next[lists];
        std::copy(std::begin(SmallBlocks::firstFree), std::end(SmallBlocks::firstFree), next);
        for (bool isLeft = true; isLeft;) {
            isLeft = false;
            for (std::size_t list = 0; list < lists; ++list)
                if (Block* const block = next[list]) {
                    next[list] = block->next;
                    isLeft = true;
                    visit(list, block, spans.of(block));
                }
        }
    };
    forEachBlock([](std::size_t list, Block* block, Span* span) {
        if (!span)
            return;
        const std::size_t blockSize = std::max<std::size_t>(list, 1) * BlockAlignment;
        char* const start = reinterpret_cast<char*>(block);
        span->start = span->start ? std::min(span->start, start) : start;
        span->end = std::max(span->end, start + blockSize);
        span->free += blockSize;
    });
    Block** last[lists];
    for (std::size_t list = 0; list < lists; ++list)
        last[list] = &SmallBlocks::firstFree[list];
    forEachBlock([&last](std::size_t list, Block* block, Span const* span) {
        if (span && span->isEmpty())
            return;
        *last[list] = block;
        last[list] = &block->next;
    });
    for (Block** const end : last)
        *end = nullptr;

    std::vector<Range> ranges;
    for (Span const& span : spans.all()) {
        if (!span.isEmpty())
            continue;
        if (!ranges.empty() && ranges.back().end == span.start)
            ranges.back().end = span.end;
        else
            ranges.push_back(span);
    }
    for (Range const& range : ranges) {
        returned = ::new (range.start) ReturnedRange{returned, range.end};
        constexpr std::uintptr_t page = 4096;
        const std::uintptr_t start = (reinterpret_cast<std::uintptr_t>(returned + 1) + page - 1) & -page;
        const std::uintptr_t end = reinterpret_cast<std::uintptr_t>(range.end) & -page;
        if (start < end)
            ::madvise(reinterpret_cast<void*>(start), end - start, MADV_DONTNEED);
    }
}

void FreePages::giveBackAfterPeak()
{
    constexpr std::size_t much = 256 << 20;
    static std::size_t most = 0;
    const std::size_t used = BytesInUse();
    most = std::max(most, used);
    if (most - used < much)
        return;
    most = used;
    giveBack();
    ::malloc_trim(0);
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

namespace {

// The C library gives freed memory back to the system from some size on, 128 KB at first, and more once a
// block of more was freed. Pages that come anew cost more than most work that they are for. Blocks in huge
// pages stay apart: among the others each would take one page more.
const bool keepsFreedMemory = [] {
    constexpr std::size_t firstLimit = 2 * hugePage;
    ReleaseLargeBlock(AllocateLargeBlock(firstLimit), firstLimit);
    return true;
}();

}

#ifndef __SANITIZE_ADDRESS__
// Texts of whole files and the like, too, come in huge pages: thousands of small ones cost more than what is
// written into them. The standard operator that deletes them frees such a block.
void* operator new(std::size_t size)
{
    return AllocateLargeBlock(size);
}
#endif

void* ResizeBlock(void* block, std::size_t oldSize, std::size_t newSize)
{
    const bool becomesHuge = oldSize < 2 * hugePage && newSize >= 2 * hugePage;
    if (block && !SmallBlocks::serves(std::min(oldSize, newSize)) && !becomesHuge) {
        void* const moved = std::realloc(block, std::max<std::size_t>(newSize, 1));
        if (!moved)
            throw std::bad_alloc();
        MemoryUse::subtract(oldSize);
        MemoryUse::add(newSize);
        return moved;
    }
    void* const moved = AllocateBlock(newSize);
    if (block) {
        std::memcpy(moved, block, std::min(oldSize, newSize));
        ReleaseBlock(block, oldSize);
    }
    return moved;
}
