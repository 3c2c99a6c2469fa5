#include "Containers/Map.h"
#include "Containers/Array.h"
#include "Containers/CachedMap.h"
#include "Containers/Describe.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

TEST(Map, TheNewestOfEqualKeysIsFoundFirst)
{
    Map<std::string, int> map(-1);
    map.put("key", 1, true);
    map.put("key", 2, true);
    map.put("key", 3, false);
    for (int i = 0; i < 100; ++i)
        map.put(std::to_string(i), i, false);
    EXPECT_EQ(map.countKey("key"), 2);
    EXPECT_EQ(map.get("key"), 2);
    EXPECT_EQ(map.nextNodeWithKey(map.findNode("key"))->value, 1);
    EXPECT_TRUE(map.removeKey("key"));
    EXPECT_EQ(map.get("key"), 1);
    EXPECT_TRUE(map.removeAllWithKey("key"));
    EXPECT_FALSE(map.removeKey("key"));
    EXPECT_EQ(map.get("key"), -1);
}

TEST(Map, AgreesWithAnOrdinaryMap)
{
    Map<int, int> ours;
    std::map<int, int> reference;
    std::mt19937 random(11);
    for (int i = 0; i < 50000; ++i) {
        // Keys with few different low bits, as addresses have.
        const int key = int(random() % 700) * 4096;
        switch (random() % 4) {
        case 0:
            ASSERT_EQ(ours.removeKey(key), reference.erase(key) == 1);
            break;
        case 1:
            ours.put(key, i, false);
            reference.emplace(key, i);
            break;
        case 2:
            ours.putOrReplace(key, i);
            reference[key] = i;
            break;
        default:
            ASSERT_EQ(ours.containsKey(key), reference.contains(key));
        }
        if (i % 20000 == 0) {
            ours.removeAll();
            reference.clear();
        }
    }
    ASSERT_EQ(ours.getSize(), int(reference.size()));
    for (auto const& [key, value] : reference)
        EXPECT_EQ(ours.get(key), value);
    int walked = 0;
    for (auto const& entry : ours)
        walked += reference.at(entry.key) == entry.value;
    EXPECT_EQ(walked, ours.getSize());
}

TEST(Map, WalksInTheOrderOfPutting)
{
    Map<int, int> map;
    for (int i = 0; i < 40; ++i)
        map.put(i * 7, i, false);
    int expected = 0;
    for (int const value : map.values())
        EXPECT_EQ(value, expected++);
    EXPECT_EQ(map.nextNode(nullptr)->key, 0);
    EXPECT_EQ(map.nextNode(map.findNode(15 * 7))->key, 16 * 7);
    EXPECT_EQ(*map.last(), 273);

    // Any entry may go meanwhile.
    Array<int> seen;
    for (auto walk = map.createIterator(); walk.hasMore();) {
        const int key = walk.next();
        seen.add(key);
        map.removeKey(key);
        map.removeKey(key + 7);
        if (key == 70)
            map.removeAll();
    }
    EXPECT_EQ(Describe(seen), "{0, 14, 28, 42, 56, 70}");
}

TEST(Map, ACopyAnswersAsTheOriginal)
{
    std::mt19937 random(7);
    Map<int, int> map(-1);
    for (int i = 0; i < 300; ++i) {
        const int key = int(random() % 20);
        if (random() % 3 == 0)
            map.removeKey(key);
        else
            map.put(key, i, true);
    }
    Map<int, int> copy(map);
    for (int key = 0; key < 20; ++key) {
        EXPECT_EQ(copy.get(key), map.get(key));
        while (map.removeKey(key)) {
            EXPECT_TRUE(copy.removeKey(key));
            EXPECT_EQ(copy.get(key), map.get(key));
        }
    }
}

TEST(Map, MayBeEmptiedAndFilledFromTheFront)
{
    Map<int, int> map;
    for (int i = 0; i < 200000; ++i)
        map.put(i, i, false);
    for (int i = 0; i < 200000; ++i) {
        ASSERT_EQ(*map.first(), i);
        map.removeKey(i);
        if (i % 50000 == 0) {
            map.put(-1, 0, false);
            ASSERT_EQ(*map.first(), -1);
            map.removeKey(-1);
        }
    }
    EXPECT_TRUE(map.isEmpty());
    map.put(5, 5, false);
    map.put(6, 6, false);
    EXPECT_EQ(map.getSize(), 2);
    EXPECT_EQ(std::distance(map.begin(), map.end()), 2);
}

TEST(Map, IsACollectionOfItsKeys)
{
    Map<int, int> map(7);
    map.addAll({3, 1, 2});
    EXPECT_EQ(map.get(1), 7);
    EXPECT_TRUE(map.isEqual(Array<int>{3, 1, 2}));
    map.put(1, 8, true);
    Map<int, int> copy(map);
    EXPECT_EQ(copy.get(1), 8);
    copy.addAll(copy);
    EXPECT_EQ(copy.countKey(1), 4);
    copy.removeAll(map);
    EXPECT_EQ(Describe(copy), "{3, 1, 2, 1}");
    copy = std::move(map);
    EXPECT_TRUE(map.isEmpty());
    EXPECT_EQ(copy.getSize(), 4);
}

TEST(DefaultPolicy, EqualElementsHashAlike)
{
    EXPECT_EQ(DefaultPolicy<double>::hash(0.0), DefaultPolicy<double>::hash(-0.0));
    const std::string one = "text", other = "text";
    EXPECT_EQ(DefaultPolicy<char const*>::hash(one.c_str()), DefaultPolicy<char const*>::hash(other.c_str()));
    EXPECT_EQ(DefaultPolicy<std::string_view>::hash(one), DefaultPolicy<std::string>::hash(other));
    // Texts of every length reach the end of the last word.
    Map<std::string, int> lengths;
    for (int i = 0; i < 40; ++i)
        lengths.put(std::string(std::size_t(i), 'x'), i, false);
    EXPECT_EQ(lengths.getSize(), 40);
}

TEST(Map, TakesAnyKeyAndValue)
{
    Map<std::tuple<std::string, bool>, std::unique_ptr<int>> map;
    map.put({"a", true}, std::make_unique<int>(1), false);
    map.putOrReplace({"a", false}, std::make_unique<int>(2));
    map.putOrReplace({"a", true}, std::make_unique<int>(3));
    EXPECT_EQ(map.getSize(), 2);
    EXPECT_EQ(*map.get({"a", true}), 3);
    EXPECT_EQ(map.get({"b", true}), nullptr);

    Map<std::pair<double, std::u16string>, int> pairs;
    pairs.put({0.0, u"x"}, 1, false);
    EXPECT_TRUE(pairs.containsKey({-0.0, u"x"}));
    Array<std::unique_ptr<int>> owners;
    owners.add(std::make_unique<int>(1));
    owners.insert(nullptr, 0);
    EXPECT_EQ(*owners[1], 1);
}

int computed;

TEST(CachedMap, ComputesEachResultOnce)
{
    computed = 0;
    CachedTripleMap<int, double, bool, int> map(
        [](int a, double b, bool negative) {
            ++computed;
            return int(negative ? -a * b : a * b);
        },
        [](int a) { return a < 100; });
    EXPECT_EQ(map.lookup(2, 1.5, false), 3);
    EXPECT_EQ(map.lookup(2, 1.5, true), -3);
    EXPECT_EQ(map.lookup(2, 1.5, false), 3);
    EXPECT_EQ(computed, 2);
    // Nothing is remembered of a result that is 0, or of what may not be.
    for (int i = 0; i < 2; ++i) {
        map.lookup(0, 1, false);
        map.lookup(100, 1, false);
    }
    EXPECT_EQ(computed, 6);
    EmptyCachedMaps();
    map.lookup(2, 1.5, false);
    EXPECT_EQ(computed, 7);
}

}
