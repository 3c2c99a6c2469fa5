// For tests that make many steps: failed assertions become text, so that a test can say which step they came
// from.
#pragma once

#include "Foundation/Assertions.h"

#include <string>
#include <utility>

namespace test {

inline std::string failedAssertions;

inline void gatherFailedAssertions()
{
    SetAssertionReporter([](AssertionFailure const& failure) {
        failedAssertions += std::string(failure.expression) + " failed\n";
    });
}

// Those since the last call.
inline std::string takeFailedAssertions()
{
    return std::exchange(failedAssertions, {});
}

}
