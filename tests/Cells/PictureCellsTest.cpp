// Cells with pictures of other programs and old notebooks, as a window shows them.
#include "Boxes/NoKernels.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureQueue.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Export/DrawnCells.h"
#include "Export/ExportForms.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Streams/SixBitText.h"
#include "Foundation/TextResourceNames.h"
#include "Images/ImageFiles.h"
#include "Images/Photographs.h"
#include "Images/PixelAccess.h"
#include "Notebook/Animation/CellAnimation.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CellStyle.h"
#include "Options/CommandTypes.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventTracker.h"
#include "Platform/PendingTasks.h"
#include "Platform/Sound/Sound.h"
#include "PostScript/EPSHeader.h"
#include "Resources/FileFormats.h"
#include "Support/EndlessPDF.h"
#include "Support/NotebookScript.h"
#include "Support/PlainMainLoop.h"

#include <gtest/gtest.h>

namespace {

constexpr std::string_view Plot =
    "%!\n%%Creator: Quorvelline\n%%AspectRatio: .5\nQuorPictureStart [[0 0 0 0] [2 1 0 0]] Qscale 1 0 0 r "
    "0 0 m 2 0 L 2 1 L 0 1 L F QuorPictureEnd\n";
constexpr std::string_view Foreign = "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 100 50\n%%EndComments\n0 0 "
                                     "1 setrgbcolor 0 0 100 50 rectfill\n";

std::string document(RGBColor const& color = {0, 0xFFFF, 0}, Rect const& page = {0, 0, 1600, 800})
{
    PDFGraphics graphics(nullptr);
    graphics.startDocument();
    graphics.startPage(page, 1);
    graphics.setForeground(color);
    graphics.paintRect(page);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

struct Shown
{
    CountedRef<Bitmap> bitmap;
    std::uint32_t colorIn(Notebook& notebook, NotebookView& view, int index) const
    {
        Cell& cell = *notebook.cells.at(index);
        const Rect frame = static_cast<PictureContent&>(*cell.content).pictureFrame();
        const Point place = view.placeOf(cell);
        return GetBitmapPixel(bitmap.get(), std::uint32_t((place.x + frame.left + frame.right) / 2 / 16),
                              std::uint32_t((place.y + (frame.top + frame.bottom) / 2) / 16));
    }
};

Shown draw(NotebookWindow& window)
{
    const Rect area = window.view().bounds();
    Shown shown{Bitmap::create(area.width() / 16, area.height() / 16, false)};
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(&window, shown.bitmap->pixels->drawingSurface(), false);
    window.view().drawTo(*graphics);
    graphics->flush();
    return shown;
}

}

TEST(PictureCells, AppearWhenTheyAreReady)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    test::PlainMainLoop loop;
    for (auto const& [format, bytes] :
         {std::pair(FileFormat::EPS, std::string(Plot)), std::pair(FileFormat::EPS, std::string(Foreign)),
          std::pair(FileFormat::PDF, document())}) {
        CellOwner cell = MakePictureCell(format, bytes, *notebook);
        ASSERT_TRUE(cell);
        notebook->cells.insertBehind(std::move(cell));
    }
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update();
    constexpr std::uint32_t white = 0xFFFFFFFF;
    const std::uint32_t colors[] = {0xFFFF0000, 0xFF0000FF, 0xFF00FF00};
    const Shown first = draw(*window);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(first.colorIn(*notebook, view, i), white) << "nobody waits for it";
    Shown shown;
    const bool isReady = loop.runUntil([&] {
        RunOnePendingTask();
        shown = draw(*window);
        return std::ranges::all_of(std::array{0, 1, 2},
                                   [&](int i) { return shown.colorIn(*notebook, view, i) == colors[i]; });
    });
    EXPECT_TRUE(isReady);
    const std::unique_ptr<ByteArray> data = ExportBitmapToData(shown.bitmap.get(), FileFormat::PNG);
    std::ofstream(test::programPath("../picture-cells.png"), std::ios::binary) << data->text();
}

TEST(PictureCells, GetReadyBeforeTheyShow)
{
    for (const bool isWanted : {true, false}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        test::PlainMainLoop loop;
        notebook->setOwnStyle(
            SetCellStyleBool(notebook->ownStyle(),
                             StyleOption::PrivateNotebookOptionsBackgroundPostScriptRendering, isWanted));
        for (int i = 0; i < 12; ++i)
            notebook->cells.insertBehind(MakePictureCell(FileFormat::EPS, Plot, *notebook));
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->view().update();
        Cell& last = *notebook->cells.at(11);
        const auto isReady = [&] {
            RunOnePendingTask();
            return !static_cast<PictureContent&>(*last.content).keptLooks().empty();
        };
        EXPECT_TRUE(!isWanted || loop.runUntil(isReady));
        for (int turn = 0; turn < 50; ++turn, loop.runFor(0.1))
            EXPECT_EQ(isReady(), isWanted);
        EXPECT_GT(window->view().placeOf(last).y, window->view().bounds().bottom);
        window->view().scrollTo(notebook->cells.topOf(last));
        draw(*window);
        EXPECT_EQ(static_cast<PictureContent&>(*last.content).isDrawn(), isWanted) << "just as it shows";
    }
}

namespace {

// Fills its place when it has had so many seconds.
class SlowPicture final : public Picture
{
public:
    explicit SlowPicture(double seconds) : seconds(seconds) {}
    FloatPoint size() const override { return {10, 10}; }
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const*) const override
    {
        return std::make_unique<Run>(graphics, place, seconds);
    }

private:
    class Run final : public PictureRun
    {
    public:
        Run(Graphics& graphics, FloatRect const& place, double seconds)
            : graphics(graphics), place(place), left(seconds)
        {}
        bool drawFor(double turn) override
        {
            left -= turn;
            if (left > 0)
                return false;
            graphics.paintRect(FloatRectToRect(place));
            return true;
        }

    private:
        Graphics& graphics;
        const FloatRect place;
        double left;
    };
    const double seconds;
};

int countOf(std::uint32_t color, Bitmap& bitmap)
{
    int count = 0;
    for (int y = 0; y < bitmap.pixels->height(); ++y)
        for (int x = 0; x < bitmap.pixels->width(); ++x)
            count += GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y)) == color;
    return count;
}

}

TEST(PictureCells, SayThatTheyAreDrawnWhenThatTakesLong)
{
    test::PlainMainLoop loop;
    constexpr double longerThanAnyTest = 1e9;
    QueuedPicture picture(CountedRef<SlowPicture>::make(longerThanAnyTest), GetGlobalCellStyle, [] {});
    EXPECT_FALSE(picture.look({100, 20}, 1, 1));
    EXPECT_TRUE(loop.runUntil([&] {
        RunOnePendingTask();
        return picture.latest();
    }));
    EXPECT_TRUE(picture.isMissing() && picture.isWaiting());
    picture.finish();
    EXPECT_FALSE(picture.isMissing() || picture.isWaiting());
    EXPECT_EQ(countOf(0xFF000000, *picture.latest()), 100 * 20);
}

TEST(PictureCells, ConvertedCellsLoseNothingThatIsSlowOrNeverComes)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    CellOwner slow = MakePictureCell(FileFormat::PDF, document(), *notebook);
    slow->content =
        std::make_unique<PictureContent>(*slow, PictureDataExpression("PDF", document()),
                                         CountedRef<Picture>(CountedRef<SlowPicture>::make(3600)));
    notebook->cells.insertBehind(std::move(slow));
    test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:Bitmap");
    Cell& converted = *notebook->cells.first();
    ASSERT_EQ(converted.type, CellType::Bitmap);
    EXPECT_GT(countOf(0xFF000000, *DrawnCells(*notebook, {}).bitmap()), 50);

    const LiveOwner<Notebook> other = test::makeNotebook("");
    other->cells.insertBehind(MakePictureCell(FileFormat::PDF, test::endlessPDF(), *other));
    const std::string before = WriteCellText(*other->cells.first());
    const int longest = std::exchange(PDFPicture::longestDrawing, 1), leftOut = CountOfLeftOutPictures();
    for (char const* const steps :
         {"!SelectAll !SelectionConvert:Bitmap", "!SelectAll !SelectionConvert:QuickTime"}) {
        test::runNotebookSteps(*other, steps);
        EXPECT_EQ(WriteCellText(*other->cells.first()), before) << steps;
    }
    EXPECT_GT(CountOfLeftOutPictures(), leftOut);

    EXPECT_GT(countOf(0xFFAAAAAA, *DrawnCells(*other, {}).bitmap()), 5) << "says what it is";
    EXPECT_EQ(GetLastError().number, int(TextResource::pictureLeftOut));
    PDFPicture::longestDrawing = longest;
}

TEST(PictureCells, SayHowToDrawOnThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    notebook->cells.insertBehind(MakePictureCell(FileFormat::PDF, document(), *notebook));
    test::runNotebookSteps(*notebook, "!DrawingTool:DrawLine @1:20,10-50,10");
    EXPECT_EQ(GetLastError().number, int(TextResource::drawOnPictureInFigure));
}

TEST(PictureCells, SayThatTheyAreDamaged)
{
    for (char const* const data :
         {R"("PDF", "%PDF-1.4 broken")", R"("Bitmap", "no pixels")", R"("PICT", "abc")"}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[GraphicsData[" + std::string(data) + R"(], "Output"])");
        RecordError({});
        EXPECT_GT(countOf(0xFFAAAAAA, *DrawnCells(*notebook, {}).bitmap()), 50) << data;
        EXPECT_EQ(GetLastError().number, int(TextResource::pictureLeftOut)) << data;
    }
}

// What a file brings, as the notebook writes it: the beginning is enough.
TEST(PictureCells, ComeFromPostScriptFiles)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    const auto read = [&](std::string const& bytes) {
        const CellOwner cell = MakePictureCell(FileFormat::EPS, bytes, *notebook);
        return cell ? WriteCellText(*cell).substr(0, 60) : std::string("none");
    };
    const std::string picture = R"(Cell[GraphicsData["PostScript", "%!PS-Adobe-3.0 EPSF-3.0\n%%)";
    const std::string head = "%!PS-Adobe-3.0 EPSF-3.0\r\n%%BoundingBox: 0 0 9 9\r\n";
    const auto withCell = [&](std::string const& cell) {
        return head + "%%QuorvellineCell\n%" + cell + "\n%%EndQuorvellineCell\n0 0 9 9 rectfill\n";
    };
    EXPECT_EQ(read(withCell("Cell[\"inside\", \"Text\"]")), R"(Cell["inside", "Text"])");
    EXPECT_EQ(read(withCell("Cell[BoxData[DynamicBox[Run[1]]], \"Input\"]")), picture)
        << "nothing from a file runs by itself";
    EXPECT_EQ(read(withCell(R"~(Cell[BoxData["\!\(\*DynamicBox[Run[1]]\)"], "Input"])~")), picture)
        << "not even from a string";
    EXPECT_EQ(read(withCell(R"(Cell["a", "Text", "CellDynamicExpression" :> Run[1]])")), picture);
    EXPECT_EQ(read(head), picture);

    const auto word = [](std::size_t number) {
        std::string bytes;
        for (int i = 0; i < 4; ++i, number >>= 8)
            bytes += char(number & 0xFF);
        return bytes;
    };
    const auto binary = [&](std::size_t start, std::size_t length) {
        return "\xC5\xD0\xD3\xC6" + word(start) + word(length) + std::string(16, '\0') + "\xFF\xFF" + head;
    };
    EXPECT_EQ(read(binary(30, head.size())), picture);
    EXPECT_EQ(read(binary(30, head.size() + 1)), "none");
    EXPECT_EQ(read(binary(0xFFFFFFFF, 2)), "none");
}

TEST(PictureCells, BecomeMoviesAndMoviesPictures)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["one", "Text"], Cell["two", "Text"], Cell["three", "Text"])");
    test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:QuickTime");
    ASSERT_EQ(notebook->cells.size(), 1);
    EXPECT_EQ(notebook->cells.first()->type, CellType::Movie);
    const std::string written = WriteCellText(*notebook->cells.first());
    test::runNotebookSteps(*notebook, "!Undo");
    EXPECT_EQ(notebook->cells.size(), 3);

    const LiveOwner<Notebook> reopened = test::makeNotebook(written);
    EXPECT_EQ(WriteCellText(*reopened->cells.first()), written);
    test::runNotebookSteps(*reopened, "!SelectAll !SelectionConvert:Bitmap");
    EXPECT_EQ(reopened->cells.size(), 3);
}

namespace {

class ConvertingKernel final : public NoKernels
{
public:
    ConvertingKernel() { SetEvaluationServices(this); }
    ~ConvertingKernel() { SetEvaluationServices(nullptr); }

    bool convertCell(Cell& cell, std::string_view form) const override
    {
        asked += std::string(form) + " of " + WriteCellText(cell) + "\n";
        return true;
    }

    mutable std::string asked;
};

}

TEST(PictureCells, BecomeFormulasInTheFormAskedFor)
{
    const std::string formula = "Cell[BoxData[\n FractionBox[\"a\", \"b\"]], \"Input\"]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(formula);
    const ConvertingKernel kernel;
    test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:PostScript !SelectionConvert:InputForm");
    EXPECT_EQ(kernel.asked, "");
    test::runNotebookSteps(*notebook, "!SelectionConvert:PostScript !SelectionConvert:TraditionalForm");
    EXPECT_EQ(kernel.asked, "TraditionalForm of " + formula + "\n");
}

TEST(ConvertTo, TakesTheFormulasAmongWordsAndLeavesTheWords)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["Two words", "Section"], Cell[TextData[{"Let ", Cell[BoxData["x"]], " be ", Cell[BoxData["y"]]}], "Text"])");
    const ConvertingKernel kernel;
    test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:TraditionalForm");
    EXPECT_EQ(kernel.asked,
              "TraditionalForm of Cell[BoxData[\"x\"]]\nTraditionalForm of Cell[BoxData[\"y\"]]\n");
    kernel.asked.clear();
    SelectContent(*notebook, *notebook->cells.last(), 5, 10);
    test::runNotebookSteps(*notebook, "!SelectionConvert:InputForm");
    EXPECT_EQ(kernel.asked, "InputForm of Cell[BoxData[\"y\"]]\n") << "of a part only what is in it";
}

TEST(PictureCells, BecomeWhatTheyWereMadeOf)
{
    const std::string formula = "Cell[BoxData[\n FractionBox[\"a\", \"b\"]], \"Input\"]";
    for (std::string const format : {"PostScript", "PICT", "PICTEmbeddedPS"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(formula);
        test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:" + format);
        EXPECT_TRUE(IsGraphicsType(notebook->cells.first()->type)) << format;
        const LiveOwner<Notebook> reopened = test::makeNotebook(WriteCellText(*notebook->cells.first()));
        test::runNotebookSteps(*reopened, "!SelectAll !SelectionConvert:InputForm");
        EXPECT_EQ(WriteCellText(*reopened->cells.first()), formula) << format;
    }
    const LiveOwner<Notebook> page = test::makeNotebook(R"(Cell["some words", "Text"])");
    test::runNotebookSteps(*page, "!SelectAll !SelectionConvert:PDF !SelectionConvert:InputForm");
    EXPECT_NE(WriteCellText(*page->cells.first()).find("some words"), std::string::npos);
}

// Its pixels are decoded in turns, and the window goes on meanwhile.
TEST(PictureCells, ShowLargeBitmapsWhenTheyAreDecoded)
{
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const CountedRef<Bitmap> large = Bitmap::create(1500, 1000, false);
    large->pixels->clear({0, 0xFFFF, 0}, 1);
    const std::string text = WriteCellText(*MakePictureCell(large, *made));
    const LiveOwner<Notebook> notebook = test::makeNotebook(text);
    test::PlainMainLoop loop;
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->view().update();
    const auto color = [&] { return draw(*window).colorIn(*notebook, window->view(), 0); };
    EXPECT_EQ(color(), 0xFFFFFFFF);
    EXPECT_TRUE(loop.runUntil([&] {
        RunOnePendingTask();
        return color() == 0xFF00FF00;
    }));
    EXPECT_EQ(WriteCellText(*notebook->cells.first()), text);
}

// Threads make the texts of bitmaps and copy them, and files hold the expression all the same.
TEST(PictureCells, WriteBitmapsAsTheirExpressions)
{
    const LiveOwner<Notebook> made = test::makeNotebook("");
    for (const int side : {20, 1100}) {
        const CountedRef<Bitmap> noise = Bitmap::create(side, side, false);
        std::uint32_t color = 0;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                SetBitmapPixel(noise.get(), std::uint32_t(x), std::uint32_t(y),
                               0xFF000000 | (color = color * 1664525 + 1013904223) >> 8);
        const CellOwner cell = MakePictureCell(noise, *made);
        const CellOwner expression = NewPictureCell(CellType::Bitmap, *made);
        expression->setOwnStyle(cell->ownStyle());
        expression->content = std::make_unique<PictureContent>(*expression, PictureDataExpression(noise));
        const std::string text = WriteCellText(*cell);
        EXPECT_TRUE(text == WriteCellText(*expression)) << side;

        const LiveOwner<Notebook> read = test::makeNotebook(text);
        const CellScope scope(*read->cells.first());
        auto const* const picture = dynamic_cast<PictureContent const*>(scope.native());
        ASSERT_TRUE(picture);
        EXPECT_EQ(ExprRef(&picture->data()), PictureDataExpression(noise)) << side;
    }
}

namespace {

PictureContent& pictureIn(Cell& cell)
{
    return dynamic_cast<PictureContent&>(*CellScope(cell).native());
}

}

// Alone and among words, in the notebook where they were put in and in the one that was saved.
TEST(PictureCells, KeepPhotographsAsTheFilesThatTheyWere)
{
    const CountedRef<Bitmap> pixels = Bitmap::create(1200, 900, false);
    std::uint32_t color = 0;
    for (std::uint32_t y = 0; y < 900; ++y)
        for (std::uint32_t x = 0; x < 1200; ++x)
            SetBitmapPixel(pixels.get(), x, y, 0xFF208040 + ((color = color * 1664525 + 1013904223) >> 28));
    const std::string file = EncodeImage(*pixels, FileFormat::JPEG)();
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const std::string text = WriteCellText(*MakePictureCell(FileFormat::JPEG, file, *made));
    EXPECT_LT(text.size(), file.size() * 4 / 3 + 2000);
    const std::string words =
        "Cell[TextData[{\"a \", Cell[" + text.substr(5, text.find("\"]", 100) - 3) + "], \" b\"}], \"Text\"]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(text + ", " + words);
    Cell& inside = *CellScope(*notebook->cells.last()).shown().inlineCells().at(0);
    for (Cell* const cell : {notebook->cells.first(), &inside}) {
        PictureContent& picture = pictureIn(*cell);
        EXPECT_EQ(PhotographInPage(picture.bytes()), file);
        const CountedRef<Bitmap> shown = Bitmap::create(120, 90, false);
        const std::unique_ptr<Graphics> graphics =
            CreateGraphics(nullptr, shown->pixels->drawingSurface(), false);
        ASSERT_TRUE(picture.getPicture());
        EXPECT_TRUE(DrawPicture(*picture.getPicture(), *graphics, {0, 120, 90, 0}));
        graphics->flush();
        const std::uint32_t middle = GetBitmapPixel(shown.get(), 60, 45);
        EXPECT_NEAR(int(middle >> 8 & 0xFF), 0x80, 6);
        EXPECT_NEAR(int(middle >> 16 & 0xFF), 0x20, 6);
    }
    EXPECT_EQ(WriteCellText(*notebook->cells.first()), text);
}

// Each byte of a document takes four letters at most, and none is changed.
TEST(PictureCells, WriteDocumentsWithAllTheirBytes)
{
    std::string bytes = "\\\\[Alpha] \\\xD8 \"\xFF\" \\.41 \\n";
    std::uint32_t random = 1;
    for (int i = 0; i < 20'000; ++i)
        bytes += char((random = random * 1664525 + 1013904223) >> 24);
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const CellOwner cell = NewPictureCell(CellType::PDF, *made);
    cell->content = std::make_unique<PictureContent>(*cell, PictureDataExpression("PDF", bytes));
    const std::string text = WriteCellText(*cell);
    EXPECT_LT(text.size(), bytes.size() * 13 / 4);
    const LiveOwner<Notebook> notebook = test::makeNotebook(text);
    EXPECT_EQ(pictureIn(*notebook->cells.first()).bytes(), bytes);
}

TEST(PictureCells, AreFramesOfAnAnimationAsSoonAsTheyAreReady)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    test::PlainMainLoop loop;
    constexpr std::uint32_t colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
    for (RGBColor const& color : {RGBColor{0xFFFF, 0, 0}, RGBColor{0, 0xFFFF, 0}, RGBColor{0, 0, 0xFFFF}})
        notebook->cells.insertBehind(
            MakePictureCell(FileFormat::PDF, document(color, {0, 0, 9792, 12672}), *notebook));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->view().update();
    SelectAllCells(*notebook);
    ASSERT_TRUE(AnimateSelection(*notebook, {.frameTime = 0.05}));
    std::vector<std::uint32_t> seen;
    loop.idlePassesRequested = 0;
    const bool isPlayed = loop.runUntil([&] {
        // As in the program, where nothing is pending unless somebody says so.
        if (std::exchange(loop.idlePassesRequested, 0) > 0)
            while (RunOnePendingTask()) {
            }
        const std::uint32_t now = draw(*window).colorIn(*notebook, window->view(), 0);
        if (seen.empty() || seen.back() != now)
            seen.push_back(now);
        return std::ranges::all_of(colors,
                                   [&](std::uint32_t color) { return std::ranges::count(seen, color) > 1; });
    });
    EXPECT_TRUE(isPlayed) << testing::PrintToString(seen);
    EXPECT_LE(std::ranges::count(seen, 0xFFFFFFFF), 1) << "before the first one";
    EventTrackerList::shared().trackCommand(window.get(), {}, TrackerPhase::Before);
    EXPECT_FALSE(IsAnimating());
}

namespace {

// In the middle of what other programs get of it.
std::uint32_t colorInDocument(Cell& cell)
{
    Clipboard clipboard;
    clipboard.setCells({&cell});
    const std::string document =
        *FindExportForm(ExchangeFormat::Picture)->make(clipboard, ExportUse::Clipboard);
    const ByteArray data{std::string_view(document)};
    const CountedRef<Bitmap> picture = ImportBitmapFromData(&data);
    const auto middle = [](int length) { return std::uint32_t(length / 2); };
    return picture ? GetBitmapPixel(picture.get(), middle(picture->pixels->width()),
                                    middle(picture->pixels->height()))
                   : 0;
}

}

TEST(PictureCells, AreWholeInDocumentsThoughNobodyHasSeenThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    const CountedRef<Bitmap> blue = Bitmap::create(100, 50, false);
    blue->pixels->clear({0, 0, 0xFFFF}, 1);
    const std::string movie = WriteMovie(std::array{blue}, 1);
    notebook->cells.insertBehind(MakePictureCell(FileFormat::QuickTime, movie, *notebook));
    const std::uint32_t color = colorInDocument(*notebook->cells.first());
    EXPECT_GT(color & 0xFF, 0xF0u) << "of a movie the first picture";
    EXPECT_LT(color >> 16 & 0xFF, 0x10u);
}

// Without a converter, or when it fails, the preview from the file is better than a placeholder.
TEST(PictureCells, ShowThePreviewOfWhatCannotBeDrawn)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    test::PlainMainLoop loop;
    const CountedRef<Bitmap> green = Bitmap::create(100, 50, false);
    green->pixels->clear({0, 0xFFFF, 0}, 1);
    const std::string damaged = std::string(Foreign) + "nonsense\n",
                      preview(ExportBitmapToData(green.get(), FileFormat::TIFF)->text());
    notebook->cells.insertBehind(MakePictureCell(FileFormat::EPS, WriteEPSFile(damaged, preview), *notebook));
    notebook->cells.insertBehind(MakePictureCell(FileFormat::EPS, damaged, *notebook));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->view().update();
    constexpr std::uint32_t gray = 0xFFAAAAAA, shown = 0xFF00FF00;
    const bool isOver = loop.runUntil([&] {
        RunOnePendingTask();
        return draw(*window).colorIn(*notebook, window->view(), 1) == gray;
    });
    EXPECT_TRUE(isOver);
    EXPECT_EQ(draw(*window).colorIn(*notebook, window->view(), 0), shown);
    EXPECT_EQ(colorInDocument(*notebook->cells.first()), shown);
    EXPECT_EQ(WriteCellText(*notebook->cells.last()).find("ImageCache"), std::string::npos)
        << "a placeholder is no picture to be kept";
}

TEST(PictureCells, NoLongerPlayWhenAFrameOrTheWindowGoes)
{
    test::PlainMainLoop loop;
    for (const bool closesWindow : {false, true}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"], Cell["b", "Text"])");
        CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->view().update();
        SelectAllCells(*notebook);
        ASSERT_TRUE(AnimateSelection(*notebook, {.frameTime = 0.01}));
        if (closesWindow)
            window = nullptr;
        else
            CellListEdit(*notebook).replace(*notebook->cells.first(),
                                            DuplicateCell(*notebook->cells.last(), *notebook));
        loop.runFor(0.1);
        EventTrackerList::shared().trackMouseMoved(nullptr, DesktopEvent(), TrackerPhase::Before);
        EXPECT_FALSE(IsAnimating()) << closesWindow;
    }
}

TEST(PictureCells, KeepEveryByteOfTheirFiles)
{
    std::string bytes;
    for (int i = 0; i < 256; ++i)
        for (int j = 0; j < 256; j += 5)
            bytes += {char(i), char(j)};
    const LiveOwner<Notebook> made = test::makeNotebook("");
    for (char const* const format : {"PDF", "PICT", "PostScript", "QuickTime"}) {
        const CellOwner cell = NewPictureCell(CellTypeFromGraphicsFormat(format), *made);
        cell->content = std::make_unique<PictureContent>(*cell, PictureDataExpression(format, bytes));
        const LiveOwner<Notebook> read = test::makeNotebook(WriteCellText(*cell));
        const CellScope scope(*read->cells.first());
        auto const* const picture = dynamic_cast<PictureContent const*>(scope.native());
        ASSERT_TRUE(picture) << format;
        EXPECT_TRUE(picture->bytes() == bytes) << format;
    }
}

TEST(PictureCells, KeepTheirSounds)
{
    const Sound sound(8000, {{0, 0.5f, -0.5f}});
    const ByteArray stored{std::string_view(StoredSound(sound))};
    const std::string text(EncodeAsSixBitText(&stored)->text());
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[GraphicsData["PICT", "", "MacintoshSound", ")" + text + R"("], "Graphics"])");
    for (CellType const type : {CellType::PICT, CellType::Bitmap}) {
        EXPECT_EQ(notebook->cells.first()->type, type);
        const std::vector<CountedRef<Sound>> sounds = SoundsOfCell(*notebook->cells.first());
        ASSERT_EQ(sounds.size(), 1u);
        EXPECT_EQ(sounds[0]->length, 3u);
        test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:Bitmap");
    }
}

TEST(PictureCells, AreAsLargeAsTheCellAsks)
{
    // Twice as wide as it is high.
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    notebook->cells.insertBehind(MakePictureCell(FileFormat::EPS, Foreign, *notebook));
    const std::string cell = WriteCellText(*notebook->cells.first());
    const auto sizeWith = [&](std::string const& size) {
        std::string sized = cell;
        sized.insert(sized.rfind(']'), ", ImageSize -> " + size);
        const LiveOwner<Notebook> asked = test::makeNotebook(sized);
        LayoutCell(*asked->cells.first());
        const CellScope scope(*asked->cells.first());
        const Rect frame = static_cast<PictureContent&>(*scope.native()).pictureFrame();
        return std::pair(FixCoordToPoints(frame.width()), FixCoordToPoints(frame.height()));
    };
    EXPECT_EQ(sizeWith("Automatic"), std::pair(100.0, 50.0));
    EXPECT_EQ(sizeWith("{200, Automatic}"), std::pair(200.0, 100.0));
    EXPECT_EQ(sizeWith("{Automatic, 25}"), std::pair(50.0, 25.0));
    EXPECT_EQ(sizeWith("{40, 40}"), std::pair(40.0, 40.0));
    EXPECT_EQ(sizeWith("{50, -100}"), std::pair(100.0, 50.0)) << "the area counts";
}

TEST(PictureCells, GrowWithTheirLabels)
{
    const std::string plot =
        "%!\n%%Creator: Quorvelline\n%%AspectRatio: 1\nQuorPictureStart /Courier findfont 10 "
        "scalefont setfont [[0 0 0 0] [1 1 0 0]] Qscale 0 0 m (ab) show QuorPictureEnd\n";
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const std::string cell = WriteCellText(*MakePictureCell(FileFormat::EPS, plot, *made));
    const auto textScale = [&](char const* magnification) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ReadNotebookText(
            *notebook,
            CountedRef<StoredText>::make("Notebook[{" + cell + "}, Magnification -> " + magnification + "]"),
            ContentOrigin::ofUser());
        LayoutCell(*notebook->cells.first());
        const CellScope scope(*notebook->cells.first());
        DumpGraphics graphics;
        scope.native()->draw(graphics, LargeRect, nullptr);
        const std::string text = graphics.takeText();
        const std::size_t place = text.find(" under ");
        return place == text.npos ? 1 : std::atof(text.c_str() + place + 7);
    };
    EXPECT_EQ(textScale("1"), 1);
    EXPECT_EQ(textScale("2"), 2);
}

// PostScript without a header tells its size only when it has run.
TEST(PictureCells, AreLaidOutAnewOnceTheirSizeIsKnown)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    notebook->cells.insertBehind(
        MakePictureCell(FileFormat::EPS, "%!\n200 300 80 20 rectfill showpage\n", *notebook));
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    AwaitPictures(cell);
    const CellScope scope(cell);
    const Rect frame = static_cast<PictureContent&>(*scope.native()).pictureFrame();
    constexpr double rounded = 2;
    EXPECT_NEAR(FixCoordToPoints(frame.width()), 80, rounded);
    EXPECT_NEAR(FixCoordToPoints(frame.height()), 20, rounded);
}
