#include "Support/Fuzz.h"

#include <gtest/gtest.h>

TEST(Fuzz, SameSeedGivesTheSameRun)
{
    std::vector<std::string> first, second;
    test::fuzz({"Notebook[{}]"}, 20, [&first](std::string const& text) { first.push_back(text); });
    test::fuzz({"Notebook[{}]"}, 20, [&second](std::string const& text) { second.push_back(text); });
    EXPECT_EQ(first, second);
    EXPECT_NE(first[0], first[1]);
}
