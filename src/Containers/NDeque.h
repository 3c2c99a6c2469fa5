// A stack and a queue in one: constant time at both ends, and an index. The oldest element has index 0. Its
// elements lie in a ring, so growing never leaves a gap and queueing never moves anything.
#pragma once

#include "Containers/NRandomAccessCollection.h"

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
    RingIterator(T* ring, std::size_t mask, std::size_t place) : ring(ring), mask(mask), place(place) {}

    T& operator*() const { return ring[place & mask]; }
    T* operator->() const { return &**this; }
    T& operator[](difference_type n) const { return *(*this + n); }

    RingIterator& operator+=(difference_type n)
    {
        place += std::size_t(n);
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
        return difference_type(a.place - b.place);
    }
    friend bool operator==(RingIterator const& a, RingIterator const& b) { return a.place == b.place; }
    friend auto operator<=>(RingIterator const& a, RingIterator const& b) { return a - b <=> 0; }

private:
    T* ring = nullptr;
    std::size_t mask = 0;
    std::size_t place = 0; // counts on past the ring's end
};

template <class T, class CB = DefaultCB<T>>
class NDeque : public NRandomAccessCollection<NDeque<T, CB>, T, CB>
{
    using Base = NRandomAccessCollection<NDeque<T, CB>, T, CB>;
    friend Base;
    friend NCollection<NDeque<T, CB>, T, CB>;

public:
    using typename Base::Element;
    using typename Base::Given;
    using Owned = typename CB::Owned;
    using value_type = T;

    NDeque() = default;
    explicit NDeque(int capacity) { ensureCapacity(capacity); }
    NDeque(std::initializer_list<T> source) { this->addAll(source); }
    NDeque(NDeque const& other) requires(CB::shares) : Base() { this->addAll(other); }
    NDeque(NDeque&& other) noexcept { swap(other); }
    ~NDeque()
    {
        this->removeAll();
        FEFreeN(ring, std::size_t(capacity) * sizeof(T));
    }
    NDeque& operator=(NDeque other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(NDeque& other) noexcept
    {
        std::swap(ring, other.ring);
        std::swap(capacity, other.capacity);
        std::swap(firstPlace, other.firstPlace);
        std::swap(size, other.size);
    }

    int getSize() const { return size; }
    int getCapacity() const { return capacity; }
    RingIterator<Element> begin() { return {ring, mask(), firstPlace}; }
    RingIterator<Element> end() { return begin() + size; }
    RingIterator<T const> begin() const { return {ring, mask(), firstPlace}; }
    RingIterator<T const> end() const { return begin() + size; }

    void add(Given element, bool duplicatesAllowed = true)
    {
        if constexpr (CB::shares && EqualityPolicy<CB, T>)
            if (!duplicatesAllowed && this->contains(element))
                return;
        ensureCapacity(size + 1);
        append(StoreElement<T, CB>(element));
    }
    void push(Given element) { add(std::move(element)); }
    void enqueue(Given element) { add(std::move(element)); }

    // The newest element, which leaves with the reference or the object that the deque held.
    Owned pop()
    {
        if (!FEAssert(getSize() > 0))
            return Owned();
        Owned element = CB::give(places()[size - 1]);
        cutOff(size - 1);
        return element;
    }
    // The oldest element, likewise.
    Owned dequeue()
    {
        if (!FEAssert(getSize() > 0))
            return Owned();
        Owned element = CB::give(*places());
        std::destroy_at(&*places());
        firstPlace = (firstPlace + 1) & mask();
        --size;
        return element;
    }
    // The newest element, which stays.
    T const& peek() const
    {
        static const T none = T();
        return FEAssert(getSize() > 0) ? begin()[size - 1] : none;
    }

    void ensureCapacity(int needed)
    {
        if (needed > capacity) [[unlikely]]
            grow(needed);
    }

private:
    std::size_t mask() const { return std::size_t(capacity) - 1; }
    RingIterator<T> places() { return {ring, mask(), firstPlace}; }
    void append(T&& element)
    {
        ::new (ring + ((firstPlace + std::size_t(size)) & mask())) T(std::move(element));
        ++size;
    }
    void cutOff(int newSize)
    {
        std::destroy(places() + newSize, places() + size);
        size = newSize;
    }
    void checkIndex(int theIndex) const
    {
        if (FEAssert(theIndex < getSize()))
            FEAssert(theIndex >= 0);
    }
    template <class Source>
    bool holds(Source const& source) const
    {
        return static_cast<void const*>(&source) == this;
    }

    void grow(int needed)
    {
        static_assert(ElementPolicy<CB, T> && alignof(T) <= BlockAlignment);
        if (needed > 1 << 30)
            throw std::bad_alloc();
        const int grown = int(std::bit_ceil(unsigned(needed)));
        T* const moved = static_cast<T*>(FEAllocN(std::size_t(grown) * sizeof(T)));
        std::uninitialized_move(places(), places() + size, moved);
        std::destroy(places(), places() + size);
        FEFreeN(ring, std::size_t(capacity) * sizeof(T));
        ring = moved;
        capacity = grown;
        firstPlace = 0;
    }

    T* ring = nullptr;
    std::size_t firstPlace = 0;
    int capacity = 0;
    int size = 0;
};
