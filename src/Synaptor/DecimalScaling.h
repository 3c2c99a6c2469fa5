// The nearest double to an integer times a power of ten, by one or two multiplications: the powers of five
// stand ready with 128 bits each, and these decide nearly always.
#pragma once

#include <cstdint>

// False when the bits do not decide, or when the result is 0, subnormal or infinite.
bool ScaleDecimal(std::uint64_t integer, int power, bool negative, double& value);
