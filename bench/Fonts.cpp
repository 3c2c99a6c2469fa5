// bench on canvas
// Measuring and drawing text, beside a plain table and the platform's own calls.
#include "Bench.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/PaintText.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Foundation/InternedStrings.h"
#include "Support/Desktop.h"

#include <array>
#include <QFontMetricsF>
#include <QImage>
#include <QPainter>

namespace {

constexpr int Size = 14;
const std::u16string Line = u"The quick brown fox jumps over the lazy dog, and f[x] == 2 x + 1 holds.";
const std::u16string Formula = u"\u222B\u2211\u03B1\u2264\u0414\u2192\uF522\u2200x\u2208\u211D";

QFont platformFont()
{
    QFont font(QStringLiteral("TeX Gyre Pagella"));
    font.setPixelSize(Size);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

void measureCharacters(Font* font)
{
    std::array<FixCoord, 256> table;
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = GetWidthOfCharacter(font, char32_t(i));
    bench::compare(
        "width of a character, to a look into an array", 6,
        [&] {
            FixCoord sum = 0;
            for (const Unicode character : Line)
                sum += GetWidthOfCharacter(font, character);
            bench::keep(sum);
        },
        [&] {
            FixCoord sum = 0;
            for (const Unicode character : Line)
                sum += table[character & 0xFF];
            bench::keep(sum);
        },
        double(Line.size()));
}

void measureStrings(Font* font, std::string const& what, std::u16string const& text)
{
    const QFontMetricsF metrics(platformFont());
    const QString platformText = QString::fromStdU16String(text);
    bench::compare(
        "width of " + what + ", to the platform's", 0.1, [&] { bench::keep(GetWidthOfString(font, text)); },
        [&] { bench::keep(metrics.horizontalAdvance(platformText)); });
}

void drawStrings(Font* font)
{
    QImage ours(600, 40, QImage::Format_ARGB32_Premultiplied), theirs = ours;
    ours.fill(Qt::white);
    theirs.fill(Qt::white);
    QPainter ourPainter(&ours), theirPainter(&theirs);
    theirPainter.setFont(platformFont());
    const QString platformText = QString::fromStdU16String(Line);
    bench::compare(
        "a line of text drawn, to the platform's", 1.5,
        [&] {
            PaintText(ourPainter, font, Line, {160, 400});
        },
        [&] { theirPainter.drawText(QPointF(10, 25), platformText); });
}

}

int main()
{
    test::loadFonts();
    Font* const font = GetCompositeFont(SetFontSize(
        SetFontFamily(GetDefaultFont(), InternText("TeX Gyre Pagella")), Size * FixCoordsPerPoint));
    measureCharacters(font);
    measureStrings(font, "a line of text", Line);
    measureStrings(font, "a formula's signs", Formula);
    drawStrings(font);
}
