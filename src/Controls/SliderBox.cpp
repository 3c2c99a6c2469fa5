#include "Controls/SliderBox.h"

#include "Controls/ControlFrame.h"
#include "Controls/ControlValues.h"
#include "Controls/FineDragging.h"
#include "Controls/ReadControl.h"
#include "Controls/ThumbPress.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/CompoundValues.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr NamedSizes Lengths = {70, 100, 200, 400};

}

class SliderPress final : public ThumbPress<SliderBox, double>
{
public:
    using ThumbPress::ThumbPress;

private:
    void set(double const& value, ChangePhase phase) override
    {
        control.setValue(FloatIteratorValueExpr(control.range(), value), phase);
    }

    double valueAt(ControlPoint const& at) override
    {
        FloatIterator const& range = control.range();
        const double length = range.maximum - range.minimum;
        const int slowness = FineDragging::slownessOf(at.modifiers);
        const double value = fine.follow(range.minimum + fractionAt(at.point) * length,
                                         FloatIteratorNumericValue(range, control.value()->value()), slowness,
                                         beyondEnd(at.point), length);
        const FixCoord track = control.isVertical() ? control.ascent + control.descent : control.width;
        return SnapControlValue(range, value, FineDragging::positionsOn(track, slowness),
                                control.exclusions());
    }

    double fractionAt(Point point) const
    {
        Rect const& track = control.frameRect;
        const SliderInfo info = control.infoFor(track);
        const auto [width, height] = ControlMeasures().controlSize(info);
        return control.isVertical() ? 1 - alongWay(point.y - track.top, track.height(), height)
                                    : alongWay(point.x - track.left, track.width(), width);
    }

    FixCoord beyondEnd(Point point) const
    {
        Rect const& track = control.frameRect;
        if (control.isVertical())
            return std::max(track.top - point.y, 0) - std::max(point.y - track.bottom, 0);
        return std::max(point.x - track.right, 0) - std::max(track.left - point.x, 0);
    }

    FineDragging fine;
};

SliderBox::SliderBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    assumeValue(SecondValue, CommandOrOption::FEFloatIterator, MakeListExpr({0., 1.}).get());
}

BoxSlot SliderBox::read(BoxArguments& arguments)
{
    return ReadControl<SliderBox>(arguments, CommandOrOption::FEFloatIterator);
}

// The words of its own that the option's value may have.
SliderKind SliderBox::kind() const
{
    struct Word
    {
        char const* name;
        SliderKind kind;
    };
    constexpr Word words[] = {{"Vertical", SliderKind::Vertical},
                              {"LeftArrow", SliderKind::VerticalUpward},
                              {"RightArrow", SliderKind::VerticalDownward},
                              {"UpArrow", SliderKind::HorizontalUpward},
                              {"DownArrow", SliderKind::HorizontalDownward}};
    ExprObject const* const appearance = option(ControlOption::Appearance).value();
    for (Word const& word : words)
        if (appearance && (appearance->contains(MakeSymbolExpr(word.name).get()) ||
                           appearance->contains(MakeStringExpr(word.name).get())))
            return word.kind;
    return SliderKind::Horizontal;
}

bool SliderBox::isVertical() const
{
    SliderInfo info;
    info.kind = kind();
    return info.isVertical();
}

ExprRef SliderBox::shownValue() const
{
    return FloatIteratorValueExpr(range(), range().minimum);
}

ControlInfo::Size SliderBox::sizeClass() const
{
    if (option(ControlOption::Appearance).appearanceValue().size != AppearanceSize::Automatic)
        return ControlBox::sizeClass();
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    const double width = sizes[1], height = sizes[3];
    return isVertical() ? ControlSizeForLength(width, height, {100, 200, 400})
                        : ControlSizeForLength(height, width, {100, 200, 400});
}

SliderInfo SliderBox::infoFor(Rect const& bounds) const
{
    SliderInfo info;
    describe(info, bounds);
    info.kind = kind();
    info.value = fraction();
    return info;
}

// By default as long as that, and as thick as the desktop has sliders.
ImageSize SliderBox::resolveSize(FormatLimits const& available) const
{
    const double scale = GetFontMagnificationRatio(resolvedStyle->font);
    const bool isUpright = isVertical();
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    const auto lengthOf = [&](double length, FixCoord room) {
        if (length == OptionCode::ImageFull)
            return room < UnboundedWidth ? room : RoundedLength(Lengths.medium * scale * FixCoordsPerPoint);
        const double points = length >= 0                        ? length
                              : length == OptionCode::ImageTiny  ? Lengths.tiny
                              : length == OptionCode::ImageSmall ? Lengths.small
                              : length == OptionCode::ImageLarge ? Lengths.large
                                                                 : Lengths.medium;
        return RoundedLength(points * scale * FixCoordsPerPoint);
    };
    const auto [width, height] = ControlMeasures().controlSize(infoFor(LargeRect));
    const auto thicknessOf = [&](double thickness, FixCoord ideal) {
        return thickness < 0 ? ideal : RoundedLength(thickness * scale * FixCoordsPerPoint);
    };
    ImageSize size;
    size.isWidthAutomatic = size.isHeightAutomatic = false;
    size.width = isUpright ? thicknessOf(sizes[1], width) : lengthOf(sizes[1], available.width);
    size.height = isUpright ? lengthOf(sizes[3], available.height) : thicknessOf(sizes[3], height);
    return size;
}

void SliderBox::measureContent(ControlFrame& frame)
{
    setMetrics(frame.size().width, 0, frame.size().height);
}

// From the first bound of the range; beyond 0 and 1 the value lies outside of it.
double SliderBox::fraction() const
{
    FloatIterator const& bounds = range();
    ExprObject const* const shown = value()->value();
    bool isNumber = shown != nullptr;
    if (shown && !bounds.values)
        shown->realValue(&isNumber);
    const double number =
        isNumber ? FloatIteratorNumericValue(bounds, shown) : std::min(bounds.minimum, bounds.maximum) - 1;
    const double length = bounds.maximum - bounds.minimum;
    return length == 0 ? number - bounds.minimum : (number - bounds.minimum) / length;
}

void SliderBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    graphics.drawControl(infoFor(frame));
}

std::unique_ptr<ControlPress> SliderBox::press(ControlPoint const& at)
{
    return std::make_unique<SliderPress>(*this, at);
}

bool SliderBox::doKeyAction(KeyAction key)
{
    if (key == KeyAction::Press)
        return false;
    const bool isForward = key == KeyAction::Right || key == KeyAction::Up;
    const double present = FloatIteratorNumericValue(range(), value()->value());
    const double next = keySteps.step(*this, key, present, [&](double from) {
        return NextControlValue(range(), from, isForward, exclusions());
    });
    setValue(FloatIteratorValueExpr(range(), next));
    return true;
}

void SliderBox::setNumber(double wanted)
{
    const auto [least, most] = std::minmax({range().minimum, range().maximum});
    const double snapped = SnapControlValue(range(), std::clamp(wanted, least, most), 0, exclusions());
    setValue(FloatIteratorValueExpr(range(), snapped));
}
