// Finds the lines of broken content. It is divided at its line breaks into paragraphs; one that is too wide
// is broken where its lines are filled evenly and begin as little nested as possible.
#pragma once

#include "Layout/Lines/BrokenLine.h"
#include "Layout/Lines/LineRuns.h"

// Lines found before, of which those of paragraphs that nothing has touched are kept.
struct KnownLines
{
    std::span<BrokenLine const> lines;
    // How many characters at either end no edit has touched.
    int charactersBefore = 0, charactersBehind = 0;
};

// How the style lays out broken content.
LineSettings LineSettingsOf(Box const& content, CellStyle const* style, FixCoord width);

struct FoundLines
{
    std::vector<BrokenLine> lines; // indented, but not yet aligned or placed one below the other
    std::vector<Box const*> wideFormulas;
};
FoundLines FindLines(Box const& content, LineSettings const& settings, KnownLines const& known = {});
