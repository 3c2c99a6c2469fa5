#include "Drawing/Fonts/TextDrawing.h"

#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextPen.h"
#include "Options/KeywordTypes.h"

#include <vector>

namespace {

constexpr Unicode Blank = ' ';

// Grows by the ink of characters that stand one behind the other.
class InkUnion
{
public:
    explicit InkUnion(Font* font) : font_(MeasurementsOf(font)), pen_(font) {}

    void add(char32_t character)
    {
        const FixCoord x = pen_.place(character);
        Rect ink = font_.ink(character);
        if (ink.isEmpty())
            return;
        OffsetRect(ink, x, 0);
        all_.unionWith(ink);
    }
    Rect result() const { return all_.isEmpty() ? EmptyRect : all_; }

private:
    MeasuredFont& font_;
    TextPen pen_;
    Rect all_ = InvertedRect;
};

// Writes where each unit begins; the units of one character but the first lie at its end.
class Positions
{
public:
    Positions(Font* font, std::span<FixCoord> out) : pen_(font), out_(out) {}

    void add(char32_t character, int units)
    {
        write(pen_.place(character));
        blanks_ += character == Blank;
        while (--units > 0)
            write(pen_.end());
    }
    // Answers the number of blanks.
    int finish()
    {
        write(pen_.end());
        return blanks_;
    }

private:
    void write(FixCoord x)
    {
        if (count_ < out_.size())
            out_[count_++] = x;
    }

    TextPen pen_;
    std::span<FixCoord> out_;
    std::size_t count_ = 0;
    int blanks_ = 0;
};

// Space that is dealt out in equal shares to the last sixteenth.
class ExtraSpace
{
public:
    ExtraSpace(FixCoord total, int shares) : total_(total), shares_(std::max(shares, 1)) {}

    FixCoord takeShare()
    {
        const FixCoord before = given_;
        given_ = FixCoord(std::int64_t(total_) * ++taken_ / shares_);
        return given_ - before;
    }

private:
    const FixCoord total_;
    const int shares_;
    int taken_ = 0;
    FixCoord given_ = 0;
};

constexpr bool hasGapBehind(char32_t character)
{
    if (character < 0x3000)
        return character == Blank;
    return character <= 0x9FFF || (character > 0xFF00 && character <= 0xFF60);
}

int countCharacters(std::u16string_view text)
{
    int count = 0;
    ForEachCharacter(text, [&](char32_t, int) { ++count; });
    return count;
}

}

FixCoord GetWidthOfString(Font* font, std::u16string_view text)
{
    if (TextPen pen(font); pen.isKerned()) {
        ForEachCharacter(text, [&](char32_t character, int) { pen.put(character); });
        return pen.end();
    }
    MeasuredFont& measured = MeasurementsOf(font);
    FixCoord width = 0;
    ForEachCharacter(text, [&](char32_t character, int) { width += measured.advance(character); });
    return width;
}

Rect GetUnicodeTextBounds(Font* font, std::u16string_view text)
{
    InkUnion ink(font);
    ForEachCharacter(text, [&](char32_t character, int) { ink.add(character); });
    return ink.result();
}

int MeasureText(Font* font, std::u16string_view text, std::span<FixCoord> positions)
{
    Positions all(font, positions);
    ForEachCharacter(text, [&](char32_t character, int units) { all.add(character, units); });
    return all.finish();
}

int CountSpaces(std::u16string_view text)
{
    return int(std::ranges::count(text, Blank));
}

int CountGaps(std::u16string_view text)
{
    return int(std::ranges::count_if(text, hasGapBehind));
}

// Each stretch of one component is drawn with that component's font, from where the one before ends.
void DrawTextAtCurrentPoint(Graphics& graphics, Font* font, std::u16string_view text)
{
    Font* const composite = GetCompositeFont(font);
    MeasuredFont& measured = MeasurementsOf(composite);
    std::size_t begin = 0, at = 0;
    int component = -1;
    const auto drawStretch = [&] {
        if (at == begin)
            return;
        graphics.setFont(GetComponentFont(composite, component));
        graphics.moveTo(graphics.drawUnicodeText(text.substr(begin, at - begin)));
        begin = at;
    };
    ForEachCharacter(text, [&](char32_t character, int units) {
        const int next = measured.entry(character).component();
        if (next != component)
            drawStretch();
        component = next;
        at += std::size_t(units);
    });
    drawStretch();
    graphics.setFont(font);
}

FixCoord DrawTextRun(Graphics& graphics, FixCoord x, FixCoord baseline, Font* font, FixCoord above,
                     FixCoord below, std::u16string_view text, FixCoord extra, bool fillBackground)
{
    const FixCoord width = GetWidthOfString(font, text) + extra;
    TypedColor background;
    if (fillBackground && GetFontTypedBackground(font, background))
        PaintBackgroundRect(graphics, {x, baseline - above, x + width, baseline + below}, background,
                            WindowFrame::Normal);

    if (extra == 0) {
        graphics.moveTo(x, baseline);
        DrawTextAtCurrentPoint(graphics, font, text);
        return width;
    }
    std::vector<FixCoord> places(text.size() + 1);
    MeasureTextRun(font, text, extra, places);
    const bool hasGaps = CountGaps(text) > 0;
    std::size_t begin = 0, at = 0;
    const auto drawPiece = [&] {
        graphics.moveTo(x + places[begin], baseline);
        DrawTextAtCurrentPoint(graphics, font, text.substr(begin, at - begin));
        begin = at;
    };
    ForEachCharacter(text, [&](char32_t character, int units) {
        at += std::size_t(units);
        if (!hasGaps || hasGapBehind(character))
            drawPiece();
    });
    drawPiece();
    return width;
}

void MeasureTextRun(Font* font, std::u16string_view text, FixCoord extra, std::span<FixCoord> positions)
{
    MeasureText(font, text, positions);
    if (extra == 0)
        return;
    const int gaps = CountGaps(text);
    ExtraSpace space(extra, gaps > 0 ? gaps : countCharacters(text));
    FixCoord given = 0;
    std::size_t at = 0;
    ForEachCharacter(text, [&](char32_t character, int units) {
        if (gaps == 0 || hasGapBehind(character))
            given += space.takeShare();
        for (int i = 0; i < units; ++i)
            positions[++at] += given;
    });
}
