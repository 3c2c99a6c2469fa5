// Whether a tree of boxes is in order. Tests ask after every reading, layout and edit.
#pragma once

#include <string>

class Box;

enum class BoxState
{
    Built,
    LaidOut // with every box in it
};

// What is wrong, a line for each fault: parents, counts and places of characters, marks, metrics. Empty for a
// sound tree.
std::string CheckBoxTree(Box const& root, BoxState state = BoxState::Built);
