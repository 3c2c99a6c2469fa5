// Documents as other programs read them.
#include "Drawing/BackEnds/InputFormGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/BackEnds/SVGGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Images/Bitmap.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/EndlessPDF.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <limits>

namespace {

constexpr FixCoord pt = FixCoordsPerPoint;
constexpr Rect page{0, 0, 200 * pt, 100 * pt};
constexpr Point corner{10 * pt, 50 * pt};

Font* fontOf(char const* family)
{
    return SetFontFamily(GetDefaultFont(), InternText(family));
}

std::string output(std::string const& command)
{
    std::string text;
    if (FILE* pipe = popen(command.c_str(), "r")) {
        char buffer[1000];
        while (std::fgets(buffer, sizeof buffer, pipe))
            text += buffer;
        if (pclose(pipe) != 0)
            text += "(failed)";
    }
    return text;
}

// What the command says of the document, whose file name takes the place of "%".
std::string asked(std::string command, std::string const& document)
{
    const std::string file = std::string(std::getenv("HOME")) + "/document";
    std::ofstream(file, std::ios::binary) << document;
    command.replace(command.find('%'), 1, test::forShell(file));
    return output(command + " 2>&1");
}

template <class Draw>
std::string written(DocumentGraphics& graphics, Draw draw, int pages = 1)
{
    graphics.startDocument();
    for (int i = 1; i <= pages; ++i) {
        graphics.startPage(page, i);
        draw();
        graphics.endPage(i);
    }
    graphics.endDocument(pages);
    return std::string(graphics.getStreamData()->text());
}

// A picture on nothing, a pixel for each point of a page.
CountedRef<Bitmap> drawn(Picture const& picture)
{
    CountedRef<Bitmap> bitmap = Bitmap::create(200, 100, true);
    bitmap->pixels->clear({}, 0);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    EXPECT_TRUE(DrawPicture(picture, *graphics, {0, 200, 100, 0}));
    graphics->flush();
    return bitmap;
}

bool contains(std::string const& text, std::string_view part)
{
    return text.find(part) != std::string::npos;
}

}

TEST(Documents, pdfKeepsPagesAndText)
{
    PDFGraphics graphics(nullptr);
    const std::string pdf = written(
        graphics,
        [&] {
            graphics.setFont(fontOf("TeX Gyre Pagella"));
            graphics.drawUnicodeTextAtPoint(u"Find me, Été", corner);
        },
        2);
    const std::string facts = asked("pdfinfo %", pdf);
    EXPECT_TRUE(contains(facts, "Pages:           2")) << facts;
    EXPECT_TRUE(contains(facts, "200 x 100 pts")) << facts;
    EXPECT_TRUE(contains(facts, "PDF version:     1.4")) << facts;
    EXPECT_TRUE(contains(asked("pdftotext % -", pdf), "Find me, Été"));
    EXPECT_TRUE(contains(asked("pdffonts %", pdf), "Identity-H       yes")) << "the font is embedded";
}

TEST(Documents, postScriptRunsWhateverTheNames)
{
    PostScriptDocumentInfo info;
    info.title = "a file\n(1) showpage quit %!";
    info.paper = page;
    info.pages = 2;
    info.includesResourceDirectives = true;
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Document, info);
    Font* font = SetFontPostScriptName(fontOf("DejaVu Sans"), InternText("Some Font) quit <"));
    const std::string program = written(
        graphics,
        [&] {
            graphics.setFont(font);
            graphics.drawUnicodeTextAtPoint(u"(a) \\ é ⊗ )", corner);
            graphics.setDashing(std::array{0, 0});
            graphics.frameRect({pt, pt, 20 * pt, 20 * pt});
            graphics.includeCommentText("Cell[1]\nquit\rquit", "QuorvellineCell");
        },
        2);
    EXPECT_TRUE(contains(program, "%%Title: (a file (1) showpage quit %!)\n")) << program.substr(0, 600);
    EXPECT_TRUE(contains(program, "(\\(a\\) \\\\ \\216 ) N"));
    EXPECT_TRUE(contains(program, "/SomeFontquit-QISO Qsf"));
    EXPECT_TRUE(contains(program, "\n%%QuorvellineCell\n%Cell[1]\n%quit\r%quit\n%%EndQuorvellineCell\n"));
    EXPECT_TRUE(contains(program, "%%PageFonts: SomeFontquit\n%%+ SomeFontquit-QISO\n"));
    EXPECT_TRUE(program.ends_with("%%EOF\n"));
    const std::string pages = asked("gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=bbox %", program);
    EXPECT_FALSE(contains(pages, "rror")) << pages;
    EXPECT_NE(pages.find("%%BoundingBox"), pages.rfind("%%BoundingBox")) << "two pages";
}

TEST(Documents, postScriptTakesFontFilesIn)
{
    const std::string directory = std::getenv("HOME");
    std::ofstream(directory + "/Supplied.pfa") << "%!PS-AdobeFont-1.0: Supplied\n";
    PostScriptDocumentInfo info;
    info.fontDirectories = {directory};
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Document, info);
    const std::string program = written(graphics, [&] {
        for (char const* name : {"Supplied", "Wanted"}) {
            graphics.setFont(SetFontPostScriptName(fontOf("DejaVu Sans"), InternText(name)));
            graphics.drawUnicodeTextAtPoint(u"text", corner);
        }
    });
    EXPECT_TRUE(contains(program, "%%BeginFont: Supplied\n%!PS-AdobeFont-1.0: Supplied\n"));
    EXPECT_TRUE(contains(program, "%%DocumentNeededFonts: Wanted\n%%DocumentSuppliedFonts: Supplied\n"));
}

TEST(Documents, postScriptPicturesCanBeGray)
{
    const CountedRef<Bitmap> red = Bitmap::create(1, 1, false);
    SetBitmapPixel(red.get(), 0, 0, 0xFFFF0000);
    const auto hasLine = [&](char const* line) {
        PostScriptGraphics graphics(nullptr, PostScriptOutput::Fragment);
        return contains(written(graphics, [&] { graphics.drawBitmapF(red.get(), {0, 1, 1, 0}); }), line);
    };
    EXPECT_TRUE(hasLine("\nFF0000\n"));
    ApplyGlobalOptionChanges(
        SetCellStyleBool(GetGlobalCellStyle(), StyleOption::ToPostScriptOptionsRemoveColorFromBitmaps, true));
    EXPECT_TRUE(hasLine("\n4D\n"));
    ApplyGlobalOptionChanges(GetBaseCellStyle());
}

TEST(Documents, postScriptFragmentsStandAlone)
{
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Fragment);
    graphics.gsave();
    graphics.clipToRect({0, 0, 100 * pt, 100 * pt}, true);
    const std::string fragment = written(graphics, [&] {
        graphics.setFont(fontOf("DejaVu Sans"));
        graphics.drawUnicodeTextAtPoint(u"text", corner);
        graphics.startPostScript();
        graphics.sendPostScript("0 0 moveto 10 10 lineto stroke");
        graphics.endPostScript();
    });
    graphics.grestore();
    const std::string box = asked("gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=bbox %", fragment + "showpage\n");
    EXPECT_TRUE(contains(box, "%%BoundingBox: 0 ")) << box;
    EXPECT_EQ(graphics.drawnBounds().left / pt, 10);
}

// Each page must print without the others.
TEST(Documents, postScriptDefinesFontsInFrontOfThePages)
{
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Document);
    const std::string program = written(
        graphics,
        [&] {
            graphics.setFont(fontOf("Times"));
            graphics.drawUnicodeTextAtPoint(u"text", corner);
        },
        2);
    EXPECT_TRUE(contains(program, "/Times-Roman-QISO Qsf")) << "the font that every printer has";
    EXPECT_LT(program.rfind("QISOfy\n"), program.find("%%Page: 1 1"));
}

TEST(Documents, postScriptShowsEveryCharacter)
{
    for (char const* family : {"Times", "TeX Gyre Termes", "Latin Modern Roman"}) {
        const auto inkOf = [&](std::u16string_view text) {
            PostScriptGraphics graphics(nullptr, PostScriptOutput::Picture);
            const std::string program = written(graphics, [&] {
                graphics.setFont(SetFontSize(fontOf(family), 40 * pt));
                graphics.drawUnicodeTextAtPoint(text, corner);
            });
            const std::string box = asked("gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=bbox %", program);
            int left = 0, bottom = 0, right = 0, top = 0;
            std::sscanf(box.c_str(), "%%%%BoundingBox: %d %d %d %d", &left, &bottom, &right, &top);
            return right - left;
        };
        for (std::u16string_view text : {u"a", u"\u00B5", u"\uFB01", u"\u03A9", u"\u2264", u"\u00E9"})
            EXPECT_GT(inkOf(text), 5) << family << int(text[0]);
        EXPECT_EQ(inkOf(u"\t"), 0);
    }
}

TEST(Documents, postScriptMixesTranslucentPicturesWithThePaper)
{
    const CountedRef<Bitmap> black = Bitmap::create(1, 1, false);
    SetBitmapPixel(black.get(), 0, 0, 0xFF000000);
    PostScriptGraphics graphics(nullptr, PostScriptOutput::Fragment);
    graphics.setOpacity(0.5);
    EXPECT_TRUE(contains(written(graphics,
                                 [&] {
                                     graphics.drawBitmapF(black.get(), {0, 1, 1, 0});
                                 }),
                         "\n808080\n"));
}

// Photographs take as much room as people see of them, all else keeps its pixels.
TEST(Documents, pdfMakesPhotographsSmaller)
{
    constexpr int width = 1200, height = 900;
    std::size_t sizes[2];
    for (const bool isPhotograph : {false, true}) {
        const CountedRef<Bitmap> bitmap = Bitmap::create(width, height, false);
        std::uint32_t noise = 1;
        for (int i = 0; i < width * height; ++i) {
            noise = noise * 1664525 + 1013904223;
            const std::uint32_t grey = std::uint32_t(i % width / 8) + (noise >> 28), other = noise >> 31;
            SetBitmapPixel(bitmap.get(), std::uint32_t(i % width), std::uint32_t(i / width),
                           0xFF000000 | (isPhotograph ? grey * 0x10101
                                         : i % 7 == 0 ? other
                                                      : 0));
        }
        PDFGraphics graphics(nullptr);
        const std::string pdf = written(graphics, [&] {
            graphics.drawBitmapF(bitmap.get(), {0, 144, 108, 0});
        });
        sizes[isPhotograph] = pdf.size();
        const std::string images = asked("pdfimages -list % | tail -1", pdf);
        EXPECT_EQ(contains(images, " jpeg "), isPhotograph) << images;
        EXPECT_TRUE(contains(images, isPhotograph ? " 600   450 " : " 1200   900 ")) << images;
    }
    EXPECT_LT(sizes[1], 150'000u);
}

// Whatever fonts the reader has, and though viewers kern and join letters.
TEST(Documents, svgTextIsAsWideAsItWasLaidOut)
{
    Font* const font = fontOf("TeX Gyre Pagella");
    constexpr std::u16string_view text = u"AVAVATo Wa. fi ffl Tr.";
    SVGGraphics graphics(nullptr);
    const std::string svg = written(graphics, [&] {
        graphics.setFont(font);
        graphics.drawUnicodeTextAtPoint(text, corner);
    });
    const std::string file = std::string(std::getenv("HOME")) + "/text.png";
    EXPECT_FALSE(contains(svg, "font-family"));
    EXPECT_EQ(asked("rsvg-convert -w 800 -h 400 -b white -o " + test::forShell(file) + " %", svg), "");
    const ByteArray drawn(test::readFile(file));
    const CountedRef<Bitmap> picture = ImportBitmapFromData(&drawn);
    ASSERT_TRUE(picture);
    int right = 0;
    for (int i = 0; i < 800 * 400; ++i)
        if ((GetBitmapPixel(picture.get(), std::uint32_t(i % 800), std::uint32_t(i / 800)) & 0xFF) < 128)
            right = std::max(right, i % 800);
    EXPECT_NEAR(right / 4.0, 10 + FixCoordToPoints(GetUnicodeTextBounds(font, text).right), 0.6);
}

// Whatever a picture's rectangle holds, the document can be read.
TEST(Documents, areSoundWithPicturesThatHaveNoPlace)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(2, 2, true);
    const auto draw = [&](Graphics& graphics) {
        for (const double bad : {std::nan(""), std::numeric_limits<double>::infinity(), 1e300}) {
            graphics.drawBitmapF(bitmap.get(), {bad, bad, bad, bad});
            graphics.drawBitmapF(bitmap.get(), {-bad, bad, bad, -bad});
            graphics.paintRectF({0, bad, bad, 0});
        }
    };
    PDFGraphics pdf(nullptr);
    EXPECT_FALSE(contains(asked("pdftoppm -r 20 % /dev/null", written(pdf, [&] { draw(pdf); })), "rror"));
    SVGGraphics svg(nullptr);
    EXPECT_FALSE(contains(written(svg, [&] { draw(svg); }), "inf"));
    PostScriptGraphics postScript(nullptr, PostScriptOutput::Picture);
    const std::string program = written(postScript, [&] { draw(postScript); });
    EXPECT_FALSE(contains(asked("gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=bbox %", program), "rror"));
    const CountedRef<Bitmap> screen = Bitmap::create(20, 20, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, screen->pixels->drawingSurface(), true);
    draw(*graphics);
}

TEST(Documents, letScriptLettersBeFound)
{
    PDFGraphics graphics(nullptr);
    const std::string pdf = written(graphics, [&] {
        graphics.setFont(fontOf("TeX Gyre Pagella Math"));
        graphics.drawUnicodeTextAtPoint(u"x\U0001D49C\u2295\U0001D524", corner);
        graphics.setFont(fontOf("DejaVu Sans"));
        graphics.drawUnicodeTextAtPoint(u"a\U0001D538", {corner.x, corner.y + 20 * pt});
    });
    const std::string text = asked("pdftotext % -", pdf);
    for (char const* const letters : {"x\U0001D49C\u2295\U0001D524", "a\U0001D538"})
        EXPECT_TRUE(contains(text, letters)) << text;
    EXPECT_EQ(asked("pdfinfo % > /dev/null", pdf), "");
}

TEST(Documents, writeDotsBriefly)
{
    constexpr int count = 1000;
    std::vector<Point> points;
    for (int i = 0; i < count; ++i)
        points.push_back({i % 40 * 5 * pt, i / 40 * 4 * pt});
    const auto bytesForDot = [&](DocumentGraphics& graphics, double opacity) {
        const auto draw = [&](std::size_t dots) {
            return written(graphics,
                           [&] {
                               graphics.setForeground({0xFFFF, 0, 0});
                               graphics.setOpacity(opacity);
                               graphics.drawPoints(std::span(points).first(dots), 2 * pt);
                           })
                .size();
        };
        const std::size_t one = draw(1);
        return double(draw(count) - one) / count;
    };
    for (const double opacity : {1.0, 0.5}) {
        SVGGraphics svg(nullptr);
        EXPECT_LT(bytesForDot(svg, opacity), 50);
        PostScriptGraphics postScript(nullptr, PostScriptOutput::Picture);
        EXPECT_LT(bytesForDot(postScript, opacity), 50);
        PDFGraphics pdf(nullptr);
        EXPECT_LT(bytesForDot(pdf, opacity), 50);
    }
}

TEST(Documents, svgHoldsNoMarkupOfOthers)
{
    SVGGraphics graphics(nullptr);
    const std::string svg = written(graphics, [&] {
        graphics.includeCommentText("a --> b -", "");
        graphics.setFont(fontOf("DejaVu Sans' onload='x<&"));
        graphics.drawUnicodeTextAtPoint(u"<b> &\x01\xFFFF \xD835", corner);
    });
    EXPECT_TRUE(contains(svg, "<!--a - -> b - -->")) << svg;
    EXPECT_TRUE(contains(svg, " aria-label='&lt;b&gt; &amp; \xEF\xBF\xBD'>")) << svg;
    EXPECT_FALSE(contains(svg, "onload")) << svg;
    EXPECT_EQ(asked("python3 -c 'import sys, xml.dom.minidom as m; m.parse(sys.argv[1])' %", svg), "");
}

TEST(Documents, inputFormCutsShapesToTheClip)
{
    InputFormGraphics graphics(nullptr, true);
    const std::string expression = written(graphics, [&] {
        graphics.setForeground({0xFFFF, 0, 0});
        graphics.clipToRect({0, 0, 10 * pt, 10 * pt}, true);
        graphics.paintRect({5 * pt, 5 * pt, 50 * pt, 50 * pt});
        graphics.paintRect({50 * pt, 50 * pt, 60 * pt, 60 * pt});
        graphics.frameOval({0, 0, 10 * pt, 10 * pt}, 0, 0);
        graphics.paintOval({5 * pt, 5 * pt, 15 * pt, 15 * pt}, 0, 0);
        const std::array<Point, 3> line{{{0, 5 * pt}, {20 * pt, 5 * pt}, {5 * pt, 20 * pt}}};
        graphics.polyLine(line);
        graphics.frameOval({50 * pt, 50 * pt, 60 * pt, 60 * pt}, 0, 0);
        graphics.setFont(fontOf("DejaVu \"Sans\""));
        graphics.drawUnicodeTextAtPoint(u"a\"b", {0, 10 * pt});
        graphics.drawUnicodeTextAtPoint(u"outside", {50 * pt, 50 * pt});
    });
    EXPECT_EQ(expression,
              "GraphicsBox[{RGBColor[1, 0, 0],\n"
              "PolygonBox[{{5, 95}, {5, 90}, {10, 90}, {10, 95}}],\n"
              "AbsoluteThickness[1],\nCircleBox[{5, 95}, {5, 5}],\n"
              "PolygonBox[{{10, 95}, {6.4375, 93.5625}, {5, 90}, {10, 90}}],\n"
              "LineBox[{{0, 95}, {10, 95}}],\n"
              "RGBColor[0, 0, 0],\n"
              "InsetBox[StyleBox[\"a\\\"b\", FontFamily -> \"DejaVu \\\"Sans\\\"\", FontSize -> 12], {0, "
              "90}, {Left, Baseline}]}, PlotRange -> {{0, 200}, {0, 100}}, ImageSize -> {200, 100}]");
}

TEST(Documents, holdWhatIsOnPagesOnly)
{
    SVGGraphics graphics(nullptr);
    graphics.paintRect(page);
    const std::string empty = written(graphics, [] {});
    EXPECT_FALSE(contains(empty, "<rect")) << empty;
    EXPECT_EQ(graphics.drawnBounds(), EmptyRect);
}

TEST(Documents, pdfPagesOfOthersAreDrawn)
{
    PDFGraphics writer(nullptr);
    const std::string pdf = written(writer, [&] {
        writer.setFont(fontOf("TeX Gyre Pagella"));
        writer.drawUnicodeTextAtPoint(u"inside", corner);
        writer.paintRect({100 * pt, 0, 200 * pt, 100 * pt});
        writer.startPostScript();
        writer.sendPostScript("1 0 0 setrgbcolor 0 0 20 20 rectfill");
        writer.endPostScript();
    });
    const CountedRef<PDFPicture> page = PDFPicture::open(pdf, 7);
    ASSERT_TRUE(page);
    EXPECT_EQ(page->getPageCount(), 1);
    EXPECT_EQ(page->size(), (FloatPoint{200, 100}));
    EXPECT_EQ(page->getText().substr(0, 6), u"inside");
    const CountedRef<Bitmap> picture = drawn(*page);
    EXPECT_EQ(GetBitmapPixel(picture.get(), 150, 50), 0xFF000000);
    EXPECT_EQ(GetBitmapPixel(picture.get(), 10, 10), 0xFFFF0000)
        << "the program's square, from the upper left";

    // In other documents it stays what it is.
    PDFGraphics around(nullptr);
    const CountedRef<PDFPicture> whole = PDFPicture::open(written(around, [&] {
        around.setForeground({0, 0, 0xFFFF});
        around.paintRect({0, 0, 10 * pt, 10 * pt});
        DrawPicture(*page, around, {100, 200, 100, 50});
    }));
    ASSERT_TRUE(whole);
    EXPECT_NE(whole->getText().find(u"inside"), std::u16string::npos);
    const CountedRef<Bitmap> both = drawn(*whole);
    EXPECT_EQ(GetBitmapPixel(both.get(), 5, 5), 0xFF0000FF);
    EXPECT_EQ(GetBitmapPixel(both.get(), 175, 75), 0xFF000000);
    EXPECT_EQ(GetBitmapPixel(both.get(), 105, 55), 0xFFFF0000);
    EXPECT_FALSE(PDFPicture::open(pdf.substr(0, 100)));
    EXPECT_FALSE(PDFPicture::open(""));
    test::fuzz({pdf}, 200, [](std::string const& damaged) {
        if (const CountedRef<PDFPicture> opened = PDFPicture::open(damaged))
            drawn(*opened);
    });
}

// Not what their page cuts off.
TEST(Documents, pdfPagesOfOthersKeepTheirPartAndTheirGroup)
{
    const CountedRef<PDFPicture> cut = PDFPicture::open(
        "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
        "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
        "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/CropBox[100 50 300 150]/Contents 4 0 R"
        "/Group<</S/Transparency/CS/DeviceRGB>>/Resources<</ExtGState<</Half<</ca .5>>>>>>>> endobj\n"
        "4 0 obj <</Length 36>> stream\n/Half gs 1 0 0 rg 100 50 100 50 re f\nendstream endobj\n"
        "trailer <</Root 1 0 R>>\n%%EOF\n");
    ASSERT_TRUE(cut);
    PDFGraphics around(nullptr);
    const std::string pdf = written(around, [&] { DrawPicture(*cut, around, {0, 200, 100, 0}); });
    EXPECT_EQ(asked("pdftotext % /dev/null", pdf), "");
    EXPECT_TRUE(contains(pdf, "/Group "));
    const CountedRef<PDFPicture> whole = PDFPicture::open(pdf);
    ASSERT_TRUE(whole);
    for (Picture const* const picture : {cut.get(), whole.get()}) {
        const CountedRef<Bitmap> shown = drawn(*picture);
        EXPECT_NEAR(GetBitmapPixel(shown.get(), 95, 55) >> 24, 0x80, 1);
        EXPECT_EQ(GetBitmapPixel(shown.get(), 105, 45), 0u);
    }
}

// A page of pixels would fill hundreds of megabytes.
TEST(Documents, postScriptKeepsPagesOfOthers)
{
    PDFGraphics inside(nullptr);
    const CountedRef<PDFPicture> other = PDFPicture::open(written(inside, [&] {
        inside.setFont(fontOf("TeX Gyre Pagella"));
        inside.drawUnicodeTextAtPoint(u"inside", corner);
        inside.setForeground({0xFFFF, 0, 0});
        inside.paintRect({0, 0, 100 * pt, 20 * pt});
    }));
    ASSERT_TRUE(other);
    PostScriptGraphics around(nullptr, PostScriptOutput::Picture);
    const std::string program = written(
        around, [&] { DrawPicture(*other, around, {.left = 100, .right = 200, .bottom = 100, .top = 50}); });
    EXPECT_LT(program.size(), 300'000u);
    const CountedRef<PDFPicture> whole = PDFPicture::open(ConvertPostScriptToPDF(program).pdf);
    ASSERT_TRUE(whole);
    const CountedRef<Bitmap> shown = drawn(*whole);
    EXPECT_EQ(GetBitmapPixel(shown.get(), 105, 55), 0xFFFF0000);
    EXPECT_EQ(GetBitmapPixel(shown.get(), 155, 55), 0u);
    EXPECT_EQ(GetBitmapPixel(shown.get(), 105, 65), 0u);
}

TEST(Documents, pdfPagesWithoutEndHoldUpNobody)
{
    // Its list of pages names itself.
    EXPECT_FALSE(PDFPicture::open("%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
                                  "2 0 obj <</Type/Pages/Kids[2 0 R]/Count 1>> endobj\n"
                                  "trailer <</Root 1 0 R>>\n%%EOF\n"));

    const CountedRef<PDFPicture> endless = PDFPicture::open(test::endlessPDF());
    ASSERT_TRUE(endless);
    const CountedRef<Bitmap> bitmap = Bitmap::create(9, 9, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), false);
    const std::unique_ptr<PictureRun> run = endless->draw(*graphics, {0, 9, 9, 0}, nullptr);
    EXPECT_FALSE(run->goOn(0.01));
    int asked = 0;
    const int pages[] = {1};
    EXPECT_EQ(SeparatePDFPages(test::endlessPDF(), pages, [&] { return ++asked > 3; }),
              std::vector<std::string>{""});

    PDFGraphics writer(nullptr);
    const CountedRef<PDFPicture> other = PDFPicture::open(written(writer, [&] {
        writer.paintRect({0, 0, 200 * pt, 100 * pt});
    }));
    ASSERT_TRUE(other);
    EXPECT_EQ(GetBitmapPixel(drawn(*other).get(), 150, 50), 0xFF000000);
    EXPECT_FALSE(run->goOn(0.01));
}

TEST(Documents, postScriptOfOthersIsHeldInCheck)
{
    constexpr std::string_view header = "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 30 20\n";
    const auto convert = [&](char const* program, std::function<bool()> isStopped = {}) {
        return ConvertPostScriptToPDF(std::string(header) + program, isStopped);
    };
    const ConvertedPostScript good = convert("0 0 30 20 rectfill");
    ASSERT_TRUE(PDFPicture::open(good.pdf)) << good.error;
    EXPECT_EQ(PDFPicture::open(good.pdf)->size(), (FloatPoint{30, 20}));
    // Readers are told of the error, in our words alone.
    constexpr std::pair<char const*, char const*> bad[] = {
        {"nonsense", "undefined in nonsense"},
        {"(/etc/passwd) (r) file", "invalidfileaccess in --file--"},
        {"(/tmp/x) (w) file", "invalidfileaccess in --file--"},
        {"(Please open evil.example) = flush nonsense", "undefined in nonsense"},
        {"(Please open evil.example) cvn cvx exec", "undefined"},
        {"(Error: /Please open evil.example) = flush 1 0 div", "undefinedresult in --div--"}};
    for (auto const& [program, error] : bad) {
        const ConvertedPostScript result = convert(program);
        EXPECT_EQ(result.pdf, "") << program;
        EXPECT_EQ(result.error, error) << program;
    }
    // What has failed once is not run again.
    const std::string path = std::getenv("PATH");
    setenv("PATH", "", 1);
    EXPECT_EQ(convert(bad[0].first).error, bad[0].second);
    EXPECT_EQ(convert("more nonsense").error, "") << "nothing could run";
    setenv("PATH", path.c_str(), 1);
    int asked = 0;
    const ConvertedPostScript endless = convert("{ 1 pop } loop", [&] { return ++asked > 3; });
    EXPECT_EQ(endless.pdf, "");
    ReportFailure(endless);
    EXPECT_EQ(GetLastError().number, int(TextResource::pictureLeftOut)) << "there is no error to name";
    const ConvertedPostScript chatty =
        convert("200000 { (said again and again) = } repeat 0 0 30 20 rectfill");
    EXPECT_NE(chatty.pdf, "");
    EXPECT_EQ(chatty.error, "");
}

TEST(Documents, postScriptHasRoomForEachPage)
{
    const CountedRef<PDFPicture> pages = PDFPicture::open(
        ConvertPostScriptToPDF("%!PS\n10 20 30 10 rectfill showpage showpage 0 0 20 50 rectfill showpage")
            .pdf);
    ASSERT_TRUE(pages);
    EXPECT_EQ(pages->getPageCount(), 3);
    constexpr double rounding = 1;
    EXPECT_NEAR(pages->size().x, 40, rounding);
    EXPECT_NEAR(pages->size().y, 50, rounding);
}

// A page that does not begin at the origin of the coordinates.
TEST(Documents, placeDrawingOnTheirPage)
{
    constexpr Rect away{100 * pt, 50 * pt, 300 * pt, 150 * pt};
    const auto draw = [&](DocumentGraphics& graphics) {
        graphics.startDocument();
        graphics.startPage(away, 1);
        graphics.gsave();
        graphics.clipToRect({110 * pt, 60 * pt, 120 * pt, 70 * pt}, true);
        graphics.setForeground({0xFFFF, 0, 0});
        graphics.paintRect(away);
        graphics.grestore();
        graphics.endPage(1);
        graphics.endDocument(1);
        return std::string(graphics.getStreamData()->text());
    };
    PDFGraphics pdf(nullptr);
    PostScriptGraphics postScript(nullptr, PostScriptOutput::Picture);
    for (std::string const& document : {draw(pdf), ConvertPostScriptToPDF(draw(postScript)).pdf}) {
        const CountedRef<PDFPicture> page = PDFPicture::open(document);
        ASSERT_TRUE(page);
        const CountedRef<Bitmap> picture = drawn(*page);
        EXPECT_EQ(GetBitmapPixel(picture.get(), 15, 15), 0xFFFF0000);
        EXPECT_EQ(GetBitmapPixel(picture.get(), 15, 25), 0u);
        EXPECT_EQ(GetBitmapPixel(picture.get(), 5, 15), 0u);
    }
    EXPECT_EQ(pdf.drawnBounds(), (Rect{110 * pt, 60 * pt, 120 * pt, 70 * pt}));
}
