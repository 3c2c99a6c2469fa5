#include "Drawing/Pictures/PICTPicture.h"

#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Pictures/Quickdraw.h"
#include "Foundation/InternedStrings.h"
#include "Options/NoteFont.h"

#include <numeric>

namespace {

constexpr std::size_t FileHeadSize = 512;

// Patterns and ways to mix colours have no counterpart: what they draw comes in the plain colour.
class QuickdrawGraphicsProcs final : public QuickdrawProcs
{
public:
    explicit QuickdrawGraphicsProcs(NGraphics& graphics) : graphics(graphics) { graphics.gsave(); }
    ~QuickdrawGraphicsProcs() override { graphics.grestore(); }

    // Each replaces the one before.
    void clipProc(NRect const& rect) override
    {
        graphics.grestore();
        graphics.gsave();
        graphics.clipToRect(rect, true);
    }

    void textProc(std::string_view codes) override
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
        constexpr int condensed = -9998, extended = -9995;
        char const* const family = InternCString(port.fontFamily);
        sNoteFont* font = SetNoteFontSize(SetNoteFontFamily(GetDefaultNoteFont(), family), port.textSize);
        if (port.textFace & Bold)
            font = SetNoteFontWeight(font, BoldFontWeight);
        if (port.textFace & Italic)
            font = SetNoteFontSlant(font, ItalicFontSlant);
        font = SetNoteFontUnderline(font, port.textFace & Underline);
        font = SetNoteFontOutline(font, port.textFace & Outline);
        font = SetNoteFontShadow(font, port.textFace & Shadow);
        if (port.textFace & (Condensed | Extended))
            font = SetNoteFontTracking(font, port.textFace & Condensed ? condensed : extended);
        char const* const encoding = port.fontFamily == "Symbol" ? "Symbol" : "MacintoshRoman";
        // Nobody holds the font when the picture pauses.
        graphics.gsave();
        graphics.setFont(font);
        graphics.setForeground(port.foreground);
        graphics.drawUnicodeTextAtPoint(FontEncoding::named(encoding).decodeText(codes), port.pen);
        graphics.grestore();
    }

    void lineProc(NPoint end) override
    {
        if (!usePen(QuickdrawVerb::Frame))
            return;
        const NPoint line[] = {underPen(port.pen), underPen(end)};
        graphics.polyLine(line);
    }

    void rectProc(QuickdrawVerb verb, NRect const& rect) override
    {
        if (usePen(verb))
            graphics.frameRect(insidePen(rect));
        else if (verb != QuickdrawVerb::Frame)
            graphics.paintRect(rect);
    }

    void rRectProc(QuickdrawVerb verb, NRect const& rect) override
    {
        const bool isFrame = usePen(verb);
        if (!isFrame && verb == QuickdrawVerb::Frame)
            return;
        const NRect shape = isFrame ? insidePen(rect) : rect;
        graphics.addRoundRect(shape, std::clamp(port.ovalSize.x, 0, std::max(shape.width(), 0)),
                              std::clamp(port.ovalSize.y, 0, std::max(shape.height(), 0)));
        graphics.drawPath(isFrame, !isFrame);
    }

    void ovalProc(QuickdrawVerb verb, NRect const& rect) override { drawOval(verb, rect, 0, 0); }

    void arcProc(QuickdrawVerb verb, NRect const& rect, int startAngle, int arcAngle) override
    {
        constexpr int quarter = 90;
        const int end = quarter - startAngle, start = end - arcAngle;
        drawOval(verb, rect, std::min(start, end), std::max(start, end));
    }

    void polyProc(QuickdrawVerb verb, std::span<NPoint const> points) override
    {
        if (usePen(verb)) {
            std::vector<NPoint> line(points.size());
            std::ranges::transform(points, line.begin(), [this](NPoint point) { return underPen(point); });
            graphics.polyLine(line);
        } else if (verb != QuickdrawVerb::Frame) {
            graphics.fillPolygon(points, nullptr);
        }
    }

    // Framed is the rim, as wide as the pen.
    void rgnProc(QuickdrawVerb verb, QRegion const& region) override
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

    void bitsProc(FERef<NBitmap> const& bitmap, NRect const& destination) override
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
    NPoint underPen(NPoint point) const
    {
        return {point.x + port.penSize.x / 2, point.y + port.penSize.y / 2};
    }
    NRect insidePen(NRect rect) const
    {
        InsetNRect(rect, port.penSize.x / 2, port.penSize.y / 2);
        return rect;
    }

    void drawOval(QuickdrawVerb verb, NRect const& rect, double start, double end)
    {
        if (usePen(verb))
            graphics.frameOval(insidePen(rect), start, end);
        else if (verb != QuickdrawVerb::Frame)
            graphics.paintOval(rect, start, end);
    }

    NGraphics& graphics;
};

class QuickdrawCommentProcs final : public QuickdrawProcs
{
public:
    void commentProc(int kind, std::string_view data) override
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
    PICTRun(Picture const& picture, std::string_view bytes, NGraphics& graphics, Transform2D const& placed)
        : picture(&picture), graphics(graphics)
    {
        graphics.gsave();
        graphics.concatTransform(placed);
        procs = std::make_unique<QuickdrawGraphicsProcs>(graphics);
        player = std::make_unique<PicturePlayer>(bytes, *procs);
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

    const FERef<Picture const> picture; // has the bytes
    NGraphics& graphics;
    std::unique_ptr<QuickdrawGraphicsProcs> procs;
    std::unique_ptr<PicturePlayer> player;
};

class PICTPicture final : public Picture
{
public:
    explicit PICTPicture(std::string_view bytes) : bytes(bytes), frame(GetPictureFrame(bytes)) {}

    FloatPoint size() const override { return {double(frame.width()), double(frame.height())}; }

    std::unique_ptr<PictureRun> draw(NGraphics& graphics, FloatRect const& place,
                                     sCellStyle const*) const override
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
    return bytes.size() > headSize && !GetPictureFrame(bytes).isEmpty() &&
           (bytes[10] == 0x11 || (bytes[10] == 0 && bytes[11] == 0x11));
}

std::string_view withoutFileHead(std::string_view bytes)
{
    return !isPicture(bytes) && bytes.size() > FileHeadSize ? bytes.substr(FileHeadSize) : bytes;
}

}

FERef<Picture> OpenPICT(std::string_view bytes)
{
    const std::string_view picture = withoutFileHead(bytes);
    return isPicture(picture) ? FERef<PICTPicture>::make(picture) : FERef<PICTPicture>();
}

bool IsWholePICT(std::string_view bytes)
{
    QuickdrawProcs procs;
    return PlayPicture(withoutFileHead(bytes), procs);
}

std::string CellsInPICT(std::string_view bytes)
{
    QuickdrawCommentProcs procs;
    PlayPicture(withoutFileHead(bytes), procs);
    return std::move(procs.text);
}
