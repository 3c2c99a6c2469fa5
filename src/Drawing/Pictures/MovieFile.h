// Movies as files: what their head tells, and a writer for movies of single pictures.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

#include <span>
#include <string>
#include <string_view>

class Bitmap;

// Of its pictures, in points; nothing for a movie without any, and for what is none.
FloatPoint MovieSize(std::string_view movie);

// Of pictures of one size, so many a second; empty when that can't be done.
std::string WriteMovie(std::span<CountedRef<Bitmap> const> frames, double framesPerSecond);
