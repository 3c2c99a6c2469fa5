#include "PostScript/Operators/OperatorTable.h"
#include "PostScript/PostScriptInterpreter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Paths.

void o_moveto(PostScriptInterpreter& ps)
{
    ps.graphics.moveto(ps.stack.popPoint());
}

void o_rmoveto(PostScriptInterpreter& ps)
{
    const FloatPoint way = ps.stack.popPoint(), from = ps.graphics.currentpoint("rmoveto");
    ps.graphics.moveto({from.x + way.x, from.y + way.y});
}

void requirePoint(PostScriptInterpreter& ps, std::string_view operation)
{
    if (ps.graphics.isPathEmpty())
        pserror(operation, PSError::NoCurrentPoint);
}

void o_lineto(PostScriptInterpreter& ps)
{
    const FloatPoint end = ps.stack.popPoint();
    requirePoint(ps, "lineto");
    ps.graphics.lineto(end);
}

void o_rlineto(PostScriptInterpreter& ps)
{
    const FloatPoint way = ps.stack.popPoint();
    requirePoint(ps, "rlineto");
    ps.graphics.rlineto(way);
}

void o_curveto(PostScriptInterpreter& ps)
{
    std::array<FloatPoint, 3> points;
    for (std::size_t i = points.size(); i-- > 0;)
        points[i] = ps.stack.popPoint();
    requirePoint(ps, "curveto");
    ps.graphics.curveto(points);
}

void o_arc(PostScriptInterpreter& ps)
{
    const double end = ps.stack.popNumber(), start = ps.stack.popNumber(), radius = ps.stack.popNumber();
    ps.graphics.arc(ps.stack.popPoint(), radius, start, end);
}

void o_currentpoint(PostScriptInterpreter& ps)
{
    const FloatPoint point = ps.graphics.currentpoint("currentpoint");
    ps.stack.push(point.x);
    ps.stack.push(point.y);
}

void o_clippath(PostScriptInterpreter& ps)
{
    ps.graphics.newpath();
    const FloatRect area = ps.plot.areaIn(ps.graphics->ctm);
    ps.graphics.moveto({area.left, area.bottom});
    for (FloatPoint const& corner : {FloatPoint{area.right, area.bottom}, FloatPoint{area.right, area.top},
                                     FloatPoint{area.left, area.top}, FloatPoint{area.left, area.bottom}})
        ps.graphics.lineto(corner);
}

// The graphics state.

void o_setdash(PostScriptInterpreter& ps)
{
    const double offset = ps.stack.popNumber();
    SetPostScriptDash(ps, ps.stack.popArray(), offset, 1);
}

// Caps and joins have the language's own numbers.
int popChoice(PostScriptInterpreter& ps)
{
    const double choice = ps.stack.popNumber();
    return choice == 1 ? 1 : choice == 2 ? 2 : 0;
}

void o_setlinecap(PostScriptInterpreter& ps)
{
    ps.graphics->cap = LineCap(popChoice(ps));
}

void o_setlinejoin(PostScriptInterpreter& ps)
{
    ps.graphics->join = LineJoin(popChoice(ps));
}

void o_setmiterlimit(PostScriptInterpreter& ps)
{
    ps.graphics->miterLimit = std::max(ps.stack.popNumber(), 1.0);
}

void o_setgray(PostScriptInterpreter& ps)
{
    const double gray = ps.stack.popNumber();
    ps.graphics->color = {gray, gray, gray};
}

void o_setrgbcolor(PostScriptInterpreter& ps)
{
    std::array<double, 3>& color = ps.graphics->color;
    for (std::size_t i = color.size(); i-- > 0;)
        color[i] = ps.stack.popNumber();
}

void o_setcmykcolor(PostScriptInterpreter& ps)
{
    const double black = ps.stack.popNumber();
    o_setrgbcolor(ps);
    for (double& component : ps.graphics->color)
        component = 1 - component - black;
}

void o_currentgray(PostScriptInterpreter& ps)
{
    double gray = 0;
    for (std::size_t i = 0; i < 3; ++i)
        gray += std::array{0.3, 0.59, 0.11}[i] * std::clamp(ps.graphics->color[i], 0.0, 1.0);
    ps.stack.push(gray);
}

// Transformations.

// With a matrix on top the change goes into a new one, else into the present transformation.
template <class Change>
void changeMatrix(PostScriptInterpreter& ps, std::string_view operation, Change change)
{
    const PSKind kind = ps.stack.index(0).kind;
    if (kind == PSKind::Array) {
        Transform2D matrix = ps.stack.popMatrix();
        change(matrix, ps.stack.popPoint());
        ps.stack.pushMatrix(matrix);
    } else if (kind == PSKind::Number) {
        change(ps.graphics->ctm, ps.stack.popPoint());
    } else {
        pserror(operation, PSError::WrongKind);
    }
}

void o_translate(PostScriptInterpreter& ps)
{
    changeMatrix(ps, "translate",
                 [](Transform2D& matrix, FloatPoint const& way) { matrix.translate(way.x, way.y); });
}

void o_scale(PostScriptInterpreter& ps)
{
    changeMatrix(ps, "scale",
                 [](Transform2D& matrix, FloatPoint const& factors) { matrix.scale(factors.x, factors.y); });
}

void o_rotate(PostScriptInterpreter& ps)
{
    const double angle = ps.stack.popNumber() * std::numbers::pi / 180;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    ps.graphics->ctm.multiply({cosine, sine, -sine, cosine, 0, 0});
}

void o_concat(PostScriptInterpreter& ps)
{
    ps.graphics->ctm.multiply(ps.stack.popMatrix());
}

void o_setmatrix(PostScriptInterpreter& ps)
{
    ps.graphics->ctm = ps.stack.popMatrix();
}

// These write into the matrix on top and leave it there.
void fillMatrix(PostScriptInterpreter& ps, Transform2D const& matrix)
{
    std::span<PSObject> array;
    ps.stack.popMatrix(&array);
    ps.stack.push({PSKind::Array, MatrixToArray(matrix, array)});
}

void o_currentmatrix(PostScriptInterpreter& ps)
{
    fillMatrix(ps, ps.graphics->ctm);
}

void o_identmatrix(PostScriptInterpreter& ps)
{
    fillMatrix(ps, {});
}

void o_matrix(PostScriptInterpreter& ps)
{
    ps.stack.pushMatrix({});
}

void o_concatmatrix(PostScriptInterpreter& ps)
{
    const PSObject target = ps.stack.pop();
    const Transform2D last = ps.stack.popMatrix(), first = ps.stack.popMatrix();
    ps.stack.push(target);
    fillMatrix(ps, Transform2D::multiply(last, first));
}

void o_invertmatrix(PostScriptInterpreter& ps)
{
    const PSObject target = ps.stack.pop();
    const Transform2D matrix = ps.stack.popMatrix();
    const double determinant = matrix.a * matrix.d - matrix.b * matrix.c;
    if (determinant == 0 || !std::isfinite(determinant))
        pserror("invertmatrix", PSError::Singular);
    ps.stack.push(target);
    fillMatrix(ps, matrix.inverse());
}

// Fonts and text.

void o_findfont(PostScriptInterpreter& ps)
{
    PSName const* const name = ps.stack.popName();
    if (PSObject const* const defined = ps.names.getFonts()->get(name))
        return ps.stack.push(PSObject(*defined));
    PSDictionary* const font = ps.names.newDictionary();
    ps.names.define(*font, ps.names.intern("FontName"), {PSKind::LiteralName, name});
    ps.stack.push(PSObject(font));
}

void o_definefont(PostScriptInterpreter& ps)
{
    PSDictionary* const font = ps.stack.popDictionary();
    ps.names.define(*ps.names.getFonts(), ps.stack.popName(), PSObject(font));
    ps.stack.push(PSObject(font));
}

// `scalefont` has left the size on the stack.
void o_setfont(PostScriptInterpreter& ps)
{
    const double size = ps.stack.popNumber();
    PSDictionary const* const font = ps.stack.popDictionary();
    PSObject const* const name = font->get(ps.names.intern("FontName"));
    if (!name)
        pserror("setfont", PSError::NoFontName);
    if (name->kind != PSKind::LiteralName)
        pserror("setfont", PSError::WrongKind);
    PSObject const* const encoding = font->get(ps.names.intern("Encoding"));
    ps.graphics->font = name->name;
    ps.graphics->fontSize = size;
    ps.graphics->encoding = encoding && encoding->kind == PSKind::Encoding ? encoding->encoding : nullptr;
}

void o_show(PostScriptInterpreter& ps)
{
    const std::string_view text = ps.stack.popString();
    requirePoint(ps, "show");
    ps.graphics.show(text);
}

void o_kshow(PostScriptInterpreter& ps)
{
    const std::string_view text = ps.stack.popString();
    ps.stack.popProcedure();
    requirePoint(ps, "show");
    ps.graphics.show(text);
}

void o_stringwidth(PostScriptInterpreter& ps)
{
    const PSTextBox box = ps.graphics.measure(ps.stack.popString());
    ps.stack.push(box.right - box.left);
    ps.stack.push(box.top - box.bottom);
}

void o_zero(PostScriptInterpreter& ps)
{
    ps.stack.push(0.0);
}

constexpr PSOperator o_newpath = [](PostScriptInterpreter& ps) { ps.graphics.newpath(); };
constexpr PSOperator o_fill = [](PostScriptInterpreter& ps) { ps.graphics.fill(); };
constexpr PSOperator o_stroke = [](PostScriptInterpreter& ps) { ps.graphics.stroke(); };
constexpr PSOperator o_gsave = [](PostScriptInterpreter& ps) { ps.graphics.pushState(); };
constexpr PSOperator o_grestore = [](PostScriptInterpreter& ps) { ps.graphics.popState(); };
constexpr PSOperator o_setlinewidth = [](PostScriptInterpreter& ps) {
    ps.graphics->lineWidth = ps.stack.popNumber();
};

// Those of one letter are what the program writes itself.
constexpr PSOperatorRow Rows[] = {
    {"newpath", o_newpath},
    {"moveto", o_moveto},
    {"m", o_moveto},
    {"rmoveto", o_rmoveto},
    {"lineto", o_lineto},
    {"L", o_lineto},
    {"rlineto", o_rlineto},
    {"curveto", o_curveto},
    {"C", o_curveto},
    {"arc", o_arc},
    {"closepath", [](PostScriptInterpreter& ps) { ps.graphics.closepath(); }},
    {"currentpoint", o_currentpoint},
    {"clippath", o_clippath},
    {"fill", o_fill},
    {"F", o_fill},
    {"stroke", o_stroke},
    {"s", o_stroke},
    {"clip", [](PostScriptInterpreter& ps) { ps.graphics.clip(); }},
    {"gsave", o_gsave},
    {"p", o_gsave},
    {"grestore", o_grestore},
    {"P", o_grestore},
    {"setlinewidth", o_setlinewidth},
    {"w", o_setlinewidth},
    {"currentlinewidth", [](PostScriptInterpreter& ps) { ps.stack.push(ps.graphics->lineWidth); }},
    {"setdash", o_setdash},
    {"setlinecap", o_setlinecap},
    {"setlinejoin", o_setlinejoin},
    {"setmiterlimit", o_setmiterlimit},
    {"setgray", o_setgray},
    {"g", o_setgray},
    {"setrgbcolor", o_setrgbcolor},
    {"r", o_setrgbcolor},
    {"setcmykcolor", o_setcmykcolor},
    {"k", o_setcmykcolor},
    {"currentgray", o_currentgray},
    {"translate", o_translate},
    {"scale", o_scale},
    {"rotate", o_rotate},
    {"concat", o_concat},
    {"setmatrix", o_setmatrix},
    {"currentmatrix", o_currentmatrix},
    {"identmatrix", o_identmatrix},
    {"defaultmatrix", o_identmatrix},
    {"matrix", o_matrix},
    {"concatmatrix", o_concatmatrix},
    {"invertmatrix", o_invertmatrix},
    {"findfont", o_findfont},
    {"definefont", o_definefont},
    {"scalefont", [](PostScriptInterpreter&) {}},
    {"makefont", [](PostScriptInterpreter& ps) { ps.stack.pop(); }},
    {"setfont", o_setfont},
    {"show", o_show},
    {"kshow", o_kshow},
    {"stringwidth", o_stringwidth},
    {"Plain", o_zero},
    {"Bold", o_zero},
    {"Italic", o_zero},
    {"ISOLatin1Encoding",
     [](PostScriptInterpreter& ps) { ps.stack.push(PSObject::ofEncoding("ISOLatin1")); }},
    {"StandardEncoding", [](PostScriptInterpreter& ps) { ps.stack.push(PSObject::ofEncoding("ASCII")); }},
    {"WindowsANSIEncoding",
     [](PostScriptInterpreter& ps) { ps.stack.push(PSObject::ofEncoding("WindowsANSI")); }},
    {"MacintoshRomanEncoding",
     [](PostScriptInterpreter& ps) { ps.stack.push(PSObject::ofEncoding("MacintoshRoman")); }},
};

}

void SetPostScriptDash(PostScriptInterpreter& ps, std::span<PSObject const> lengths, double offset,
                       double factor)
{
    if (!std::ranges::all_of(lengths, &PSObject::isNumber))
        pserror("setdash", PSError::WrongKind);
    if (std::ranges::any_of(lengths, [](PSObject const& length) { return !(length.number >= 0); }))
        pserror("setdash", PSError::OutOfRange);
    const std::span<double> dashes = ps.memory.take<double>(lengths.size());
    std::ranges::transform(lengths, dashes.begin(),
                           [factor](PSObject const& length) { return length.number * factor; });
    ps.graphics->dashes = dashes;
    ps.graphics->dashOffset = offset * factor;
}

PSOperatorRows DrawingOperators()
{
    return Rows;
}
