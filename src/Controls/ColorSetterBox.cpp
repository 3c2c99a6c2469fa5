#include "Controls/ColorSetterBox.h"

#include "Controls/ControlFrame.h"
#include "Controls/ControlPress.h"
#include "Controls/ReadControl.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/TypedColor.h"
#include "Platform/Dialogs/ChooserDialog.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

namespace {

ExprRef colorExpression(RGBColor const& color)
{
    return TypedColorToExpr(TypedColor(color));
}

class ColorChoice final : public ControlTask
{
public:
    void run(ControlBox& control) override
    {
        RGBColor color = TypedColorToRGBColor(static_cast<ColorSetterBox&>(control).color());
        if (PickColorWithDialog(color))
            chosen = color;
    }
    void finish(ControlBox& control) override
    {
        if (chosen)
            control.setValue(colorExpression(*chosen));
    }

private:
    std::optional<RGBColor> chosen;
};

class ColorPress final : public ControlPress
{
public:
    ColorPress(ColorSetterBox& setter, ControlPoint const& at)
        : setter(setter), spectrum(setter.areas(setter.frame()).spectrum), before(setter.value()->value())
    {
        const bool isOnSpectrum = spectrum.contains(at.point);
        isPicking = isOnSpectrum && at.clickCount < 2;
        // The frame belongs to the swatch.
        if (!isPicking && (isOnSpectrum || !setter.areas(setter.frame()).swatch.isEmpty()))
            task = std::make_unique<ColorChoice>();
    }
    ~ColorPress() override
    {
        if (sent)
            SetControlDraggingFlag(false);
    }

    void dragTo(ControlPoint const& at) override
    {
        if (!isPicking)
            return;
        const ExprRef picked = colorAt(at.point);
        if (picked == sent)
            return;
        const ChangePhase phase = sent ? ChangePhase::Drag : ChangePhase::Start;
        sent = picked;
        setter.setValue(picked, phase);
    }
    void release(ControlPoint const& at) override
    {
        if (isPicking)
            setter.setValue(colorAt(at.point), sent ? ChangePhase::End : ChangePhase::AllAtOnce);
    }

private:
    // Outside of the spectrum it has the colour from before.
    ExprRef colorAt(Point point) const
    {
        if (!spectrum.contains(point))
            return before ? before : colorExpression({});
        return colorExpression(
            SpectrumColor(double(point.x - spectrum.left) / std::max(spectrum.width(), 1),
                          double(point.y - spectrum.top) / std::max(spectrum.height(), 1)));
    }

    ColorSetterBox& setter;
    Rect const spectrum;
    ExprRef const before;
    ExprRef sent;
    bool isPicking;
};

std::uint32_t pixelOf(RGBColor const& color)
{
    return 0xFF000000u | std::uint32_t(color.red >> 8) << 16 | std::uint32_t(color.green >> 8) << 8 |
           std::uint32_t(color.blue >> 8);
}

CountedRef<Bitmap> spectrumPicture(int width, int height)
{
    const CountedRef<Bitmap> picture = Bitmap::create(width, height, false);
    for (int y = 0; picture && y < height; ++y)
        for (int x = 0; x < width; ++x)
            SetBitmapPixel(picture.get(), std::uint32_t(x), std::uint32_t(y),
                           pixelOf(SpectrumColor((x + 0.5) / width, (y + 0.5) / height)));
    return picture;
}

}

RGBColor SpectrumColor(double across, double down)
{
    constexpr double greys = 0.9; // begin there
    const auto part = [](double value) { return std::uint16_t(std::clamp(value, 0.0, 1.0) * 0xFFFF); };
    if (down >= greys) {
        const std::uint16_t grey = part(across);
        return {grey, grey, grey};
    }
    const double place = 2 * down / greys;
    const double saturation = std::min(place, 1.0), brightness = std::min(2 - place, 1.0);
    // How far each of the three is from its own hue, around the circle of six parts.
    const auto component = [&](double shift) {
        const double hue = std::fmod(across * 6 + shift, 6.0);
        const double pure = std::clamp(std::abs(hue - 3) - 1, 0.0, 1.0);
        return part(brightness * (1 - saturation * (1 - pure)));
    };
    return {component(0), component(4), component(2)};
}

ColorSetterBox::ColorSetterBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    assumeValue(SecondValue, CommandOrOption::FEFullForm, MakeStringExpr("Swatch").get());
}

ColorSetterBox::ColorSetterBox(ColorSetterBox const& other) : ConcreteBox(other)
{}

ColorSetterBox::~ColorSetterBox() = default;

BoxSlot ColorSetterBox::read(BoxArguments& arguments)
{
    return ReadControl<ColorSetterBox>(arguments, CommandOrOption::FEFullForm);
}

TypedColor ColorSetterBox::color() const
{
    TypedColor color;
    ExprObject const* const shown = value()->value();
    return shown && ReadTypedColor(shown, color) ? color : TypedColor();
}

ExprRef ColorSetterBox::shownValue() const
{
    return MakeRGBColorExpr(0, 0, 0);
}

bool ColorSetterBox::hasSwatch() const
{
    char const* const word = value(SecondValue)->value() ? value(SecondValue)->value()->text() : nullptr;
    return word && std::string_view(word).starts_with("Swatch");
}

bool ColorSetterBox::hasSpectrum() const
{
    char const* const word = value(SecondValue)->value() ? value(SecondValue)->value()->text() : nullptr;
    return word && std::string_view(word).ends_with("Spectrum");
}

ImageSize ColorSetterBox::resolveSize(FormatLimits const& available) const
{
    const double usualWidth = !hasSpectrum() ? 20
                              : hasSwatch()  ? 160
                                             : 128,
                 usualHeight = hasSpectrum() ? 35 : 20;
    const double scale = GetFontMagnificationRatio(resolvedStyle->font);
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    const auto length = [&](double size, double usual, FixCoord room) {
        if (size == OptionCode::ImageFull && room < UnboundedWidth)
            return room;
        const double points = size >= 0                        ? size
                              : size == OptionCode::ImageTiny  ? usual / 2
                              : size == OptionCode::ImageSmall ? usual * 3 / 4
                              : size == OptionCode::ImageLarge ? usual * 2
                                                               : usual;
        return RoundedLength(points * scale * FixCoordsPerPoint);
    };
    ImageSize size;
    size.isWidthAutomatic = size.isHeightAutomatic = false;
    size.width = length(sizes[1], usualWidth, available.width);
    size.height = length(sizes[3], usualHeight, available.height);
    return size;
}

void ColorSetterBox::measureContent(ControlFrame& frame)
{
    setMetrics(frame.size().width, 0, frame.size().height);
}

ColorSetterBox::Areas ColorSetterBox::areas(Rect const& frame) const
{
    ButtonInfo info;
    describe(info, frame);
    info.kind = ButtonKind::ColorSetter;
    info.bounds = ControlMeasures().buttonContentRectFromFrame(info);
    const Rect inside = info.bounds;
    Areas areas;
    if (hasSwatch())
        areas.swatch = inside;
    if (hasSpectrum())
        areas.spectrum = inside;
    if (hasSwatch() && hasSpectrum()) {
        areas.swatch.right = inside.left + std::min(inside.width() / 2, inside.height());
        areas.spectrum.left = areas.swatch.right + (inside.left - frame.left);
    }
    return areas;
}

void ColorSetterBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    ButtonInfo info;
    describe(info, frame);
    info.kind = ButtonKind::ColorSetter;
    graphics.drawControl(info);
    const Areas shown = areas(frame);
    if (!shown.swatch.isEmpty()) {
        graphics.setForeground(TypedColorToRGBColor(color()));
        graphics.paintRect(shown.swatch);
    }
    if (shown.spectrum.isEmpty())
        return;
    if (!picture)
        picture = spectrumPicture(shown.spectrum.width() / FixCoordsPerPoint,
                                  shown.spectrum.height() / FixCoordsPerPoint);
    if (picture)
        graphics.drawBitmap(picture.get(), shown.spectrum);
}

std::unique_ptr<ControlPress> ColorSetterBox::press(ControlPoint const& at)
{
    return std::make_unique<ColorPress>(*this, at);
}
