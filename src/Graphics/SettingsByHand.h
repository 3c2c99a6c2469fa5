// What the user has changed at graphics by hand: sizes and views. Graphics that take the place of others,
// since something was evaluated again, get it from them, unless the kernel says something new about it, and
// as far as their option PreserveImageOptions allows.
#pragma once

#include "Boxes/Box.h"

#include <vector>

class SettingsByHand
{
public:
    // Those of all graphics in the tree, behind what is there already.
    void gather(Box& tree);
    // The graphics in the tree, which a kernel has just made, get theirs, one after the other, and what was
    // given is forgotten.
    void giveTo(Box& tree);

private:
    struct OfGraphic
    {
        BoxOptionsRef options, asMade;
    };
    std::vector<OfGraphic> graphics;
};
