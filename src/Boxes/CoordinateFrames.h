// How the coordinates of boxes and graphics meet the drawing surface. Every walk by place carries one:
// drawing, hit testing, layout, the geometry of selections. It holds a stack of frames, one for each graphic,
// inset, rotated box or transformation that the walk has entered; without any, boxes stand where the walk
// puts them.
//
// Drawing coordinates are points at the current magnification, y down, before the drawing object's own
// transform. Graphics coordinates are of four kinds: plain (those of the plot), scaled (fractions of the plot
// range), image-scaled (fractions of the plot's rectangle) and offset (printer's points, y up).
#pragma once

#include "Foundation/Transform2D.h"

#include <array>
#include <vector>

class Graphics;
struct GraphicCoordinate;
struct CellStyle;
enum class StyleOption : std::uint32_t;

enum class CoordinateKind : std::uint8_t
{
    Plain,
    Scaled,
    ImageScaled,
    Offset
};

// Each transform leads to drawing coordinates.
struct CoordinateFrame
{
    // From the local coordinates of the graphic or box: its own origin on its baseline, y down.
    Transform2D device;
    std::array<Transform2D, 4> kinds, inverseKinds; // by CoordinateKind
    Transform2D plainLocal;                         // from plain to local coordinates
    // The lengths of the local units, inverted and corrected for skew.
    double deviceUnitX = 1, deviceUnitY = 1;

    Transform2D const& kind(CoordinateKind which) const { return kinds[std::size_t(which)]; }
    Transform2D const& inverseKind(CoordinateKind which) const { return inverseKinds[std::size_t(which)]; }
};

// A graphic in its surroundings. Rectangles are {left, top, right, bottom} and ranges {minimum, maximum}.
struct GraphicPlacement
{
    FixCoord x = 0, y = 0, width = 0, ascent = 0, descent = 0;
    struct
    {
        double left = 0, top = 0, right = 0, bottom = 0;
    } plot;                          // in local coordinates
    double xScale = 1, yScale = 1;   // points for each unit of the plot
    double xOffset = 0, yOffset = 0; // points
    double xMin = 0, xMax = 1, yMin = 0, yMax = 1;
    double magnification = 1;
};

class CoordinateFrames
{
public:
    CoordinateFrame const& frame() const;

    // Each adds a frame, which popFrame takes away again.
    void pushGraphic(GraphicPlacement const& graphic);
    // In plain coordinates: a transformation inside a graphic.
    void pushPlainTransform(Transform2D const& transform);
    // In local coordinates: rotated boxes, insets.
    void pushTransform(Transform2D const& transform);
    // The first acts on local coordinates, the last on what comes out.
    void pushTransformPair(Transform2D const& first, Transform2D const& last);
    void popFrame();

    // From here on the drawing object's transform follows the frames.
    void captureGraphicsTransform(Graphics& drawnOn);
    // Boxes are drawn in local coordinates, so the drawing object takes the frame's transform. Elements of a
    // graphic give drawing coordinates, so it does not.
    void pushFrameTransform() { pushTransformUse(true); }
    void pushBaseTransform() { pushTransformUse(false); }
    void popFrameTransform();

    // Coordinates of a graphic.
    FloatPoint pointToDrawing(GraphicCoordinate const& coordinate) const;
    FloatPoint vectorToDrawing(GraphicCoordinate const& coordinate) const;
    Point plainToLocal(double x, double y) const;
    // The point with that x in one kind of coordinates and that y in another.
    FloatPoint mixedPointToDrawing(double x, CoordinateKind xKind, double y, CoordinateKind yKind) const;

    // The dashes of lines in that style, from its Dashing or EdgeDashing: the lengths of lines and gaps in
    // printer's points, or as parts of the plot's width.
    void applyDashing(CellStyle const* style, StyleOption option) const;

    // Rectangles of boxes.
    Rect rectToDrawing(Rect const& local) const;
    bool keepsPlaces() const { return frames.empty() || frame().device.isIdentity(); }
    void clipToRect(Rect const& local, bool intersect = true) const;

private:
    void pushTransformUse(bool followsFrame);
    void addFrame(CoordinateFrame frame);
    void applyTransformToGraphics() const;

    std::vector<CoordinateFrame> frames;
    std::vector<bool> transformUses; // the last one counts; none means that the frame is followed
    Transform2D baseTransform;       // of the drawing object when drawing began
    Graphics* graphics = nullptr;    // none where nothing is drawn
};
