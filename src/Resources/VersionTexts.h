// Which build this is, as people read it.
#pragma once

#include <string>

// "6.0 for Linux x86_64 (64-bit) (March 13, 2008)"; the long one with revision and build.
std::string GetFrontEndVersionString();
