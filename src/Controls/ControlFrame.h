// What the layout of every control begins and ends with. Making the frame brings the control's values up to
// date and finds out which size is asked for; closing it puts frame and margins around what was measured, and
// stands the whole on the line.
#pragma once

#include "Boxes/FormatFrame.h"
#include "Controls/ControlBox.h"

class ControlFrame : public FormatFrame
{
public:
    ControlFrame(ControlBox& control, BoxSlot& slot, CellStyle* style, int offset, FormatPass* info);

    // Of the frame, as the option says; a dimension that is automatic follows the content.
    ImageSize const& size() const { return asked; }
    // What that leaves for the content.
    FormatLimits contentExtent() const;
    // Where the size is a range, the least room for the content.
    Point leastContent() const;
    // For a frame that depends on the content.
    void setBorder(Rect const& newBorder) { border = newBorder; }
    void close();

private:
    ControlBox& control;
    ImageSize asked;
    Rect border = EmptyRect; // of the frame that is drawn, and the margins inside it
    Rect margins = EmptyRect;
};
