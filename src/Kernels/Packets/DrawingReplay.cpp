#include "Kernels/Packets/DrawingReplay.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/ClipPolygon.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Transform2D.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "Options/Font.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

namespace {

struct MalformedCall
{};

constexpr int MostPoints = 1000;

// In the units of the drawing.
FixCoord lengthOf(double points)
{
    if (!std::isfinite(points))
        throw MalformedCall();
    return SaturatedFixCoord(std::llround(std::clamp(points, -1e6, 1e6) * FixCoordsPerPoint));
}

// The arguments of one call, in their order.
class Arguments
{
public:
    explicit Arguments(ExprObject const& call) : call(call) {}

    double real()
    {
        ExprObject const& value = next();
        if (!value.fitsMachineNumber())
            throw MalformedCall();
        return value.realValue();
    }
    FixCoord length() { return lengthOf(real()); }
    bool truth()
    {
        const std::string_view word = next(&ExprObject::isString).text();
        if (word != "True" && word != "False")
            throw MalformedCall();
        return word == "True";
    }
    std::string text() { return next(&ExprObject::isString).text(); }
    Rect rectangle()
    {
        const std::vector<double> sides = numbers(next(), 4);
        return {lengthOf(sides[0]), lengthOf(sides[1]), lengthOf(sides[2]), lengthOf(sides[3])};
    }
    std::vector<Point> points()
    {
        ExprObject const& list = next();
        if (!list.isList() || list.length() > MostPoints)
            throw MalformedCall();
        std::vector<Point> points;
        for (int i = 1; i <= list.length(); ++i) {
            const std::vector<double> place = numbers(*list.part(i), 2);
            points.push_back({lengthOf(place[0]), lengthOf(place[1])});
        }
        return points;
    }
    Transform2D transform()
    {
        ExprObject const& rows = next();
        if (!rows.isListOf(3))
            throw MalformedCall();
        const std::vector<double> first = numbers(*rows.part(1), 2), second = numbers(*rows.part(2), 2),
                                  shift = numbers(*rows.part(3), 2);
        return {first[0], first[1], second[0], second[1], shift[0], shift[1]};
    }
    RGBColor color()
    {
        ExprObject const& value = next();
        if (!value.isCallOf("RGBColor", 3))
            throw MalformedCall();
        const auto component = [&](int i) {
            return std::uint16_t(std::clamp(value.partReal(i), 0., 1.) * 65535);
        };
        return {component(1), component(2), component(3)};
    }
    Font* font()
    {
        ExprObject const& value = next();
        if (!value.isListOf(2) || !value.part(1)->isString() || !value.part(2)->isMachineInteger())
            throw MalformedCall();
        const int size = std::clamp(value.partInteger(2), 1, 1000);
        return SetFontSize(SetFontFamily(GetDefaultFont(), InternText(value.text(1))),
                           size * FixCoordsPerPoint);
    }

private:
    ExprObject const& next(bool (ExprObject::*isFitting)() const = nullptr)
    {
        ExprObject const& value = *call.part(++place);
        if (isFitting && !(value.*isFitting)())
            throw MalformedCall();
        return value;
    }
    static std::vector<double> numbers(ExprObject const& list, int count)
    {
        if (!list.isListOf(count))
            throw MalformedCall();
        std::vector<double> values;
        for (int i = 1; i <= count; ++i) {
            if (!list.part(i)->fitsMachineNumber())
                throw MalformedCall();
            values.push_back(list.partReal(i));
        }
        return values;
    }

    ExprObject const& call;
    int place = 0;
};

constexpr struct DrawingCall
{
    std::string_view name;
    int arguments;
    void (*draw)(Graphics& graphics, Arguments& arguments);
} Calls[] = {
    {"NMoveTo", 2,
     [](auto& graphics, auto& arguments) {
         const FixCoord x = arguments.length();
         graphics.moveTo(x, arguments.length());
     }},
    {"NLineTo", 2,
     [](auto& graphics, auto& arguments) {
         const FixCoord x = arguments.length();
         graphics.lineTo(x, arguments.length());
     }},
    {"NStrokeGraphics", 0, [](auto& graphics, auto&) { graphics.drawPath(PathPaint::Stroke); }},
    {"NGSave", 0, [](auto& graphics, auto&) { graphics.gsave(); }},
    {"NGRestore", 0, [](auto& graphics, auto&) { graphics.grestore(); }},
    {"NSetAntialiasing", 1,
     [](auto& graphics, auto& arguments) { graphics.setAntialiasing(arguments.truth()); }},
    {"NSetForeground", 1, [](auto& graphics, auto& arguments) { graphics.setForeground(arguments.color()); }},
    {"NSetLineWidth", 1, [](auto& graphics, auto& arguments) { graphics.setLineWidth(arguments.length()); }},
    {"NPaintRect", 1, [](auto& graphics, auto& arguments) { graphics.paintRect(arguments.rectangle()); }},
    {"NClipToRect", 2,
     [](auto& graphics, auto& arguments) {
         const Rect area = arguments.rectangle();
         graphics.clipToRect(area, arguments.truth());
     }},
    {"NClipToConvexPolygon", 2,
     [](auto& graphics, auto& arguments) {
         ClipPolygon area;
         area.setPoints(arguments.points(), {});
         graphics.clipToConvexPolygon(area, arguments.truth());
     }},
    {"NSetOpacity", 1, [](auto& graphics, auto& arguments) { graphics.setOpacity(arguments.real()); }},
    {"NPenNormal", 0, [](auto& graphics, auto&) { ResetPen(graphics); }},
    {"NSetTransform", 1,
     [](auto& graphics, auto& arguments) { graphics.setTransform(arguments.transform()); }},
    {"NConcatTransform", 1,
     [](auto& graphics, auto& arguments) { graphics.concatTransform(arguments.transform()); }},
    {"NFrameOval", 3,
     [](auto& graphics, auto& arguments) {
         const Rect oval = arguments.rectangle();
         const double start = arguments.real();
         graphics.frameOval(oval, start, arguments.real());
     }},
    {"NPaintOval", 3,
     [](auto& graphics, auto& arguments) {
         const Rect oval = arguments.rectangle();
         const double start = arguments.real();
         graphics.paintOval(oval, start, arguments.real());
     }},
    {"NFrameRect", 1, [](auto& graphics, auto& arguments) { graphics.frameRect(arguments.rectangle()); }},
    {"NFramePolygon", 1, [](auto& graphics, auto& arguments) { graphics.framePolygon(arguments.points()); }},
    {"NFillPolygon", 3,
     [](auto& graphics, auto& arguments) {
         std::vector<Point> corners = arguments.points();
         const RGBColor color = arguments.color();
         const Point origin = arguments.truth() ? graphics.currentPoint() : Point{};
         for (Point& corner : corners)
             corner = {corner.x + origin.x, corner.y + origin.y};
         graphics.fillPolygon(corners, &color);
     }},
    {"NSetFont", 1, [](auto& graphics, auto& arguments) { graphics.setFont(arguments.font()); }},
    {"NDrawText", 2,
     [](auto& graphics, auto& arguments) {
         const std::string text = arguments.text();
         arguments.truth();
         graphics.drawText(text, {});
     }},
};

void draw(Graphics& graphics, ExprObject const& call)
{
    if (call.isAtom() || !call.head()->isSymbol())
        throw MalformedCall();
    std::string_view name = call.head()->text();
    name.remove_prefix(name.rfind('`') + 1);
    auto const* const known = std::ranges::find(Calls, name, &DrawingCall::name);
    if (known == std::end(Calls) || known->arguments != call.length())
        throw MalformedCall();
    Arguments arguments(call);
    known->draw(graphics, arguments);
}

void crossOut(Graphics& graphics, FixCoord right, FixCoord bottom)
{
    graphics.setForeground({65535, 0, 0});
    graphics.moveTo(0, 0);
    graphics.lineTo(right, bottom);
    graphics.moveTo(0, bottom);
    graphics.lineTo(right, 0);
    graphics.drawPath(PathPaint::Stroke);
}

// Rows from the bottom up, pixels of three numbers up to 1.
ExprRef rasterOf(Bitmap const& bitmap, int width, int height)
{
    std::vector<double> values;
    values.reserve(std::size_t(width) * std::size_t(height) * 3);
    for (int y = height; y-- > 0;)
        for (int x = 0; x < width; ++x) {
            const std::uint32_t pixel = GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y));
            for (const int shift : {16, 8, 0})
                values.push_back(double(pixel >> shift & 255) / 255);
        }
    const int dimensions[] = {height, width, 3};
    return MakeFunctionExpr("Raster", MakePackedArrayExpr(dimensions, std::span<double const>(values)));
}

}

ExprRef ReplayDrawingCalls(ExprObject const& calls, int width, int height)
{
    constexpr std::int64_t mostPixels = 1 << 22; // each is three numbers in the answer
    const bool isSensible = width > 0 && height > 0 && std::int64_t(width) * height <= mostPixels;
    const CountedRef<Bitmap> bitmap = isSensible ? Bitmap::create(width, height, false) : nullptr;
    if (!bitmap)
        return nullptr;
    {
        const std::unique_ptr<Graphics> graphics =
            CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), false);
        const GraphicsScope port(*graphics);
        try {
            for (int i = 1; i <= calls.length(); ++i)
                draw(*graphics, *calls.part(i));
        } catch (MalformedCall) {
            crossOut(*graphics, width * FixCoordsPerPoint, height * FixCoordsPerPoint);
        }
        graphics->flush();
    }
    return MakeFunctionExpr("Graphics", rasterOf(*bitmap, width, height),
                            MakeRuleExpr(MakeSymbolExpr("PlotRange"),
                                         MakeListExpr(MakeListExpr({0, width}), MakeListExpr({0, height}))),
                            MakeRuleExpr(MakeSymbolExpr("ImageSize"), MakeListExpr({width, height})));
}
