#include "Platform/PendingTasks.h"

#include <gtest/gtest.h>

TEST(PendingTasks, TakeTurnsUntilTheyAreFinished)
{
    std::string steps;
    const auto add = [&](char name, int count) {
        return AddPendingTask({.nextStep =
                                   [&steps, name, count]() mutable {
                                       steps += name;
                                       return --count == 0;
                                   },
                               .completion = [&steps, name] { steps += char(std::toupper(name)); }});
    };
    add('a', 1);
    const int removed = add('b', 9);
    add('c', 3);
    for (int step = 0; step < 3; ++step)
        RunOnePendingTask();
    EXPECT_EQ("cbaA", steps);
    RunOnePendingTask();
    RemovePendingTask(removed, true);
    EXPECT_EQ("cbaAcB", steps);
    RunOnePendingTask();
    EXPECT_EQ("cbaAcBcC", steps);
    EXPECT_FALSE(RunOnePendingTask());

    // A step may take its own task away, and add others.
    int number = 0;
    number = AddPendingTask({.nextStep = [&] {
        RemovePendingTask(number, false);
        add('d', 1);
        return false;
    }});
    while (RunOnePendingTask()) {
    }
    EXPECT_EQ("cbaAcBcCdD", steps);
}
