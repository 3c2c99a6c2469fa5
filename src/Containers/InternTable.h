// The tables that make equal objects one. What stands in one derives from MapLink; the table holds no
// reference to it.
#pragma once

#include "Containers/MapBuckets.h"

template <class T>
class InternTable
{
public:
    // The object with that hash for which `isSame` says yes, or null.
    template <class Same>
    T* find(std::uint32_t hash, Same isSame) const
    {
        for (MapLink* entry = buckets.newest(hash); entry; entry = entry->older)
            if (entry->hash == hash && isSame(static_cast<T const&>(*entry)))
                return static_cast<T*>(entry);
        return nullptr;
    }
    void add(T& object, std::uint32_t hash)
    {
        buckets.makeRoom(++count);
        object.hash = hash;
        buckets.link(object);
    }
    void remove(T& object)
    {
        buckets.unlink(object);
        --count;
    }
    int getSize() const { return count; }
    template <class Visit>
    void forEach(Visit visit) const
    {
        std::uint32_t bucket = 0;
        do {
            for (MapLink const* entry = buckets.newest(bucket); entry; entry = entry->older)
                visit(static_cast<T const&>(*entry));
        } while (&buckets.newest(++bucket) != &buckets.newest(0)); // behind the last comes the first again
    }

private:
    MapBuckets buckets{64, 2.1f, 0.66f};
    int count = 0;
};
