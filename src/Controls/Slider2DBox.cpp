#include "Controls/Slider2DBox.h"

#include "Controls/ControlFrame.h"
#include "Controls/ControlValues.h"
#include "Controls/ReadControl.h"
#include "Controls/ThumbPress.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/KeywordTypes.h"

#include <algorithm>

namespace {

class PadPress final : public ThumbPress<Slider2DBox, FloatPoint>
{
public:
    using ThumbPress::ThumbPress;

private:
    void set(FloatPoint const& point, ChangePhase phase) override
    {
        control.setValue(control.range().expression(point), phase);
    }

    FloatPoint valueAt(ControlPoint const& at) override
    {
        Rect const& area = control.area();
        const auto [thumbWidth, thumbHeight] = ControlMeasures().controlSize(control.infoFor(area));
        const PointRange range = control.range();
        const FloatPoint pointed =
            range.at({alongWay(at.point.x - area.left, area.width(), thumbWidth),
                      1 - alongWay(at.point.y - area.top, area.height(), thumbHeight)});
        return drag.follow(at, area, range, pointed, control.point(), control.exclusions());
    }

    PointDrag drag;
};

}

Slider2DBox::Slider2DBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    assumeValue(SecondValue, CommandOrOption::FEFullFormNumerical, BuiltinSymbol(Symbol::Automatic));
}

BoxSlot Slider2DBox::read(BoxArguments& arguments)
{
    return ReadControl<Slider2DBox>(arguments, CommandOrOption::FEFullFormNumerical);
}

ExprRef Slider2DBox::shownValue() const
{
    const PointRange own = range();
    return own.expression({own.axes[0].minimum, own.axes[1].minimum});
}

// A square, unless both sides are given.
ImageSize Slider2DBox::resolveSize(FormatLimits const& available) const
{
    constexpr NamedSizes sides = {40, 60, 80, 200};
    ImageSize size = ResolveImageSizeOption(option(ControlOption::ImageSize), available,
                                            GetFontMagnificationRatio(resolvedStyle->font), sides);
    const FixCoord usual = PointsFor(resolvedStyle, sides.medium);
    if (size.isWidthAutomatic)
        size.width = size.isHeightAutomatic ? usual : size.height;
    if (size.isHeightAutomatic)
        size.height = size.width;
    size.isWidthAutomatic = size.isHeightAutomatic = false;
    return size;
}

ControlInfo::Size Slider2DBox::sizeClass() const
{
    using enum ControlInfo::Size;
    if (option(ControlOption::Appearance).appearanceValue().size != AppearanceSize::Automatic)
        return ControlBox::sizeClass();
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    const double side =
        sizes[1] > 0 && sizes[3] > 0 ? std::min(sizes[1], sizes[3]) : std::max(sizes[1], sizes[3]);
    if (side < 0)
        return ControlSizeForLength(side, -1, {});
    return side <= 40 ? Mini : side <= 60 ? Small : side <= 80 ? Regular : Large;
}

void Slider2DBox::measureContent(ControlFrame& frame)
{
    setMetrics(frame.size().width, 0, frame.size().height);
}

SliderInfo Slider2DBox::infoFor(Rect const& bounds) const
{
    SliderInfo info;
    describe(info, bounds);
    info.kind = SliderKind::TwoDimensional;
    const FloatPoint place = range().fractions(point());
    info.value = place.x;
    info.secondValue = place.y;
    return info;
}

void Slider2DBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    graphics.drawControl(infoFor(frame));
}

std::unique_ptr<ControlPress> Slider2DBox::press(ControlPoint const& at)
{
    return std::make_unique<PadPress>(*this, at);
}

bool Slider2DBox::doKeyAction(KeyAction key)
{
    if (key == KeyAction::Press)
        return false;
    const PointRange own = range();
    setValue(own.expression(keySteps.step(
        *this, key, point(), [&](FloatPoint from) { return NextPoint(own, from, key, exclusions()); })));
    return true;
}
