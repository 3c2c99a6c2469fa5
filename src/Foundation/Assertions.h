// Checks of the program's own consistency. A failed one is reported, and the program goes on with whatever
// safe value its code has ready:
//
//     if (!CheckThat(graphics != nullptr))
//         return;
//
//     default: AssertionFailed("default case reached"); return 0;
#pragma once

#include "Foundation/SourcePlace.h"

// Answers whether the condition holds, and reports it when it does not.
#define CheckThat(condition) (bool(condition) || AssertionFailed(#condition))

struct AssertionFailure
{
    char const* expression;
    char const* file; // without its folders
    int line;
    char const* function;
};

// Writes a notice to standard error and hands the failure to the reporter. Always false.
bool AssertionFailed(char const* expression, SourcePlace where = SourcePlace::here());

// Shows failures to the user; set at start-up by whoever can.
using AssertionReporter = void (*)(AssertionFailure const& failure);
void SetAssertionReporter(AssertionReporter reporter);

// The two below only write to standard error, from any thread.
void PrintAssertionFailure(char const* expression, SourcePlace where = SourcePlace::here());
[[gnu::format(printf, 1, 2)]] int DebugPrintf(char const* format, ...);
