// A sign in a graphic that is dragged with the mouse, also where nothing else can be edited. Its place is
// usually a Dynamic.
#pragma once

#include "Graphics/GraphEditBox.h"

#include <optional>

class BoxArguments;

class LocatorBox final : public ConcreteBox<LocatorBox, ChildedPrimitiveBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // Where the mouse may take it, in drawing coordinates; anywhere without one.
    std::optional<NRect> region() const;
    bool isEnabled() const;

    std::vector<GraphCoordArray const*> places() const override;
    void setPlaces(std::span<ExprRef const> places) override;

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

private:
    // In the place of the sign that it has.
    void makeSign(bool isEnabled);
    // In points.
    std::optional<FloatPoint> sizeOfSign() const;
    GraphEditBox& sign() const { return static_cast<GraphEditBox&>(*child()); }

    ExprRef appearance, further; // as they are written; null without one
    bool showsEnabled = true;
};
