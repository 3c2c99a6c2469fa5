// Elements that a container owns, alone or with others.
#include "Containers/NArray.h"
#include "Containers/NDeque.h"
#include "Containers/NList.h"
#include "Containers/NMap.h"

#include <gtest/gtest.h>

namespace {

struct Object
{
    explicit Object(int& live) : live(live) { ++live; }
    ~Object() { --live; }

    int& live;
};
using OwnedObjects = DeletingCB<Object*>;

TEST(Deleting, EveryObjectGoesOnce)
{
    int live = 0;
    const auto make = [&live] { return std::make_unique<Object>(live); };
    {
        NArray<Object*, OwnedObjects> array;
        for (int i = 0; i < 5; ++i)
            array.add(make());
        array.insert(make(), 2);
        array.set(0, make());
        array.push(nullptr);
        EXPECT_EQ(live, 6);
        array.removeIndex(1);
        array.setSize(3);
        EXPECT_EQ(live, 3);
        const NArray<Object*, OwnedObjects> moved = std::move(array);
        EXPECT_EQ(live, 3);

        NDeque<Object*, OwnedObjects> deque;
        deque.enqueue(make());
        deque.enqueue(make());
        std::unique_ptr<Object> const oldest = deque.dequeue();
        EXPECT_EQ(live, 5);
        EXPECT_EQ((NDeque<Object*, OwnedObjects>().pop()), nullptr);

        NList<Object*, OwnedObjects> list;
        list.add(make());
        list.prepend(make());
        list.removeNode(list.lastNode());
        EXPECT_EQ(live, 6);

        NMap<int, Object*, DefaultCB<int>, OwnedObjects> map;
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

struct Shared : FERefCountedObject
{};
using SharedObjects = RefCountingCB<Shared*>;

TEST(RefCounting, EachElementHoldsOneReference)
{
    const auto object = FERef<Shared>::make();
    {
        NArray<Shared*, SharedObjects> array;
        array.add(object.get());
        array.push(object);
        array.add(object.get(), false);
        array.push(object, false);
        EXPECT_EQ(object->getRefCount(), 3);
        array.set(0, array[1]);
        array.insert(array[0], 1);
        NArray<Shared*, SharedObjects> copy(array);
        copy.addAll(array);
        EXPECT_EQ(object->getRefCount(), 10);
        copy.removeAllOccurrences(copy[0]);
        EXPECT_EQ(object->getRefCount(), 4);

        NDeque<Shared*, SharedObjects> deque;
        deque.push(object.get());
        FERef<Shared> const popped = deque.pop();
        EXPECT_EQ(object->getRefCount(), 5);

        NMap<Shared*, Shared*, SharedObjects, SharedObjects> map;
        map.put(object.get(), object.get(), true);
        map.replace(object.get(), map.get(object.get()));
        EXPECT_EQ(object->getRefCount(), 7);
    }
    EXPECT_EQ(object->getRefCount(), 1);
}

// Owned elements are read-only where they stand, and what would own an object twice does not compile.
static_assert(std::is_same_v<decltype(NArray<Object*, OwnedObjects>()[0]), Object* const&>);
static_assert(!std::is_copy_constructible_v<NArray<Object*, OwnedObjects>>);
static_assert(std::is_copy_constructible_v<NArray<Shared*, SharedObjects>>);

}
