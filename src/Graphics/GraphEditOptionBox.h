// What a graphic shows besides its content, because options say so: axes, frame, grid lines, labels. Such a
// box is in no file. It makes its primitives from the options of the graphic, which lays them out as it does
// the content.
#pragma once

#include "Graphics/GraphEditBox.h"

class GraphEditRootBox;

class GraphEditOptionBox : public ChildedPrimitiveBox
{
public:
    using ChildedPrimitiveBox::ChildedPrimitiveBox;

    // Nothing shows: the placeholder stands there.
    bool isEmpty() const override;

    // Called in each layout of the graphic, once it knows its plot range and before it knows its size.
    virtual void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) = 0;

protected:
    // A list or a single box; null for nothing. Content that is as before stays, with its layout.
    void setContent(BoxSlot content, FormatInfo& info);
};
