#include "Controls/ProgressIndicatorBox.h"

#include "Controls/ControlFrame.h"
#include "Controls/ReadControl.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/CompoundValues.h"

#include <algorithm>
#include <cmath>

ProgressIndicatorBox::ProgressIndicatorBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    assumeValue(SecondValue, CommandOrOption::FEFloatIterator, MakeListExpr({0., 1.}).get());
}

BoxSlot ProgressIndicatorBox::read(BoxArguments& arguments)
{
    return ReadControl<ProgressIndicatorBox>(arguments, CommandOrOption::FEFloatIterator);
}

ControlInfo::Size ProgressIndicatorBox::sizeClass() const
{
    if (option(ControlOption::Appearance).appearanceValue().size != AppearanceSize::Automatic)
        return ControlBox::sizeClass();
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    return ControlSizeForLength(sizes[3], sizes[1], {100, 200, 400});
}

ImageSize ProgressIndicatorBox::resolveSize(FormatLimits const& available) const
{
    const double scale = GetFontMagnificationRatio(resolvedStyle->font);
    ImageSize size = ResolveImageSizeOption(option(ControlOption::ImageSize), available, scale);
    if (size.isWidthAutomatic)
        size.width = PointsFor(resolvedStyle, NamedSizes().medium);
    if (option(ControlOption::ImageSize).doubleValues()[3] < 0) {
        ProgressBarInfo info;
        describe(info, EmptyRect);
        size.height = ControlMeasures().controlSize(info).y;
    }
    size.isWidthAutomatic = size.isHeightAutomatic = false;
    return size;
}

void ProgressIndicatorBox::measureContent(ControlFrame& frame)
{
    setMetrics(frame.size().width, 0, frame.size().height);
}

void ProgressIndicatorBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    ProgressBarInfo info;
    describe(info, frame);
    FloatIterator const& bounds = range();
    const double number = FloatIteratorNumericValue(bounds, value()->value());
    if (bounds.maximum == OptionCode::Infinity) {
        constexpr double phasePerUnit = 0.1;
        info.value = -1;
        info.phase = number * phasePerUnit - std::floor(number * phasePerUnit);
    } else {
        const double length = bounds.maximum - bounds.minimum;
        info.value = length == 0 ? 0 : std::clamp((number - bounds.minimum) / length, 0.0, 1.0);
    }
    graphics.drawControl(info);
}
