// Pictures that an SVG drawing names instead of holding them.
#pragma once

#include <set>
#include <string>
#include <string_view>

// Their places as seen from the drawing's own; empty for those that are no files there.
std::set<std::string> LinkedPicturesOf(std::string_view drawing);
