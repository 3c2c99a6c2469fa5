// What stands around a cell's content: found out whenever the cell is laid out, and read by whoever draws it,
// clicks at it or asks about it. Coordinates begin at the cell's top left corner.
#pragma once

#include "Foundation/Geometry.h"

// What a cell's layout depends on of the cells around it.
struct CellSurroundings
{
    int depth = 0;              // how many groups it is in, its own included
    int hidden = 0;             // how many cells its own group hides, being closed
    bool isHead = false;        // of a group
    bool followsClosed = false; // it comes closer to the strip that a closed group or an empty section leaves
    bool hasBrackets = false;   // there is room for some at its right

    friend bool operator==(CellSurroundings const&, CellSurroundings const&) = default;
};

// From outside in: the margins with the brackets at the right and the label at the left, the line above the
// content with label and tags, the labels of the frame, the frame, the content. What is not there is empty.
struct CellFrame
{
    FixCoord brackets = 0; // where the room for them begins
    Rect bracket = EmptyRect;
    Rect groupIcon = EmptyRect; // by which the head of a closed group says how much it hides
    Rect opener = EmptyRect;    // of the group that the cell heads
    Rect label = EmptyRect;     // in the left margin
    Rect header = EmptyRect;    // the line with label and tags
    Rect labelled = EmptyRect;  // the border with the labels at its sides
    Rect border = EmptyRect;    // the frame around the content with its margins
    Rect lines = EmptyRect;     // how wide its line is on each side
    Rect content = EmptyRect;   // without height, and half way down, in a closed cell
};
