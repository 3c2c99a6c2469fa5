// What a paragraph that is too wide for one line consists of: runs of tokens between which a line may end.
// A run that is wider than a line is divided all the same, if need be within a token.
#pragma once

#include "Boxes/Box.h"
#include "Layout/Lines/BreakChoice.h"
#include "Layout/Lines/LongLine.h"

struct LineSettings
{
    FixCoord width = UnboundedWidth;
    LineIndents indents;
    BreakWeights weights;
    bool breaksWithin = true; // not only at line breaks
    Unicode alignmentCharacter = 0;
    FixCoord ascent = 0, descent = 0; // of every line at least
};

// Characters up to the next line break.
struct LineParagraph
{
    int start = 0, end = 0;
    FixCoord left = 0, right = 0; // without the line break
    FixCoord nextLeft = 0;        // where the next one begins
    FixCoord ascent = 0, descent = 0;
    FixCoord marker = -1;
    int depth = 0;
    std::uint32_t nesting = 0; // tells the depths of its parts from others
    bool endsInLineBreak = false;
    bool isNew = false; // something in it was laid out since lines were last found
};

// Those that stand along the line although they would fit into it by themselves now.
struct LinearForms
{
    bool areThere = false;
    std::vector<Box const*> fitting;
};
LinearForms FindLinearForms(Box const& content, LineSettings const& settings);

// `wideFormulas` are those wider than any line that could stand along it. One paragraph is asked for after
// the other.
std::vector<LineRun> FindLineRuns(Box const& content, LineParagraph const& paragraph,
                                  LineSettings const& settings, std::vector<Box const*>& wideFormulas,
                                  ReachedPlaces& reached);
