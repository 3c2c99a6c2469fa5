// Elements that a container owns, alone or with others.
#include "Containers/Array.h"
#include "Containers/Deque.h"
#include "Containers/List.h"
#include "Containers/Map.h"

#include <gtest/gtest.h>

namespace {

struct Object
{
    explicit Object(int& live) : live(live) { ++live; }
    ~Object() { --live; }

    int& live;
};
using OwnedObjects = OwningPolicy<Object*>;

TEST(Deleting, EveryObjectGoesOnce)
{
    int live = 0;
    const auto make = [&live] { return std::make_unique<Object>(live); };
    {
        Array<Object*, OwnedObjects> array;
        for (int i = 0; i < 5; ++i)
            array.add(make());
        array.insert(make(), 2);
        array.set(0, make());
        array.push(nullptr);
        EXPECT_EQ(live, 6);
        array.removeIndex(1);
        array.setSize(3);
        EXPECT_EQ(live, 3);
        const Array<Object*, OwnedObjects> moved = std::move(array);
        EXPECT_EQ(live, 3);

        Deque<Object*, OwnedObjects> deque;
        deque.enqueue(make());
        deque.enqueue(make());
        std::unique_ptr<Object> const oldest = deque.dequeue();
        EXPECT_EQ(live, 5);
        EXPECT_EQ((Deque<Object*, OwnedObjects>().pop()), nullptr);

        List<Object*, OwnedObjects> list;
        list.add(make());
        list.prepend(make());
        list.removeNode(list.lastNode());
        EXPECT_EQ(live, 6);

        Map<int, Object*, DefaultPolicy<int>, OwnedObjects> map;
        map.put(1, make(), true);
        map.put(1, make(), true);
        map.putOrReplace(1, make());
        EXPECT_TRUE(map.replace(1, make()));
        EXPECT_EQ(live, 8);
        auto refused = make();
        map.put(1, std::move(refused), false);
        EXPECT_NE(refused, nullptr);
        EXPECT_EQ(map.get(2), nullptr);
    }
    EXPECT_EQ(live, 0);
}

struct Shared : CountedObject
{};
using SharedObjects = CountingPolicy<Shared*>;

TEST(RefCounting, EachElementHoldsOneReference)
{
    const auto object = CountedRef<Shared>::make();
    {
        Array<Shared*, SharedObjects> array;
        array.add(object.get());
        array.push(object);
        array.add(object.get(), false);
        array.push(object, false);
        EXPECT_EQ(object->getRefCount(), 3);
        array.set(0, array[1]);
        array.insert(array[0], 1);
        Array<Shared*, SharedObjects> copy(array);
        copy.addAll(array);
        EXPECT_EQ(object->getRefCount(), 10);
        copy.removeAllOccurrences(copy[0]);
        EXPECT_EQ(object->getRefCount(), 4);

        Deque<Shared*, SharedObjects> deque;
        deque.push(object.get());
        CountedRef<Shared> const popped = deque.pop();
        EXPECT_EQ(object->getRefCount(), 5);

        Map<Shared*, Shared*, SharedObjects, SharedObjects> map;
        map.put(object.get(), object.get(), true);
        map.replace(object.get(), map.get(object.get()));
        EXPECT_EQ(object->getRefCount(), 7);
    }
    EXPECT_EQ(object->getRefCount(), 1);
}

// Owned elements are read-only where they stand, and what would own an object twice does not compile.
static_assert(std::is_same_v<decltype(Array<Object*, OwnedObjects>()[0]), Object* const&>);
static_assert(!std::is_copy_constructible_v<Array<Object*, OwnedObjects>>);
static_assert(std::is_copy_constructible_v<Array<Shared*, SharedObjects>>);

}
