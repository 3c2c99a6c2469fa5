// The title above a plot. A long one takes several lines.
#pragma once

#include "Expressions/ExprObject.h"
#include "Graphics/GraphicDecoration.h"

class InsetBox;

class PlotLabelBox final : public ConcreteBox<PlotLabelBox, GraphicDecoration>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphicRoot const& root, FormatPass& info) override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void placeLabels(PlotMargins& edges) override;
    bool isEditable() const override { return true; }
    OptionRule optionFromContent() const override;

private:
    BoxSlot makeLabel() const;

    ExprRef shownLabel;
    double room = 0;      // beside the plot's middle, in points
    double lineWidth = 0; // 0 where one line is enough
    double distance = 0;  // from the plot, in points
};
