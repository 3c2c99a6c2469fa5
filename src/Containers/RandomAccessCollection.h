// What containers with an index add to Collection. Indices are forgiving: a place outside is clamped, a
// search that finds nothing answers -1.
#pragma once

#include "Containers/Collection.h"
#include "Foundation/Assertions.h"

#include <algorithm>
#include <tuple>

// Self also has ensureCapacity, and for its bases alone: places (), an iterator that may write every element;
// append (T&&), for which there is room; appendNew (n) with elements T(); and cutOff (n), which destroys what
// lies beyond the first n.
template <class Self, class T, class Policy>
class RandomAccessCollection : public Collection<Self, T, Policy>
{
public:
    using typename Collection<Self, T, Policy>::Element;
    using typename Collection<Self, T, Policy>::Given;
    using Collection<Self, T, Policy>::removeAll;
    using Collection<Self, T, Policy>::isEmpty;

    // Walks by index: elements added at the end meanwhile are visited, and removing the one just given skips
    // one when walking forward, none when walking backward.
    class Iterator
    {
    public:
        Iterator(Self& collection, bool forward)
            : collection(&collection), index(forward ? 0 : collection.getSize() - 1), step(forward ? 1 : -1)
        {}

        bool hasMore() const { return place() >= 0 && place() < collection->getSize(); }
        Element& current() const { return (*collection)[place()]; }
        Element& next()
        {
            Element& element = current();
            index = place() + step;
            return element;
        }

    private:
        // A walk backward goes on from the end when the list has become shorter than that.
        int place() const { return step < 0 ? std::min(index, collection->getSize() - 1) : index; }

        Self* collection;
        int index, step;
    };

    Iterator createIterator(bool forward = true) { return {self(), forward}; }
    auto rbegin() { return std::reverse_iterator(self().end()); }
    auto rend() { return std::reverse_iterator(self().begin()); }
    auto rbegin() const { return std::reverse_iterator(self().end()); }
    auto rend() const { return std::reverse_iterator(self().begin()); }

    // Where elements may be written, the index just past the end first adds one.
    Element& operator[](int index)
    {
        if (isInside(index)) [[likely]]
            return self().places()[index];
        return elementOutside(index);
    }
    T const& operator[](int index) const
    {
        if (isInside(index)) [[likely]]
            return self().begin()[index];
        return const_cast<RandomAccessCollection*>(this)->clampedElement(index);
    }

    // Puts an element in the place of another; at the size it appends.
    void set(int index, Given element)
    {
        if (index == self().getSize())
            return self().add(std::move(element));
        self().checkIndex(index);
        if (isEmpty())
            return;
        T& place = self().places()[clamped(index)];
        T stored = StoreElement<T, Policy>(element);
        Policy::release(place);
        place = std::move(stored);
    }

    void setSize(int size)
    {
        size = std::max(size, 0);
        releaseFrom(size);
        self().ensureCapacity(size);
        self().appendNew(size - self().getSize());
    }

    void insert(Given element, int index)
    {
        self().add(std::move(element));
        moveLastTo(index, 1);
    }
    template <class Source>
    void insertAll(Source&& source, int index, bool forward = true)
    {
        const int before = self().getSize();
        self().addAll(source, forward);
        moveLastTo(index, self().getSize() - before);
    }
    void insertAll(std::initializer_list<T> source, int index, bool forward = true)
    {
        insertAll<>(source, index, forward);
    }

    // The index of the first equal element from start on, -1 when there is none.
    int find(T const& wanted, int start = 0) const
    {
        if (start != 0 && !isInside(start))
            return -1;
        const auto first = self().begin(), end = self().end();
        const auto found = std::find_if(first + start, end, equalTo(wanted));
        return found == end ? -1 : int(found - first);
    }
    bool contains(T const& wanted) const
    {
        const auto end = self().end();
        return std::find_if(self().begin(), end, equalTo(wanted)) != end;
    }

    bool remove(T const& wanted)
    {
        const int index = find(wanted);
        return index >= 0 && removeIndex(index);
    }
    bool removeAllOccurrences(T wanted)
    {
        const auto places = self().places();
        const int size = self().getSize();
        int kept = 0;
        for (int index = 0; index < size; ++index) {
            if (Policy::equal(places[index], wanted))
                Policy::release(places[index]);
            else if (kept++ != index)
                places[kept - 1] = std::move(places[index]);
        }
        self().cutOff(kept);
        return kept < size;
    }

    bool removeIndex(int theIndex)
    {
        if (!isRemovable(theIndex))
            return false;
        const auto place = self().places() + theIndex;
        Policy::release(*place);
        std::move(place + 1, self().places() + self().getSize(), place);
        self().cutOff(self().getSize() - 1);
        return true;
    }
    void removeAll() { releaseFrom(0); }

protected:
    using Collection<Self, T, Policy>::self;

    bool isInside(int index) const { return unsigned(index) < unsigned(self().getSize()); }

    // Reports what is wrong with an index, before it is clamped.
    void checkIndex(int) const
    {
        if (isEmpty())
            AssertionFailed("getSize() > 0");
    }

    void releaseFrom(int size)
    {
        if constexpr (Policy::owns)
            for (int index = size; index < self().getSize(); ++index)
                Policy::release(self().places()[index]);
        if (size < self().getSize())
            self().cutOff(size);
    }

private:
    static auto equalTo(T const& wanted)
    {
        // Searches for small values keep them in a register.
        using Wanted = std::conditional_t<std::is_scalar_v<T>, T, T const&>;
        return [wanted = std::tuple<Wanted>(wanted)](T const& element) {
            return Policy::equal(element, std::get<0>(wanted));
        };
    }

    int clamped(int index) const { return std::clamp(index, 0, self().getSize() - 1); }

    bool isRemovable(int theIndex) const
    {
        return isInside(theIndex) || AssertionFailed("theIndex < getSize() && theIndex >= 0");
    }

    [[gnu::cold, gnu::noinline]] Element& elementOutside(int index)
    {
        if constexpr (!Policy::owns) {
            if (index == self().getSize()) {
                self().ensureCapacity(index + 1);
                self().append(T());
                return self().places()[index];
            }
        }
        return clampedElement(index);
    }

    [[gnu::cold, gnu::noinline]] Element& clampedElement(int index)
    {
        self().checkIndex(index);
        if (!isEmpty())
            return self().places()[clamped(index)];
        static T spare;
        return spare = T();
    }

    // Brings the last elements to an index.
    void moveLastTo(int index, int count)
    {
        const auto end = self().places() + self().getSize();
        const auto place = self().places() + std::clamp(index, 0, self().getSize() - count);
        if (count != 1) {
            std::rotate(place, end - count, end);
            return;
        }
        T last = std::move(end[-1]);
        std::move_backward(place, end - 1, end);
        *place = std::move(last);
    }
};
