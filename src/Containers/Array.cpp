#include "Containers/Array.h"

void* ResizeElementBlock(void* block, bool isInside, std::size_t usedBytes, std::size_t oldBytes,
                         std::size_t newBytes)
{
    if (!isInside)
        return ResizeBlock(block, oldBytes, newBytes);
    void* const moved = AllocateBlock(newBytes);
    std::memcpy(moved, block, usedBytes);
    return moved;
}

int GrownCapacity(int capacity, int needed)
{
    constexpr int most = std::numeric_limits<int>::max();
    if (needed < 0)
        throw std::bad_alloc();
    if (capacity == 0)
        return needed;
    while (capacity < needed)
        capacity = capacity > most / 2 ? most : capacity * 2;
    return capacity;
}
