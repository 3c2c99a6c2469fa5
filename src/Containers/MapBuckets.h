// What the hash map does without knowing keys and values: buckets of entries, chosen by the lower bits of the
// hash.
#pragma once

#include "Foundation/Memory.h"

#include <cstdint>
#include <utility>

struct MapLink
{
    MapLink* older = nullptr; // the next of its bucket, or of the free entries
    std::uint32_t hash = 0;   // 0 where there is no entry
};

class MapBuckets
{
public:
    // Growing leaves at least entries x growth buckets; it comes when there are more than buckets x load
    // entries.
    MapBuckets(int firstCount, float growth, float load) : firstCount(firstCount)
    {
        setGrowthFactor(growth);
        setLoadFactor(load);
    }
    MapBuckets(MapBuckets const&) = delete;
    MapBuckets& operator=(MapBuckets const&) = delete;
    ~MapBuckets()
    {
        if (count() > 0)
            ReleaseBlock(buckets, count() * sizeof(MapLink*));
    }
    void swap(MapBuckets& other) noexcept;

    // The newest entry of the bucket.
    MapLink*& newest(std::uint32_t hash) const { return buckets[hash & mask]; }

    void link(MapLink& entry) { entry.older = std::exchange(newest(entry.hash), &entry); }
    void unlink(MapLink& entry)
    {
        MapLink** link = &newest(entry.hash);
        while (*link != &entry)
            link = &(*link)->older;
        *link = entry.older;
    }
    void clear();

    void makeRoom(int entries)
    {
        if (entries > room) [[unlikely]]
            rehash(entries);
    }
    void rehash(int entries);

    float getGrowthFactor() const { return growth; }
    float getLoadFactor() const { return load; }
    void setGrowthFactor(float factor) { growth = factor > 1 ? factor : 2.0f; }
    void setLoadFactor(float factor) { load = factor > 0 && factor < 1 ? factor : 0.66f; }

private:
    void linkOldestFirst(MapLink* newestEntry);

    std::size_t count() const { return buckets == &noBucket ? 0 : std::size_t(mask) + 1; }

    // Serves every map without entries; nothing is ever linked there.
    static inline MapLink* noBucket = nullptr;

    MapLink** buckets = &noBucket;
    std::uint32_t mask = 0;
    int room = 0; // entries before the next growth
    int firstCount;
    float growth, load;
};
