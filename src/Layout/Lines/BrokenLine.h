// The lines of broken content. The content keeps its one tree, which is laid out as a single long line; each
// record shows the next part of it somewhere else.
#pragma once

#include "Foundation/Geometry.h"

#include <cstdint>
#include <span>

struct BrokenLine
{
    int characterCount = 0;
    FixCoord width = 0;           // of its part of the long line, with the space behind it
    FixCoord left = 0, right = 0; // where its content begins and ends
    FixCoord top = 0, bottom = 0; // from its baseline
    FixCoord advance = 0;         // from the baseline of the line before; 0 for the first
    FixCoord alignmentX = 0;      // of the character that lines are aligned by; 0 without one
    std::int16_t depth = 0;       // of the structure in which it begins
    bool endsInLineBreak = false;
    std::uint32_t nesting = 0; // of everything up to the next line break, where the line begins behind one

    friend bool operator==(BrokenLine const&, BrokenLine const&) = default;
};

// Where a walk by place stands among the lines. A box is visited on the line on which it begins; one that
// goes on over further lines follows them itself:
//
//     const LineCursor lineOfRow = data.line;
//     for each child:
//         data.line.advanceTo(position, x, y);
//         ... visit the child at x, y ...
//     data.line = lineOfRow;
//
// Without lines everything stands on one.
class LineCursor
{
public:
    LineCursor() = default;
    // The origin is the left end of the first baseline, the position that of the first character. The width
    // is what lines have room in.
    LineCursor(std::span<BrokenLine const> lines, int position, Point origin, FixCoord width)
        : following(lines), start(position), origin(origin), width(width)
    {}

    bool isBroken() const { return !following.empty(); }
    BrokenLine const& line() const { return following.front(); }
    bool isLast() const { return following.size() <= 1; }
    // Behind its characters.
    int lineEnd() const { return start + line().characterCount; }
    // What begins on the line and ends there stands on it as a whole.
    bool holds(int end) const { return following.size() <= 1 || end <= lineEnd(); }
    bool isAbove(Rect const& clip) const { return isBroken() && origin.y + line().bottom < clip.top; }
    bool isBelow(Rect const& clip) const { return isBroken() && origin.y + line().top >= clip.bottom; }
    // Where the present line begins: what goes on from the line before stands there.
    FixCoord left() const { return origin.x + line().left; }
    FixCoord right() const { return origin.x + line().right; }
    FixCoord baseline() const { return origin.y; }
    // What lines have room between.
    FixCoord leftEdge() const { return origin.x; }
    FixCoord rightEdge() const { return origin.x + width; }

    // Goes on to the line of the character. The point, which was given for the line before, goes with it.
    void advanceTo(int position, int& x, int& y)
    {
        while (following.size() > 1 && position >= lineEnd())
            next(x, y);
    }
    void next(int& x, int& y)
    {
        BrokenLine const& before = line();
        start += before.characterCount;
        following = following.subspan(1);
        x += line().left - before.left - before.width;
        y += line().advance;
        origin.y += line().advance;
    }

private:
    std::span<BrokenLine const> following; // the present one and those behind it
    int start = 0;
    Point origin;
    FixCoord width = 0;
};
