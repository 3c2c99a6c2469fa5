// A stack and a queue in one: constant time at both ends, and an index. The oldest element has index 0. Its
// elements lie in a ring, so growing never leaves a gap and queueing never moves anything.
#pragma once

#include "Containers/RandomAccessCollection.h"

#include <bit>
#include <compare>

// Walks the places of a ring, which number a power of two.
template <class T>
class RingIterator
{
public:
    using iterator_category = std::random_access_iterator_tag;
    using value_type = std::remove_const_t<T>;
    using difference_type = std::ptrdiff_t;
    using pointer = T*;
    using reference = T&;

    RingIterator() = default;
    RingIterator(T* ring, std::uint32_t mask, std::uint32_t place) : ring(ring), mask(mask), place(place) {}

    T& operator*() const { return ring[place & mask]; }
    T* operator->() const { return &**this; }
    T& operator[](difference_type n) const { return *(*this + n); }

    RingIterator& operator+=(difference_type n)
    {
        place += std::uint32_t(n);
        return *this;
    }
    RingIterator& operator-=(difference_type n) { return *this += -n; }
    RingIterator& operator++() { return *this += 1; }
    RingIterator& operator--() { return *this += -1; }
    RingIterator operator++(int) { return std::exchange(*this, *this + 1); }
    RingIterator operator--(int) { return std::exchange(*this, *this - 1); }

    friend RingIterator operator+(RingIterator iterator, difference_type n) { return iterator += n; }
    friend RingIterator operator+(difference_type n, RingIterator iterator) { return iterator += n; }
    friend RingIterator operator-(RingIterator iterator, difference_type n) { return iterator -= n; }
    friend difference_type operator-(RingIterator const& a, RingIterator const& b)
    {
        return std::int32_t(a.place - b.place);
    }
    friend bool operator==(RingIterator const& a, RingIterator const& b) { return a.place == b.place; }
    friend auto operator<=>(RingIterator const& a, RingIterator const& b) { return a - b <=> 0; }

private:
    T* ring = nullptr;
    std::uint32_t mask = 0;
    std::uint32_t place = 0; // counts on past the ring's end
};

template <class T, class Policy = DefaultPolicy<T>>
class Deque : public RandomAccessCollection<Deque<T, Policy>, T, Policy>
{
    using Base = RandomAccessCollection<Deque<T, Policy>, T, Policy>;
    friend Base;
    friend Collection<Deque<T, Policy>, T, Policy>;

public:
    using Base::add;
    using typename Base::Element;
    using typename Base::Given;
    using Owned = typename Policy::Owned;
    using value_type = T;

    Deque() = default;
    explicit Deque(int capacity) { ensureCapacity(capacity); }
    Deque(std::initializer_list<T> source) { this->addAll(source); }
    Deque(Deque const& other) requires(Policy::shares) : Base() { this->addAll(other); }
    Deque(Deque&& other) noexcept { swap(other); }
    ~Deque()
    {
        this->removeAll();
        ReleaseBlock(ring, std::size_t(getCapacity()) * sizeof(T));
    }
    Deque& operator=(Deque other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(Deque& other) noexcept
    {
        std::swap(ring, other.ring);
        std::swap(mask, other.mask);
        std::swap(endPlace, other.endPlace);
        std::swap(fullPlace, other.fullPlace);
    }

    int getSize() const { return int(endPlace - firstPlace()); }
    int getCapacity() const { return int(mask + 1); }
    RingIterator<Element> begin() { return {ring, mask, firstPlace()}; }
    RingIterator<Element> end() { return {ring, mask, endPlace}; }
    RingIterator<T const> begin() const { return {ring, mask, firstPlace()}; }
    RingIterator<T const> end() const { return {ring, mask, endPlace}; }

    void add(Given element)
    {
        if (endPlace == fullPlace) [[unlikely]]
            grow(getCapacity() + 1);
        append(StoreElement<T, Policy>(element));
    }
    void push(Given element) { add(std::move(element)); }
    void enqueue(Given element) { add(std::move(element)); }

    // The newest element, which leaves with the reference or the object that the deque held.
    Owned pop()
    {
        if (!CheckThat(getSize() > 0))
            return Owned();
        Owned element = Policy::give(ring[(endPlace - 1) & mask]);
        cutOff(getSize() - 1);
        return element;
    }
    // The oldest element, likewise.
    Owned dequeue()
    {
        if (!CheckThat(getSize() > 0))
            return Owned();
        T& place = ring[fullPlace & mask];
        Owned element = Policy::give(place);
        std::destroy_at(&place);
        ++fullPlace;
        return element;
    }
    // The newest element, which stays.
    T const& peek() const
    {
        static const T none = T();
        return CheckThat(getSize() > 0) ? ring[(endPlace - 1) & mask] : none;
    }

    void ensureCapacity(int needed)
    {
        if (needed > getCapacity())
            grow(needed);
    }

private:
    std::uint32_t firstPlace() const { return fullPlace - mask - 1; }
    RingIterator<T> places() { return {ring, mask, firstPlace()}; }
    void append(T&& element) { ::new (ring + (endPlace++ & mask)) T(std::move(element)); }
    void appendNew(int n)
    {
        while (n-- > 0)
            append(T());
    }
    void cutOff(int newSize)
    {
        std::destroy(places() + newSize, places() + getSize());
        endPlace = firstPlace() + std::uint32_t(newSize);
    }
    void checkIndex(int theIndex) const
    {
        if (CheckThat(theIndex < getSize()))
            CheckThat(theIndex >= 0);
    }
    template <class Source>
    bool holds(Source const& source) const
    {
        return static_cast<void const*>(&source) == this;
    }

    void grow(int needed)
    {
        static_assert(ElementPolicy<Policy, T> && alignof(T) <= BlockAlignment);
        if (needed > 1 << 30)
            throw std::bad_alloc();
        const std::uint32_t newCapacity = std::bit_ceil(std::uint32_t(std::max(needed, 8)));
        const std::size_t oldBytes = std::size_t(getCapacity()) * sizeof(T),
                          newBytes = newCapacity * sizeof(T);
        const std::uint32_t first = firstPlace() & mask, size = std::uint32_t(getSize());
        if constexpr (std::is_trivially_copyable_v<T>) {
            // What stood at the ring's beginning, behind the rest, moves on to stand behind it again.
            const std::uint32_t capacity = mask + 1,
                                wrapped = first + size - std::min(first + size, capacity);
            ring = static_cast<T*>(ResizeBlock(ring, oldBytes, newBytes));
            std::copy_n(ring, wrapped, ring + capacity);
        } else {
            T* const moved = static_cast<T*>(AllocateBlock(newBytes));
            std::uninitialized_move(places(), places() + size, moved + first);
            std::destroy(places(), places() + size);
            ReleaseBlock(ring, oldBytes);
            ring = moved;
        }
        mask = newCapacity - 1;
        endPlace = first + size;
        fullPlace = first + newCapacity;
    }

    T* ring = nullptr;
    // Places count on past the ring's end. The next element comes to endPlace, unless that is the full one,
    // where the oldest element stands.
    std::uint32_t endPlace = 0;
    std::uint32_t mask = ~0u; // the capacity less one
    std::uint32_t fullPlace = 0;
};
