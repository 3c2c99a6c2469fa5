// The plain types that every folder names.
#pragma once

#include <cstdint>

// One 16-bit code unit of the program's texts.
using Unicode = char16_t;
