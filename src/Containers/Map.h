// The hash map of the program: keys to values, each with a policy of its own. A key may have several entries,
// of which the newest is found first.
//
//     Map<int, Font*> fontsBySize;
//     fontsBySize.putOrReplace(12, font);
//     if (Font* found = fontsBySize.get(12)) ...
//     for (auto const& entry : fontsBySize) use(entry.key, entry.value);
//
// Entries never move: the address of one is good until it is removed. Walks go in the order in which entries
// were put, except that one may take the place of a removed one, and any entry may be removed meanwhile. As a
// collection a map is its keys.
#pragma once

#include "Containers/Collection.h"
#include "Containers/MapBuckets.h"
#include "Containers/WalkOperators.h"

// A key and its value. The value comes first where it fits into the gap behind the hash.
template <class K, class Value, bool isValueFirst = (alignof(Value) < alignof(K))>
class MapEntry : protected MapLink
{
public:
    union {
        K const key;
    };
    union {
        Value value;
    };

protected:
    MapEntry() {}
    ~MapEntry() {}
};
template <class K, class Value>
class MapEntry<K, Value, true> : protected MapLink
{
public:
    union {
        Value value;
    };
    union {
        K const key;
    };

protected:
    MapEntry() {}
    ~MapEntry() {}
};

template <class K, class V, class KeyPolicy = DefaultPolicy<K>, class ValuePolicy = DefaultPolicy<V>>
class Map : public Collection<Map<K, V, KeyPolicy, ValuePolicy>, K, ReadOnlyPolicy<KeyPolicy>>
{
    using Base = Collection<Map, K, ReadOnlyPolicy<KeyPolicy>>;
    friend Base;

public:
    using Base::removeAll;
    using GivenKey = GivenElement<K, KeyPolicy>;
    // A value that only the map can own stays with the caller when it is not put.
    using GivenValue = std::conditional_t<ValuePolicy::shares, V, typename ValuePolicy::Owned&&>;
    using Value = std::conditional_t<ValuePolicy::owns, V const, V>;

    class Node : public MapEntry<K, Value>
    {
        friend Map;
        Node() {}
        ~Node() {}
    };

private:
    // Entries are made in blocks, each twice as large as the one before.
    struct Block
    {
        Block* previous;
        Block* next;
        Node* filledEnd; // of the places used since the map was last empty
        std::size_t capacity;

        static std::size_t bytesFor(std::size_t capacity) { return sizeof(Block) + capacity * sizeof(Node); }
        Node* begin() { return reinterpret_cast<Node*>(this + 1); }
        Node* end() { return filledEnd; }
    };

    // A place in walking order, null past either end.
    class Place
    {
    public:
        Node* node = nullptr;

        Place() = default;
        Place(Block* block, Node* node) : node(node), block(block), end(block->end()) {}

        // The entry here may have been removed since.
        bool isFree() const { return node && node->hash == 0; }

        bool isBefore(Place const& other) const
        {
            return block == other.block ? node < other.node : block->capacity < other.block->capacity;
        }
        // The same place when entries may have been added since.
        Place renewed() const { return Place(block, node); }

        // To the next entry.
        void move(bool forward)
        {
            if (forward)
                moveForward();
            else
                moveBackward();
        }
        void moveForward()
        {
            do
                ++node;
            while ((node != end || enter(block->next, true)) && node->hash == 0);
        }
        void moveBackward()
        {
            do {
                if (node == block->begin() && !enter(block->previous, false))
                    return;
                --node;
            } while (node->hash == 0);
        }

    private:
        // Goes to the near end of the next block that was ever used.
        bool enter(Block* next, bool forward)
        {
            while (next && next->begin() == next->end())
                next = forward ? next->next : next->previous;
            *this = next ? Place(next, forward ? next->begin() : next->end()) : Place();
            return next != nullptr;
        }

        Block* block = nullptr;
        Node* end = nullptr;
    };

    // What a walk shows of an entry.
    static Node& entryOf(Node& node) { return node; }
    static Node const& readEntry(Node& node) { return node; }
    static K const& keyOf(Node& node) { return node.key; }
    static Value& valueOf(Node& node) { return node.value; }
    static V const& readValue(Node& node) { return node.value; }
    template <auto part>
    using Shown = std::remove_reference_t<decltype(part(std::declval<Node&>()))>;

public:
    // For range-for.
    template <auto part>
    class Position : public WalkOperators<Position<part>, Shown<part>>
    {
    public:
        Position() = default;
        Position(Map const* map, Place place) : map(map), place(place) {}

        Shown<part>& operator*() const { return part(*place.node); }
        friend bool operator==(Position const& a, Position const& b) { return a.place.node == b.place.node; }

    private:
        friend WalkOperators<Position, Shown<part>>;

        void moveForward() { place.moveForward(); }
        void moveBackward()
        {
            if (place.node)
                place.moveBackward();
            else
                place = map->lastPlace();
        }

        Map const* map = nullptr;
        Place place;
    };

    template <auto part>
    class View
    {
    public:
        explicit View(Map const& map) : map(&map) {}

        Position<part> begin() const { return {map, map->firstPlace()}; }
        Position<part> end() const { return {map, Place()}; }
        auto rbegin() const { return std::reverse_iterator(end()); }
        auto rend() const { return std::reverse_iterator(begin()); }

    private:
        Map const* map;
    };

    // For walks by hand. Any entry may be removed meanwhile.
    template <auto part>
    class HandWalk
    {
    public:
        HandWalk(Place place, bool forward) : place(place), forward(forward) {}

        bool hasMore()
        {
            if (place.isFree())
                place.move(forward);
            return place.node != nullptr;
        }
        Shown<part>& current() { return hasMore(), part(*place.node); }
        Shown<part>& next()
        {
            Shown<part>& element = current();
            place.move(forward);
            return element;
        }

    private:
        Place place;
        bool forward;
    };

    using Iterator = HandWalk<keyOf>;

    // The first buckets are made with the first entry, at least this many.
    Map() : Map(V()) {}
    explicit Map(V defaultValue, int buckets = 0, float growth = 2.1f, float load = 0.66f)
        : buckets(buckets, growth, load), defaultValue(std::move(defaultValue))
    {}
    Map(Map const& other) requires(KeyPolicy::shares&& ValuePolicy::shares)
        : Map(other.defaultValue, 0, other.getGrowthFactor(), other.getLoadFactor())
    {
        addAll(other);
    }
    Map(Map&& other) noexcept : Map() { swap(other); }
    ~Map()
    {
        static_assert(ElementPolicy<KeyPolicy, K> && ElementPolicy<ValuePolicy, V> &&
                      alignof(Node) <= BlockAlignment);
        removeAll();
        while (firstBlock) {
            Block* const block = std::exchange(firstBlock, firstBlock->next);
            ReleaseBlock(block, Block::bytesFor(block->capacity));
        }
    }
    Map& operator=(Map other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(Map& other) noexcept
    {
        buckets.swap(other.buckets);
        std::swap(firstBlock, other.firstBlock);
        std::swap(fillingBlock, other.fillingBlock);
        std::swap(freePlace, other.freePlace);
        std::swap(front, other.front);
        std::swap(size, other.size);
        std::swap(defaultValue, other.defaultValue);
    }

    int getSize() const { return size; }
    Position<entryOf> begin() { return {this, firstPlace()}; }
    Position<entryOf> end() { return {this, Place()}; }
    Position<readEntry> begin() const { return {this, firstPlace()}; }
    Position<readEntry> end() const { return {this, Place()}; }
    View<keyOf> keys() const { return View<keyOf>(*this); }
    View<valueOf> values() { return View<valueOf>(*this); }
    View<readValue> values() const { return View<readValue>(*this); }
    Iterator createIterator(bool forward = true) const
    {
        return {forward ? firstPlace() : lastPlace(), forward};
    }

    // Without duplicates, nothing happens when the key is there. The answer is the key's newest entry.
    Node* put(GivenKey key, GivenValue value, bool duplicatesAllowed)
    {
        const std::uint32_t hash = hashOf(key);
        if (!duplicatesAllowed)
            if (Node* const there = newestWithKey(buckets.newest(hash), hash, key))
                return there;
        return makeNode(hash, key, [&value] { return StoreElement<V, ValuePolicy>(value); });
    }
    // A new value for the newest entry of the key; false when there is none.
    bool replace(K const& key, GivenValue value)
    {
        Node* const node = findNode(key);
        if (node)
            replaceValue(*node, value);
        return node != nullptr;
    }
    void putOrReplace(GivenKey key, GivenValue value)
    {
        const std::uint32_t hash = hashOf(key);
        if (Node* const there = newestWithKey(buckets.newest(hash), hash, key))
            replaceValue(*there, value);
        else
            makeNode(hash, key, [&value] { return StoreElement<V, ValuePolicy>(value); });
    }

    // The value of the newest entry of the key, else the default value.
    V const& get(K const& key) const
    {
        Node* const node = findNode(key);
        return node ? node->value : defaultValue;
    }
    // The newest entry of the key, null when there is none.
    Node* findNode(K const& key) const
    {
        const std::uint32_t hash = hashOf(key);
        return newestWithKey(buckets.newest(hash), hash, key);
    }
    // The next older entry of the same key.
    Node* nextNodeWithKey(Node* node) const { return newestWithKey(node->older, node->hash, node->key); }
    // Walking order; null stands before the first and behind the last entry.
    Node* nextNode(Node* node) const { return neighbour(node, true); }

    bool contains(K const& key) const { return containsKey(key); }
    bool containsKey(K const& key) const { return findNode(key) != nullptr; }
    int countKey(K const& key) const
    {
        int count = 0;
        for (Node* node = findNode(key); node; node = nextNodeWithKey(node))
            ++count;
        return count;
    }

    // As a collection of keys, whose values are the default one.
    void add(GivenKey key, bool duplicatesAllowed = true)
    {
        const std::uint32_t hash = hashOf(key);
        if (duplicatesAllowed || !newestWithKey(buckets.newest(hash), hash, key))
            makeNode(hash, key, [this] { return defaultValue; });
    }
    // Of a map of the same kind, keys with their values.
    template <class Source>
    void addAll(Source&& source, bool forward = true)
    {
        if constexpr (std::same_as<std::remove_cvref_t<Source>, Map>) {
            if (&source == this)
                return addAll(Map(source), forward);
            bool hasDuplicates = false;
            for (Node* node = source.neighbour(nullptr, forward); node;
                 node = source.neighbour(node, forward)) {
                put(node->key, node->value, true);
                hasDuplicates |= nextNodeWithKey(node) != nullptr;
            }
            if (hasDuplicates && forward)
                orderDuplicatesAs(source);
        } else {
            Base::addAll(source, forward);
        }
    }
    void addAll(std::initializer_list<K> source, bool forward = true) { addAll<>(source, forward); }

    bool remove(K const& key) { return removeKey(key); }
    bool removeKey(K const& key)
    {
        Node* const node = findNode(key);
        removeNode(node);
        return node != nullptr;
    }
    bool removeAllOccurrences(K const& key) { return removeAllWithKey(key); }
    bool removeAllWithKey(K key)
    {
        const int before = size;
        for (Node *node = findNode(key), *older; node; node = older) {
            older = nextNodeWithKey(node);
            removeNode(node);
        }
        return size < before;
    }
    void removeNode(Node* node)
    {
        if (!node)
            return;
        buckets.unlink(*node);
        drop(*node);
        node->older = std::exchange(freePlace, node);
        --size;
    }
    void removeAll()
    {
        buckets.clear();
        for (Block* block = firstBlock; block; block = block->next) {
            for (Node& node : *block)
                if (node.hash != 0)
                    drop(node);
            block->filledEnd = block->begin();
        }
        fillingBlock = firstBlock;
        freePlace = nullptr;
        front = {};
        size = 0;
    }

    // Makes room for so many entries.
    void rehash(int entries) { buckets.rehash(entries); }
    float getGrowthFactor() const { return buckets.getGrowthFactor(); }
    float getLoadFactor() const { return buckets.getLoadFactor(); }

private:
    static std::uint32_t hashOf(K const& key) { return KeyPolicy::hash(key) | 1u << 31; }

    static Node* newestWithKey(MapLink* link, std::uint32_t hash, K const& key)
    {
        for (; link; link = link->older)
            if (Node* const node = static_cast<Node*>(link);
                node->hash == hash && KeyPolicy::equal(node->key, key))
                return node;
        return nullptr;
    }

    template <class MakeValue>
    Node* makeNode(std::uint32_t hash, GivenKey& key, MakeValue makeValue)
    {
        buckets.makeRoom(size + 1);
        Node* const node = takePlace();
        ::new (const_cast<K*>(&node->key)) K(StoreElement<K, KeyPolicy>(key));
        ::new (const_cast<V*>(&node->value)) V(makeValue());
        node->hash = hash;
        buckets.link(*node);
        ++size;
        return node;
    }
    Node* takePlace()
    {
        if (freePlace) {
            // Looking for the block costs more than all the rest where the map is beyond the caches.
            const bool mayStandInFront = front.node && front.node != firstBlock->begin();
            if (mayStandInFront)
                if (const Place place(blockOf(freePlace), freePlace); place.isBefore(front))
                    front = place;
            return std::exchange(freePlace, static_cast<Node*>(freePlace->older));
        }
        if (!fillingBlock || fillingBlock->end() == fillingBlock->begin() + fillingBlock->capacity)
            moveToNextBlock();
        return ::new (fillingBlock->filledEnd++) Node();
    }
    void moveToNextBlock()
    {
        if (fillingBlock && fillingBlock->next) {
            fillingBlock = fillingBlock->next;
            return;
        }
        const std::size_t capacity = fillingBlock ? fillingBlock->capacity * 2 : 16;
        Block* const block = static_cast<Block*>(AllocateBlock(Block::bytesFor(capacity)));
        ::new (block) Block{fillingBlock, nullptr, block->begin(), capacity};
        (fillingBlock ? fillingBlock->next : firstBlock) = block;
        fillingBlock = block;
    }

    void replaceValue(Node& node, std::remove_reference_t<GivenValue>& value)
    {
        V stored = StoreElement<V, ValuePolicy>(value);
        V& place = const_cast<V&>(node.value);
        ValuePolicy::release(place);
        place = std::move(stored);
    }
    // The entry's place is free afterwards, but in no list yet.
    static void drop(Node& node)
    {
        K& key = const_cast<K&>(node.key);
        V& value = const_cast<V&>(node.value);
        KeyPolicy::release(key);
        ValuePolicy::release(value);
        std::destroy_at(&key);
        std::destroy_at(&value);
        node.hash = 0;
    }

    // An entry that took the place of a removed one may be newer than what is walked after it.
    void orderDuplicatesAs(Map const& source)
    {
        for (Node* oldest = source.nextNode(nullptr); oldest; oldest = source.nextNode(oldest)) {
            if (nextNodeWithKey(oldest))
                continue;
            Node* ours = findNode(oldest->key);
            for (Node* theirs = source.findNode(oldest->key); theirs; theirs = nextNodeWithKey(theirs)) {
                V value = theirs->value;
                replaceValue(*ours, value);
                ours = nextNodeWithKey(ours);
            }
        }
    }

    Place firstPlace() const
    {
        if (size == 0)
            return {};
        if (front.node && front.node->hash != 0) [[likely]]
            return front.renewed();
        Place place = front.node ? front.renewed() : Place(firstBlock, firstBlock->begin());
        if (place.node->hash == 0)
            place.moveForward();
        return front = place;
    }
    Place lastPlace() const
    {
        if (size == 0)
            return {};
        Place place{fillingBlock, fillingBlock->end()};
        place.moveBackward();
        return place;
    }
    Node* neighbour(Node* node, bool forward) const
    {
        if (!node)
            return (forward ? firstPlace() : lastPlace()).node;
        Place place{blockOf(node), node};
        place.move(forward);
        return place.node;
    }
    // Most entries are in the last blocks.
    Block* blockOf(Node const* node) const
    {
        Block* block = fillingBlock;
        while (node < block->begin() || node >= block->begin() + block->capacity)
            block = block->previous;
        return block;
    }

    template <class Source>
    bool holds(Source const&) const
    {
        return false;
    }

    MapBuckets buckets;
    Block* firstBlock = nullptr;
    Block* fillingBlock = nullptr;
    Node* freePlace = nullptr;
    mutable Place front; // no entry stands before it
    int size = 0;
    V defaultValue;
};
