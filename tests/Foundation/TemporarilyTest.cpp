#include "Foundation/Temporarily.h"

#include <gtest/gtest.h>

#include <memory>
#include <new>

namespace {

// Whether the number that somebody holds is still there.
struct Owner
{
    std::unique_ptr<int> const& number;
    explicit operator bool() const { return bool(number); }
};

TEST(Temporarily, GivesTheValueBackHoweverTheBlockEnds)
{
    int number = 1;
    try {
        const Temporarily other(number, 2);
        EXPECT_EQ(number, 2);
        throw std::bad_alloc();
    } catch (std::bad_alloc const&) {
    }
    EXPECT_EQ(number, 1);
    {
        const Temporarily kept(number);
        number = 3;
    }
    EXPECT_EQ(number, 1);

    auto held = std::make_unique<int>(1);
    {
        const Temporarily other(*held, 2, Owner{held});
        held.reset(); // the sanitizer would see a number written there
    }
}

}
