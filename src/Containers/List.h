// A doubly linked list, for registries whose members come and go while someone walks them: an event handler
// may close a window and with it any other member.
#pragma once

#include "Containers/Collection.h"
#include "Containers/WalkOperators.h"

template <class T, class Policy = DefaultPolicy<T>>
class List : public Collection<List<T, Policy>, T, Policy>
{
    using Base = Collection<List<T, Policy>, T, Policy>;
    friend Base;

public:
    using Base::add;
    using Base::removeAll;
    using typename Base::Element;
    using typename Base::Given;
    using value_type = T;

    struct Node
    {
        Element value;
        Node* previous;
        Node* next;
    };

    // For range-for, in loops that leave the list alone.
    template <class Value>
    class Position : public WalkOperators<Position<Value>, Value>
    {
    public:
        Position() = default;
        Position(List const* list, Node* node) : list(list), node(node) {}

        Value& operator*() const { return node->value; }
        friend bool operator==(Position const& a, Position const& b) { return a.node == b.node; }

    private:
        friend WalkOperators<Position, Value>;

        void moveForward() { node = node->next; }
        void moveBackward() { node = node ? node->previous : list->lastLink; }

        List const* list = nullptr;
        Node* node = nullptr;
    };

    // For loops during which members come and go. It is registered with its list while it lives: the list
    // moves it on when the node it stands on leaves, and members added behind it are visited.
    class Iterator
    {
    public:
        Iterator(List& list, bool forward)
            : list(&list), upcoming(forward ? list.firstLink : list.lastLink), forward(forward),
              other(list.iterators)
        {
            list.iterators = this;
        }
        ~Iterator()
        {
            if (!list)
                return;
            Iterator** link = &list->iterators;
            while (*link != this)
                link = &(*link)->other;
            *link = other;
        }
        Iterator(Iterator const&) = delete;
        Iterator& operator=(Iterator const&) = delete;

        bool hasMore() const { return upcoming != nullptr; }
        Element& current() const { return upcoming->value; }
        Element& next()
        {
            Element& element = current();
            step();
            return element;
        }

    private:
        friend List;

        void step() { upcoming = forward ? upcoming->next : upcoming->previous; }

        List* list;
        Node* upcoming;
        bool forward;
        Iterator* other;
    };

    List() = default;
    List(std::initializer_list<T> source) { this->addAll(source); }
    List(List const& other) requires(Policy::shares) : Base() { this->addAll(other); }
    ~List()
    {
        removeAll();
        for (Iterator* iterator = iterators; iterator; iterator = iterator->other)
            iterator->list = nullptr;
    }
    List& operator=(List const& other) requires(Policy::shares)
    {
        if (this != &other) {
            removeAll();
            this->addAll(other);
        }
        return *this;
    }

    int getSize() const { return size; }
    Node* firstNode() const { return firstLink; }
    Node* lastNode() const { return lastLink; }
    Position<Element> begin() { return {this, firstLink}; }
    Position<Element> end() { return {this, nullptr}; }
    Position<T const> begin() const { return {this, firstLink}; }
    Position<T const> end() const { return {this, nullptr}; }
    auto rbegin() { return std::reverse_iterator(end()); }
    auto rend() { return std::reverse_iterator(begin()); }
    auto rbegin() const { return std::reverse_iterator(end()); }
    auto rend() const { return std::reverse_iterator(begin()); }
    Iterator createIterator(bool forward = true) { return {*this, forward}; }

    void add(Given element) { append(std::move(element)); }
    void append(Given element) { insertBefore(nullptr, element); }
    void prepend(Given element) { insertBefore(firstLink, element); }

    // The source's elements keep the order asked for: prepending {x, y} to (a) gives (x, y, a).
    template <class Source>
    void appendAll(Source&& source, bool forward = true)
    {
        this->addAll(source, forward);
    }
    void appendAll(std::initializer_list<T> source, bool forward = true) { this->addAll(source, forward); }
    template <class Source>
    void prependAll(Source&& source, bool forward = true)
    {
        insertAllBefore(firstLink, source, forward);
    }
    void prependAll(std::initializer_list<T> source, bool forward = true) { prependAll<>(source, forward); }

    // In front of or behind the anchor: a node, or the first element that equals a value. False, and no
    // change, when there is no such place; in an empty list any anchor will do.
    bool insert(Given element, bool before, Node* anchor)
    {
        if (!anchor && size > 0)
            return false;
        insertBefore(placeAt(before, anchor), element);
        return true;
    }
    bool insert(Given element, bool before, T const& anchor)
    {
        return insert(std::move(element), before, findNode(anchor));
    }
    template <class Source>
    bool insertAll(Source&& source, bool before, Node* anchor)
    {
        if (!anchor && size > 0)
            return false;
        insertAllBefore(placeAt(before, anchor), source, true);
        return true;
    }
    template <class Source>
    bool insertAll(Source&& source, bool before, T const& anchor)
    {
        return insertAll(source, before, findNode(anchor));
    }

    bool remove(T const& wanted)
    {
        Node* const node = findNode(wanted);
        removeNode(node);
        return node != nullptr;
    }
    bool removeAllOccurrences(T wanted)
    {
        const int before = size;
        for (Node *node = firstLink, *next; node; node = next) {
            next = node->next;
            if (Policy::equal(node->value, wanted))
                removeNode(node);
        }
        return size < before;
    }
    void removeAll()
    {
        while (firstLink)
            removeNode(firstLink);
    }
    void removeNode(Node* node)
    {
        if (!node)
            return;
        for (Iterator* iterator = iterators; iterator; iterator = iterator->other)
            if (iterator->upcoming == node)
                iterator->step();
        Policy::release(const_cast<T&>(node->value));
        (node->previous ? node->previous->next : firstLink) = node->next;
        (node->next ? node->next->previous : lastLink) = node->previous;
        --size;
        std::destroy_at(node);
        ReleaseBlock(node, sizeof(Node));
    }

    // The first equal element from there on, itself included; null when there is none.
    Node* findNode(T const& wanted) const { return findNode(wanted, firstLink); }
    Node* findNode(T const& wanted, Node* start) const
    {
        Node* node = start;
        while (node && !Policy::equal(node->value, wanted))
            node = node->next;
        return node;
    }
    Node* findNodeBackward(T const& wanted) const { return findNodeBackward(wanted, lastLink); }
    Node* findNodeBackward(T const& wanted, Node* start) const
    {
        Node* node = start;
        while (node && !Policy::equal(node->value, wanted))
            node = node->previous;
        return node;
    }

private:
    Node* placeAt(bool before, Node* anchor) const { return before || !anchor ? anchor : anchor->next; }

    // In front of `next`, at the end when that is null.
    void insertBefore(Node* next, Given& element)
    {
        static_assert(ElementPolicy<Policy, T> && alignof(T) <= BlockAlignment);
        void* const block = AllocateBlock(sizeof(Node));
        Node* const previous = next ? next->previous : lastLink;
        Node* const node = ::new (block) Node{StoreElement<T, Policy>(element), previous, next};
        (previous ? previous->next : firstLink) = node;
        (next ? next->previous : lastLink) = node;
        ++size;
        for (Iterator* iterator = iterators; iterator; iterator = iterator->other)
            if (iterator->upcoming == (iterator->forward ? next : previous))
                iterator->upcoming = node;
    }

    template <class Source>
    void insertAllBefore(Node* next, Source&& source, bool forward)
    {
        this->withSafeSource(source, [this, next, forward](auto const& elements) {
            ForEachElement(elements, forward, [this, next](T const& element) {
                Given given = element;
                insertBefore(next, given);
            });
        });
    }

    template <class Source>
    bool holds(Source const& source) const
    {
        return static_cast<void const*>(&source) == this;
    }

    Node* firstLink = nullptr;
    Node* lastLink = nullptr;
    Iterator* iterators = nullptr;
    int size = 0;
};
