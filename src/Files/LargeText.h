#pragma once

#include <cstddef>
#include <string>

// Room for a text of a whole file, in large pages: thousands of small ones cost as much as what is written
// into them.
void ReserveLargeText(std::string& text, std::size_t length);
