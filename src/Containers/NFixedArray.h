// A list to read that lies in someone else's block: an array of any kind, a constant table, a single record.
// It owns nothing and never grows; what it shows must outlive it.
#pragma once

#include "Containers/NRandomAccessCollection.h"

#include <span>

template <class T, class CB = DefaultCB<T>>
class NFixedArray : public NRandomAccessCollection<NFixedArray<T, CB>, T, ReadOnlyElements<CB>>
{
    using Base = NRandomAccessCollection<NFixedArray<T, CB>, T, ReadOnlyElements<CB>>;
    friend Base;

public:
    NFixedArray() = default;
    NFixedArray(T const* elements, int size) : elements(elements), size(std::max(size, 0)) {}
    NFixedArray(T const& element) : NFixedArray(&element, 1) {}
    NFixedArray(std::initializer_list<T> const& list) : NFixedArray(list.begin(), int(list.size())) {}
    NFixedArray(std::span<T const> block) : NFixedArray(block.data(), int(block.size())) {}
    template <std::convertible_to<std::span<T const>> Block>
    NFixedArray(Block const& block) : NFixedArray(std::span<T const>(block))
    {}

    int getSize() const { return size; }
    T const* data() const { return elements; }
    T const* begin() const { return elements; }
    T const* end() const { return elements + size; }

private:
    T const* places() const { return elements; }

    T const* elements = nullptr;
    int size = 0;
};
