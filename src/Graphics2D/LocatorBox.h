// A marker in a graphic that is dragged with the mouse, also where nothing else can be edited. Its place is
// usually a Dynamic.
#pragma once

#include "Graphics/GraphicElement.h"

#include <optional>

class BoxArguments;

class LocatorBox final : public ConcreteBox<LocatorBox, ElementWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // Where the mouse may take it, in drawing coordinates; anywhere without one.
    std::optional<Rect> region() const;
    bool isEnabled() const;

    std::vector<CoordinateArray const*> places() const override;
    void setPlaces(std::span<ExprRef const> places) override;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

private:
    // In the place of the marker that it has.
    void makeMarker(bool isEnabled);
    // In points.
    std::optional<FloatPoint> sizeOfMarker() const;
    GraphicElement& marker() const { return static_cast<GraphicElement&>(*child()); }

    ExprRef appearance, further; // as they are written; null without one
    bool showsEnabled = true;
};
