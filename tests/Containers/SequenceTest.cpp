// What is particular to arrays, the deque and the list.
#include "Containers/Array.h"
#include "Containers/Array2D.h"
#include "Containers/Deque.h"
#include "Containers/Describe.h"
#include "Containers/List.h"

#include <deque>
#include <gtest/gtest.h>
#include <random>

namespace {

TEST(Array, GrowsByDoubling)
{
    struct Case
    {
        int capacity, needed, grown;
    };
    for (Case const& c : {Case{0, 13, 13}, {5, 6, 10}, {3, 13, 24}, {10, 25, 40}}) {
        Array<int> array(c.capacity);
        array.ensureCapacity(c.needed);
        EXPECT_EQ(array.getCapacity(), c.grown);
    }
    EXPECT_THROW(Array<int>().grow(-1), std::bad_alloc);
    static_assert(sizeof(Array<int>) == 16);

    Array<int> array{1, 2, 3};
    array.append(7, 5);
    array.append(7, -1);
    array.trimCapacity();
    EXPECT_EQ(array.getCapacity(), 8);
    EXPECT_EQ(Describe(Array<int>(array, 2, 2)), "{3, 7}");
    EXPECT_EQ(Describe(Array<int>(array, 2, 7)), "{}");
    EXPECT_EQ(Array<int>(array, -4).getSize(), 8);
    constexpr int table[] = {1, 2, 3};
    EXPECT_EQ(Describe(Array<int>(table, 1)), "{2, 3}");
}

TEST(Array, SortsInPlaceAndStably)
{
    Array<char const*> names{"z", "b", "a", "b", "c"};
    char const* const firstB = names[1];
    names.sort(1, 9);
    EXPECT_EQ(Describe(names), "{z, a, b, b, c}");
    EXPECT_EQ(names[2], firstB);
    names.sort(3, 1);
    names.sort();
    EXPECT_EQ(Describe(names), "{a, b, b, c, z}");
}

TEST(InlineArray, LeavesItsRoomWhenItIsFull)
{
    InlineArray<4, int> list{1, 2, 3, 4};
    const auto isInside = [&list] {
        return reinterpret_cast<std::uintptr_t>(list.data()) - reinterpret_cast<std::uintptr_t>(&list) <
               sizeof list;
    };
    EXPECT_TRUE(isInside());
    Array<int> taken = std::move(list);
    EXPECT_TRUE(isInside());
    EXPECT_TRUE(list.isEmpty());
    list = std::move(taken);
    list.add(5);
    EXPECT_FALSE(isInside());
    EXPECT_EQ(Describe(list), "{1, 2, 3, 4, 5}");
}

TEST(Array2D, HasRows)
{
    Array2D<int> table;
    table.setShape(3, 4);
    table.at(2, 3) = 5;
    EXPECT_EQ(table.getSize(), 12);
    EXPECT_EQ(table[11], 5);
}

TEST(Deque, IsAQueueAndAStack)
{
    Deque<int> ours;
    std::deque<int> reference;
    std::mt19937 random(5);
    for (int i = 0; i < 20000; ++i) {
        // Grows and shrinks, so that the ring wraps at every size.
        const unsigned action = random() % 8;
        const bool growing = i / 1000 % 2 == 0;
        if (reference.empty() || action < (growing ? 5u : 3u)) {
            ours.enqueue(i);
            reference.push_back(i);
        } else if (action < 7) {
            ASSERT_EQ(ours.dequeue(), reference.front());
            reference.pop_front();
        } else {
            ASSERT_EQ(ours.peek(), reference.back());
            ASSERT_EQ(ours.pop(), reference.back());
            reference.pop_back();
        }
        ASSERT_EQ(ours.getSize(), int(reference.size()));
    }
    EXPECT_TRUE(std::equal(ours.begin(), ours.end(), reference.begin(), reference.end()));

    ours.removeAll();
    EXPECT_EQ(ours.pop(), 0);
    EXPECT_EQ(ours.dequeue(), 0);
    EXPECT_EQ(ours.peek(), 0);
}

TEST(List, InsertsAroundAnAnchor)
{
    List<char const*> list{"a"};
    list.prependAll({"x", "y"});
    EXPECT_EQ(Describe(list), "{x, y, a}");
    list.prependAll({"p", "q"}, false);
    EXPECT_TRUE(list.insert("b", true, "a"));
    EXPECT_TRUE(list.insert("c", false, "a"));
    EXPECT_FALSE(list.insert("d", false, "nowhere"));
    EXPECT_TRUE(list.insertAll(Array<char const*>{"1", "2"}, false, list.firstNode()));
    EXPECT_EQ(Describe(list), "{q, 1, 2, p, x, y, b, a, c}");
    EXPECT_EQ(list.findNodeBackward("a"), list.findNode("a"));
    EXPECT_EQ(list.findNode("a", list.lastNode()), nullptr);
    List<int> empty;
    EXPECT_TRUE(empty.insert(1, true, 7));
    EXPECT_EQ(Describe(empty), "{1}");
}

TEST(List, WalksSurviveWhatTheirHandlersDo)
{
    List<int> list{1, 2, 3, 4};
    Array<int> seen;
    for (auto walk = list.createIterator(); walk.hasMore();) {
        const int given = walk.next();
        seen.add(given);
        if (given == 1) {
            list.remove(1);
            list.remove(2); // where the walk stands
        }
        if (given == 4)
            list.add(5); // behind its end
    }
    EXPECT_EQ(Describe(seen), "{1, 3, 4, 5}");

    auto doomed = std::make_unique<List<int>>(list);
    auto walk = doomed->createIterator(false);
    auto other = doomed->createIterator();
    doomed->removeAll();
    EXPECT_FALSE(walk.hasMore());
    EXPECT_FALSE(other.hasMore());
    doomed.reset();
}

}
