// The one interface through which everything is drawn, measured for controls, printed and exported.
#pragma once

#include "Drawing/ControlInfo.h"
#include "Drawing/GraphicsPath.h"
#include "Drawing/GraphicsState.h"
#include "Drawing/Highlight.h"
#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"
#include "Foundation/Types.h"

#include <memory>
#include <span>
#include <string_view>
#include <utility>

class DesktopWindow;
class Bitmap;
struct ShadedCorner;
enum class WindowFrame;

struct BlendedContent
{
    bool isTranslucent = false;
    bool hasBlendedColors = false; // between the corners of triangles
};

// Shapes, text and pictures come in user space, in 1/16 points, y downward. The setters only change the state
// and note what they changed; a back end reads the state when it draws (`takeStateChanges`), so that changes
// which nothing is drawn with cost next to nothing. A back end needs `fillPolygon` and little more: every
// operation has a default that is composed of others.
class Graphics : public PooledObject
{
public:
    explicit Graphics(DesktopWindow* window = nullptr);
    ~Graphics() override;
    Graphics(Graphics const&) = delete;
    Graphics& operator=(Graphics const&) = delete;

    DesktopWindow* getWindow() const { return window; }
    GraphicsState const* getState() const { return state; }
    // Whether a graphic has to be drawn as one picture.
    virtual bool needsPictureOf(BlendedContent const& content);
    // What is drawn becomes pixels at once, in a window or a bitmap, and no document.
    virtual bool hasPixels() const { return false; }
    // The pixels to a point in which pictures are worth making.
    virtual double getPixelDensity() const;

    // Drawing sessions, documents and pages.
    virtual void beginDrawing() {}
    virtual void endDrawing() {}
    virtual void flush() {}
    virtual void startDocument() {}
    virtual void endDocument(int pages);
    virtual void startPage(Rect const& page, int index);
    virtual void endPage(int index);
    // Between the first and the last, text of a PostScript program that draws in points.
    virtual void startPostScript() {}
    virtual void sendPostScript(std::string_view text);
    virtual void endPostScript() {}
    // Data that goes along with a document and is never drawn.
    virtual void includeCommentText(std::string_view data, char const* name);

    // The graphics state.
    void gsave();
    void grestore();
    // True narrows the clip, false replaces it.
    void clipToRect(Rect const& rect, bool intersect);
    void clipToConvexPolygon(ClipPolygon const& polygon, bool intersect);
    void setLineWidth(FixCoord width);
    // With its colour and opacity.
    void setFont(Font* font);
    void setOpacity(double opacity);
    void setForeground(RGBColor const& color);
    void setColor(TypedColor const& color);
    // No lengths make a solid line.
    void setDashing(std::span<FixCoord const> lengths);
    void setLineCap(LineCap cap);
    void setLineJoin(LineJoin join);
    void setMiterLimit(double limit);
    void setAntialiasing(bool on);
    void concatTransform(Transform2D const& transform);
    void setTransform(Transform2D const& transform);

    // Text in the state's font: its characters, or codes of the font's encoding where these are not given.
    // The answer is the point where the text ends.
    Point drawText(std::string_view codes, std::u16string_view characters);
    Point drawUnicodeText(std::u16string_view characters);
    Point drawTextAtPoint(std::string_view codes, std::u16string_view characters, Point const& point);
    Point drawUnicodeTextAtPoint(std::u16string_view characters, Point const& point);
    // The point moved by the text's width along the font's direction.
    Point textAdvance(std::u16string_view characters, Point const& point) const;

    // The current path. It exists from the first call that needs it and ends with `drawPath`, which leaves an
    // empty one at the point where it ended.
    void newPath(Point const& start);
    Point currentPoint();
    void moveTo(Point const& point);
    void moveTo(FixCoord x, FixCoord y) { moveTo(Point{x, y}); }
    void lineTo(Point const& point);
    void lineTo(FixCoord x, FixCoord y) { lineTo(Point{x, y}); }
    // Two control points and the end.
    void curveTo(std::span<Point const, 3> points);
    void arcTo(Point const& corner, Point const& end, FixCoord radius);
    void addRoundRect(Rect const& rect, FixCoord ovalWidth, FixCoord ovalHeight);
    void addArc(Rect const& oval, double start, double end);
    void addWedge(Rect const& oval, double start, double end);
    void addOval(Rect const& oval);
    void closePath();
    // Begins a path with an oval, or a part of one: an arc, or the wedge under it. False when it spans
    // nothing.
    enum class OvalPart : uint8_t
    {
        Arc,
        Wedge
    };
    bool newOvalPath(Rect const& oval, double start, double end, OvalPart part);
    void drawPath(PathPaint paint);
    // Whether outlines of glyphs may be filled as paths.
    virtual bool supportsPaths() const { return true; }

    // Shapes, drawn at once. Ovals take degrees; 0 and 0, or a whole turn and more, is the whole oval.
    virtual void polyLine(std::span<Point const> points);
    virtual void framePolygon(std::span<Point const> points);
    virtual void drawPolyBezier(std::span<Point const> points);
    virtual void drawPoints(std::span<Point const> points, FixCoord size);
    virtual void frameRect(Rect const& rect);
    virtual void frameOval(Rect const& oval, double start = 0, double end = 0);
    void paintRect(Rect const& rect) { paintRectF(RectToFloatRect(rect)); }
    void paintRectF(FloatRect const& rect);
    virtual void paintOval(Rect const& oval, double start = 0, double end = 0);
    // Null stands for the state's colour.
    virtual void fillPolygon(std::span<Point const> points, RGBColor const* color) = 0;
    virtual void frameAndFillPolygon(std::span<Point const> points, RGBColor const* color);
    // Drawing/ShadedTriangles.h; by default as a picture.
    virtual void shadeTriangles(std::span<ShadedCorner const> corners);
    // The kind is the notebook's `WindowFrame` value.
    virtual void eraseRect(Rect const& rect, int kind);
    virtual void fillBackgroundRect(Rect const& rect, TypedColor const& color, WindowFrame frame);

    virtual void highlightRect(Rect const& rect, RoundSides round = {});
    // Drawn twice these leave what was there.
    virtual void highlightFrame(Rect const& rect);
    virtual void highlightOval(Rect const& oval);
    virtual void invertRect(Rect const& rect);
    virtual void invertPolygon(std::span<Point const> points);

    // Controls (Drawing/ControlInfo.h).
    virtual void drawControl(ControlInfo const& info);
    // Of a checkbox, an opener, a progress bar, or a slider's thumb.
    virtual Point controlSize(ControlInfo const& info);
    static Rect buttonFrameRectFromContent(ButtonInfo const& info);
    static Rect buttonContentRectFromFrame(ButtonInfo const& info);
    static void layOutPanel(PanelInfo& info);
    static void layOutTabs(TabInfo& info);
    void drawTabs(TabInfo const& info, FixCoord dx, FixCoord dy);

    // Pictures and scrolling.
    void drawBitmap(Bitmap* bitmap, Rect const& rect) { drawBitmapF(bitmap, RectToFloatRect(rect)); }
    void drawBitmapF(Bitmap* bitmap, FloatRect const& rect);
    // Answers what must be drawn anew.
    virtual Rect scrollRect(Rect const& rect, FixCoord dx, FixCoord dy);

    // The insets by which a rectangle shrinks so that its frame lies inside it.
    virtual Rect frameInsets();
    // The colour behind the content of a window of this kind.
    RGBColor windowBackgroundColor(WindowFrame frame) const;

protected:
    friend class GraphicsPath;

    // The attributes (`StateAttribute`) that changed since the last call.
    unsigned takeStateChanges() { return std::exchange(stateChanges, 0u); }
    // Has the next call answer all of them.
    void forgetStateTaken() { stateChanges = StateEverything; }

    // Where a text begins on the device: the state's transform, moved to the point and turned by the font's
    // rotation. In it the text runs along the x axis.
    Transform2D textPlacement(Point const& point) const;
    // The plain characters of a text in the state's font, which there is; by default as filled outlines.
    virtual void drawText_(std::u16string_view characters, Point const& point);
    void drawTextOutlines(std::u16string_view characters, Point const& point, PathPaint paint);
    // Whether the texts of the font are characters, and not the numbers of glyphs.
    static bool hasTextCharacters(Font const* font);

    // Where drawing can show, in device coordinates.
    virtual Rect shownArea() const { return state->clipBounds; }

    // These get rectangles within the limits of coordinates.
    virtual void paintRect_(FloatRect const& rect);
    virtual void drawBitmap_(Bitmap* bitmap, FloatRect const& rect);
    // By default a path's flattened outline goes to `fillPolygon`, its lines to `drawLine_`.
    virtual void drawPath_(GraphicsPath const& path, PathPaint paint);
    // In device coordinates; by default a polygon as wide as the pen.
    virtual void drawLine_(Point const& start, Point const& end);
    // Inverts the bits of the mask in the pixels of the polygon; false where there are no pixels.
    virtual bool togglePolygon_(std::span<Point const> points, RGBColor const& mask);

private:
    template <class Value>
    void change(Value& attribute, Value const& value, StateAttribute which);
    void changed(StateAttribute which);
    GraphicsPath& currentPath();
    void drawTextShadow(std::u16string_view characters, Point const& point);
    void drawTextLines(Point const& start, Point const& end);

    // Levels stay linked after they are popped, so that pushing one again allocates nothing.
    struct Level
    {
        Level() = default;
        ~Level();

        GraphicsState state;
        unsigned changes = 0; // since it was pushed
        Level* below = nullptr;
        std::unique_ptr<Level> above;
    };

    DesktopWindow* window = nullptr;
    Level bottom;
    Level* level = &bottom;
    GraphicsState* state = &bottom.state;
    unsigned stateChanges = StateEverything;
    CountedRef<GraphicsPath> path;
};

// Draws nothing outside of the rectangle for the length of a block; with `intersect` also nothing outside of
// the clip around it.
class ClipScope
{
public:
    ClipScope(Graphics& graphics, Rect const& rect, bool intersect = true) : graphics(graphics)
    {
        graphics.gsave();
        graphics.clipToRect(rect, intersect);
    }
    ~ClipScope() { graphics.grestore(); }
    ClipScope(ClipScope const&) = delete;
    ClipScope& operator=(ClipScope const&) = delete;

private:
    Graphics& graphics;
};
