// A line taken apart into what is drawn in one go, each piece in its place: alignment and justification, tabs
// and objects are settled here, for drawing and for finding places alike.
#pragma once

#include "Foundation/Geometry.h"
#include "Text/TextLine.h"

#include <vector>

class StyledText;
struct TextRun;

struct TextPiece
{
    enum class Kind
    {
        Glyphs,
        Tab,
        Object,
        Invisible
    };

    TextRun const* run = nullptr;
    int start = 0, end = 0;
    Kind kind = Kind::Glyphs;
    FixCoord x = 0;
    FixCoord width = 0;
    FixCoord extra = 0; // of the width, to be spread as DrawTextRun does
};

// How much wider the gaps of a justified line become, in sizes of its letters: before that a word is divided,
// and at most.
constexpr double GoodStretch = 0.4, MostStretch = 3;
FixCoord StretchOfGaps(StyledText const& text, int start, int contentEnd, double each);
// Where the line's text begins.
FixCoord LineLeft(StyledText const& text, TextLine const& line);
// The content, or with `hasTrailing` also the blanks that hang over.
std::vector<TextPiece> PiecesOfLine(StyledText const& text, TextLine const& line, bool hasTrailing = false);
// Where each unit begins, and the last one ends.
std::vector<FixCoord> PlacesInLine(StyledText const& text, TextLine const& line);
