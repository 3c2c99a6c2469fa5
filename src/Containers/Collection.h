// What every container can do, written once over its elements.
//
// A source is anything to walk whose elements fit: a container of any kind, a span, a braced list, what is
// left of an Iterator. Of a map it is the keys. A source, and an element given to a call, may live in the
// container itself.
#pragma once

#include "Containers/ElementPolicy.h"

#include <initializer_list>
#include <iterator>

template <class T, class Policy>
class Array;

template <class Source>
concept HandWalkedSource = requires(Source& source)
{
    source.hasMore();
    source.next();
};

// What to walk for the elements of a container: itself, or the keys of a map.
template <class Source>
decltype(auto) ElementsOf(Source& source)
{
    if constexpr (requires { source.keys(); })
        return source.keys();
    else
        return (source);
}

// Calls function (element) for each element, from the last to the first when not forward.
template <class Source, class Function>
void ForEachElement(Source const& source, bool forward, Function function)
{
    auto const& elements = ElementsOf(source);
    if (forward) {
        for (auto const& element : elements)
            function(element);
    } else {
        for (auto place = std::end(elements), first = std::begin(elements); place != first;)
            function(*--place);
    }
}

// Self is the container. It has begin, end, createIterator, getSize, add, remove and removeAll (), and for
// this base alone: holds (source), whether the source lies in the container itself.
template <class Self, class T, class Policy>
class Collection
{
public:
    using Element = std::conditional_t<Policy::owns, T const, T>;
    using Given = GivenElement<T, Policy>;

    bool isEmpty() const { return self().getSize() == 0; }

    bool contains(T const& wanted) const
    {
        for (T const& element : ElementsOf(self()))
            if (Policy::equal(element, wanted))
                return true;
        return false;
    }

    // Without duplicates, an element that equals one already there is left out.
    void add(Given element, bool duplicatesAllowed) requires(Policy::shares&& EqualityPolicy<Policy, T>)
    {
        if (duplicatesAllowed || !self().contains(element))
            self().add(std::move(element));
    }

    // The element at either end, null when there is none.
    Element* first() { return isEmpty() ? nullptr : &*ElementsOf(self()).begin(); }
    Element* last() { return isEmpty() ? nullptr : &*std::prev(ElementsOf(self()).end()); }
    T const* first() const { return isEmpty() ? nullptr : &*ElementsOf(self()).begin(); }
    T const* last() const { return isEmpty() ? nullptr : &*std::prev(ElementsOf(self()).end()); }

    template <class Source>
    void addAll(Source&& source, bool forward = true)
    {
        withSafeSource(source, [this, forward](auto const& elements) {
            ForEachElement(elements, forward, [this](auto const& element) { self().add(element); });
        });
    }
    void addAll(std::initializer_list<T> source, bool forward = true) { addAll<>(source, forward); }

    // Removes one equal element for each of the source's.
    template <class Source>
    void removeAll(Source&& source)
    {
        withSafeSource(source, [this](auto const& elements) {
            ForEachElement(elements, true, [this](auto const& element) { self().remove(element); });
        });
    }
    void removeAll(std::initializer_list<T> source) { removeAll<>(source); }

    // Whether the other container, of whatever kind, has equal elements in the same order.
    template <class Other>
    bool isEqual(Other const& other) const
    {
        if (self().getSize() != other.getSize())
            return false;
        auto place = ElementsOf(self()).begin();
        for (auto const& element : ElementsOf(other)) {
            if (!Policy::equal(*place, element))
                return false;
            ++place;
        }
        return true;
    }
    friend bool operator==(Self const& a, Self const& b) requires EqualityPolicy<Policy, T>
    {
        return a.isEqual(b);
    }

    // Calls function (container, element) until one call answers false; false when one did.
    template <class Function>
    bool apply(Function function, bool forward = true)
    {
        for (auto iterator = self().createIterator(forward); iterator.hasMore();)
            if (!function(self(), iterator.next()))
                return false;
        return true;
    }

protected:
    Collection() = default;
    ~Collection() = default;

    Self& self() { return static_cast<Self&>(*this); }
    Self const& self() const { return static_cast<Self const&>(*this); }

    // Calls function with the source, or with a copy of its elements when changing this container would
    // change it.
    template <class Source, class Function>
    void withSafeSource(Source& source, Function function)
    {
        Array<T, ElementDefaults<T>> copy;
        if constexpr (HandWalkedSource<Source>) {
            while (source.hasMore())
                copy.add(source.next());
        } else if (self().holds(source)) {
            ForEachElement(source, true, [&copy](auto const& element) { copy.add(element); });
        } else {
            function(source);
            return;
        }
        function(copy);
    }
};
