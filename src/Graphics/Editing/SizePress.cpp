#include "Graphics/Editing/SizePress.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/GraphEditRootBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LeastSize = 11;

// It keeps its proportions, unless Shift stretches the plot.
class SizePress final : public GraphicsPress
{
public:
    SizePress(GraphEditRootBox const& graphic, RectHandle handle)
        : place(graphic), side(SideOfHandle(handle)),
          magnification(GetNoteFontMagnificationRatio(graphic.cstyle->font))
    {
        const NRect image = graphic.imageRect();
        width = std::max(FixCoordToPoints(image.width()) / magnification, 1.0);
        height = std::max(FixCoordToPoints(image.height()) / magnification, 1.0);
        double const* const sizes = graphic.option(GraphicOption::ImageSize).doubleValues();
        hasBothSizes = sizes[1] >= 0 && sizes[3] >= 0;
        aspectRatio = graphic.option(GraphicOption::AspectRatio).doubleValue();
        PlotRange const& range = graphic.plotRange();
        if (aspectRatio == OptionCode::Automatic || aspectRatio == 0)
            aspectRatio = (range[1].max - range[1].min) / (range[0].max - range[0].min);
    }

    bool isAdjustment() const override { return true; }
    bool dragTo(Box& root, GraphicsDrag const& drag) override
    {
        auto* const graphic = static_cast<GraphEditRootBox*>(place.findIn(root));
        if (!graphic)
            return false;
        const auto grown = [this](double size, int direction, FixCoord way) {
            return std::max(std::round(size + direction * FixCoordToPoints(way) / magnification), LeastSize);
        };
        const double newWidth = grown(width, side.x, drag.now.x - drag.start.x);
        const double newHeight = grown(height, side.y, drag.now.y - drag.start.y);
        ChangeGraphicOptions(*graphic, drag.isConstrained ? stretched(newWidth, newHeight)
                                                          : enlarged(newWidth, newHeight));
        return true;
    }

private:
    using Options = std::vector<NoteCommandData>;

    static NoteCommandData sizeOption(ExprRef const& newWidth, ExprRef const& newHeight)
    {
        return {NMenuCommand::GraphicsBoxOptionsImageSize, false, MakeListExpr(newWidth, newHeight)};
    }
    Options enlarged(double newWidth, double newHeight) const
    {
        const bool followsHeight = side.x == 0;
        const ExprRef automatic = BuiltinSymbol(Symbol::Automatic);
        if (followsHeight)
            return {
                sizeOption(hasBothSizes ? MakeRealExpr(std::round(newHeight * width / height)) : automatic,
                           MakeRealExpr(newHeight))};
        return {sizeOption(MakeRealExpr(newWidth),
                           hasBothSizes ? MakeRealExpr(std::round(newWidth * height / width)) : automatic)};
    }
    Options stretched(double newWidth, double newHeight) const
    {
        Options options = {sizeOption(MakeRealExpr(newWidth), MakeRealExpr(newHeight))};
        if (aspectRatio > 0) // the plot fills the picture already
            options.push_back({NMenuCommand::GraphicsBoxOptionsAspectRatio, false,
                               MakeRealExpr(aspectRatio * newHeight * width / (newWidth * height))});
        return options;
    }

    BoxPlace const place;
    NPoint const side; // of the handle
    double const magnification;
    double width, height, aspectRatio; // at the click
    bool hasBothSizes;
};

}

std::unique_ptr<GraphicsPress> PressHandle(GraphEditRootBox const& graphic, RectHandle handle)
{
    return std::make_unique<SizePress>(graphic, handle);
}

MouseCursor CursorOfHandle(RectHandle handle)
{
    const auto [x, y] = SideOfHandle(handle);
    if (x == 0 || y == 0)
        return x == 0 ? MouseCursor::ResizeVertically : MouseCursor::ResizeHorizontally;
    return x == y ? MouseCursor::ResizeFallingDiagonal : MouseCursor::ResizeRisingDiagonal;
}
