#include "Containers/N2DArray.h"
#include "Containers/NArray.h"
#include "Containers/NCachedMap.h"
#include "Containers/NDeque.h"
#include "Containers/NFixedArray.h"
#include "Containers/NList.h"
#include "Containers/NMap.h"

#include <gtest/gtest.h>
#include <string>

template <class Container>
class EveryCollection : public testing::Test
{};

using Collections = testing::Types<NArray<std::string>, NStaticArray<2, std::string>, NDeque<std::string>,
                                   NList<std::string>>;
TYPED_TEST_SUITE(EveryCollection, Collections);

template <class C>
std::string join(C const& c)
{
    std::string s;
    for (auto const& x : c)
        s += x;
    return s;
}

TYPED_TEST(EveryCollection, AddsAndRemoves)
{
    TypeParam c{"a", "b", "a"};
    c.removeAll({"a", "a", "a"});
    EXPECT_EQ(join(c), "b");
    c.addAll(c);
    c.addAll(c, false);
    c.add(*c.first());
    c.add("b", false);
    EXPECT_EQ(join(c), "bbbbb");
    c.addAll({"x", "y"}, false);
    EXPECT_EQ(join(c), "bbbbbyx");
    c.removeAllOccurrences(*c.first());
    EXPECT_EQ(join(c), "yx");
    EXPECT_TRUE(c.isEqual(NArray<std::string>{"y", "x"}));
    EXPECT_TRUE(c.contains("x"));
    TypeParam d(c);
    EXPECT_TRUE(c == d);
    d = c;
    d = std::move(c);
    EXPECT_EQ(join(d), "yx");
    EXPECT_FALSE(d.apply([](auto&, auto& e) { return e != "x"; }));
    for (auto it = d.createIterator(); it.hasMore();)
        it.next() += "1";
    NArray<std::string> e;
    e.addAll(d.createIterator(false));
    EXPECT_EQ(join(e), "x1y1");
    d.removeAll(d);
    EXPECT_TRUE(d.isEmpty());
}

template <class Container>
class EveryIndexed : public testing::Test
{};
using Indexed = testing::Types<NArray<std::string>, NStaticArray<2, std::string>, NDeque<std::string>>;
TYPED_TEST_SUITE(EveryIndexed, Indexed);
TYPED_TEST(EveryIndexed, Indexes)
{
    TypeParam c{"x"};
    c.insertAll({"a", "b", "c"}, 0, false);
    EXPECT_EQ(join(c), "cbax");
    c.insert(c[1], 7);
    c.insert("q", -3);
    EXPECT_EQ(join(c), "qcbaxb");
    EXPECT_EQ(c.find("b", 3), 5);
    EXPECT_EQ(c.findBackward("b", 4), 2);
    c[6] = "z";
    c[-5] = "f";
    c.set(1, "g");
    c.setSize(5);
    EXPECT_EQ(join(c), "fgbax");
    c.removeIndicesAbove(2);
    c.removeIndex(0);
    c.removeIndex(9);
    EXPECT_EQ(join(c), "gb");
}

TEST(Map, Basics)
{
    NMap<std::string, int> m;
    m.put("k", 1, true);
    m.put("k", 2, true);
    m.put("k", 3, false);
    EXPECT_EQ(m.getSize(), 2);
    for (int i = 0; i < 1000; ++i)
        m.put(std::to_string(i), i, false);
    EXPECT_EQ(m.get("k"), 2);
    EXPECT_EQ(m.get("999"), 999);
    m.removeKey("k");
    EXPECT_EQ(m.get("k"), 1);
    int sum = 0;
    for (auto const& e : m)
        sum += e.value;
    for (int v : m.values())
        sum -= v;
    for (auto it = m.createValueIterator(false); it.hasMore();)
        it.next()++;
    EXPECT_EQ(sum, 0);
    NMap<std::string, int> n(m);
    EXPECT_TRUE(m == n);
    n.addAll(m);
    n.add("u");
    n.putAll(m.keys(), m.values(), true);
    n.removeAllWithValue(5);
    n.addAll({"x"});
    EXPECT_EQ(n.nextNode(nullptr)->key, "k");
}

struct O
{
    int& n;
    explicit O(int& n) : n(n) { ++n; }
    ~O() { --n; }
};
struct R : FERefCountedObject
{};
TEST(Owning, Basics)
{
    int n = 0;
    {
        NArray<O*, DeletingCB<O*>> a;
        a.add(std::make_unique<O>(n));
        a.push(std::make_unique<O>(n));
        a.insert(std::make_unique<O>(n), 0);
        a.set(0, std::make_unique<O>(n));
        NMap<int, O*, DefaultCB<int>, DeletingCB<O*>> m;
        m.put(1, std::make_unique<O>(n), true);
        m.replace(1, std::make_unique<O>(n));
        m.putOrReplace(1, std::make_unique<O>(n));
        NDeque<O*, DeletingCB<O*>> d;
        d.add(std::make_unique<O>(n));
        d.add(std::make_unique<O>(n));
        d.pop();
        NList<O*, DeletingCB<O*>> l;
        l.add(std::make_unique<O>(n));
        EXPECT_EQ(n, 6);
        a.removeIndex(0);
        EXPECT_EQ(n, 5);
    }
    EXPECT_EQ(n, 0);
    auto r = FERef<R>::make();
    NArray<R*, RefCountingCB<R*>> a;
    a.add(r.get());
    a.push(r);
    a.add(r.get(), false);
    NArray<R*, RefCountingCB<R*>> b(a);
    EXPECT_EQ(r->getRefCount(), 5);
    NFixedArray<R*, RefCountingCB<R*>> f(a);
    EXPECT_EQ(f.getSize(), 2);
    EXPECT_TRUE(f.contains(r.get()));
    static int calls = 0;
    NCachedPairMap<int, double, int> c([](int a, double b) {
        ++calls;
        return int(a * b);
    });
    c.lookup(2, 3);
    EXPECT_EQ(c.lookup(2, 3), 6);
    EXPECT_EQ(calls, 1);
    EmptyCachedMaps();
    c.lookup(2, 3);
    EXPECT_EQ(calls, 2);
    N2DArray<int> t;
    t.setShape(3, 4);
    t.at(2, 3) = 5;
    EXPECT_EQ(t[11], 5);
}
