#include "Containers/MapBuckets.h"

#include "Foundation/Memory.h"

#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

void MapBuckets::swap(MapBuckets& other) noexcept
{
    std::swap(buckets, other.buckets);
    std::swap(mask, other.mask);
    std::swap(room, other.room);
    std::swap(firstCount, other.firstCount);
    std::swap(growth, other.growth);
    std::swap(load, other.load);
}

void MapBuckets::clear()
{
    std::memset(buckets, 0, count() * sizeof(MapLink*));
}

void MapBuckets::rehash(int entries)
{
    constexpr double fewest = 16, most = 0x1p31;
    const double wanted = std::max({double(entries) * growth, entries / double(load), double(firstCount)});
    const std::size_t newCount = std::bit_ceil(std::size_t(std::ceil(std::clamp(wanted, fewest, most))));
    const std::size_t oldCount = count();
    if (newCount <= oldCount)
        return;

    MapLink** const newBuckets = static_cast<MapLink**>(AllocateBlock(newCount * sizeof(MapLink*)));
    std::memset(newBuckets, 0, newCount * sizeof(MapLink*));
    MapLink** const oldBuckets = std::exchange(buckets, newBuckets);
    mask = std::uint32_t(newCount - 1);
    room = newCount == std::size_t(most) ? std::numeric_limits<int>::max() : int(double(newCount) * load);

    for (std::size_t i = 0; i < oldCount; ++i)
        linkOldestFirst(oldBuckets[i]);
    if (oldCount > 0)
        ReleaseBlock(oldBuckets, oldCount * sizeof(MapLink*));
}

// So the newest of equal keys stays in front.
void MapBuckets::linkOldestFirst(MapLink* newestEntry)
{
    MapLink* oldest = nullptr;
    while (newestEntry) {
        MapLink* const entry = std::exchange(newestEntry, newestEntry->older);
        entry->older = std::exchange(oldest, entry);
    }
    while (oldest) {
        MapLink* const entry = std::exchange(oldest, oldest->older);
        link(*entry);
    }
}
