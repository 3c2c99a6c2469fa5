#include "Foundation/CountedObject.h"
#include "Foundation/FreePages.h"

#include <cstdint>
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>
#include <utility>
#include <vector>

namespace {

TEST(Memory, BlocksKeepTheirContentsWhenResized)
{
    const std::size_t before = BytesInUse();
    char* block = nullptr;
    std::size_t size = 0;
    for (std::size_t next : {1, 8, 9, 1000, 1008, 1009, 5000, 5000000, 700, 0}) {
        block = static_cast<char*>(ResizeBlock(block, size, next));
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % BlockAlignment, 0u);
        for (std::size_t i = 0; i < std::min(size, next); ++i)
            ASSERT_EQ(block[i], char(i));
        size = next;
        for (std::size_t i = 0; i < size; ++i)
            block[i] = char(i);
    }
    ReleaseBlock(block, size);
    ReleaseBlock(nullptr, 0);
    EXPECT_EQ(BytesInUse(), before);
}

// Asked directly: under the sanitizers the functions above pass the free lists by.
TEST(Memory, LiveBlocksNeverOverlap)
{
    std::vector<std::pair<unsigned char*, std::size_t>> blocks;
    for (std::size_t round = 0; round < 30000; ++round) {
        const std::size_t size = round * 37 % (SmallBlocks::largest + 1);
        unsigned char* const block = static_cast<unsigned char*>(SmallBlocks::allocate(size));
        ASSERT_EQ(reinterpret_cast<std::uintptr_t>(block) % BlockAlignment, 0u);
        std::memset(block, int(size % 251), size);
        blocks.push_back({block, size});
        if (round % 3 != 0) {
            std::swap(blocks[round * 7 % blocks.size()], blocks.back());
            auto const& [freed, freedSize] = blocks.back();
            ASSERT_EQ(std::count(freed, freed + freedSize, freedSize % 251), std::ptrdiff_t(freedSize));
            SmallBlocks::release(freed, freedSize);
            blocks.pop_back();
        }
    }
    for (auto const& [block, size] : blocks) {
        ASSERT_EQ(std::count(block, block + size, size % 251), std::ptrdiff_t(size));
        SmallBlocks::release(block, size);
    }
}

TEST(Memory, PagesWithoutBlocksAreGivenBack)
{
    const auto fill = [](std::vector<unsigned char*>& blocks) {
        for (std::size_t i = 0; i < blocks.size(); ++i)
            if (!blocks[i]) {
                blocks[i] = static_cast<unsigned char*>(AllocateBlock(8 + i % 200));
                std::memset(blocks[i], int(i % 251), 8 + i % 200);
            }
    };
    const auto resident = [] {
        std::size_t all = 0, pages = 0;
        std::ifstream("/proc/self/statm") >> all >> pages;
        return pages * 4096;
    };
    std::vector<unsigned char*> blocks(400'000);
    fill(blocks);
    const std::size_t before = resident();
    for (std::size_t i = 0; i < blocks.size(); ++i)
        if (i % 10'000 != 0)
            ReleaseBlock(std::exchange(blocks[i], nullptr), 8 + i % 200);
    FreePages::giveBack();
    if (SmallBlocks::serves(8)) {
        EXPECT_LT(resident() + (20 << 20), before);
    }
    fill(blocks);
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        for (std::size_t byte = 0; byte < 8 + i % 200; ++byte)
            ASSERT_EQ(blocks[i][byte], i % 251);
        ReleaseBlock(blocks[i], 8 + i % 200);
    }
}

TEST(Memory, ThreadsDoNotShareFreeBlocks)
{
    std::vector<int*> blocks[2];
    const auto fill = [](std::vector<int*>& own, int mark) {
        for (int round = 0; round < 20000; ++round) {
            own.push_back(static_cast<int*>(SmallBlocks::allocate(16)));
            *own.back() = mark;
            if (round % 3 == 0) {
                SmallBlocks::release(own.back(), 16);
                own.pop_back();
            }
        }
    };
    std::thread other(fill, std::ref(blocks[1]), 1);
    fill(blocks[0], 0);
    other.join();
    for (int const mark : {0, 1})
        for (int* const block : blocks[mark]) {
            ASSERT_EQ(*block, mark);
            SmallBlocks::release(block, 16);
        }
}

TEST(Memory, ImpossibleSizesThrow)
{
    EXPECT_THROW(AllocateBlock(SIZE_MAX - 1000), std::bad_alloc);
}

struct Counted : CountedObject
{
    explicit Counted(int& live) : live(live) { ++live; }
    Counted(Counted const& other) : CountedObject(other), live(other.live) { ++live; }
    ~Counted() override { --live; }

    int& live;
};

struct CountedMore : Counted
{
    using Counted::Counted;
    char room[100] = {};
};

TEST(CountedRef, TheLastHolderReleases)
{
    const std::size_t before = BytesInUse();
    int live = 0;
    {
        auto first = CountedRef<CountedMore>::make(live);
        EXPECT_EQ(first->getRefCount(), 1);
        CountedRef<Counted> second = first;
        EXPECT_EQ(first->getRefCount(), 2);
        const CountedRef<Counted> copy = CountedRef<Counted>::make(*second);
        EXPECT_EQ(copy->getRefCount(), 1);
        first = nullptr;
        second = *&second;
        EXPECT_EQ(second->getRefCount(), 1);
        EXPECT_EQ(live, 2);

        Counted* const bare = second.detach();
        EXPECT_FALSE(second);
        second = CountedRef<Counted>::adopt(bare);
        EXPECT_EQ(live, 2);
    }
    EXPECT_EQ(live, 0);
    EXPECT_EQ(BytesInUse(), before);
}

}
