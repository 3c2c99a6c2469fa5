#include "PostScript/Operators/OperatorTable.h"
#include "PostScript/PostScriptInterpreter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Points, surfaces, lines in pieces.

void o_Qdot(PostScriptInterpreter& ps)
{
    const FloatPoint point = ps.stack.popPoint();
    ps.graphics.pushState();
    ps.graphics->dashes = {};
    ps.graphics.newpath();
    ps.graphics.moveto(point);
    ps.graphics.lineto(point);
    ps.graphics.stroke();
    ps.graphics.popState();
}

void popPolygon(PostScriptInterpreter& ps)
{
    ps.graphics.moveto(ps.stack.popPoint());
    for (int i = 0; i < 3; ++i)
        ps.graphics.lineto(ps.stack.popPoint());
}

void o_Qtetra(PostScriptInterpreter& ps)
{
    popPolygon(ps);
    ps.graphics.fill();
}

void o_Qetetra(PostScriptInterpreter& ps)
{
    popPolygon(ps);
    ps.graphics.closepath();
    const bool isDashed = !ps.graphics->dashes.empty();
    if (isDashed) {
        ps.graphics.pushState();
        ps.graphics.fill();
        ps.graphics.popState();
        ps.graphics->color = {};
        ps.graphics.stroke();
    } else {
        ps.graphics.fillAndFrame();
        ps.graphics->color = {};
    }
}

// The dashes of a line go on in its next piece.
void o_Qistroke(PostScriptInterpreter& ps)
{
    if (ps.graphics.isPathEmpty())
        return;
    const FloatPoint end = ps.graphics.currentpoint("Qistroke");
    const double length = ps.graphics.pathLength();
    ps.graphics.stroke();
    ps.graphics.moveto(end);
    ps.graphics->dashOffset += length;
}

void o_Qfstroke(PostScriptInterpreter& ps)
{
    ps.graphics.stroke();
    ps.graphics->dashOffset = 0;
}

// Labels: lines of text below one another.

struct Label
{
    PSTextBox box;
    std::vector<FloatPoint> starts; // of its lines
};

FloatPoint turned(FloatPoint const& point, double degrees)
{
    const double angle = degrees * std::numbers::pi / 180;
    return {point.x * std::cos(angle) - point.y * std::sin(angle),
            point.x * std::sin(angle) + point.y * std::cos(angle)};
}

double emWidth(PostScriptInterpreter& ps)
{
    return ps.graphics.measure("mm").right - ps.graphics.measure("m").right;
}

// The label's lines stand below one another before they are turned.
Label layOutLines(PostScriptInterpreter& ps, std::span<PSObject const> lines, double gap, double degrees)
{
    Label label;
    PSTextBox& box = label.box;
    for (PSObject const& line : lines) {
        if (line.kind != PSKind::String)
            pserror("Qvboxa", PSError::WrongKind);
        const PSTextBox text = ps.graphics.measure(line.text());
        const double baseline = label.starts.empty() ? 0 : box.bottom - text.top - gap;
        if (label.starts.empty())
            box = text;
        box = {std::min(box.left, text.left), baseline + text.bottom, std::max(box.right, text.right),
               box.top};
        label.starts.push_back(turned({0, baseline}, degrees));
    }
    if (degrees == 0)
        return label;
    PSTextBox around{1e300, 1e300, -1e300, -1e300};
    for (FloatPoint const& corner : {FloatPoint{box.left, box.bottom}, FloatPoint{box.right, box.bottom},
                                     FloatPoint{box.left, box.top}, FloatPoint{box.right, box.top}}) {
        const FloatPoint place = turned(corner, degrees);
        around = {std::min(around.left, place.x), std::min(around.bottom, place.y),
                  std::max(around.right, place.x), std::max(around.top, place.y)};
    }
    box = around;
    return label;
}

Label layOut(PostScriptInterpreter& ps, std::span<PSObject const> lines, double degrees, bool takesMargins)
{
    constexpr double gapInEms = 0.3;
    if (lines.empty())
        pserror("Qvboxa", PSError::NoLines);
    const double gap = gapInEms * emWidth(ps);
    Label label = layOutLines(ps, lines, gap, degrees);
    if (takesMargins && std::exchange(ps.plot.hasMargins, false)) {
        const auto widened = [gap](double margin) { return margin == 0 ? 0 : margin + gap; };
        const PSTextBox margins = std::exchange(ps.plot.margins, {});
        label.box.left -= widened(margins.left);
        label.box.right += widened(margins.right);
        label.box.bottom -= widened(margins.bottom);
        label.box.top += widened(margins.top);
    }
    return label;
}

// What stands above the lines of a label.
struct LabelPlace
{
    FloatPoint anchor;
    FloatPoint side; // which point of its box lies there, from -1 to 1
    double degrees = 0;
};

LabelPlace popPlace(PostScriptInterpreter& ps, bool hasAngle)
{
    LabelPlace place;
    place.degrees = hasAngle ? ps.stack.popNumber() : 0;
    place.side = ps.stack.popPoint();
    place.anchor = ps.stack.popPoint();
    return place;
}

template <bool hasAngle>
void o_showLabel(PostScriptInterpreter& ps)
{
    const LabelPlace place = popPlace(ps, hasAngle);
    const std::span<PSObject> lines = ps.stack.popArray();
    ps.graphics.moveto(place.anchor);
    ps.graphics->ctm = ps.plot.text;
    const FloatPoint anchor = ps.graphics.currentpoint("Qrotshowa");
    const Label label = layOut(ps, lines, place.degrees, true);
    const auto start = [](double low, double high, double side) {
        return -((low + high) + side * (high - low)) / 2;
    };
    const FloatPoint origin{anchor.x + start(label.box.left, label.box.right, place.side.x),
                            anchor.y + start(label.box.bottom, label.box.top, place.side.y)};
    for (std::size_t i = 0; i < lines.size(); ++i)
        ps.graphics.show(lines[i].text(), {origin.x + label.starts[i].x, origin.y + label.starts[i].y},
                         place.degrees);
    ps.graphics.newpath();
    ps.graphics->ctm = ps.plot.data;
}

template <bool hasAngle>
void o_labelBox(PostScriptInterpreter& ps)
{
    const LabelPlace place = popPlace(ps, hasAngle);
    const Label label = layOut(ps, ps.stack.popArray(), place.degrees, true);
    const double width = label.box.right - label.box.left, height = label.box.top - label.box.bottom;
    for (const int side : {-1, 1}) {
        const std::span<PSObject> entry = ps.memory.take<PSObject>(4);
        entry[0] = place.anchor.x;
        entry[1] = place.anchor.y;
        entry[2] = width * (side - place.side.x) / 2;
        entry[3] = height * (side - place.side.y) / 2;
        ps.stack.push({PSKind::Array, entry});
    }
}

void o_Qinner(PostScriptInterpreter& ps)
{
    const std::span<PSObject const> lines = ps.stack.index(5).values();
    if (ps.stack.index(5).kind != PSKind::Array)
        pserror("poparray", PSError::WrongKind);
    if (!ps.stack.index(0).isNumber())
        pserror("popnum", PSError::WrongKind);
    const Transform2D ctm = std::exchange(ps.graphics->ctm, ps.plot.text);
    const PSTextBox box = layOut(ps, lines, ps.stack.index(0).number, false).box;
    ps.graphics->ctm = ctm;
    ps.plot.labelWidth = std::max(ps.plot.labelWidth, box.right - std::min(box.left, 0.0));
    ps.plot.labelHeight = std::max(ps.plot.labelHeight, box.top - std::min(box.bottom, 0.0));
}

void o_Qouter(PostScriptInterpreter& ps)
{
    const FloatPoint side = ps.stack.popPoint();
    PlotFrame& plot = ps.plot;
    const double width = std::exchange(plot.labelWidth, 0) * side.x;
    const double height = std::exchange(plot.labelHeight, 0) * side.y;
    plot.margins = {std::max(width, 0.0), std::max(height, 0.0), std::max(-width, 0.0),
                    std::max(-height, 0.0)};
    plot.hasMargins = true;
}

constexpr PSOperatorRow Rows[] = {
    {"Qdot", o_Qdot},
    {"Qtetra", o_Qtetra},
    {"Qetetra", o_Qetetra},
    {"Qistroke", o_Qistroke},
    {"Qfstroke", o_Qfstroke},
    {"Qshowa", o_showLabel<false>},
    {"Qrotshowa", o_showLabel<true>},
    {"Qsboxa", o_labelBox<false>},
    {"Qrotsboxa", o_labelBox<true>},
    {"Qinner", o_Qinner},
    {"Qouter", o_Qouter},
};

}

PSOperatorRows PlotMarkOperators()
{
    return Rows;
}
