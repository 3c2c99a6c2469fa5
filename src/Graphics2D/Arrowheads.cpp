#include "Graphics2D/Arrowheads.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

namespace {

constexpr FloatPoint Outline[] = {{-1, 0.26316},         {-0.98534, 0.23323},
                                  {-0.95326, 0.16142},   {-0.93622, 0.11824},
                                  {-0.92147, 0.074695},  {-0.91122, 0.034158},
                                  {-0.9077, 0},          {-0.91122, -0.030916},
                                  {-0.92147, -0.070916}, {-0.93622, -0.11592},
                                  {-0.95326, -0.16186},  {-0.98534, -0.24031},
                                  {-1, -0.27368},        {0, 0}};
constexpr double UsualInset = 0.9077;
constexpr double UsualLength = 0.04; // of the plot's width

struct NamedLength
{
    std::string_view name;
    double points;
};
constexpr NamedLength NamedLengths[] = {{"Tiny", 4}, {"Small", 7}, {"Medium", 12}, {"Large", 20}};

bool isAutomatic(ExprObject const* value)
{
    return value == BuiltinSymbol(Symbol::Automatic);
}

std::optional<LengthValue> lengthFrom(ExprObject const* size)
{
    if (isAutomatic(size))
        return LengthValue{.scaled = UsualLength};
    if (size->fitsMachineNumber())
        return LengthValue{.scaled = size->realValue()};
    for (NamedLength const& row : NamedLengths)
        if (size->isSymbol() && row.name == size->text())
            return LengthValue{.points = row.points};
    return std::nullopt;
}

// A graphic, or that and how far the line reaches into it.
void readGraphic(ExprObject const* given, Arrowhead& head)
{
    ExprObject const* const graphic = given->isList() && given->length() > 0 ? given->part(1) : given;
    if (graphic->isCallOf("GraphicsBox") && graphic->length() > 0) {
        head.graphic = graphic;
        head.inset = 0;
    } else {
        ReportAboutExpression(TextResource::GEArrowheadsBadGraphics, given);
    }
    if (!given->isList() || given->length() < 2)
        return;
    ExprObject const* const inset = given->part(2);
    if (inset->fitsMachineNumber() || isAutomatic(inset))
        head.inset = inset->realValue();
    else
        ReportAboutExpression(TextResource::GEArrowheadsBadShaftForeshortening, given);
    if (given->length() > 2)
        ReportAboutExpression(TextResource::GEArrowheadsExtraElements, given);
}

Arrowhead readHead(ExprObject const* given, double usualPosition)
{
    Arrowhead head = {{.scaled = UsualLength}, usualPosition, UsualInset, {}};
    const int count = given->isList() ? given->length() : 1;
    const auto part = [&](int i) { return given->isList() ? given->part(i) : given; };
    if (count == 0) {
        ReportAboutExpression(TextResource::GEArrowheadsArgCount, given);
        return head;
    }
    if (const std::optional<LengthValue> length = lengthFrom(part(1)))
        head.length = *length;
    else
        ReportAboutExpression(TextResource::GEArrowheadsBadScale, given);
    if (count > 1 && !isAutomatic(part(2))) {
        const double position = part(2)->realValue();
        if (!part(2)->fitsMachineNumber())
            ReportAboutExpression(TextResource::GEArrowheadsBadPosition, given);
        else if (position < 0 || position > 1)
            ReportAboutExpression(TextResource::GEArrowheadsBadPositionRange, given);
        else
            head.position = position;
    }
    if (count > 2)
        readGraphic(part(3), head);
    if (count > 3)
        ReportAboutExpression(TextResource::GEArrowheadsExtraElements, given);
    return head;
}

}

std::vector<Arrowhead> ReadArrowheads(ExprObject const* option)
{
    if (!option->isList()) {
        if (lengthFrom(option))
            return {readHead(option, 1)};
        ReportAboutExpression(TextResource::GEArrowheadsBadForm, option);
        return {};
    }
    std::vector<Arrowhead> heads;
    const int count = option->length();
    for (int i = 1; i <= count; ++i)
        heads.push_back(readHead(option->part(i), count == 1 ? 1 : double(i - 1) / (count - 1)));
    return heads;
}

std::span<FloatPoint const> ArrowheadOutline()
{
    return Outline;
}

// Lines.

MeasuredLine::MeasuredLine(std::span<FloatPoint const> points, std::span<FloatPoint const> measure)
    : points(points.begin(), points.end()), distances(1, 0)
{
    for (std::size_t i = 1; i < measure.size(); ++i)
        distances.push_back(distances.back() +
                            std::hypot(measure[i].x - measure[i - 1].x, measure[i].y - measure[i - 1].y));
}

// Its first point; the last one where the line is over.
std::size_t MeasuredLine::segmentAt(double distance) const
{
    const auto end = std::ranges::lower_bound(distances, distance);
    const std::size_t i = std::size_t(end - distances.begin());
    return std::clamp<std::size_t>(i, 1, std::max<std::size_t>(points.size() - 1, 1)) - 1;
}

FloatPoint MeasuredLine::at(double distance) const
{
    if (points.size() < 2)
        return points.front();
    const std::size_t i = segmentAt(distance);
    const double length = distances[i + 1] - distances[i];
    const double part = length > 0 ? std::clamp((distance - distances[i]) / length, 0.0, 1.0) : 0;
    return {points[i].x + part * (points[i + 1].x - points[i].x),
            points[i].y + part * (points[i + 1].y - points[i].y)};
}

MeasuredLine MeasuredLine::between(double start, double end) const
{
    MeasuredLine part;
    part.points.push_back(at(start));
    part.distances.push_back(0);
    for (std::size_t i = 0; i < points.size(); ++i)
        if (distances[i] > start && distances[i] < end) {
            part.points.push_back(points[i]);
            part.distances.push_back(distances[i] - start);
        }
    part.points.push_back(at(end));
    part.distances.push_back(end - start);
    return part;
}

MeasuredLine MeasuredLine::reversed() const
{
    MeasuredLine other;
    other.points.assign(points.rbegin(), points.rend());
    for (std::size_t i = distances.size(); i-- > 0;)
        other.distances.push_back(length() - distances[i]);
    return other;
}

namespace {

FloatPoint unit(FloatPoint const& way)
{
    const double length = std::hypot(way.x, way.y);
    return length > 0 ? FloatPoint{way.x / length, way.y / length} : FloatPoint();
}
FloatPoint from(FloatPoint const& a, FloatPoint const& b)
{
    return {b.x - a.x, b.y - a.y};
}
double lengthOf(FloatPoint const& way)
{
    return std::hypot(way.x, way.y);
}

// On the way from `far`, which lies outside of the circle, to `near` inside.
FloatPoint meetCircle(FloatPoint const& center, double radius, FloatPoint const& far, FloatPoint const& near)
{
    const FloatPoint way = from(far, near), out = from(center, far);
    const double a = way.x * way.x + way.y * way.y, b = out.x * way.x + out.y * way.y,
                 c = out.x * out.x + out.y * out.y - radius * radius;
    double part = (-b - std::sqrt(std::max(b * b - a * c, 0.0))) / a;
    if (!(part >= 0 && part <= 1))
        part = 0.5;
    return {far.x + part * way.x, far.y + part * way.y};
}

}

Transform2D MeasuredLine::headAt(double tipDistance, double headLength) const
{
    if (headLength < 0)
        return reversed().headAt(length() - tipDistance, -headLength);
    if (points.size() < 2)
        return {0, 0, 0, 0, points.front().x, points.front().y};
    FloatPoint tip = at(tipDistance);
    const std::size_t segment = segmentAt(tipDistance);
    const FloatPoint along = unit(from(points[segment], points[segment + 1]));
    FloatPoint direction = along;

    std::size_t behind = segment + 1;
    while (behind > 0 && lengthOf(from(points[behind - 1], tip)) <= headLength)
        --behind;
    if (behind > 0) {
        constexpr double widest = 0.25732568388198557; // half the angle of the usual head's tip
        const FloatPoint base =
            meetCircle(tip, headLength, points[behind - 1], behind > segment ? tip : points[behind]);
        const FloatPoint chord = unit(from(base, tip));
        const double cosine = chord.x * along.x + chord.y * along.y;
        const FloatPoint before = segment > 0 ? from(points[segment - 1], points[segment]) : FloatPoint();
        if (cosine >= std::cos(widest)) {
            direction = chord;
        } else if (lengthOf(before) <= headLength) {
            const double turn = along.x * chord.y - along.y * chord.x < 0 ? -widest : widest;
            direction = {along.x * std::cos(turn) - along.y * std::sin(turn),
                         along.x * std::sin(turn) + along.y * std::cos(turn)};
        } else {
            tip = points[segment];
            direction = unit(before);
        }
    }
    const double x = direction.x * headLength, y = direction.y * headLength;
    return {x, y, y, -x, tip.x, tip.y};
}
