#include "Graphics/Decorations/GridLinesBox.h"

#include "Controls/TickSpacing.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/StyledPieces.h"
#include "Graphics/Decorations/TickedLine.h"
#include "Graphics2D/GraphicsBox.h"

#include <algorithm>
#include <cmath>

namespace {

// The greater ticks. Beside the sides of a frame there are none.
std::vector<double> automaticPlaces(PlotInterval const& range, bool hasFrame)
{
    const TickSpacing spacing = ComputeTickSpacing(range.min, range.max, MostMajorTicks);
    const double step = spacing.step * std::max(spacing.minorTicks, 1);
    std::vector<double> places;
    if (!(step > 0))
        return places;
    const double first = std::round((spacing.first + spacing.firstMajor * spacing.step) / step);
    for (int i = 0; i <= MostMajorTicks && (first + i) * step <= range.max; ++i)
        places.push_back((first + i) * step);
    if (hasFrame && places.size() > 2) {
        const double near = step / 4;
        if (range.max - places.back() < near)
            places.pop_back();
        if (places.front() - range.min < near)
            places.erase(places.begin());
    }
    return places;
}

// Lines at places of one axis, across the other.
class GridMaker
{
public:
    GridMaker(PlotRange const& range, int axis) : range(range), axis(axis) {}

    void addAutomatic(bool hasFrame)
    {
        for (const double place : automaticPlaces(range[std::size_t(axis)], hasFrame))
            add(place);
    }
    // A place, or {place, directives}. What is neither is left out.
    void addGiven(ExprObject const* line)
    {
        const bool hasStyle = line->isListOf(2);
        ExprObject const* const place = hasStyle ? line->part(1) : line;
        if (place->isNumber())
            add(place->realValue(), hasStyle ? line->part(2) : nullptr);
    }

    std::vector<ExprRef> lines;

private:
    void add(double place, ExprObject const* directives = nullptr)
    {
        PlotInterval const &along = range[std::size_t(axis)], &across = range[std::size_t(1 - axis)];
        if (!(place >= along.min && place <= along.max))
            return;
        const auto point = [&](double end) {
            return axis == 0 ? MakeListExpr({place, end}) : MakeListExpr({end, place});
        };
        ExprRef line = MakeFunctionExpr("LineBox", MakeListExpr(point(across.min), point(across.max)));
        lines.push_back(directives ? MakeListExpr(ExprRef(directives), std::move(line)) : std::move(line));
    }

    PlotRange const& range;
    int const axis;
};

}

void GridLinesBox::makeContent(GraphEditRootBox const& root, FormatInfo& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    ExprObject const* const setting = SettledOption(graphic.option(Graphic2DOption::GridLines));
    std::uint8_t const* const sides = graphic.option(Graphic2DOption::Frame).boolValues();
    const bool hasFrame = std::any_of(sides, sides + 4, [](std::uint8_t side) { return side != 0; });
    std::vector<BoxSlot> directions;
    for (int axis = 0; axis < 2; ++axis) {
        ExprObject const* const places = setting->isListOf(2) ? setting->part(axis + 1) : setting;
        GridMaker maker(graphic.plotRange(), axis);
        if (places == BuiltinSymbol(Symbol::Automatic))
            maker.addAutomatic(hasFrame);
        else if (places->isList())
            for (int i = 1; i <= places->length(); ++i)
                maker.addGiven(places->part(i));
        directions.push_back(StyledPieces(maker.lines, graphic.option(Graphic2DOption::DefaultGridLinesStyle),
                                          graphic.option(Graphic2DOption::GridLinesStyle), axis));
    }
    setContent(ListOfPieces(std::move(directions)), info);
}
