// What stands before a bracket that closes a call too early: the names of the arguments that are missing,
// where the kernel has told them and the style shows them, else a small wedge.
#pragma once

#include "Boxes/Box.h"

#include <string>

class Graphics;
struct MissingArguments;

class MissingArgumentsMark
{
public:
    // The bracket has its style.
    MissingArgumentsMark(Box const& bracket, MissingArguments const& missing);

    FixCoord width() const { return markWidth; }
    // With the bracket's place.
    void draw(Graphics& graphics, Box const& bracket, FixCoord x, FixCoord y) const;

private:
    std::u16string text;
    FixCoord markWidth;
};
