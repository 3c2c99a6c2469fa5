// bench on canvas
// The drawing interface beside the same calls made directly on the toolkit's painter.
#include "Bench.h"

#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/FontTables.h"
#include "Drawing/Graphics.h"
#include "Foundation/ProgramState.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Resources/TextResources.h"
#include "Support/Folders.h"

#include <QApplication>
#include <QGlyphRun>
#include <QImage>
#include <QPainter>
#include <QRawFont>

namespace {

constexpr int columns = 50, rows = 200;
constexpr double columnWidth = 18, rowHeight = 6;
constexpr std::u16string_view words[] = {u"x", u"ab", u"sin", u"1234"};

template <class Draw>
void forEachPlace(Draw draw)
{
    for (int i = 0; i < columns * rows; ++i)
        draw(i, columnWidth * (i % columns), rowHeight * (i / columns));
}

FixCoord pt(double points)
{
    return PointsToFixCoord(points);
}

// A third of the places each gets a short text, a line and a rectangle.
void drawThroughInterface(Graphics& graphics, Font* font)
{
    graphics.setFont(font);
    forEachPlace([&](int i, double x, double y) {
        switch (i % 3) {
        case 0:
            graphics.drawUnicodeTextAtPoint(words[i / 3 % 4], {pt(x), pt(y + 5)});
            break;
        case 1: {
            const Point line[] = {{pt(x), pt(y)}, {pt(x + 15), pt(y + 5)}};
            graphics.polyLine(line);
            break;
        }
        case 2:
            graphics.paintRect(Rect{pt(x), pt(y), pt(x + 15), pt(y + 5)});
        }
    });
}

void drawDirectly(QPainter& painter, QRawFont const& font)
{
    const QBrush brush(Qt::black);
    painter.setPen(QPen(Qt::black, 1, Qt::SolidLine, Qt::SquareCap, Qt::SvgMiterJoin));
    forEachPlace([&](int i, double x, double y) {
        switch (i % 3) {
        case 0: {
            std::u16string_view const& word = words[i / 3 % 4];
            QGlyphRun run;
            run.setRawFont(font);
            const QString text = QString::fromUtf16(word.data(), qsizetype(word.size()));
            const QList<quint32> glyphs = font.glyphIndexesForString(text);
            const QList<QPointF> advances = font.advancesForGlyphIndexes(glyphs);
            QList<QPointF> positions;
            QPointF position;
            for (QPointF const& advance : advances) {
                positions.append(position);
                position += advance;
            }
            run.setGlyphIndexes(glyphs);
            run.setPositions(positions);
            painter.drawGlyphRun({x, y + 5}, run);
            break;
        }
        case 1:
            painter.drawLine(QPointF(x, y), QPointF(x + 15, y + 5));
            break;
        case 2:
            painter.fillRect(QRectF(x, y, 15, 5), brush);
        }
    });
}

}

int main(int count, char** arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(count, arguments);
    GetStartupDirectories().caches = test::programPath("../caches");
    InitCellStyles();
    if (!LoadTextResourceIndex({{test::programPath("SystemFiles/FrontEnd/TextResources")}}, true) ||
        !InitFontTables())
        return 1;

    QImage image(900, 1200, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    DrawingSurface surface(image);
    SurfaceGraphics graphics(nullptr, surface);
    Font* font = SetFontSize(SetFontFamily(GetDefaultFont(), "DejaVu Sans"), pt(6));
    QFont direct(QStringLiteral("DejaVu Sans"));
    direct.setPixelSize(6);
    direct.setHintingPreference(QFont::PreferNoHinting);
    const QRawFont raw = QRawFont::fromFont(direct);

    QImage other = image;
    QPainter painter(&other);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    bench::compare(
        "texts, lines and rectangles / the painter itself", 1.2,
        [&] { drawThroughInterface(graphics, font); }, [&] { drawDirectly(painter, raw); }, columns * rows);

    MeasuringGraphics plain;
    bench::compare(
        "gsave, clip, grestore / save, clip, restore", 0.2,
        [&] {
            for (int i = 0; i < 1000; ++i) {
                plain.gsave();
                plain.clipToRect({i, i, i + 1600, i + 1600}, true);
                plain.grestore();
            }
        },
        [&] {
            for (int i = 0; i < 1000; ++i) {
                painter.save();
                painter.setClipRect(QRectF(i / 16.0, i / 16.0, 100, 100), Qt::IntersectClip);
                painter.restore();
            }
        },
        1000);
}
