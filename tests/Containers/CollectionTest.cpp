// What all containers do alike, on each of them.
#include "Containers/Array.h"
#include "Containers/Deque.h"
#include "Containers/Describe.h"
#include "Containers/List.h"

#include <gtest/gtest.h>

namespace {

// Its moves and copies would show a container that forgets or doubles an element.
using Text = std::string;

template <class Container>
class EveryCollection : public testing::Test
{};
using Collections = testing::Types<Array<Text>, InlineArray<2, Text>, Deque<Text>, List<Text>>;
TYPED_TEST_SUITE(EveryCollection, Collections);

TYPED_TEST(EveryCollection, AddsAndRemoves)
{
    TypeParam collection{"a", "b", "a"};
    collection.removeAll({"a", "a", "a"});
    EXPECT_EQ(Describe(collection), "{b}");
    collection.addAll({"x", "y"}, false);
    collection.add("b", false);
    EXPECT_EQ(Describe(collection), "{b, y, x}");
    EXPECT_TRUE(collection.remove("y"));
    EXPECT_FALSE(collection.remove("y"));
    collection.add("b");
    EXPECT_TRUE(collection.removeAllOccurrences("b"));
    EXPECT_FALSE(collection.removeAllOccurrences("b"));
    EXPECT_EQ(Describe(collection), "{x}");
    EXPECT_EQ(*collection.first(), "x");
    collection.removeAll();
    EXPECT_EQ(collection.first(), nullptr);
    EXPECT_EQ(collection.last(), nullptr);
}

TYPED_TEST(EveryCollection, ArgumentsMayLiveInTheContainer)
{
    TypeParam collection{"a long text that has memory of its own", "b"};
    const Text first = *collection.first();
    for (int i = 0; i < 6; ++i)
        collection.add(*collection.first());
    EXPECT_EQ(*collection.last(), first);
    collection.addAll(collection);
    EXPECT_EQ(collection.getSize(), 16);
    collection.removeAllOccurrences(*collection.first());
    EXPECT_EQ(Describe(collection), "{b, b}");
    collection.removeAll(collection);
    EXPECT_TRUE(collection.isEmpty());
}

TYPED_TEST(EveryCollection, CopiesMovesAndCompares)
{
    TypeParam collection{"a", "b", "c"};
    TypeParam copy(collection);
    EXPECT_TRUE(copy == collection);
    copy.add("d");
    EXPECT_FALSE(copy == collection);
    copy = collection;
    EXPECT_TRUE(copy == collection);
    const TypeParam moved = std::move(copy);
    EXPECT_EQ(Describe(moved), "{a, b, c}");
    copy = std::move(collection);
    EXPECT_EQ(Describe(copy), "{a, b, c}");

    EXPECT_TRUE(moved.isEqual(Array<Text>{"a", "b", "c"}));
    EXPECT_TRUE(moved.isEqual(List<Text>{"a", "b", "c"}));
    EXPECT_FALSE(moved.isEqual(List<Text>{"a", "c", "b"}));
}

TYPED_TEST(EveryCollection, WalksEitherWay)
{
    TypeParam collection{"a", "b", "c"};
    Text seen;
    EXPECT_FALSE(collection.apply(
        [&seen](TypeParam const&, Text const& element) {
            seen += element;
            return element != "b";
        },
        false));
    EXPECT_EQ(seen, "cb");

    auto rest = collection.createIterator();
    rest.next() += "!";
    Array<Text> taken;
    taken.addAll(rest);
    EXPECT_FALSE(rest.hasMore());
    EXPECT_EQ(Describe(taken), "{b, c}");
    EXPECT_EQ(*collection.first(), "a!");
}

template <class Container>
class EveryIndexed : public testing::Test
{};
using Indexed = testing::Types<Array<Text>, InlineArray<2, Text>, Deque<Text>>;
TYPED_TEST_SUITE(EveryIndexed, Indexed);

TYPED_TEST(EveryIndexed, IndicesForgive)
{
    TypeParam list{"a", "b"};
    list[2] = "x";
    EXPECT_EQ(Describe(list), "{a, b, x}");
    list[9] = "y";
    list[-5] = "z";
    EXPECT_EQ(Describe(list), "{z, b, y}");
    list.set(3, "d");
    list.set(0, "a");
    EXPECT_EQ(Describe(list), "{a, b, y, d}");
    list.setSize(5);
    EXPECT_EQ(list[4], "");

    list.setSize(2);
    EXPECT_FALSE(list.removeIndex(-1));
    EXPECT_TRUE(list.removeIndex(0));
    EXPECT_EQ(Describe(list), "{b}");

    TypeParam empty;
    EXPECT_EQ(empty[7], "");
    EXPECT_TRUE(empty.isEmpty());
}

TYPED_TEST(EveryIndexed, InsertsAndFinds)
{
    TypeParam list{"x"};
    list.insertAll({"a", "b", "c"}, 0, false);
    EXPECT_EQ(Describe(list), "{c, b, a, x}");
    list.insert(list[1], 7);
    list.insert("first", -3);
    EXPECT_EQ(Describe(list), "{first, c, b, a, x, b}");

    for (auto const& [start, found] : {std::pair{0, 2}, {2, 2}, {3, 5}, {5, 5}, {6, -1}, {-1, -1}})
        EXPECT_EQ(list.find("b", start), found) << start;
    EXPECT_EQ(TypeParam().find("b"), -1);
}

TYPED_TEST(EveryIndexed, WalksGoByIndex)
{
    TypeParam list{"a", "b", "c", "d"};
    for (auto walk = list.createIterator(); walk.hasMore();)
        list.remove(Text(walk.next()));
    EXPECT_EQ(Describe(list), "{b, d}");
    for (auto walk = list.createIterator(false); walk.hasMore();)
        list.remove(Text(walk.next()));
    EXPECT_TRUE(list.isEmpty());

    TypeParam shrinking{"a", "b", "c", "d", "e"};
    Text seen;
    for (auto walk = shrinking.createIterator(false); walk.hasMore();) {
        seen += walk.next();
        if (seen == "e")
            shrinking.setSize(2);
    }
    EXPECT_EQ(seen, "eba");
}

}
