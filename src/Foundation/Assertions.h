// Checks of the program's own consistency. A failed one is reported, and the program goes on with whatever
// safe value its code has ready:
//
//     if (!FEAssert(graphics != nullptr))
//         return;
//
//     default: FEAssertionFailed("default case reached"); return 0;
#pragma once

#include "Foundation/SourcePlace.h"

// Answers whether the condition holds, and reports it when it does not.
#define FEAssert(condition) (bool(condition) || FEAssertionFailed(#condition))

struct FEAssertionFailure
{
    char const* expression;
    char const* file; // without its folders
    int line;
    char const* function;
};

// Writes a notice to standard error and hands the failure to the reporter. Always false.
bool FEAssertionFailed(char const* expression, SourcePlace where = SourcePlace::here());

// Shows failures to the user; set at start-up by whoever can.
using FEAssertionReporter = void (*)(FEAssertionFailure const& failure);
void FESetAssertionReporter(FEAssertionReporter reporter);

// The two below only write to standard error, from any thread.
void PrintAssertionFailure(char const* expression, SourcePlace where = SourcePlace::here());
[[gnu::format(printf, 1, 2)]] int FEDebugPrintf(char const* format, ...);
