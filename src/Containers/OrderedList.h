// A list of named values in an order of its own, as people see and edit it in menus and dialogs. Names are
// interned. A name may stand there more than once; the first one is found.
#pragma once

#include "Containers/NArray.h"
#include "Containers/NMap.h"
#include "Foundation/InternedStrings.h"

#include <string>

template <class Value>
class sOrderedList
{
public:
    struct Entry
    {
        char const* name;
        Value value;
        bool isExplicit = false; // set by someone: only such entries are written
    };

    // So many entries from the first on are built in: they stay as they are.
    int protectedCount = 0;

    int getSize() const { return entries.getSize(); }
    bool isEmpty() const { return entries.isEmpty(); }
    Entry const& operator[](int index) const { return entries[index]; }
    Entry const* begin() const { return entries.begin(); }
    Entry const* end() const { return entries.end(); }

    // -1 when there is none.
    int find(std::string_view name) const
    {
        char const* const interned = FindInternedCString(name);
        if (!interned)
            return -1;
        if (getSize() > longestSearched)
            return indexedPlace(interned);
        for (int index = 0; index < getSize(); ++index)
            if (entries[index].name == interned)
                return index;
        return -1;
    }
    Value const* valueOf(std::string_view name) const
    {
        const int index = find(name);
        return index < 0 ? nullptr : &entries[index].value;
    }

    // At the end.
    int add(std::string_view name, Value value, bool isExplicit = false)
    {
        entries.add({InternCString(name), std::move(value), isExplicit});
        if (!places.isEmpty())
            places.put(entries.last()->name, getSize() - 1, false);
        return getSize() - 1;
    }
    // In place of the value that the name has, else at the end. The place.
    int set(std::string_view name, Value value)
    {
        const int index = find(name);
        if (index < 0)
            return add(name, std::move(value), true);
        entries[index].value = std::move(value);
        entries[index].isExplicit = true;
        return index;
    }
    // What a dialog made of an entry.
    void replace(int index, std::string_view name, Value value)
    {
        entries.set(index, {InternCString(name), std::move(value), entries[index].isExplicit});
        places.removeAll();
    }
    void setExplicit(int index, bool isExplicit) { entries[index].isExplicit = isExplicit; }

    void remove(int index)
    {
        entries.removeIndex(index);
        places.removeAll();
    }
    void removeAll()
    {
        entries.removeAll();
        places.removeAll();
    }

    // `isBefore` (entry, entry); equal ones keep their order.
    template <class Order>
    void sort(Order isBefore)
    {
        std::stable_sort(entries.begin(), entries.end(), isBefore);
        places.removeAll();
    }

    // The name with the first number from 1 on that no entry has.
    std::string uniqueName(std::string const& name) const
    {
        int number = 1;
        while (find(name + std::to_string(number)) >= 0)
            ++number;
        return name + std::to_string(number);
    }

private:
    static constexpr int longestSearched = 20;

    int indexedPlace(char const* name) const
    {
        if (places.isEmpty())
            for (int index = 0; index < getSize(); ++index)
                places.put(entries[index].name, index, false);
        return places.get(name);
    }

    NArray<Entry> entries;
    mutable NMap<void const*, int> places{-1}; // of long lists, made when one is searched
};
