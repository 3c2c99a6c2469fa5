// Movies, which show their first picture until somebody plays them.
#pragma once

#include "Drawing/Pictures/Picture.h"

#include <string_view>

// Null for what is no movie with pictures.
CountedRef<Picture> OpenMovie(std::string_view bytes);
