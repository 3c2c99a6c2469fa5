// What a graphic shows besides its content, because options say so: axes, frame, grid lines, labels. Such a
// box is in no file. It makes its primitives from the options of the graphic, which lays them out as it does
// the content.
#pragma once

#include "Graphics/GraphicElement.h"
#include "Options/OptionRule.h"

#include <array>

class GraphicRoot;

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
using PlotMargins = std::array<double, PlotSideCount>;

class GraphicDecoration : public ElementWithContent
{
public:
    using ElementWithContent::ElementWithContent;

    // Nothing shows: the placeholder stands there.
    bool isEmpty() const override;

    // Called in each layout of the graphic, once it knows its plot range and before it knows its size.
    virtual void makeContent(GraphicRoot const& graphic, FormatPass& info) = 0;
    // Then all of them have their layout. What stands at the ticks widens the edges; labels go beyond them,
    // and widen them again.
    virtual void measureTicks(PlotMargins&) {}
    virtual void placeLabels(PlotMargins&) {}

    // Whether what stands in it can be edited; the option then gets what it says from there on.
    virtual bool isEditable() const { return false; }
    virtual OptionRule optionFromContent() const { return {}; }
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    // Its boxes are no longer as they were made.
    void noteEdit() { made[0] = nullptr; }
    void markStylesInUse() const override;

protected:
    // A list or a single box; null for nothing. Where the same is made again, the boxes that are there stay,
    // with their layout and the values that they show.
    void setContent(BoxSlot content, FormatPass& info);
    GraphicRoot& graphic() const;

private:
    BoxSlots<1> made; // the content before its layout
};
