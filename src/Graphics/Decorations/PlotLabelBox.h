// The title above a plot.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class InsetBox;

class PlotLabelBox final : public ConcreteBox<PlotLabelBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& root, FormatInfo& info) override;
    void placeLabels(PlotEdges& edges) override;
    bool isEditable() const override { return true; }
    NoteCommandData optionFromContent() const override;

private:
    double distance = 0; // from the plot, in points
};
