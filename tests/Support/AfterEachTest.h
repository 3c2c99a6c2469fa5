// The next test would stumble over what one leaves behind. Who sets something up names here how it is cleared
// away.
#pragma once

#include <vector>

namespace test {

inline std::vector<void (*)()> afterEachTest;

}
