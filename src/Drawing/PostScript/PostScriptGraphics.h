// Writes PostScript: printed documents, encapsulated pictures, and fragments that go into other programs.
// Every page scales user space so that the numbers in the text are the program's own, 1/16 points, y
// downward.
#pragma once

#include "Drawing/BackEnds/DocumentGraphics.h"
#include "Drawing/PostScript/LetterFonts.h"
#include "Drawing/PostScript/PostScriptStructure.h"

enum class PostScriptOutput : uint8_t
{
    Document,
    Picture,
    Fragment,
    ShiftedFragment // its top lies as far below the origin as the page's lies above
};

class PostScriptGraphics final : public DocumentGraphics
{
public:
    PostScriptGraphics(DesktopWindow* window, PostScriptOutput kind, PostScriptDocumentInfo info = {},
                       TextStream* stream = nullptr);

    bool needsPictureOf(BlendedContent const& content) override;

    void startDocument() override;
    void endDocument(int pages) override;
    void startPage(Rect const& page, int index) override;
    void endPage(int index) override;
    void startPostScript() override;
    void sendPostScript(std::string_view text) override;
    void endPostScript() override;
    void includeCommentText(std::string_view data, char const* name) override;
    // Another program's picture, whose bounding box comes to fill the place.
    void includePicture(std::string_view program, FloatRect const& boundingBox, FloatRect const& place);
    bool includePage(std::string_view document, int page, FloatPoint const& size,
                     FloatRect const& place) override;

    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void shadeTriangles(std::span<ShadedCorner const> corners) override;
    void eraseRect(Rect const& rect, int kind) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;

private:
    // Writes what has changed in the state: the clip in a level of its own, then pen and colour.
    void updateState();
    void updateClip();
    void updatePen(unsigned changes);
    void putColor(TypedColor const& color);
    void putTransform(Transform2D const& transform);
    void selectFont(int size, std::string const& name);
    void closeClip();
    void showText(std::u16string_view characters, Point const& point);
    void showLetters(std::u16string_view characters, Point const& point);
    void wrapPicture();

    PostScriptOutput kind;
    PostScriptStructure fonts;
    // The fonts of a document stand in front of its pages: each page must show its text without the others.
    DocumentText setup;
    LetterFonts letters;
    std::size_t setupPlace = 0;
    bool isClipOpen = false;
    std::string selectedFont;
};
