#include "Graphics/Editing/SizePress.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/GraphicSize.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LeastSize = 11;
constexpr double LeastPart = 0.01; // of a plot that is cropped

class SizePress final : public GraphicsPress
{
public:
    SizePress(GraphicRoot const& graphic, RectHandle handle, bool changesRange)
        : place(graphic), side(SideOfHandle(handle)),
          magnification(GetFontMagnificationRatio(graphic.resolvedStyle->font)), changesRange(changesRange),
          range(graphic.plotRange())
    {
        auto const& plot = graphic.placement().plot;
        plotWidth = plot.right - plot.left;
        plotHeight = plot.bottom - plot.top;
        const Rect image = graphic.imageRect();
        width = std::max(FixCoordToPoints(image.width()) / magnification, 1.0);
        height = std::max(FixCoordToPoints(image.height()) / magnification, 1.0);
        double const* const sizes = graphic.option(GraphicOption::ImageSize).doubleValues();
        hasBothSizes = sizes[1] >= 0 && sizes[3] >= 0;
        aspectRatio = graphic.option(GraphicOption::AspectRatio).doubleValue();
        if (aspectRatio == OptionCode::Automatic || aspectRatio == 0)
            aspectRatio = (range[1].max - range[1].min) / (range[0].max - range[0].min);
    }

    bool isAdjustment() const override { return true; }
    bool dragTo(Box& root, GraphicsDrag const& drag) override
    {
        auto* const graphic = static_cast<GraphicRoot*>(place.findIn(root));
        if (!graphic)
            return false;
        const auto grown = [this](double size, int direction, FixCoord way) {
            return std::max(std::round(size + direction * FixCoordToPoints(way) / magnification), LeastSize);
        };
        const double newWidth = grown(width, side.x, drag.now.x - drag.start.x);
        const double newHeight = grown(height, side.y, drag.now.y - drag.start.y);
        ChangeGraphicOptions(*graphic, changesRange         ? widened(newWidth, newHeight)
                                       : drag.isConstrained ? stretched(newWidth, newHeight)
                                                            : enlarged(newWidth, newHeight));
        return true;
    }

private:
    using Options = std::vector<OptionRule>;

    static OptionRule sizeOption(ExprRef const& newWidth, ExprRef const& newHeight)
    {
        return {CommandOrOption::GraphicsBoxOptionsImageSize, false, MakeListExpr(newWidth, newHeight)};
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
            options.push_back({CommandOrOption::GraphicsBoxOptionsAspectRatio, false,
                               MakeRealExpr(aspectRatio * newHeight * width / (newWidth * height))});
        return options;
    }
    Options widened(double newWidth, double newHeight) const
    {
        // What was to be seen stays as large. The side opposite the handle keeps its end of the range.
        const double wider = std::max(1 + (newWidth - width) * magnification / plotWidth, LeastPart);
        const double higher = std::max(1 + (newHeight - height) * magnification / plotHeight, LeastPart);
        const auto grown = [](PlotInterval const& axis, int direction, double factor) {
            const double span = (axis.max - axis.min) * factor;
            return direction < 0 ? MakeListExpr({axis.max - span, axis.max})
                                 : MakeListExpr({axis.min, axis.min + span});
        };
        return {sizeOption(MakeRealExpr(newWidth), MakeRealExpr(newHeight)),
                {CommandOrOption::GraphicsBoxOptionsPlotRange, false,
                 MakeListExpr(grown(range[0], side.x, wider), grown(range[1], -side.y, higher))},
                {CommandOrOption::GraphicsBoxOptionsPlotRangePadding, false, BuiltinSymbol(Symbol::None)},
                {CommandOrOption::GraphicsBoxOptionsAspectRatio, false,
                 MakeRealExpr(plotHeight * higher / (plotWidth * wider))}};
    }

    BoxPlace const place;
    Point const side; // of the handle
    double const magnification;
    bool const changesRange;
    PlotRange const range;
    double width, height, plotWidth, plotHeight, aspectRatio; // at the click
    bool hasBothSizes;
};

class MarginPress final : public GraphicsPress
{
public:
    // Without a side the picture moves.
    MarginPress(GraphicRoot const& graphic, Point side)
        : place(graphic), side(side), magnification(GetFontMagnificationRatio(graphic.resolvedStyle->font)),
          margins(GraphicMargins(graphic))
    {}

    bool isAdjustment() const override { return true; }
    bool dragTo(Box& root, GraphicsDrag const& drag) override
    {
        auto* const graphic = static_cast<GraphicRoot*>(place.findIn(root));
        if (!graphic)
            return false;
        FloatRect wanted = margins;
        follow(wanted.left, wanted.right, side.x, drag.now.x - drag.start.x, drag.isConstrained);
        follow(wanted.top, wanted.bottom, side.y, drag.now.y - drag.start.y, drag.isConstrained);
        const OptionRule option = {CommandOrOption::GraphicsBoxOptionsImageMargins, false,
                                   MakeListExpr(MakeListExpr({wanted.left, wanted.right}),
                                                MakeListExpr({wanted.bottom, wanted.top}))};
        ChangeGraphicOptions(*graphic, {&option, 1});
        return true;
    }

private:
    void follow(double& low, double& high, int direction, FixCoord way, bool isAlike) const
    {
        const double more = std::round(FixCoordToPoints(way) / magnification);
        if (side == Point()) {
            low += more;
            high -= more;
            // What one side has too little the other gives.
            high += std::min(low, 0.0);
        } else if (isAlike && direction != 0) {
            low = high = (low + high + direction * more) / 2;
        } else if (direction != 0) {
            (direction < 0 ? low : high) += direction * more;
        }
        low = std::max(low, 0.0);
        high = side == Point() && isAlike ? low : std::max(high, 0.0);
    }

    BoxPlace const place;
    Point const side;
    double const magnification;
    FloatRect const margins; // at the click
};

}

std::unique_ptr<GraphicsPress> PressHandle(GraphicRoot const& graphic, RectHandle handle, SizeChange change)
{
    if (change == SizeChange::Margins)
        return std::make_unique<MarginPress>(graphic, SideOfHandle(handle));
    return std::make_unique<SizePress>(graphic, handle,
                                       change == SizeChange::Range && graphic.is(BoxFlag::Graphics2DRoot));
}

std::unique_ptr<GraphicsPress> PressFrame(GraphicRoot const& graphic)
{
    return std::make_unique<MarginPress>(graphic, Point());
}

MouseCursor CursorOfHandle(RectHandle handle)
{
    const auto [x, y] = SideOfHandle(handle);
    if (x == 0 || y == 0)
        return x == 0 ? MouseCursor::ResizeVertically : MouseCursor::ResizeHorizontally;
    return x == y ? MouseCursor::ResizeFallingDiagonal : MouseCursor::ResizeRisingDiagonal;
}
