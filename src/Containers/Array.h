// The growable array: elements side by side in one block. The first choice for every list.
//
//     Array<Point> points;                             values
//     Array<Kernel*, OwningPolicy<Kernel*>> kernels;      objects that the array owns
//     InlineArray<10, int> breaks;                      no memory of its own up to 10 elements
//
// Walk it with range-for or as a std::span; operator[] tests its index. An element's address is good until
// the next operation that may grow, shrink or shift the array.
#pragma once

#include "Containers/RandomAccessCollection.h"

#include <limits>
#include <span>

// Resizes a block of elements that move as bytes, for every type alike. A block inside its array stays there.
void* ResizeElementBlock(void* block, bool isInside, std::size_t usedBytes, std::size_t oldBytes,
                         std::size_t newBytes);
// `capacity` doubled until it holds `needed` elements; just these when there was none.
int GrownCapacity(int capacity, int needed);

template <class T, class Policy = DefaultPolicy<T>>
class Array : public RandomAccessCollection<Array<T, Policy>, T, Policy>
{
    using Base = RandomAccessCollection<Array<T, Policy>, T, Policy>;
    friend Base;
    friend Collection<Array<T, Policy>, T, Policy>;

public:
    using Base::add;
    using typename Base::Element;
    using typename Base::Given;
    using value_type = T;

    Array() = default;
    explicit Array(int capacity)
    {
        if (capacity > 0)
            grow(capacity);
    }
    Array(std::initializer_list<T> source) { addCopies(source); }
    // A copy of n elements from start on, of all the rest when n is negative.
    Array(std::span<T const> source, int start, int n = -1)
    {
        source = source.subspan(std::min(std::size_t(std::max(start, 0)), source.size()));
        if (n < 0)
            addCopies(source);
        else if (std::size_t(n) <= source.size())
            addCopies(source.first(std::size_t(n)));
    }
    Array(Array const& other) requires(Policy::shares) : Base() { addCopies(other); }
    Array(Array&& other) noexcept { takeFrom(other); }
    ~Array()
    {
        static_assert(ElementPolicy<Policy, T>);
        this->removeAll();
        freeBlock();
    }
    Array& operator=(Array const& other) requires(Policy::shares)
    {
        if (this != &other) {
            Array copy(other);
            this->removeAll();
            takeFrom(copy);
        }
        return *this;
    }
    Array& operator=(Array&& other) noexcept
    {
        if (this != &other) {
            this->removeAll();
            takeFrom(other);
        }
        return *this;
    }

    int getSize() const { return int(size); }
    int getCapacity() const { return markedCapacity & std::numeric_limits<int>::max(); }
    Element* data() { return elements; }
    T const* data() const { return elements; }
    Element* begin() { return elements; }
    Element* end() { return elements + size; }
    T const* begin() const { return elements; }
    T const* end() const { return elements + size; }

    void add(Given element)
    {
        makeRoomForOne();
        append(StoreElement<T, Policy>(element));
    }
    // Takes over the reference that the caller holds.
    void push(typename Policy::Owned element)
    {
        makeRoomForOne();
        append(Policy::take(std::move(element)));
    }
    void push(typename Policy::Owned element, bool duplicatesAllowed)
    {
        push(std::move(element));
        if (!duplicatesAllowed && this->find(elements[size - 1]) < getSize() - 1)
            this->removeIndex(getSize() - 1);
    }
    // n copies.
    void append(T element, int n) requires(Policy::shares)
    {
        makeRoomFor(std::size_t(std::max(n, 0)));
        while (n-- > 0)
            append(Policy::store(element));
    }
    template <class Source>
    void addAll(Source&& source, bool forward = true)
    {
        if constexpr (Policy::shares && std::convertible_to<Source&, std::span<T const>>)
            if (forward && !holds(source))
                return addCopies(source);
        Base::addAll(source, forward);
    }
    void addAll(std::initializer_list<T> source, bool forward = true) { addAll<>(source, forward); }

    // Sorts the places first to last by the policy's order; equal elements keep theirs. (0, -1) is
    // everything.
    void sort(int first = 0, int last = -1)
    {
        const int end = first == 0 && last == -1 ? getSize() : std::min(last, getSize() - 1) + 1;
        first = std::max(first, 0);
        if (first < end)
            std::stable_sort(elements + first, elements + end,
                             [](T const& a, T const& b) { return Policy::compare(a, b) < 0; });
    }

    void ensureCapacity(int needed)
    {
        if (needed > getCapacity())
            grow(needed);
    }
    void grow(int needed)
    {
        if (const int grown = GrownCapacity(getCapacity(), needed); grown != getCapacity())
            resizeBlock(grown);
    }
    void trimCapacity()
    {
        if (const int trimmed = std::max(getSize(), 1); !isInside() && trimmed < getCapacity())
            resizeBlock(trimmed);
    }

protected:
    // A block that belongs to the object itself.
    struct InsideBlock
    {
        void* room;
        int capacity;
    };
    explicit Array(InsideBlock block)
        : elements(static_cast<T*>(block.room)),
          markedCapacity(block.capacity | std::numeric_limits<int>::min())
    {}

private:
    static constexpr bool movesAsBytes = std::is_trivially_copyable_v<T>;

    T* places() { return elements; }
    void append(T&& element) { ::new (elements + size++) T(std::move(element)); }
    void appendNew(int n)
    {
        std::uninitialized_value_construct_n(elements + size, n);
        size += unsigned(n);
    }
    void cutOff(int newSize)
    {
        std::destroy(elements + newSize, elements + size);
        size = unsigned(newSize);
    }

    template <class Source>
    bool holds(Source const& source) const
    {
        if constexpr (requires { std::data(source); }) {
            const auto address = [](void const* place) { return reinterpret_cast<std::uintptr_t>(place); };
            return address(std::data(source)) - address(elements) < size * sizeof(T);
        }
        return false;
    }

    void makeRoomForOne()
    {
        if (int(size) >= markedCapacity) [[unlikely]]
            makeRoomFor(1);
    }
    void makeRoomFor(std::size_t more)
    {
        if (more > std::size_t(std::numeric_limits<int>::max()) - size)
            throw std::bad_alloc();
        ensureCapacity(int(size + more));
    }
    void addCopies(std::span<T const> source)
    {
        makeRoomFor(source.size());
        if constexpr (movesAsBytes && !Policy::owns) {
            if (!source.empty())
                std::memcpy(static_cast<void*>(elements + size), source.data(), source.size_bytes());
            size += unsigned(source.size());
        } else {
            for (T const& element : source)
                append(Policy::store(element));
        }
    }

    // This array is empty. Elements inside the other object can only move one by one.
    void takeFrom(Array& other)
    {
        if (other.isInside()) {
            ensureCapacity(other.getSize());
            for (T& element : std::span(other.elements, other.size))
                append(std::move(element));
            other.cutOff(0);
            return;
        }
        freeBlock();
        elements = std::exchange(other.elements, nullptr);
        size = std::exchange(other.size, 0);
        markedCapacity = std::exchange(other.markedCapacity, 0);
    }

    void resizeBlock(int newCapacity)
    {
        static_assert(alignof(T) <= BlockAlignment);
        const std::size_t newBytes = std::size_t(newCapacity) * sizeof(T);
        if constexpr (movesAsBytes) {
            elements = static_cast<T*>(ResizeElementBlock(elements, isInside(), size * sizeof(T),
                                                          getCapacity() * sizeof(T), newBytes));
        } else {
            T* const moved = static_cast<T*>(AllocateBlock(newBytes));
            std::uninitialized_move(elements, elements + size, moved);
            std::destroy(elements, elements + size);
            freeBlock();
            elements = moved;
        }
        markedCapacity = newCapacity;
    }
    void freeBlock()
    {
        if (!isInside())
            ReleaseBlock(elements, getCapacity() * sizeof(T));
    }

    bool isInside() const { return markedCapacity < 0; }

    T* elements = nullptr;
    int markedCapacity = 0; // with its highest bit set when the block lies inside the object
    unsigned size = 0;
};

// An array whose first N elements lie inside the object. It is passed wherever an Array& is asked for.
template <int N, class T, class Policy = DefaultPolicy<T>>
class InlineArray : public Array<T, Policy>
{
    using Base = Array<T, Policy>;

public:
    InlineArray() : Base(typename Base::InsideBlock{room, N}) {}
    InlineArray(std::initializer_list<T> source) : InlineArray() { this->addAll(source); }
    InlineArray(Base const& other) : InlineArray() { this->addAll(other); }
    InlineArray(Base&& other) : InlineArray() { Base::operator=(std::move(other)); }
    InlineArray(InlineArray const& other) : InlineArray(static_cast<Base const&>(other)) {}
    InlineArray(InlineArray&& other) : InlineArray(static_cast<Base&&>(other)) {}
    ~InlineArray() { this->removeAll(); }
    InlineArray& operator=(InlineArray const& other)
    {
        Base::operator=(other);
        return *this;
    }
    InlineArray& operator=(InlineArray&& other)
    {
        Base::operator=(std::move(other));
        return *this;
    }

private:
    alignas(T) std::byte room[N * sizeof(T)];
};
