// Finding boxes by their place in the sequence of characters. Ranges are counted from the root's first
// character.
#pragma once

#include "Boxes/Box.h"

struct FoundBox
{
    Box const* box = nullptr;
    int left = 0, right = 0; // its range

    explicit operator bool() const { return box != nullptr; }
};

// The smallest box that holds the range. With `allowsCharacters` the structural characters of boxes count as
// boxes too (StructureToken).
FoundBox FindSpanningBox(Box const& root, int left, int right, bool allowsCharacters = false);
// The innermost one that covers the character before or behind a position; null when there is none.
Box const* BoxBeforePosition(Box const& root, int position);
Box const* BoxAfterPosition(Box const& root, int position);
// The box that a selection of the range selects.
Box* SelectedBoxForRange(Box& root, int left, int right);

// The first box in document order, from the root on, for which the test is true; null when there is none. The
// test may change what its box holds. Whoever visits all boxes does it by this: to find each one's neighbour
// takes as long as there are boxes beside it.
Box* FindInTree(Box* root, std::function<bool(Box&)> const& test);

using BoxTest = std::function<bool(Box const& box)>;

// The innermost box around the range that passes the test; the second passes over pass-through boxes.
FoundBox FindBoxAround(Box const& root, int left, int right, BoxTest const& accepts);
FoundBox FindSelectableBox(Box const& root, int left, int right, BoxTest const& accepts);
// The outermost one that passes it and touches the range, if only at an end; of several the first.
FoundBox FindOuterBox(Box const& root, int left, int right, BoxTest const& accepts);

enum class BoxAnswer
{
    Skip,
    LookInside,
    Take
};
// From one end of the range to the other: the first box that is taken.
FoundBox FindBoxFromEdge(Box const& root, int left, int right, bool isForward,
                         std::function<BoxAnswer(Box const& box)> const& judge);

// The box that ends where the range begins, or begins where it ends, and passes the test.
FoundBox FindAdjacentBox(Box const& root, int left, int right, bool isBefore, BoxTest const& accepts);
