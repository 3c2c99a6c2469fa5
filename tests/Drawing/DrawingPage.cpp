#include "DrawingPage.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/StretchyCharacters.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/ShadedTriangles.h"
#include "Images/Bitmap.h"

#include <array>
#include <cmath>

namespace {

constexpr FixCoord pt(double points)
{
    return PointsToFixCoord(points);
}

constexpr Rect box(double left, double top, double width, double height)
{
    return {pt(left), pt(top), pt(left + width), pt(top + height)};
}

constexpr RGBColor black{}, red{0xCCCC, 0x2222, 0x2222}, blue{0x2222, 0x4444, 0xCCCC},
    green{0x2222, 0x8888, 0x4444}, gold{0xFFFF, 0xCCCC, 0x3333}, gray{0x8888, 0x8888, 0x8888};

Font* fontOf(char const* family, double size)
{
    return SetFontSize(SetFontFamily(GetDefaultFont(), family), pt(size));
}

void drawTextAt(Graphics& graphics, double x, double y, Font* font, std::u16string_view text)
{
    graphics.moveTo(pt(x), pt(y));
    DrawTextAtCurrentPoint(graphics, font, text);
}

void drawTexts(Graphics& graphics)
{
    Font* roman = fontOf("TeX Gyre Pagella", 12);
    drawTextAt(graphics, 20, 34, SetFontWeight(SetFontSize(roman, pt(20)), BoldFontWeight),
               u"Drawing, everywhere the same");
    drawTextAt(graphics, 20, 54, roman, u"\u00C9t\u00E9, na\u00EFve, \u201Cquoted\u201D \u2014 fi fl AV To");
    drawTextAt(graphics, 260, 54, SetFontSlant(roman, ItalicFontSlant), u"Italic and");
    drawTextAt(graphics, 318, 54, SetFontColor(SetFontWeight(roman, BoldFontWeight), blue), u"bold blue,");
    drawTextAt(graphics, 380, 54, SetFontUnderline(roman, true), u"underlined,");
    drawTextAt(graphics, 20, 72, fontOf("DejaVu Sans", 10), u"DejaVu Sans <&> 'x'");
    drawTextAt(graphics, 140, 72, fontOf("DejaVu Sans Mono", 10), u"f[x_] := x^2 (* (\\) *)");
    drawTextAt(graphics, 290, 72, SetFontTracking(roman, pt(2)), u"spaced");
    drawTextAt(graphics, 380, 72, SetFontStrikeThrough(roman, true), u"struck out");
    drawTextAt(graphics, 20, 90, roman,
               u"\u03B1\u03B2\u03B3 \u2211 \u222B \u221E \u2264 \u2192 \u2200x \u2208 \u211D, "
               u"\u041F\u0440\u0438\u0432\u0435\u0442");
}

// The ready sizes of characters that stretch, one beside the other.
void drawStretched(Graphics& graphics)
{
    Font* font = GetStretchyFont(fontOf("TeX Gyre Pagella", 12));
    double x = 24;
    for (Unicode character : {u'(', u'{', u'\u222B', u'\u2211', u')'}) {
        StretchyCharacter const* span = FindStretchyCharacter(character);
        if (!span)
            continue;
        for (int i = 0; i < std::min<int>(span->sizeCount, 4); ++i) {
            const char16_t code = span->sizeGlyphs[i];
            graphics.setFont(GetComponentFont(font, span->fontIndex));
            x = FixCoordToPoints(
                    graphics.drawUnicodeTextAtPoint(std::u16string_view(&code, 1), {pt(x), pt(140)}).x) +
                6;
        }
    }
}

void drawLines(Graphics& graphics)
{
    constexpr LineJoin joins[] = {LineJoin::Miter, LineJoin::Round, LineJoin::Bevel};
    constexpr LineCap caps[] = {LineCap::Butt, LineCap::Round, LineCap::Square};
    for (int i = 0; i < 3; ++i) {
        graphics.gsave();
        graphics.setForeground(i == 1 ? green : blue);
        graphics.setLineWidth(pt(8));
        graphics.setLineJoin(joins[i]);
        graphics.setLineCap(caps[i]);
        const double x = 30 + 65 * i;
        const std::array<Point, 3> corner{{{pt(x), pt(220)}, {pt(x + 20), pt(190)}, {pt(x + 40), pt(220)}}};
        graphics.polyLine(corner);
        graphics.grestore();
    }
    graphics.gsave();
    graphics.setLineCap(LineCap::Butt);
    const FixCoord dashes[] = {pt(6), pt(3), pt(1)};
    for (int width = 1; width <= 3; ++width) {
        graphics.setDashing(dashes);
        graphics.setLineWidth(pt(width));
        graphics.moveTo(pt(230), pt(180 + 12 * width));
        graphics.lineTo(pt(330), pt(180 + 12 * width));
        graphics.drawPath(PathPaint::Stroke);
    }
    graphics.setDashing({});
    graphics.setForeground(red);
    graphics.setLineWidth(pt(1.5));
    graphics.newPath({pt(350), pt(220)});
    graphics.curveTo(std::array<Point, 3>{{{pt(370), pt(150)}, {pt(400), pt(260)}, {pt(440), pt(185)}}});
    graphics.drawPath(PathPaint::Stroke);
    graphics.newPath({pt(350), pt(190)});
    graphics.arcTo({pt(390), pt(190)}, {pt(390), pt(220)}, pt(15));
    graphics.drawPath(PathPaint::Stroke);
    graphics.frameRect(box(450, 190, 16, 28));
    graphics.grestore();
}

void drawShapes(Graphics& graphics)
{
    std::array<Point, 5> star;
    for (int i = 0; i < 5; ++i) {
        const double angle = (144 * i - 90) * 3.14159265358979 / 180;
        star[i] = {pt(55 + 28 * std::cos(angle)), pt(270 + 28 * std::sin(angle))};
    }
    graphics.frameAndFillPolygon(star, &gold);

    graphics.gsave();
    graphics.setForeground(red);
    graphics.paintOval(box(95, 245, 50, 50), 30, 330);
    graphics.setForeground(blue);
    graphics.frameOval(box(155, 250, 60, 40));
    graphics.frameOval(box(165, 260, 40, 20), 0, 120);
    graphics.setOpacity(0.5);
    graphics.setForeground(green);
    graphics.paintRect(box(225, 245, 40, 40));
    graphics.setForeground(red);
    graphics.paintRect(box(245, 260, 40, 36));
    graphics.grestore();

    // A ring: the inner contour is a hole.
    graphics.newPath({});
    graphics.addOval(box(300, 245, 50, 50));
    graphics.addOval(box(312, 257, 26, 26));
    graphics.drawPath(PathPaint::FillAndStroke);

    graphics.shadeTriangles(std::array<ShadedCorner, 3>{
        {{{pt(370), pt(295)}, red}, {{pt(400), pt(243)}, gold}, {{pt(430), pt(295)}, blue}}});
}

void drawClipped(Graphics& graphics)
{
    const auto stripes = [&] {
        for (int i = 0; i < 12; ++i) {
            graphics.setForeground(i % 2 ? gold : blue);
            graphics.paintRect(box(20, 310 + 6 * i, 200, 6));
        }
    };
    graphics.gsave();
    graphics.clipToRect(box(24, 312, 60, 60), true);
    stripes();
    graphics.clipToRect(box(54, 300, 60, 40), true);
    graphics.setForeground(red);
    graphics.paintRect(box(0, 300, 300, 100));
    graphics.grestore();

    graphics.gsave();
    Transform2D turned;
    turned.rotateAbout(0.5, 130, 342);
    graphics.concatTransform(turned);
    graphics.clipToRect(box(108, 320, 44, 44), true);
    graphics.setTransform(Transform2D());
    stripes();
    graphics.grestore();
}

void drawTurned(Graphics& graphics)
{
    Font* font = fontOf("TeX Gyre Pagella", 11);
    for (int angle : {0, 45, 90}) {
        graphics.setFont(SetFontRotation(font, angle * 16));
        graphics.drawUnicodeTextAtPoint(u"turned text", {pt(190), pt(372)});
    }
    graphics.gsave();
    Transform2D transform;
    transform.translate(270, 345);
    transform.rotate(-0.35);
    transform.scale(1.6, 1.2);
    graphics.concatTransform(transform);
    graphics.setFont(font);
    graphics.drawUnicodeTextAtPoint(u"under a transform", {0, 0});
    graphics.frameRect(box(0, 4, 60, 14));
    graphics.frameOval(box(64, 4, 20, 14));
    graphics.grestore();
}

CountedRef<Bitmap> makePicture(int side, bool alpha)
{
    CountedRef<Bitmap> bitmap = Bitmap::create(side, side, alpha);
    for (int y = 0; y < side; ++y) {
        auto* row = reinterpret_cast<std::uint32_t*>(bitmap->pixels->row(y));
        for (int x = 0; x < side; ++x) {
            const std::uint32_t opacity = alpha ? std::uint32_t(255 * x / (side - 1)) : 255;
            const std::uint32_t part = std::uint32_t(255 * y / (side - 1)) * opacity / 255;
            row[x] = opacity << 24 | part << 16 | (opacity - part) << 8 | opacity / 2;
        }
    }
    return bitmap;
}

void drawPictures(Graphics& graphics)
{
    graphics.drawBitmap(makePicture(4, false).get(), box(24, 392, 60, 60));
    graphics.drawBitmap(makePicture(128, true).get(), box(94, 392, 60, 60));
    graphics.gsave();
    Transform2D transform;
    transform.rotateAbout(0.4, 200, 422);
    graphics.concatTransform(transform);
    graphics.drawBitmap(makePicture(32, false).get(), box(175, 402, 50, 40));
    graphics.grestore();
}

void drawControls(Graphics& graphics)
{
    const auto label = [&](Rect const& frame, std::u16string_view text) {
        drawTextAt(graphics, FixCoordToPoints(frame.left) + 8, FixCoordToPoints(frame.bottom) - 7,
                   fontOf("DejaVu Sans", 9), text);
    };
    ButtonInfo button;
    button.genericRendering = true;
    const std::pair<ButtonKind, std::u16string_view> kinds[] = {{ButtonKind::DialogBox, u"Button"},
                                                                {ButtonKind::DefaultButton, u"Default"},
                                                                {ButtonKind::Popup, u"Popup"},
                                                                {ButtonKind::InputField, u"Input"}};
    double x = 24;
    for (auto const& [kind, text] : kinds) {
        button.kind = kind;
        button.bounds = box(x, 470, 64, 22);
        graphics.drawControl(button);
        label(button.bounds, text);
        x += 72;
    }
    CheckboxInfo checkbox;
    checkbox.genericRendering = true;
    for (int i = 0; i < 6; ++i) {
        checkbox.radio = i >= 3;
        checkbox.value = i % 3;
        checkbox.enabled = i != 4;
        checkbox.bounds = box(320 + 20 * i, 474, 13, 13);
        graphics.drawControl(checkbox);
    }
    SliderInfo slider;
    slider.genericRendering = true;
    slider.kind = SliderKind::Horizontal;
    slider.value = 0.3;
    slider.bounds = box(24, 504, 120, 16);
    graphics.drawControl(slider);
    slider.value = 1.5;
    slider.bounds = box(154, 504, 80, 16);
    graphics.drawControl(slider);
    ProgressBarInfo progress;
    progress.genericRendering = true;
    progress.value = 0.6;
    progress.bounds = box(244, 506, 120, 12);
    graphics.drawControl(progress);
    OpenerInfo opener;
    opener.genericRendering = true;
    opener.bounds = box(376, 506, 10, 10);
    graphics.drawControl(opener);
    opener.open = true;
    opener.bounds = box(392, 506, 10, 10);
    graphics.drawControl(opener);

    TabInfo tabs;
    tabs.genericRendering = true;
    tabs.contentRect = box(28, 560, 300, 50);
    for (int i = 0; i < 3; ++i) {
        tabs.labelOrigins.add({});
        tabs.labelRects.add(box(0, -10, 50, 13));
    }
    tabs.selectedTab = 1;
    graphics.layOutTabs(tabs);
    graphics.drawTabs(tabs, 0, 0);
    constexpr std::u16string_view names[] = {u"First", u"Second", u"Third"};
    for (int i = 0; i < 3; ++i)
        drawTextAt(graphics, FixCoordToPoints(tabs.labelOrigins[i].x) + 4,
                   FixCoordToPoints(tabs.labelOrigins[i].y), fontOf("DejaVu Sans", 9), names[i]);
}

}

void DrawPage(Graphics& graphics)
{
    const GraphicsScope port(graphics);
    ResetPen(graphics);
    drawTexts(graphics);
    drawStretched(graphics);
    graphics.setForeground(black);
    drawLines(graphics);
    drawShapes(graphics);
    drawClipped(graphics);
    graphics.setForeground(gray);
    drawTurned(graphics);
    drawPictures(graphics);
    drawControls(graphics);
}
