// Lists of names that many share and nobody changes: the tags of a cell, the words of an option. Equal lists
// are one object, so they are compared by address, as are the names in them.
#pragma once

#include "Containers/MapBuckets.h"
#include "Containers/NArray.h"

class ValueArray;
using ValueArrayRef = FERef<ValueArray const>;

class ValueArray : public FERefCountedObject, public MapLink
{
public:
    // The names are interned.
    static ValueArrayRef create(std::span<char const* const> names);
    static ValueArrayRef create(std::initializer_list<char const*> names) { return create(std::span(names)); }

    ~ValueArray() override;

    int getSize() const { return names.getSize(); }
    bool isEmpty() const { return names.isEmpty(); }
    char const* operator[](int index) const { return names[index]; }
    char const* const* begin() const { return names.begin(); }
    char const* const* end() const { return names.end(); }

    // The place of a name, -1 when it is not there.
    int find(char const* name) const { return names.find(name); }

    ValueArrayRef with(char const* name) const;
    // Without the first of that name.
    ValueArrayRef without(char const* name) const;
    ValueArrayRef joined(ValueArray const& other) const;

private:
    friend FERef<ValueArray>;
    explicit ValueArray(NArray<char const*> names) : names(std::move(names)) {}

    NArray<char const*> names;
};
