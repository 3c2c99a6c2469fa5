// The path, the graphics states and the marks of a PostScript program, on a drawing object. Points are kept
// in its coordinates from the start, so that painting takes them as they are.
#pragma once

#include "Drawing/GraphicsState.h"
#include "Foundation/CountedObject.h"
#include "PostScript/PSStack.h"

#include <functional>
#include <map>

class Bitmap;
class Graphics;

struct PSGraphicsState
{
    Transform2D ctm; // from the program's coordinates to points of the page, y downward
    std::array<double, 3> color{};
    double lineWidth = 0;
    LineCap cap = LineCap::Butt;
    LineJoin join = LineJoin::Miter;
    double miterLimit = 10;
    PSName const* font = nullptr;
    double fontSize = 12;
    char const* encoding = nullptr; // null for the font's own
    std::span<double const> dashes;
    double dashOffset = 0;
    std::size_t pathStart = 0;
    bool hasClip = false; // a level of the drawing object holds those of this state
};

// Of a text at angle 0, with its baseline at 0, y upward.
struct PSTextBox
{
    double left = 0, bottom = 0, right = 0, top = 0;
};

class PSGraphics
{
public:
    struct Settings
    {
        bool fillsAreas = true;
        bool drawsLines = true;
        bool hasThickness = true;
    };

    // Without a drawing object everything is only measured.
    PSGraphics(PSMemory& memory, Graphics* canvas, Settings const& settings, PSName const* font);

    PSGraphicsState* operator->() { return &states.back(); }
    PSGraphicsState const* operator->() const { return &states.back(); }
    void pushState();
    void popState();
    // Leaves the drawing object as it was found.
    void finish();
    // Set by whatever may take long.
    bool hasWorked = false;
    // Fonts are not held between turns.
    void forgetFonts() { fonts.clear(); }

    // The path.
    void newpath();
    bool isPathEmpty() const { return path.size() == states.back().pathStart; }
    void moveto(FloatPoint const& point) { moveTo(toPage(point)); }
    void lineto(FloatPoint const& point) { memory.add(path, toPage(point)); }
    void rlineto(FloatPoint const& way);
    void curveto(std::span<FloatPoint const, 3> points);
    void arc(FloatPoint const& center, double radius, double start, double end);
    void closepath();
    // For an operator that needs one.
    FloatPoint currentpoint(std::string_view operation) const;
    // In the program's units.
    double pathLength() const;

    // Marks; each uses up the path.
    void fill();
    void stroke();
    void clip();
    // The path filled and framed in its colour.
    void fillAndFrame();
    void drawBitmap(CountedRef<Bitmap> const& bitmap);

    PSTextBox measure(std::string_view text);
    // From the current point, which moves on, or from any other, at an angle.
    void show(std::string_view text);
    void show(std::string_view text, FloatPoint const& start, double degrees);

private:
    static constexpr FixCoord Break = std::numeric_limits<FixCoord>::min();
    static constexpr Point BreakPoint{Break, 0};

    Point toPage(FloatPoint const& point) const
    {
        FloatPoint mapped;
        states.back().ctm.mapPoint(point, mapped);
        return {PointsToFixCoord(mapped.x), PointsToFixCoord(mapped.y)};
    }
    FloatPoint fromPage(Point const& point) const;
    // How long one unit of the program's x axis is on the page.
    double unit() const;
    void moveTo(Point const& point);
    std::span<Point const> currentPath() const { return std::span(path).subspan(states.back().pathStart); }
    template <class Visit>
    void forEachContour(Visit visit) const;

    RGBColor color() const;
    RGBColor fillColor() const;
    void usePen();
    void strokeContour(std::span<Point const> points);
    void strokeDashes(std::span<Point const> points, double offset, int& dashesLeft);
    Font* font();
    std::u16string characters(std::string_view text) const;

    PSMemory& memory;
    Graphics* canvas;
    Settings settings;
    std::vector<PSGraphicsState> states;
    std::vector<Point> path;
    std::vector<Point> dash;
    std::map<std::pair<PSName const*, FixCoord>, Font*> fonts;
};
