// A press that matters when the button is released, as that of a link does.
#pragma once

#include "Cells/ContentSelection.h"

class ReleasedPress : public ContentPress
{
public:
    virtual void release(NPoint point) = 0;
};

// The end of any press that was not given up.
inline void ReleaseContentPress(ContentPress& press, NPoint point)
{
    if (auto* const released = dynamic_cast<ReleasedPress*>(&press))
        released->release(point);
    else
        press.dragTo(point);
}
