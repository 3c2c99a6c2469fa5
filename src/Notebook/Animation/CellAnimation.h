// Selected cells play as a film, each a frame, in the place of the one that shows best. Buttons below the
// cells and keys steer it; what they choose the cells remember. Any other key, a click, or a change of the
// notebook ends it.
#pragma once

#include "Notebook/Animation/FrameOrder.h"

class Notebook;

struct AnimationRequest
{
    static constexpr double Own = -1;

    double duration = Own;  // in seconds; else it plays until somebody ends it
    double frameTime = Own; // else each frame's own
    AnimationMode mode = AnimationMode::AsRemembered;
};
// False, after a message, when nothing in the selection can play. One movie or sound plays in its own place.
bool AnimateSelection(Notebook& notebook, AnimationRequest const& request = {});
bool IsAnimating();
