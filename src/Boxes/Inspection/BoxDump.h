// A tree of boxes as text that people read and tests compare:
//
//     FractionBox 0,0 14.5x8.25+4 0-5
//       BasicBox "a" 2,-6 6.5x5+0 1-2
//       BasicBox "b" 2.5,7 5.5x7+0.25 3-4
//
// Each line has the type, the characters of a token, the place of the baseline's left end from that of the
// whole, width x ascent + descent, all in points, and the characters from and to. What stands in a line-wrap
// box has its place in the long line; below the box its lines say which characters they show where.
#pragma once

#include <string>

class Box;

std::string DumpBoxTree(Box const& box);
