#include "Drawing/PostScript/PostScriptGraphics.h"

#include "Drawing/BitmapPixels.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Fonts/TextPen.h"
#include "Drawing/GraphicsPath.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Drawing/ShadedTriangles.h"
#include "Foundation/ClipPolygon.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

#include <array>
#include <cmath>

namespace {

std::string resourceText(TextResource resource)
{
    return GetTextResourceString(resource, TextResourceForm::Raw, true);
}

// The bytes between the parentheses of a string.
std::string escapedForString(std::string_view codes)
{
    std::string text;
    for (unsigned char c : codes) {
        char octal[5];
        std::snprintf(octal, sizeof octal, "\\%03o", c);
        if (c == '(' || c == ')' || c == '\\')
            text += {'\\', char(c)};
        else if (c >= ' ' && c < 0x7F)
            text += char(c);
        else
            text += octal;
    }
    return text;
}

// In page units.
std::string place(Point const& point)
{
    return std::to_string(point.x) + ' ' + std::to_string(point.y);
}

double pageUnits(double points)
{
    return points * FixCoordsPerPoint;
}

// To a hundredth of a page unit.
std::string place(FloatPoint const& point)
{
    DocumentText text;
    text.put(std::round(100 * pageUnits(point.x)) / 100, ' ', std::round(100 * pageUnits(point.y)) / 100);
    return text.take();
}

bool removesColorFromBitmaps()
{
    CellStyle const* global = GetGlobalCellStyle();
    return global && GetCellStyleBool(global, StyleOption::ToPostScriptOptionsRemoveColorFromBitmaps);
}

double brightness(RGBColor const& color)
{
    return 0.3 * color.red + 0.59 * color.green + 0.11 * color.blue;
}

}

PostScriptGraphics::PostScriptGraphics(DesktopWindow* window, PostScriptOutput kind,
                                       PostScriptDocumentInfo info, TextStream* stream)
    : DocumentGraphics(window, stream), kind(kind), fonts(std::move(info))
{}

// The language has no opacity, and what lies behind translucent areas must show.
bool PostScriptGraphics::needsPictureOf(BlendedContent const& content)
{
    return content.isTranslucent;
}

void PostScriptGraphics::startDocument()
{
    if (kind != PostScriptOutput::Document)
        return;
    fonts.writeDocumentHeader(output);
    output.put(resourceText(TextResource::KernelPostScriptDefinitions),
               resourceText(TextResource::FrontEndPostScriptDefinitions));
    setupPlace = output.view().size();
}

void PostScriptGraphics::endDocument(int pages)
{
    if (kind == PostScriptOutput::Document) {
        fonts.endDocument(output, resourceText(TextResource::KernelPostScriptDefinitionsTrailer));
        letters.define(setup);
        std::string document = output.take();
        document.insert(setupPlace, "%%BeginSetup\n" + setup.take() + "%%EndSetup\n");
        output.put(document);
    }
    DocumentGraphics::endDocument(pages);
}

void PostScriptGraphics::startPage(Rect const& page, int index)
{
    DocumentGraphics::startPage(page, index);
    if (kind == PostScriptOutput::Document)
        fonts.beginPage(output, page, index);
    else {
        output.put(resourceText(TextResource::FrontEndPostScriptDefinitions));
        setupPlace = output.view().size();
    }
    const double unit = 1.0 / FixCoordsPerPoint;
    output.put(unit, ' ', -unit, " scale 0 ", -page.height(), " translate\n");
    if (kind == PostScriptOutput::ShiftedFragment)
        output.put("0 ", -2 * page.top, " translate\n");
    else if (page.left != 0 || page.top != 0)
        output.put(-page.left, ' ', -page.top, " translate\n");
    selectedFont.clear();
}

void PostScriptGraphics::endPage(int index)
{
    closeClip();
    if (kind == PostScriptOutput::Document) {
        fonts.endPage(output);
    } else {
        DocumentText definitions;
        letters.define(definitions);
        std::string drawing = output.take();
        output.put(drawing.insert(setupPlace, definitions.view()));
    }
    if (kind == PostScriptOutput::Picture)
        wrapPicture();
    DocumentGraphics::endPage(index);
}

// The header comes last, since it names the fonts.
void PostScriptGraphics::wrapPicture()
{
    const std::string drawing = output.take();
    fonts.writePictureHeader(output, pageRect());
    output.put(drawing, "%%Trailer\n%%EOF\n");
}

void PostScriptGraphics::startPostScript()
{
    updateState();
    output.put("p ");
    putTransform(getState()->transform);
    output.put(FixCoordsPerPoint, ' ', FixCoordsPerPoint, " scale\n");
}

void PostScriptGraphics::sendPostScript(std::string_view text)
{
    output.put(text, '\n');
}

void PostScriptGraphics::endPostScript()
{
    output.put("P\n");
}

void PostScriptGraphics::includeCommentText(std::string_view data, char const* name)
{
    // A comment ends with any of these, and what followed would run as a program.
    constexpr std::string_view lineEnds = "\n\r\f";
    output.put("\n%%", name, "\n%");
    for (char c : data) {
        output.put(c);
        if (lineEnds.find(c) != std::string_view::npos)
            output.put('%');
    }
    output.put("\n%%End", name, '\n');
}

// It finds the state that a page begins with, ends no page, and leaves nothing behind.
void PostScriptGraphics::includePicture(std::string_view program, FloatRect const& boundingBox,
                                        FloatRect const& place)
{
    if (!beginElement(FloatRectToRect(place)))
        return;
    const double width = boundingBox.right - boundingBox.left, height = boundingBox.top - boundingBox.bottom;
    startPostScript();
    output.put("QIncluded\n", place.left, ' ', place.bottom, " translate ",
               (place.right - place.left) / width, ' ', (place.top - place.bottom) / height, " scale ",
               -boundingBox.left, ' ', -boundingBox.bottom, " translate\n%%BeginDocument: (picture)\n");
    sendPostScript(program);
    output.put("%%EndDocument\nQEndIncluded\n");
    endPostScript();
}

bool PostScriptGraphics::includePage(std::string_view document, int page, FloatPoint const& size,
                                     FloatRect const& place)
{
    const std::string program = ConvertPDFPageToPostScript(document, page + 1);
    if (program.empty())
        return false;
    includePicture(program, {.left = 0, .right = size.x, .bottom = 0, .top = size.y}, place);
    return true;
}

void PostScriptGraphics::closeClip()
{
    if (!isClipOpen)
        return;
    output.put("P\n");
    isClipOpen = false;
    selectedFont.clear();
    forgetStateTaken();
}

void PostScriptGraphics::putTransform(Transform2D const& transform)
{
    if (!transform.isIdentity())
        output.put('[', transform.a, ' ', transform.b, ' ', transform.c, ' ', transform.d, ' ',
                   pageUnits(transform.tx), ' ', pageUnits(transform.ty), "] concat\n");
}

// A clip can only narrow, so each one stands in a level of its own.
void PostScriptGraphics::updateClip()
{
    GraphicsState const& state = *getState();
    closeClip();
    if (state.isClipRect() && state.clipBounds == LargeRect)
        return;
    ClipPolygon clip;
    state.getClip(clip);
    output.put("p newpath ");
    for (Point const& corner : clip.getPoints())
        output.put(place(corner), &corner == clip.getPoints().data() ? " m " : " L ");
    output.put("closepath clip newpath\n");
    isClipOpen = true;
    selectedFont.clear();
}

void PostScriptGraphics::updateState()
{
    unsigned changes = takeStateChanges();
    if (changes & StateClip) {
        updateClip();
        takeStateChanges();
        changes = StateEverything;
    }
    updatePen(changes);
}

void PostScriptGraphics::updatePen(unsigned changes)
{
    GraphicsState const& state = *getState();
    if (changes & (StateColor | StateOpacity))
        putColor(state.color);
    if (changes & StateLineWidth)
        output.put(pageUnits(state.lineWidth), " w\n");
    if (changes & StateDashing) {
        output.put('[');
        for (double length : state.dashing)
            output.put(pageUnits(length), ' ');
        output.put("] 0 setdash\n");
    }
    if (changes & StateLineCap)
        output.put(int(state.lineCap), " setlinecap\n");
    if (changes & StateLineJoin)
        output.put(int(state.lineJoin), " setlinejoin\n");
    if (changes & StateMiterLimit)
        output.put(state.miterLimit, " setmiterlimit\n");
}

// The language knows no opacity: a translucent colour is mixed with the white of the paper.
void PostScriptGraphics::putColor(TypedColor const& color)
{
    const auto part = [](std::uint16_t component) { return component / 65535.0; };
    const double opacity = getState()->opacity;
    if (color.type() == ColorType::CMYK && opacity == 1) {
        for (std::uint16_t component : color.parts[0].components)
            output.put(part(component), ' ');
        output.put("k\n");
        return;
    }
    const RGBColor mixed = TypedColorBlendToRGBColor(color, {0xFFFF, 0xFFFF, 0xFFFF}, opacity);
    if (mixed.red == mixed.green && mixed.green == mixed.blue)
        output.put(part(mixed.red), " g\n");
    else
        output.put(part(mixed.red), ' ', part(mixed.green), ' ', part(mixed.blue), " r\n");
}

void PostScriptGraphics::fillPolygon(std::span<Point const> points, RGBColor const* color)
{
    if (!beginElement(points))
        return;
    updateState();
    if (color) {
        output.put("p ");
        putColor(TypedColor(*color));
    }
    output.put("newpath ");
    for (Point const& point : points)
        output.put(place(getState()->transform.mapFixPoint(point)),
                   &point == points.data() ? " m\n" : " L\n");
    output.put(color ? "closepath eofill P\n" : "closepath eofill\n");
}

void PostScriptGraphics::shadeTriangles(std::span<ShadedCorner const> corners)
{
    const std::vector<ShadedCorner> onPage = TrianglesOnDevice(corners, *getState());
    if (!AreOpaque(onPage))
        return Graphics::shadeTriangles(corners);
    if (!beginElement(BoundsOfTriangles(corners)))
        return;
    updateState();
    for (std::size_t i = 0; i < onPage.size(); ++i) {
        auto const& [point, color, opacity] = onPage[i];
        output.put(i % 3 == 0 ? "<</ShadingType 4/ColorSpace/DeviceRGB/DataSource[0 " : " 0 ", place(point));
        for (const std::uint16_t part : {color.red, color.green, color.blue})
            output.put(' ', std::round(part / 65.535) / 1000);
        output.put(i % 3 == 2 ? "]>>shfill\n" : "");
    }
}

void PostScriptGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    using Kind = GraphicsPath::OperationKind;
    if (!beginElement(path, Strokes(paint)))
        return;
    updateState();
    output.put("newpath ");
    for (GraphicsPath::Operation const& operation : path.getOperations()) {
        switch (operation.kind) {
        case Kind::Move:
            output.put(place(operation.end()), " m\n");
            break;
        case Kind::Line:
            output.put(place(operation.end()), " L\n");
            break;
        case Kind::Curve:
            output.put(place(operation.points[1]), ' ', place(operation.points[2]), ' ',
                       place(operation.end()), " C\n");
            break;
        case Kind::Close:
            output.put("closepath\n");
        }
    }
    output.put(paint == PathPaint::FillAndStroke ? "p eofill P s\n"
               : paint == PathPaint::Fill        ? "eofill\n"
                                                 : "s\n");
}

void PostScriptGraphics::eraseRect(Rect const& rect, int)
{
    beginElement(rect);
}

// Rows of hexadecimal digits, over white where the picture is translucent.
void PostScriptGraphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap || !bitmap->pixels || !beginElement(FloatRectToRect(rect)))
        return;
    updateState();
    const int width = bitmap->pixels->width(), height = bitmap->pixels->height();
    const bool isGray = !bitmap->pixels->is32Bit() || removesColorFromBitmaps();
    output.put("p\n");
    putTransform(getState()->transform);
    output.put(pageUnits(rect.left), ' ', pageUnits(rect.top), " translate ",
               pageUnits(rect.right - rect.left) / width, ' ', pageUnits(rect.bottom - rect.top) / height,
               " scale\n", width * (isGray ? 1 : 3), " string ", width, ' ', height,
               " 8 [1 0 0 1 0 0]\n{ currentfile 1 index readhexstring pop } ",
               isGray ? "image\n" : "false 3 colorimage\n");
    constexpr char digits[] = "0123456789ABCDEF";
    constexpr int bytesInLine = 36;
    int inLine = 0;
    const auto putByte = [&](std::uint32_t byte) {
        output.put(digits[byte >> 4], digits[byte & 15]);
        if (++inLine == bytesInLine) {
            output.put('\n');
            inLine = 0;
        }
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const PixelColor pixel = PixelColor::of(*bitmap, x, y);
            const double opacity = pixel.opacity * getState()->opacity;
            const auto overWhite = [&](double component) {
                return std::uint32_t(std::lround(255 * (1 - opacity * (1 - component / 65535.0))));
            };
            if (isGray) {
                putByte(overWhite(brightness(pixel.color)));
                continue;
            }
            putByte(overWhite(pixel.color.red));
            putByte(overWhite(pixel.color.green));
            putByte(overWhite(pixel.color.blue));
        }
    output.put("\npop P\n");
}

void PostScriptGraphics::selectFont(int size, std::string const& name)
{
    const std::string selection = std::to_string(size) + " /" + name;
    if (selection == selectedFont)
        return;
    output.put(selection, " Qsf\n");
    selectedFont = selection;
}

namespace {

// Of the program's 8-bit character set, what every text font has under its usual name.
bool isInEveryFont(char16_t character)
{
    constexpr std::u16string_view others = u"\u0131\u0152\u0153\u0178\u0192\u2013\u2014\u2018\u2019\u201A"
                                           u"\u201C\u201D\u201E\u2020\u2021\u2022\u2026\u2030\u2039\u203A";
    constexpr char16_t micro = 0xB5;
    static FontEncoding const& encoding = FontEncoding::named("MacintoshRoman");
    const bool isLatin = (character >= ' ' && character < 0x7F) || (character >= 0xA0 && character <= 0xFF);
    return encoding.codeOf(character) >= 0 && character != micro &&
           (isLatin || others.find(character) != std::u16string_view::npos);
}

// The way from each character to the next. None where that is what the reader's font does by itself.
std::string waysBetween(Font* font, std::u16string_view characters)
{
    bool isSpaced = GetFontTracking(font) + ExtraGlyphSpacing != 0 || font->type == FontType::Bitmap;
    std::string ways;
    TextPen pen(font);
    FixCoord last = 0;
    int count = 0;
    ForEachCharacter(characters, [&](char32_t character, int) {
        const FixCoord end = pen.end(), x = pen.place(character);
        pen.leaveRoom(ExtraGlyphSpacing);
        isSpaced = isSpaced || x != end;
        if (count++ > 0)
            ways += std::to_string(x - last) + ' ';
        last = x;
    });
    return isSpaced && count > 1 ? ways + '0' : std::string();
}

}

// Stretches that the reader's font is sure to have are shown in that; all else in fonts that go along.
void PostScriptGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    Font* const font = getState()->font;
    const bool isDivided = !std::ranges::all_of(characters, isInEveryFont);
    if (!hasTextCharacters(font) || !fonts.hasFont(font) ||
        (isDivided && !waysBetween(font, characters).empty()))
        return showLetters(characters, point);
    if (!beginText(characters, point))
        return;
    Point position = point;
    for (std::size_t start = 0, end; start < characters.size(); start = end) {
        const bool isText = isInEveryFont(characters[start]);
        for (end = start + 1; end < characters.size() && isInEveryFont(characters[end]) == isText;)
            ++end;
        const std::u16string_view stretch = characters.substr(start, end - start);
        if (isText)
            showText(stretch, position);
        else
            showLetters(stretch, position);
        position = textAdvance(stretch, position);
    }
}

void PostScriptGraphics::showText(std::u16string_view characters, Point const& point)
{
    updateState();
    const Transform2D placement = textPlacement(point);
    Font* const font = getState()->font;
    const int size = int(GetFontSize(font) * GetFontMagnificationRatio(font));
    const double area = placement.a * placement.d - placement.b * placement.c;
    if (size <= 0 || !std::isfinite(area) || area == 0)
        return; // which would end the document
    const std::string name = fonts.useFont(kind == PostScriptOutput::Document ? setup : output, font);
    const std::string codes = escapedForString(FontEncoding::named("MacintoshRoman").encode(characters));
    const std::string ways = waysBetween(font, characters);
    const std::string shown = ways.empty() ? "(" + codes + ") N" : "(" + codes + ")[" + ways + "]xshow";
    if (!placement.hasLinearPart()) {
        selectFont(size, name);
        output.put(pageUnits(placement.tx), ' ', pageUnits(placement.ty), " m ", shown, '\n');
        return;
    }
    output.put("p\n");
    putTransform(placement);
    selectFont(size, name);
    output.put("0 0 m ", shown, " P\n");
    selectedFont.clear();
}

void PostScriptGraphics::showLetters(std::u16string_view characters, Point const& point)
{
    if (!beginText(characters, point))
        return;
    updateState();
    const Transform2D placement = textPlacement(point);
    const bool isTurned = placement.hasLinearPart();
    if (isTurned) {
        output.put("p\n");
        putTransform(placement);
        selectedFont.clear();
    }
    const FloatPoint start = isTurned ? FloatPoint{} : FloatPoint{placement.tx, placement.ty};
    // Letters of one font that follow one another are one string, with the way from each to the next.
    std::string codes, ways;
    int runFont = 0, runSize = 0;
    FixCoord runStart = 0, last = 0;
    const auto endRun = [&] {
        if (codes.empty())
            return;
        selectFont(runSize, LetterFonts::nameOf(runFont));
        output.put(std::round(100 * pageUnits(start.x) + 100 * runStart) / 100, ' ',
                   std::round(100 * pageUnits(start.y)) / 100, " m (", escapedForString(codes));
        if (codes.size() > 1)
            output.put(")[", ways, "0]xshow\n");
        else
            output.put(") N\n");
        codes.clear();
        ways.clear();
    };
    MeasuredFont& font = MeasurementsOf(getState()->font);
    TextPen pen(getState()->font);
    ForEachCharacter(characters, [&](char32_t character, int) {
        const FixCoord x = pen.place(character);
        pen.leaveRoom(ExtraGlyphSpacing);
        const CharacterGlyph glyph = font.glyph(character);
        PlatformFont& face = font.component(glyph.component);
        const CountedRef<GraphicsPath> outline = face.outline(glyph.code);
        if (outline && !outline->isEmpty()) {
            const LetterFonts::Letter letter =
                letters.find(face.postScriptName(), character, *outline, FixCoordToPoints(face.size()),
                             FixCoordToPoints(font.advance(character)));
            if (letter.font != runFont || face.size() != runSize)
                endRun();
            if (codes.empty())
                runStart = x;
            else
                ways += std::to_string(x - last) + ' ';
            codes += letter.code;
            runFont = letter.font;
            runSize = face.size();
            last = x;
        }
    });
    endRun();
    if (!isTurned)
        return;
    output.put("P\n");
    selectedFont.clear();
}
