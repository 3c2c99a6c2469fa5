// How far scripts beside a base are raised and lowered. The distances are parts of the height of an x, so
// they look alike in every font.
#pragma once

#include "Boxes/Box.h"

struct Font;

// The scripts that stand on one line: the highest, the deepest and the font of the first.
class ScriptLine
{
public:
    void add(Box const& script);

    bool isEmpty() const { return !first; }
    FixCoord ascent = 0, descent = 0;
    Box const* first = nullptr;
};

// Primes, stars and degrees stand high in most fonts. As scripts they stay where they are, and as large.
bool IsRaisedByFont(Box const& script, Font* font);

struct ScriptHeights
{
    // Of the baselines of the two lines, up and down from that of the base. The style is that of the box.
    ScriptHeights(CellStyle const* style, Box const& base, ScriptLine const& upper, ScriptLine const& lower);

    FixCoord rise = 0, drop = 0;
};
