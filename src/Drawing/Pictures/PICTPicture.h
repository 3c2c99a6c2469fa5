// Pictures in the format of old notebooks.
#pragma once

#include "Drawing/Pictures/Picture.h"

#include <string>
#include <string_view>

// Null for what is no picture. Files have 512 bytes in front of it.
CountedRef<Picture> OpenPICT(std::string_view bytes);
// Whether it comes to its end, and does not break off.
bool IsWholePICT(std::string_view bytes);
// The cells that this program has put into one beside the drawing; empty without any.
std::string CellsInPICT(std::string_view bytes);
