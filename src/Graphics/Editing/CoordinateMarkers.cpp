#include "Graphics/Editing/CoordinateMarkers.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Graphics/Editing/ElementAt.h"
#include "Graphics/GraphicRoot.h"
#include "Options/EvaluationContext.h"
#include "Options/Styles/OptionRules.h"

#include <cmath>
#include <cstdio>
#include <string_view>

namespace {

constexpr double Nearby = 3.5;

CoordinateFrame frameOf(GraphicRoot const& graphic)
{
    CoordinateFrames frames;
    BoxComputeRootOffset(graphic.child(0), frames);
    return frames.frame();
}

FloatPoint mapped(Transform2D const& transform, FloatPoint point)
{
    transform.mapPoint(point, point);
    return point;
}

bool isPlain(ExprObject const& function)
{
    using namespace std::string_view_literals;
    return function.isSymbol() && (function.text() == "Automatic"sv || function.text() == "Identity"sv);
}

std::string plainText(FloatPoint const& place)
{
    char text[64];
    std::snprintf(text, sizeof text, "{%.4g, %.4g}", place.x, place.y);
    std::string written = text;
    for (std::size_t at = 0; (at = written.find('e', at)) != written.npos; at += 3)
        written.replace(at, 1, "*^");
    return written;
}

}

CoordinateMarkers::Hold CoordinateMarkers::add(GraphicRoot const& graphic, FloatPoint const& place,
                                               bool isRectangle)
{
    const FloatPoint part = mapped(frameOf(graphic).inverseKind(CoordinateKind::ImageScaled), place);
    markers.push_back({part, part, isRectangle});
    return {markers.size() - 1, !isRectangle, true, !isRectangle, true};
}

std::optional<CoordinateMarkers::Hold> CoordinateMarkers::at(GraphicRoot const& graphic,
                                                             FloatPoint const& place) const
{
    const CoordinateFrame frame = frameOf(graphic);
    Transform2D const& toScreen = frame.kind(CoordinateKind::ImageScaled);
    for (std::size_t i = markers.size(); i-- > 0;) {
        const FloatPoint a = mapped(toScreen, markers[i].first), b = mapped(toScreen, markers[i].second);
        const auto isNear = [&](double x, double y) {
            return std::hypot(place.x - x, place.y - y) <= Nearby;
        };
        if (!markers[i].isRectangle) {
            if (isNear(a.x, a.y))
                return Hold{i, true, true, true, true};
            continue;
        }
        for (const bool isRight : {false, true})
            for (const bool isTop : {false, true})
                if (isNear(isRight ? b.x : a.x, isTop ? b.y : a.y))
                    return Hold{i, !isRight, isRight, !isTop, isTop};
        const FloatPoint corners[] = {a, {b.x, a.y}, b, {a.x, b.y}, a};
        for (int side = 0; side < 4; ++side)
            if (DistanceToSegment(place, corners[side], corners[side + 1]) <= 2)
                return Hold{i, true, true, true, true};
    }
    return std::nullopt;
}

void CoordinateMarkers::move(GraphicRoot const& graphic, Hold const& hold, FloatPoint const& way)
{
    FloatPoint part;
    frameOf(graphic).inverseKind(CoordinateKind::ImageScaled).mapVector(way, part);
    CoordinateMarker& marker = markers[hold.marker];
    marker.first.x += hold.movesLeft * part.x;
    marker.second.x += hold.movesRight * part.x;
    marker.first.y += hold.movesBottom * part.y;
    marker.second.y += hold.movesTop * part.y;
}

void CoordinateMarkers::removeEmptyRectangle()
{
    if (markers.empty() || !markers.back().isRectangle)
        return;
    auto const& [first, second, isRectangle] = markers.back();
    if (first.x == second.x || first.y == second.y)
        markers.pop_back();
}

void CoordinateMarkers::draw(Graphics& graphics, GraphicRoot const& graphic) const
{
    constexpr RGBColor color = {0x9E9E, 0x4E4E, 0x0000};
    constexpr FixCoord size = 3 * FixCoordsPerPoint;
    const CoordinateFrame frame = frameOf(graphic);
    graphics.gsave();
    graphics.setForeground(color);
    graphics.setLineWidth(FixCoordsPerPoint);
    for (CoordinateMarker const& marker : markers) {
        const auto place = [&](FloatPoint const& part) {
            const FloatPoint at = mapped(frame.kind(CoordinateKind::ImageScaled), part);
            return Point{PointsToFixCoord(at.x), PointsToFixCoord(at.y)};
        };
        const Point first = place(marker.first);
        if (marker.isRectangle)
            graphics.frameRect(RectFromCorners(first, place(marker.second)));
        else
            graphics.drawPoints({&first, 1}, size);
    }
    graphics.grestore();
}

std::u16string CoordinateMarkers::text(GraphicRoot& graphic) const
{
    const ExprRef function = CoordinatesToolFunction(graphic, "CopiedValueFunction");
    const CoordinateFrame frame = frameOf(graphic);
    std::string plain;
    std::vector<ExprRef> values;
    const auto add = [&](FloatPoint const& part) {
        const FloatPoint place =
            ValuesAt(graphic, mapped(frame.inverseKind(CoordinateKind::Plain),
                                     mapped(frame.kind(CoordinateKind::ImageScaled), part)));
        plain += plainText(place);
        return MakeApplication(function.get(), MakeListExpr({place.x, place.y}));
    };
    for (CoordinateMarker const& marker : markers) {
        plain += plain.empty() ? "{" : ", ";
        if (!marker.isRectangle) {
            values.push_back(add(marker.first));
            continue;
        }
        plain += "{";
        const ExprRef first = add(marker.first);
        plain += ", ";
        values.push_back(MakeListExpr(first, add(marker.second)));
        plain += "}";
    }
    if (isPlain(*function))
        return FromUTF8(plain + "}");
    EvaluationContext context(graphic);
    const ExprRef value = EvaluateForOption(context, MakeListExpr(std::span<ExprRef const>(values)).get());
    return value ? std::u16string(ExprToUnicode(value.get()).view()) : std::u16string();
}

FloatPoint ValuesAt(GraphicRoot const& graphic, FloatPoint const& place)
{
    using namespace std::string_view_literals;
    ExprObject const* const method = graphic.option(GraphicOption::Method).display();
    const int axes = PlaceOfRule(method, "Axes");
    ExprObject const* const scales = axes > 0 ? method->part(axes, 2) : nullptr;
    const auto valueOn = [scales](int axis, double at) {
        const bool isLogarithmic =
            scales && scales->isListOf(2) && scales->part(axis)->isString() && scales->text(axis) == "Log"sv;
        return isLogarithmic ? std::pow(10, at) : at;
    };
    return {valueOn(1, place.x), valueOn(2, place.y)};
}

ExprRef CoordinatesToolFunction(GraphicRoot const& graphic, char const* name)
{
    using namespace std::string_view_literals;
    const auto settingIn = [name](ExprObject const* rules) {
        const int place = rules && rules->isList() ? PlaceOfRule(rules, name) : 0;
        return place > 0 ? ExprRef(rules->part(place, 2)) : ExprRef();
    };
    ExprRef function = settingIn(graphic.option(GraphicOption::CoordinatesToolOptions).display());
    ExprObject const* const method = graphic.option(GraphicOption::Method).display();
    if (const int place = PlaceOfRule(method, "CoordinatesToolOptions"); place > 0)
        function = settingIn(method->part(place, 2));
    const bool isDisplay = name == "DisplayFunction"sv;
    if (isDisplay && (!function || function == Symbol::Automatic))
        return CoordinatesToolFunction(graphic, "CopiedValueFunction");
    return function ? function : MakeSymbolExpr("Identity");
}
