#include "Drawing/Fonts/PlatformFont.h"

#include "Drawing/Fonts/Faces/DocumentGlyphs.h"
#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/GlyphSet.h"
#include "Drawing/GraphicsPath.h"

#include <algorithm>
#include <QGlyphRun>
#include <QPaintEngine>
#include <QPainter>

namespace {

constexpr double FineCoordsPerPoint = 65536;

FloatPoint pointOf(QPointF const& point)
{
    return {point.x(), point.y()};
}

CountedRef<GraphicsPath> pathOf(QPainterPath const& outline)
{
    auto path = CountedRef<GraphicsPath>::make();
    bool isOpen = false;
    for (int i = 0; i < outline.elementCount(); ++i) {
        const QPainterPath::Element element = outline.elementAt(i);
        switch (element.type) {
        case QPainterPath::MoveToElement:
            if (isOpen)
                path->closePath();
            path->moveTo(pointOf(element));
            isOpen = true;
            break;
        case QPainterPath::LineToElement:
            path->lineTo(pointOf(element));
            break;
        case QPainterPath::CurveToElement: {
            const FloatPoint points[3]{pointOf(element), pointOf(outline.elementAt(i + 1)),
                                       pointOf(outline.elementAt(i + 2))};
            path->curveTo(points);
            i += 2;
            break;
        }
        case QPainterPath::CurveToDataElement:
            break;
        }
    }
    if (isOpen)
        path->closePath();
    return path;
}

// Gathers the glyphs of one font and paints them with one call.
class GlyphPainter
{
public:
    GlyphPainter(QPainter& painter, double size, Point const& origin)
        : painter_(painter), size_(size), origin_(FixCoordToPoints(origin.x), FixCoordToPoints(origin.y))
    {}
    ~GlyphPainter() { flush(); }
    GlyphPainter(GlyphPainter const&) = delete;
    GlyphPainter& operator=(GlyphPainter const&) = delete;

    void add(GlyphShape const& shape, double x, double advance)
    {
        for (GlyphShape::Piece const& piece : shape.pieces) {
            if (shape.isRule)
                addRule(piece.outline.boundingRect(), x, advance);
            else if (piece.face)
                addGlyph(*piece.face, piece.glyph, x + piece.x * size_);
            else
                fill(piece.outline, x);
        }
    }

private:
    void addGlyph(const FontFace& face, quint32 glyph, double x)
    {
        if (face_ != &face || count_ == MostGlyphs)
            flush();
        face_ = &face;
        glyphs_[count_] = glyph;
        positions_[count_++] = {x, 0};
    }

    // Rules that touch are one rectangle: no seam shows between them.
    void addRule(QRectF const& rule, double x, double length)
    {
        const QRectF placed(x, rule.top() * size_, length, rule.height() * size_);
        if (rule_.isValid() && placed.left() <= rule_.right() && placed.top() == rule_.top()) {
            rule_.setRight(placed.right());
            return;
        }
        flush();
        rule_ = placed;
    }

    void fill(QPainterPath const& outline, double x)
    {
        const QTransform placed(size_, 0, 0, size_, origin_.x() + x, origin_.y());
        painter_.fillPath(placed.map(outline), painter_.pen().brush());
    }

    void flush()
    {
        if (rule_.isValid())
            painter_.fillRect(rule_.translated(origin_), painter_.pen().brush());
        rule_ = {};
        if (count_ == 0)
            return;
        DocumentGlyphs::noteDrawn(*face_, {glyphs_, std::size_t(count_)});
        const double magnification = pixelMagnification();
        for (int i = 0; i < count_; ++i)
            positions_[i] *= magnification;
        QGlyphRun run;
        run.setRawFont(face_->atSize(size_ * magnification));
        run.setRawData(glyphs_, positions_, count_);
        count_ = 0;
        if (magnification == 1) {
            painter_.drawGlyphRun(origin_, run);
            return;
        }
        const QTransform toPixels = painter_.worldTransform();
        painter_.setWorldTransform(QTransform());
        painter_.drawGlyphRun(toPixels.map(origin_), run);
        painter_.setWorldTransform(toPixels);
    }

    // The toolkit makes many fonts too dark when the painter magnifies them. So where it does nothing else,
    // the glyphs come from a font as large as they are on the screen.
    double pixelMagnification() const
    {
        QTransform const& toPixels = painter_.worldTransform();
        const bool isPlain =
            toPixels.type() == QTransform::TxScale && toPixels.m11() == toPixels.m22() && toPixels.m11() > 0;
        return isPlain && painter_.paintEngine()->type() == QPaintEngine::Raster ? toPixels.m11() : 1;
    }

    static constexpr int MostGlyphs = 64;

    QPainter& painter_;
    const double size_;
    const QPointF origin_;
    const FontFace* face_ = nullptr;
    int count_ = 0;
    quint32 glyphs_[MostGlyphs];
    QPointF positions_[MostGlyphs];
    QRectF rule_;
};

}

PlatformFont::PlatformFont(GlyphSet& glyphs, FixCoord size, bool wholePoints)
    : glyphs_(glyphs), size_(size), wholePoints_(wholePoints)
{}

bool PlatformFont::hasGlyph(char32_t code) const
{
    return glyphs_.shape(code) != nullptr;
}

double PlatformFont::advanceInPoints(GlyphShape const& shape) const
{
    const double advance = shape.advance * points();
    return shape.isRule ? std::max(advance, 1.0) : advance;
}

FineCoord PlatformFont::advance(char32_t code) const
{
    const GlyphShape* const shape = glyphs_.shape(code);
    return shape ? FineCoord(std::lround(std::clamp(advanceInPoints(*shape), -16384.0, 16384.0) *
                                         FineCoordsPerPoint))
                 : 0;
}

FixCoord PlatformFont::advanceInLayout(char32_t code) const
{
    const GlyphShape* const shape = glyphs_.shape(code);
    const FixCoord advance = shape ? PointsToFixCoord(advanceInPoints(*shape)) : 0;
    return wholePoints_ ? RoundToPoint(advance) : advance;
}

Rect PlatformFont::inkBounds(char32_t code) const
{
    const GlyphShape* const shape = glyphs_.shape(code);
    if (!shape)
        return EmptyRect;
    const double right = shape->isRule ? advanceInPoints(*shape) : shape->ink.right() * points();
    return {PointsToFixCoord(shape->ink.left() * points()), PointsToFixCoord(shape->ink.top() * points()),
            PointsToFixCoord(right), PointsToFixCoord(shape->ink.bottom() * points())};
}

FixCoord PlatformFont::italicCorrection(char32_t code) const
{
    const GlyphShape* const shape = glyphs_.shape(code);
    return shape ? PointsToFixCoord(shape->italicCorrection * points()) : 0;
}

CountedRef<GraphicsPath> PlatformFont::outline(char32_t code) const
{
    const GlyphShape* const shape = glyphs_.shape(code);
    if (!shape || shape->pieces.empty())
        return nullptr;
    QPainterPath whole;
    for (GlyphShape::Piece const& piece : shape->pieces)
        whole.addPath(piece.face ? piece.face->outline(piece.glyph).translated(piece.x, 0) : piece.outline);
    const double stretch = shape->isRule ? advanceInPoints(*shape) / shape->advance : points();
    return pathOf(QTransform::fromScale(stretch, points()).map(whole));
}

FixCoord PlatformFont::ascent() const
{
    return glyphs_.face() ? PointsToFixCoord(glyphs_.face()->ascent() * points()) : size_;
}

FixCoord PlatformFont::descent() const
{
    return glyphs_.face() ? PointsToFixCoord(glyphs_.face()->descent() * points()) : 0;
}

bool PlatformFont::isMonospaced() const
{
    return glyphs_.face() && glyphs_.face()->isMonospaced();
}

bool PlatformFont::isSerifed() const
{
    return glyphs_.face() && glyphs_.face()->isSerifed();
}

std::string PlatformFont::postScriptName() const
{
    return glyphs_.face() ? glyphs_.face()->postScriptName() : std::string();
}

FixCoord PlatformFont::kerning(char32_t first, char32_t second) const
{
    return glyphs_.face() ? PointsToFixCoord(glyphs_.face()->kerning(first, second) * points()) : 0;
}

void PlatformFont::draw(QPainter& painter, Point const& at, std::span<const PlacedCode> codes) const
{
    GlyphPainter glyphs(painter, points(), at);
    for (PlacedCode const& placed : codes)
        if (const GlyphShape* const shape = glyphs_.shape(placed.code))
            glyphs.add(*shape, FixCoordToPoints(placed.x), advanceInPoints(*shape));
}
