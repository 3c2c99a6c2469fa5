#include "PostScript/Operators/OperatorTable.h"
#include "PostScript/PostScriptInterpreter.h"

#include <algorithm>
#include <cmath>

namespace {

void moveToArea(PostScriptInterpreter& ps)
{
    const FloatRect area = ps.plot.areaIn(ps.graphics->ctm);
    ps.graphics->ctm.translate(area.left, area.bottom);
}

void o_QuorPictureStart(PostScriptInterpreter& ps)
{
    ps.graphics.pushState();
    moveToArea(ps);
    PlotFrame& plot = ps.plot;
    plot.text = plot.data = plot.absolute = plot.original = ps.graphics->ctm;
}

void o_QuorPictureEnd(PostScriptInterpreter& ps)
{
    ps.graphics.popState();
}

// What surrounds the part waits on the stack until its end.
void o_QuorSubStart(PostScriptInterpreter& ps)
{
    const FloatPoint high = ps.stack.popPoint(), low = ps.stack.popPoint();
    PlotFrame& plot = ps.plot;
    for (Transform2D const* matrix : {&plot.original, &plot.text, &plot.data})
        ps.stack.pushMatrix(*matrix);
    for (const double side : {plot.area.left, plot.area.right, plot.area.bottom, plot.area.top})
        ps.stack.push(side);

    Transform2D& ctm = ps.graphics->ctm;
    ctm.mapXY(low.x, low.y, plot.area.left, plot.area.bottom);
    ctm.mapXY(high.x, high.y, plot.area.right, plot.area.top);
    double across, up;
    plot.text.scaleFactors(across, up);
    ctm.setMatrix(std::copysign(across, plot.area.right - plot.area.left), 0, 0,
                  std::copysign(up, plot.area.top - plot.area.bottom), plot.area.left, plot.area.bottom);
    plot.text = ctm;
}

void o_QuorSubEnd(PostScriptInterpreter& ps)
{
    PlotFrame& plot = ps.plot;
    for (double* side : {&plot.area.top, &plot.area.bottom, &plot.area.right, &plot.area.left})
        *side = ps.stack.popNumber();
    for (Transform2D* matrix : {&plot.data, &plot.text, &plot.original})
        *matrix = ps.stack.popMatrix();
    ps.graphics->ctm = plot.data;
}

std::vector<PlotPoint> popPlotPoints(PostScriptInterpreter& ps)
{
    std::vector<PlotPoint> points;
    for (PSObject const& entry : ps.stack.popArray()) {
        const std::span<PSObject> values =
            entry.kind == PSKind::Array ? entry.values() : std::span<PSObject>();
        if (values.size() != 4 || !std::ranges::all_of(values, &PSObject::isNumber))
            pserror("togtp", PSError::WrongKind);
        points.push_back({{values[0].number, values[1].number}, {values[2].number, values[3].number}});
    }
    if (points.size() < 2)
        pserror("Qlp", PSError::TooFewOperands);
    return points;
}

void fitPlot(PostScriptInterpreter& ps, std::span<PlotPoint const> points, Transform2D const& original)
{
    constexpr double tolerance = 1e-6;
    const FloatRect area = ps.plot.areaIn(ps.graphics->ctm);
    if (std::abs(area.left) > tolerance || std::abs(area.bottom) > tolerance)
        pserror("QuorScale", PSError::OutOfRange);
    ps.plot.fit(ps.graphics->ctm, original, points, ps.settings.keepsAspectRatio);
    if (ps.settings.onlyMeasures)
        ps.finish();
}

void o_QuorScale(PostScriptInterpreter& ps)
{
    const std::vector<PlotPoint> points = popPlotPoints(ps);
    const double sy = ps.stack.popNumber(), ty = ps.stack.popNumber();
    const double sx = ps.stack.popNumber(), tx = ps.stack.popNumber();
    fitPlot(ps, points, {sx, 0, 0, sy, tx, ty});
}

void o_Qscale(PostScriptInterpreter& ps)
{
    fitPlot(ps, popPlotPoints(ps), {});
}

void o_QPlotRegion(PostScriptInterpreter& ps)
{
    const FloatPoint up = ps.stack.popPoint(), across = ps.stack.popPoint();
    FloatRect& area = ps.plot.area;
    const double width = area.right - area.left, height = area.top - area.bottom;
    area = {area.left + across.x * width, area.left + across.y * width, area.bottom + up.x * height,
            area.bottom + up.y * height};
    moveToArea(ps);
}

void o_QFill(PostScriptInterpreter& ps)
{
    constexpr double edge = 0.5;
    const FloatRect area = ps.plot.areaIn(ps.graphics->ctm);
    ps.graphics.newpath();
    ps.graphics.moveto({area.left - edge, area.top + edge});
    ps.graphics.lineto({area.right + edge, area.top + edge});
    ps.graphics.lineto({area.right + edge, area.bottom - edge});
    ps.graphics.lineto({area.left - edge, area.bottom - edge});
    ps.graphics.fill();
}

void o_useDataMatrix(PostScriptInterpreter& ps)
{
    ps.graphics->ctm = ps.plot.data;
}

void o_QBeginAbsScale(PostScriptInterpreter& ps)
{
    ps.graphics->ctm.scale(ps.plot.absoluteUnit(), ps.plot.absolute.d / ps.plot.data.d);
}

void o_Qabswid(PostScriptInterpreter& ps)
{
    ps.graphics->lineWidth = ps.stack.popNumber() * ps.plot.absoluteUnit();
}

void o_Qabsdash(PostScriptInterpreter& ps)
{
    const double offset = ps.stack.popNumber();
    SetPostScriptDash(ps, ps.stack.popArray(), offset, ps.plot.absoluteUnit());
}

// Ways, without the translation; the matrix may be left out.
Transform2D popMatrixOrCurrent(PostScriptInterpreter& ps)
{
    return ps.stack.index(0).kind == PSKind::Array ? ps.stack.popMatrix() : ps.graphics->ctm;
}

void pushPoint(PostScriptInterpreter& ps, FloatPoint const& point)
{
    ps.stack.push(point.x);
    ps.stack.push(point.y);
}

void o_dtransform(PostScriptInterpreter& ps)
{
    const Transform2D matrix = popMatrixOrCurrent(ps);
    FloatPoint way = ps.stack.popPoint();
    matrix.mapVector(way, way);
    pushPoint(ps, way);
}

void o_idtransform(PostScriptInterpreter& ps)
{
    const Transform2D matrix = popMatrixOrCurrent(ps);
    pushPoint(ps, matrix.inverseMapVector(ps.stack.popPoint()));
}

// The clock of a picture that moves.

PostScriptInterpreter::Clock::duration popSeconds(PostScriptInterpreter& ps)
{
    constexpr double most = 1e6;
    const double seconds = ps.stack.popNumber();
    return std::chrono::duration_cast<PostScriptInterpreter::Clock::duration>(
        std::chrono::duration<double>(seconds > 0 ? std::min(seconds, most) : 0));
}

void o_Qgettimer(PostScriptInterpreter& ps)
{
    const auto time = PostScriptInterpreter::Clock::now() - ps.timerStart;
    ps.stack.push(double(std::chrono::duration_cast<std::chrono::seconds>(time).count()));
}

constexpr PSOperatorRow Rows[] = {
    {"QuorPictureStart", o_QuorPictureStart},
    {"Qpstart", o_QuorPictureStart},
    {"QuorPictureEnd", o_QuorPictureEnd},
    {"Qpend", o_QuorPictureEnd},
    {"QuorSubStart", o_QuorSubStart},
    {"QuorSubEnd", o_QuorSubEnd},
    {"QuorScale", o_QuorScale},
    {"Qscale", o_Qscale},
    {"QPlotRegion", o_QPlotRegion},
    {"QFill", o_QFill},
    {"Qtmatrix", [](PostScriptInterpreter& ps) { ps.stack.pushMatrix(ps.plot.text); }},
    {"Qgmatrix", [](PostScriptInterpreter& ps) { ps.stack.pushMatrix(ps.plot.data); }},
    {"QBeginOrig", [](PostScriptInterpreter& ps) { ps.graphics->ctm.multiply(ps.plot.original); }},
    {"QEndOrig", o_useDataMatrix},
    {"QBeginAbs", [](PostScriptInterpreter& ps) { ps.graphics->ctm = ps.plot.absolute; }},
    {"QEndAbs", o_useDataMatrix},
    {"QBeginAbsScale", o_QBeginAbsScale},
    {"QEndAbsScale", o_useDataMatrix},
    {"Qabswid", o_Qabswid},
    {"Qabsdash", o_Qabsdash},
    {"dtransform", o_dtransform},
    {"idtransform", o_idtransform},
    {"Qsettimer",
     [](PostScriptInterpreter& ps) { ps.timerStart = PostScriptInterpreter::Clock::now() - popSeconds(ps); }},
    {"Qwaitfortimer", [](PostScriptInterpreter& ps) { ps.waitsUntil = ps.timerStart + popSeconds(ps); }},
    {"Qgettimer", o_Qgettimer},
};

}

PSOperatorRows PlotOperators()
{
    return Rows;
}
