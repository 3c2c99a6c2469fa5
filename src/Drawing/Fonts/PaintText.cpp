#include "Drawing/Fonts/PaintText.h"

#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Fonts/TextPen.h"

#include <QPainter>

namespace {

// Gathers what one component draws.
class ComponentRun
{
public:
    ComponentRun(QPainter& painter, MeasuredFont& font, Point const& at)
        : painter_(painter), font_(font), at_(at)
    {}
    ~ComponentRun() { flush(); }
    ComponentRun(ComponentRun const&) = delete;
    ComponentRun& operator=(ComponentRun const&) = delete;

    void add(CharacterGlyph const& glyph, FixCoord x)
    {
        if (glyph.component != component_ || count_ == MostCodes)
            flush();
        component_ = glyph.component;
        codes_[count_++] = {glyph.code, x};
    }

private:
    void flush()
    {
        if (count_ > 0)
            font_.component(component_).draw(painter_, at_, {codes_, count_});
        count_ = 0;
    }

    static constexpr std::size_t MostCodes = 256;

    QPainter& painter_;
    MeasuredFont& font_;
    const Point at_;
    int component_ = 0;
    std::size_t count_ = 0;
    PlatformFont::PlacedCode codes_[MostCodes];
};

void paintRun(QPainter& painter, Font* font, std::u16string_view text, Point const& at)
{
    MeasuredFont& measured = MeasurementsOf(font);
    ComponentRun run(painter, measured, at);
    TextPen pen(font);
    ForEachCharacter(text, [&](char32_t character, int) {
        run.add(measured.glyph(character), pen.place(character));
        pen.leaveRoom(ExtraGlyphSpacing);
    });
}

}

void PaintText(QPainter& painter, Font* font, std::u16string_view text, Point const& at)
{
    const int angle = GetFontRotationAngle(font);
    if (angle == 0)
        return paintRun(painter, font, text, at);
    painter.save();
    painter.translate(FixCoordToPoints(at.x), FixCoordToPoints(at.y));
    painter.rotate(-angle / 16.0);
    paintRun(painter, font, text, {});
    painter.restore();
}
