// The title above a plot. A long one takes several lines.
#pragma once

#include "Expressions/ExprObject.h"
#include "Graphics/GraphEditOptionBox.h"

class InsetBox;

class PlotLabelBox final : public ConcreteBox<PlotLabelBox, GraphEditOptionBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void makeContent(GraphEditRootBox const& root, FormatInfo& info) override;
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    void placeLabels(PlotEdges& edges) override;
    bool isEditable() const override { return true; }
    NoteCommandData optionFromContent() const override;

private:
    BoxSlot makeLabel() const;

    ExprRef shownLabel;
    double room = 0;      // beside the plot's middle, in points
    double lineWidth = 0; // 0 where one line is enough
    double distance = 0;  // from the plot, in points
};
