#include "Graphics/Decorations/GridLinesBox.h"

#include "Boxes/BoxMakers.h"
#include "Controls/TickSpacing.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/Decorations/AxisTicks.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/Decorations/ResolvedOptions.h"
#include "Graphics/DirectiveReader.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"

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
        if (const double place = (first + i) * step; place >= range.min)
            places.push_back(place);
    if (hasFrame && places.size() > 2) {
        const double near = step / 4;
        if (range.max - places.back() < near)
            places.pop_back();
        if (places.front() - range.min < near)
            places.erase(places.begin());
    }
    return places;
}

// Something in the option that is no grid line: then none are drawn.
struct GridFault
{
    MessageNumber message;
    ExprObject const* where;
};

// Lines at places of one axis, across the other.
class GridMaker
{
public:
    GridMaker(GraphicsBox const& graphic, int axis)
        : along(graphic.plotRange()[std::size_t(axis)]), across(graphic.plotRange()[std::size_t(1 - axis)]),
          axis(axis), hasFrame(graphic.hasFrame())
    {}

    ExprRef make(ExprObject const* setting)
    {
        if (IsAutomaticSetting(setting))
            for (const double place : automaticPlaces(along, hasFrame))
                add(place);
        else if (setting->isList())
            addGiven(setting);
        else if (setting->isSymbol() && setting != BuiltinSymbol(Symbol::None))
            ReportAboutExpression(TextResource::GEGridLinesBadDirection, setting);
        else if (!setting->isSymbol())
            throw GridFault{TextResource::GEGridLinesBadDirection, setting};
        return lines.empty() ? nullptr : MakeListExpr(std::span<ExprRef const>(lines));
    }

private:
    // Places, or {place, directives}.
    void addGiven(ExprObject const* list)
    {
        MarkSieve sieve(along, list->length());
        for (int i = 1; i <= list->length(); ++i) {
            ExprObject const* const line = list->part(i);
            const bool hasStyle = line->isListOf(2);
            ExprObject const* const place = hasStyle ? line->part(1) : line;
            if (!place->isNumber())
                throw GridFault{TextResource::GEGridLinesBadPosition, line};
            if (sieve.lets(place->realValue()))
                add(place->realValue(), hasStyle ? line->part(2) : nullptr);
        }
    }
    void add(double place, ExprObject const* directives = nullptr)
    {
        const auto point = [&](double end) {
            return axis == 0 ? MakeListExpr({place, end}) : MakeListExpr({end, place});
        };
        const ExprRef style = MakeListExpr(std::span<ExprRef const>(readable(directives)));
        lines.push_back(WithDirectives(
            style.get(), MakeFunctionExpr("LineBox", MakeListExpr(point(across.min), point(across.max)))));
    }
    static std::vector<ExprRef> readable(ExprObject const* directives)
    {
        std::vector<ExprRef> result;
        const int count = !directives ? 0 : directives->isList() ? directives->length() : 1;
        for (int i = 1; i <= count; ++i) {
            ExprObject const* const directive = directives->isList() ? directives->part(i) : directives;
            CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
            ErrorList errors;
            if (ReadDirective(directive, style, errors))
                result.emplace_back(directive);
            else
                ReportAboutExpression(TextResource::GEGridLinesBadStyle, directive);
        }
        return result;
    }

    PlotInterval const &along, &across;
    int const axis;
    bool const hasFrame;
    std::vector<ExprRef> lines;
};

}

void GridLinesBox::makeContent(GraphicRoot const& root, FormatPass& info)
{
    auto const& graphic = static_cast<GraphicsBox const&>(root);
    const ExprRef setting = ResolvedGridLines(graphic, info);
    if (setting == Symbol::None || setting == Symbol::False)
        return setContent(nullptr, info);
    std::vector<BoxSlot> directions;
    try {
        const bool isForBoth = IsAutomaticSetting(setting.get());
        if (!isForBoth && !setting->isListOf(2))
            throw GridFault{TextResource::GEGridLinesNotPair, setting.get()};
        for (int axis = 0; axis < 2; ++axis) {
            GridMaker maker(graphic, axis);
            directions.push_back(
                Styled(PieceFrom(maker.make(isForBoth ? setting.get() : setting->part(axis + 1))),
                       graphic.option(Graphic2DOption::DefaultGridLinesStyle),
                       graphic.option(Graphic2DOption::GridLinesStyle), axis));
        }
    } catch (GridFault const& fault) {
        ReportAboutExpression(fault.message, fault.where);
        return setContent(nullptr, info);
    }
    setContent(CreateBox(BoxTypeNumber::ListBox, directions), info);
}
