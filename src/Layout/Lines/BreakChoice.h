// Where lines end, chosen among the places where they may.
#pragma once

#include "Foundation/Geometry.h"

#include <span>
#include <vector>

// What stands between two such places. Its extent is counted in the long line.
struct LineRun
{
    int end = 0; // the character behind it
    FixCoord left = 0, right = 0;
    FixCoord ascent = 0, descent = 0;
    FixCoord marker = -1;   // the character that lines are aligned by
    FixCoord hyphen = 0;    // the continuation mark behind a part of a token
    std::int16_t depth = 0; // of a line that begins with it
    bool endsLine = false;
};

// The option LinebreakAdjustments.
struct BreakWeights
{
    double filling = 0.85;   // the part of the width that a line aims for
    double misfit = 3;       // of lines that miss it
    double nesting = 10;     // of lines that begin deep in the structure
    double accumulation = 1; // of the lines before; without it each line is chosen by itself
    double lineCount = 0.5;
};

struct LineIndents
{
    FixCoord unit = 0, largest = 0;

    FixCoord of(int depth) const { return std::min(FixCoord(std::int64_t(depth) * unit), largest); }
};

// The number of runs up to the end of each line.
std::vector<int> ChooseLineBreaks(std::span<LineRun const> runs, FixCoord width, LineIndents const& indents,
                                  BreakWeights const& weights);
