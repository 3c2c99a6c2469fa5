// Pictures drawn by the program's own interpreter, and by another one behind the operators for printers.
#pragma once

#include "Images/Bitmap.h"

#include <string>

namespace test {

constexpr int PictureDensity = 2; // pixels to a point

// With this head and these ends the interpreter knows a text as its own.
std::string plotText(std::string const& body);
CountedRef<Bitmap> drawnHere(std::string const& text, int width, int height);
CountedRef<Bitmap> drawnByGhostscript(std::string const& text, int width, int height);

// How far apart two pictures are: the largest difference between the mean brightnesses of small squares, from
// 0 to 255.
int differenceOf(Bitmap const& a, Bitmap const& b);

// Beside the other outputs of tests, to be looked at.
void keepPicture(std::string const& name, Bitmap const& bitmap);

}
