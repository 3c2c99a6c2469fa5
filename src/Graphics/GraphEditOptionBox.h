// What a graphic shows besides its content, because options say so: axes, frame, grid lines, labels. Such a
// box is in no file. It makes its primitives from the options of the graphic, which lays them out as it does
// the content.
#pragma once

#include "Graphics/GraphEditBox.h"
#include "Options/NoteCommandData.h"

#include <array>

class GraphEditRootBox;

// In the order of options with four parts.
enum PlotSide
{
    Bottom,
    Left,
    Top,
    Right,
    PlotSideCount
};
// How far decorations reach beyond the sides of the plot, in points.
using PlotEdges = std::array<double, PlotSideCount>;

class GraphEditOptionBox : public ChildedPrimitiveBox
{
public:
    using ChildedPrimitiveBox::ChildedPrimitiveBox;

    // Nothing shows: the placeholder stands there.
    bool isEmpty() const override;

    // Called in each layout of the graphic, once it knows its plot range and before it knows its size.
    virtual void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) = 0;
    // Then all of them have their layout. What stands at the ticks widens the edges; labels go beyond them,
    // and widen them again.
    virtual void measureTicks(PlotEdges&) {}
    virtual void placeLabels(PlotEdges&) {}

    // Whether what stands in it can be edited; the option then gets what it says from there on.
    virtual bool isEditable() const { return false; }
    virtual NoteCommandData optionFromContent() const { return {}; }
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;

protected:
    // A list or a single box; null for nothing. Content that is as before stays, with its layout.
    void setContent(BoxSlot content, FormatInfo& info);
    GraphEditRootBox& graphic() const;
};
