// What is selected in a text: a caret, or the characters between two places.
#pragma once

#include "Text/FormatRuns.h"

#include <algorithm>
#include <optional>

// What a motion came upon, for the cell around the text.
enum class TextLimit
{
    None,
    Start,
    End,
    CellAhead, // that the caret goes into; it stands before it
    CellBehind // it stands behind it
};

struct TextSelection
{
    int start = 0, end = 0;
    // Keys that extend a range move its start.
    bool startMoves = false;
    // A command has chosen how typed text looks; otherwise it looks like the text before it.
    std::optional<TextFormat> typing;
    TextLimit limit = TextLimit::None;

    bool isCaret() const { return start == end; }
    int length() const { return end - start; }

    void setCaret(int position) { setRange(position, position); }
    // From the fixed end to the one that moves.
    void setRange(int fixed, int moving)
    {
        *this = {};
        start = std::min(fixed, moving);
        end = std::max(fixed, moving);
        startMoves = moving < fixed;
    }

    int movingEnd() const { return startMoves ? start : end; }
    int fixedEnd() const { return startMoves ? end : start; }

    // Characters before it, or behind its start, were replaced: its ends keep their places in the text.
    void textReplaced(int place, int removed, int inserted)
    {
        for (int* const side : {&start, &end})
            if (*side >= place + removed && *side > place)
                *side += inserted - removed;
            else if (*side > place)
                *side = place;
    }
};
