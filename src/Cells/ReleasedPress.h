// A press that matters when the button is released, as that of a link does.
#pragma once

#include "Cells/ContentSelection.h"

#include <string>

class ReleasedPress : public ContentPress
{
public:
    virtual void release(Point point) = 0;
    // False for a control, which takes the mouse wherever it goes.
    virtual bool selects() const { return false; }
    // Whether a movement changes the content.
    virtual bool edits() const { return false; }
    // Without a movement, too, it is more than a click that selects.
    virtual bool takesClicks() const { return false; }
    // What the window says of it meanwhile.
    virtual std::u16string status() const { return {}; }
};

inline std::u16string StatusOfPress(ContentPress const& press)
{
    auto const* const released = dynamic_cast<ReleasedPress const*>(&press);
    return released ? released->status() : std::u16string();
}

// The end of any press that was not given up.
inline void ReleaseContentPress(ContentPress& press, Point point)
{
    if (auto* const released = dynamic_cast<ReleasedPress*>(&press))
        released->release(point);
    else
        press.dragTo(point);
}

inline bool EditsContent(ContentPress const& press)
{
    auto const* const released = dynamic_cast<ReleasedPress const*>(&press);
    return released && released->edits();
}

inline bool TakesClicks(ContentPress const& press)
{
    auto const* const released = dynamic_cast<ReleasedPress const*>(&press);
    return released && released->takesClicks();
}

inline bool SelectsContent(ContentPress const& press)
{
    auto const* const released = dynamic_cast<ReleasedPress const*>(&press);
    return !released || released->selects();
}
