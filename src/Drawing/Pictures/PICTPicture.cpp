#include "Drawing/Pictures/PICTPicture.h"

#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/Quickdraw.h"
#include "Foundation/InternedStrings.h"
#include "Options/Font.h"

#include <numeric>

namespace {

constexpr std::size_t FileHeadSize = 512;

// Patterns and ways to mix colours have no counterpart: what they draw comes in the plain colour.
class QuickdrawPainter final : public QuickdrawHandler
{
public:
    explicit QuickdrawPainter(Graphics& graphics) : graphics(graphics) { graphics.gsave(); }
    ~QuickdrawPainter() override { graphics.grestore(); }

    // Each replaces the one before.
    void handleClip(Rect const& rect) override
    {
        graphics.grestore();
        graphics.gsave();
        graphics.clipToRect(rect, true);
    }

    void handleText(std::string_view codes) override
    {
        enum Face
        {
            Bold = 1,
            Italic = 2,
            Underline = 4,
            Outline = 8,
            Shadow = 16,
            Condensed = 32,
            Extended = 64
        };
        char const* const family = InternText(port.fontFamily);
        Font* font = SetFontSize(SetFontFamily(GetDefaultFont(), family), port.textSize);
        if (port.textFace & Bold)
            font = SetFontWeight(font, BoldFontWeight);
        if (port.textFace & Italic)
            font = SetFontSlant(font, ItalicFontSlant);
        font = SetFontUnderline(font, port.textFace & Underline);
        font = SetFontOutline(font, port.textFace & Outline);
        font = SetFontShadow(font, port.textFace & Shadow);
        if (port.textFace & (Condensed | Extended))
            font = SetFontTracking(font, port.textFace & Condensed ? int(FontTrackingName::Condensed)
                                                                   : int(FontTrackingName::Extended));
        char const* const encoding = port.fontFamily == "Symbol" ? "Symbol" : "MacintoshRoman";
        // Nobody holds the font when the picture pauses.
        graphics.gsave();
        graphics.setFont(font);
        graphics.setForeground(port.foreground);
        graphics.drawUnicodeTextAtPoint(FontEncoding::named(encoding).decodeText(codes), port.pen);
        graphics.grestore();
    }

    void handleLine(Point end) override
    {
        if (!usePen(QuickdrawVerb::Frame))
            return;
        const Point line[] = {underPen(port.pen), underPen(end)};
        graphics.polyLine(line);
    }

    void handleRect(QuickdrawVerb verb, Rect const& rect) override
    {
        if (usePen(verb))
            graphics.frameRect(insidePen(rect));
        else if (verb != QuickdrawVerb::Frame)
            graphics.paintRect(rect);
    }

    void handleRoundRect(QuickdrawVerb verb, Rect const& rect) override
    {
        const bool isFrame = usePen(verb);
        if (!isFrame && verb == QuickdrawVerb::Frame)
            return;
        const Rect shape = isFrame ? insidePen(rect) : rect;
        graphics.addRoundRect(shape, std::clamp(port.ovalSize.x, 0, std::max(shape.width(), 0)),
                              std::clamp(port.ovalSize.y, 0, std::max(shape.height(), 0)));
        graphics.drawPath(isFrame ? PathPaint::Stroke : PathPaint::Fill);
    }

    void handleOval(QuickdrawVerb verb, Rect const& rect) override { drawOval(verb, rect, 0, 0); }

    void handleArc(QuickdrawVerb verb, Rect const& rect, int startAngle, int arcAngle) override
    {
        constexpr int quarter = 90;
        const int end = quarter - startAngle, start = end - arcAngle;
        drawOval(verb, rect, std::min(start, end), std::max(start, end));
    }

    void handlePolygon(QuickdrawVerb verb, std::span<Point const> points) override
    {
        if (usePen(verb)) {
            std::vector<Point> line(points.size());
            std::ranges::transform(points, line.begin(), [this](Point point) { return underPen(point); });
            graphics.polyLine(line);
        } else if (verb != QuickdrawVerb::Frame) {
            graphics.fillPolygon(points, nullptr);
        }
    }

    // Framed is the rim, as wide as the pen.
    void handleRegion(QuickdrawVerb verb, QRegion const& region) override
    {
        QRegion shape = region;
        if (verb == QuickdrawVerb::Frame) {
            const int across = port.penSize.x / FixCoordsPerPoint, down = port.penSize.y / FixCoordsPerPoint;
            shape -= region.translated(across, 0) & region.translated(-across, 0) &
                     region.translated(0, down) & region.translated(0, -down);
        }
        usePen(verb);
        for (QRect const& part : shape)
            graphics.paintRect({part.left() * FixCoordsPerPoint, part.top() * FixCoordsPerPoint,
                                (part.left() + part.width()) * FixCoordsPerPoint,
                                (part.top() + part.height()) * FixCoordsPerPoint});
    }

    void handleBitmap(CountedRef<Bitmap> const& bitmap, Rect const& destination) override
    {
        graphics.drawBitmap(bitmap.get(), destination);
    }

private:
    // The colour for what comes, and whether it is a stroke that shows.
    bool usePen(QuickdrawVerb verb)
    {
        graphics.setForeground(verb == QuickdrawVerb::Erase ? port.background : port.foreground);
        const FixCoord width = std::midpoint(port.penSize.x, port.penSize.y);
        if (verb != QuickdrawVerb::Frame || width == 0)
            return false;
        graphics.setLineWidth(width);
        return true;
    }

    // The old pen hung below and to the right of its place.
    Point underPen(Point point) const { return {point.x + port.penSize.x / 2, point.y + port.penSize.y / 2}; }
    Rect insidePen(Rect rect) const
    {
        InsetRect(rect, port.penSize.x / 2, port.penSize.y / 2);
        return rect;
    }

    void drawOval(QuickdrawVerb verb, Rect const& rect, double start, double end)
    {
        if (usePen(verb))
            graphics.frameOval(insidePen(rect), start, end);
        else if (verb != QuickdrawVerb::Frame)
            graphics.paintOval(rect, start, end);
    }

    Graphics& graphics;
};

class QuickdrawComments final : public QuickdrawHandler
{
public:
    void handleComment(int kind, std::string_view data) override
    {
        constexpr int cellData = 500;
        if (kind == cellData)
            text += data;
    }

    std::string text;
};

class PICTRun final : public PictureRun
{
public:
    PICTRun(Picture const& picture, std::string_view bytes, Graphics& graphics, Transform2D const& placed)
        : picture(&picture), graphics(graphics)
    {
        graphics.gsave();
        graphics.concatTransform(placed);
        procs = std::make_unique<QuickdrawPainter>(graphics);
        player = std::make_unique<PICTPlayer>(bytes, *procs);
    }
    ~PICTRun() override { finish(); }

    bool drawFor(double seconds) override
    {
        if (player && !player->goOn(seconds))
            return false;
        finish();
        return true;
    }

private:
    void finish()
    {
        if (!player)
            return;
        player.reset();
        procs.reset();
        graphics.grestore();
    }

    const CountedRef<Picture const> picture; // has the bytes
    Graphics& graphics;
    std::unique_ptr<QuickdrawPainter> procs;
    std::unique_ptr<PICTPlayer> player;
};

class PICTPicture final : public Picture
{
public:
    explicit PICTPicture(std::string_view bytes) : bytes(bytes), frame(GetPICTFrame(bytes)) {}

    FloatPoint size() const override { return {double(frame.width()), double(frame.height())}; }

    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const*) const override
    {
        Transform2D placed;
        placed.translate(place.left, place.top);
        placed.scale((place.right - place.left) / frame.width(), (place.bottom - place.top) / frame.height());
        placed.translate(-frame.left(), -frame.top());
        return std::make_unique<PICTRun>(*this, bytes, graphics, placed);
    }

private:
    const std::string bytes;
    const QRect frame;
};

bool isPicture(std::string_view bytes)
{
    constexpr std::size_t headSize = 12;
    return bytes.size() > headSize && !GetPICTFrame(bytes).isEmpty() &&
           (bytes[10] == 0x11 || (bytes[10] == 0 && bytes[11] == 0x11));
}

std::string_view withoutFileHead(std::string_view bytes)
{
    return !isPicture(bytes) && bytes.size() > FileHeadSize ? bytes.substr(FileHeadSize) : bytes;
}

}

CountedRef<Picture> OpenPICT(std::string_view bytes)
{
    const std::string_view picture = withoutFileHead(bytes);
    return isPicture(picture) ? CountedRef<PICTPicture>::make(picture) : CountedRef<PICTPicture>();
}

bool IsWholePICT(std::string_view bytes)
{
    QuickdrawHandler procs;
    return PlayPICT(withoutFileHead(bytes), procs);
}

std::string CellsInPICT(std::string_view bytes)
{
    QuickdrawComments procs;
    PlayPICT(withoutFileHead(bytes), procs);
    return std::move(procs.text);
}
