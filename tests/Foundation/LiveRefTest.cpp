#include "Foundation/LiveRef.h"
#include "Containers/Map.h"

#include <gtest/gtest.h>
#include <set>
#include <string>
#include <vector>

namespace {

std::string events;

struct Cell : LiveObject
{
    explicit Cell(char name) : name(name) {}
    ~Cell() override { events += std::string("-") + name; }
    void letGo() override { events += std::string("~") + name; }

    const char name;
};
struct SpecialCell : Cell
{
    using Cell::Cell;
};

class LiveRefs : public testing::Test
{
protected:
    LiveRefs() { events.clear(); }
};

TEST_F(LiveRefs, HandlesReadAsNullFromTheEndOfTheObject)
{
    LiveOwner<Cell> owner = LiveOwner<SpecialCell>::make('a');
    LiveRef<Cell> handle = *owner;
    const LiveRef<Cell const> reader = handle;
    Cell& plain = *handle;
    ASSERT_TRUE(handle);

    owner = nullptr;
    EXPECT_FALSE(handle);
    EXPECT_EQ(reader, nullptr);
    EXPECT_EQ(events, "~a");
    EXPECT_EQ(plain.name, 'a');

    handle = nullptr;
    EXPECT_EQ(events, "~a");
    const_cast<LiveRef<Cell const>&>(reader) = {};
    EXPECT_EQ(events, "~a-a");
}

TEST_F(LiveRefs, AnObjectMayEndBeforeItsOwnerLetsGo)
{
    LiveOwner<Cell> owner = LiveOwner<Cell>::make('a');
    const LiveRef<Cell> early = owner.get();
    owner->dispose();
    owner->dispose();
    EXPECT_FALSE(early);
    EXPECT_FALSE(LiveRef<Cell>(*owner));
    EXPECT_TRUE(owner);
    LiveOwner<Cell> next = std::move(owner);
    next = LiveOwner<Cell>::make('b');
    EXPECT_EQ(events, "~a");
}

TEST_F(LiveRefs, HandlesKeepTheirPlacesInContainers)
{
    std::vector<LiveOwner<Cell>> owners;
    std::set<LiveRef<Cell>> ordered;
    Map<LiveRef<Cell>, int> numbers(-1);
    for (int i = 0; i < 100; ++i) {
        owners.push_back(LiveOwner<Cell>::make('a'));
        ordered.insert(*owners.back());
        numbers.put(*owners.back(), i, false);
    }
    const std::vector<LiveRef<Cell>> all(ordered.begin(), ordered.end());
    owners.clear();
    for (int i = 0; i < 100; ++i)
        EXPECT_FALSE(ordered.contains(*LiveOwner<Cell>::make('b')));
    for (LiveRef<Cell> const& handle : all) {
        EXPECT_TRUE(ordered.contains(handle));
        EXPECT_TRUE(numbers.containsKey(handle));
        EXPECT_NE(handle, LiveRef<Cell>());
    }
}

}
