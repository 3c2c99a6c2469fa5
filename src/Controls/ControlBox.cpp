#include "Controls/ControlBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/Wrappers/TransparentBox.h"
#include "Controls/ControlFrame.h"
#include "Controls/ControlPress.h"
#include "Controls/DynamicBox.h"
#include "Controls/DynamicModuleBox.h"
#include "Controls/MultiValuedControlBox.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"

#include <algorithm>
#include <functional>

namespace {

ControlRef hotControl;

bool isDynamic(OptionValue const& value)
{
    return value.written() && value.written()->isCallOf(Symbol::Dynamic);
}

bool isUnsetModuleVariable(EvaluationContext& context, ExprObject const* target)
{
    EvaluationData data(&context);
    FrontEndServices const& services = GetFrontEndServices();
    return target && target->isSymbol() && services.isModuleTarget(data, target) &&
           !services.moduleVariable(data, target);
}

ControlInfo::Size sizeBelow(double length, std::array<int, 3> const& bounds)
{
    using enum ControlInfo::Size;
    return length < bounds[0] ? Mini : length < bounds[1] ? Small : length < bounds[2] ? Regular : Large;
}

// Also in panes that do not show: they are measured, and ask for their values.
void forAllControls(Box& root, std::function<void(ControlBox&)> const& act)
{
    FindInTree(&root, [&](Box& box) {
        if (ControlBox* const control = AsControl(&box))
            act(*control);
        if (auto* const choices = dynamic_cast<MultiValuedControlBox*>(&box))
            for (BoxSlot* const hidden : choices->hiddenBoxes())
                forAllControls(**hidden, act);
        return false;
    });
}

bool isWithin(ObjectValueNumber asked, int number)
{
    return asked == AllObjectValues || asked == number;
}

}

ControlBox::ControlBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : IsolationBox(number, std::move(optionValues))
{
    giveValue(OwnValue, CommandOrOption::FEFullForm, MakeRealExpr(0).get());
}

ControlBox::ControlBox(ControlBox const& other)
    : IsolationBox(other), frameRect(other.frameRect), contentPlace(other.contentPlace), given(other.given),
      isCopied(true)
{
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = OptionValueWithOwner(other.values[i].get(), &values[i]);
}

ControlBox::~ControlBox() = default;

ControlRef ControlBox::handle()
{
    if (!own)
        own = LiveOwner<ControlHandle>::make(*this);
    return *own;
}

// Values.

bool ControlBox::giveValue(ValueNumber which, CommandOrOption kind, ExprObject const* written)
{
    const bool isTaken = assumeValue(which, kind, written);
    given[which] = given[which] || isTaken;
    return isTaken;
}

// Each value belongs to its place: equal ones of one owner are one, and would be asked for only once.
bool ControlBox::assumeValue(ValueNumber which, CommandOrOption kind, ExprObject const* assumed)
{
    EvaluationContext plain;
    OptionValueRef before = std::exchange(values[which], {});
    SetOptionValue(plain, values[which], kind, assumed);
    const bool isTaken = bool(values[which]);
    if (!isTaken)
        values[which] = std::move(before);
    SetOptionValueOwner(values[which], &values[which]);
    return isTaken;
}

bool ControlBox::hasValueOfItsOwn() const
{
    return values[OwnValue] && !isDynamic(*values[OwnValue]);
}

void ControlBox::setValue(ExprRef newValue, ChangePhase phase)
{
    EvaluationContext context(*this);
    if (const ExprRef refused = refusedCode(context))
        GetEvaluationServices().whenTrusted(context, refused.get(), [] {});
    if (refusedCode(context))
        return;
    const bool isEdit = hasValueOfItsOwn() || (takesAnswers() && IsKeptAsAnswer(*this, *value()->written()));
    if (assign(context, newValue.get(), phase))
        valueChanged(isEdit);
}

// The variables of a module need no kernel, but what shows them may.
ExprObject const* ControlBox::refusedCode(EvaluationContext& context) const
{
    Notebook const* const notebook = context.notebook();
    if (hasValueOfItsOwn() || !notebook || GetEvaluationServices().isTrusted(*notebook))
        return nullptr;
    ExprObject const* const dynamic = value()->written();
    EvaluationData data(&context);
    if (dynamic->length() != 1 || !GetFrontEndServices().isModuleTarget(data, dynamic->part(1)))
        return dynamic;
    DynamicModuleBox* module = InnermostModuleAround(this);
    while (DynamicModuleBox* const around = module ? InnermostModuleAround(module->parent) : nullptr)
        module = around;
    Box* const waiting = module
                             ? FindInTree(module,
                                          [](Box& box) {
                                              auto const* const shown = dynamic_cast<DynamicBox const*>(&box);
                                              return shown && !shown->wasEvaluated();
                                          })
                             : nullptr;
    return waiting ? AsControl(waiting)->value()->written() : nullptr;
}

bool ControlBox::assign(EvaluationContext& context, ExprObject const* newValue, ChangePhase phase)
{
    context.valueNumber = OwnValue;
    OptionValueRef& value = values[OwnValue];
    OptionChange change;
    change.type = value->type();
    change.throughDynamic = true;
    change.isContinuous = option(ControlOption::ContinuousAction).boolValue();
    change.phase = phase;
    return SetOptionValue(context, value, value->option(), newValue, change);
}

void ControlBox::valueChanged(bool isEdit)
{
    invalidateFormat();
    CellServices const& services = GetCellServices();
    if (isEdit)
        services.contentEdited(Place::current());
    else
        services.valueShown(Place::current());
}

void ControlBox::markStale(ObjectValueNumber valueNumber)
{
    for (int i = 0; i < ValueCount; ++i)
        if (isWithin(valueNumber, i))
            MarkOptionValueStale(values[std::size_t(i)], &values[std::size_t(i)]);
}

void ControlBox::storeAnswer(ObjectValueNumber valueNumber, ExprObject const* answer, bool isSettled)
{
    if (valueNumber < ValueCount)
        StoreEvaluatedValue(values[std::size_t(valueNumber)], answer, isSettled);
}

void ControlBox::takeAnswer(ObjectValueNumber valueNumber, ExprObject const* answer, bool isSettled)
{
    storeAnswer(valueNumber, answer, isSettled);
    invalidateFormat();
}

void ControlBox::noteKernel(EvaluationContext const& context)
{
    const int kernel = GetEvaluationServices().kernelNumberAt(context);
    if (kernel != 0 && evaluatedIn != 0 && kernel != evaluatedIn)
        markStale(AllObjectValues);
    if (kernel != 0)
        evaluatedIn = kernel;
}

void ControlBox::refreshValues(EvaluationContext& context)
{
    if (value() && isDynamic(*value()))
        noteKernel(context);
    if (isCopied && !GetEvaluationServices().isCopy(context.notebook())) {
        isCopied = false;
        markStale(AllObjectValues);
    }
    for (int i = 0; i < ValueCount; ++i)
        if (OptionValueRef& value = values[std::size_t(i)])
            RefreshOptionValue(context, i, value, value->option(), value->type());
}

// A variable without a value gets what the control shows.
void ControlBox::initializeUnsetValue(EvaluationContext& context)
{
    OptionValue const& present = *values[OwnValue];
    if (isInitialized || !isDynamic(present))
        return;
    const bool isUnset = present.hasValue()
                             ? IsUnsetDynamicValue(present.written(), present.value(), hasPairs())
                             : isUnsetModuleVariable(context, present.written()->part(1));
    isInitialized = isUnset || present.hasValue();
    ExprRef const shown = isUnset ? shownValue() : nullptr;
    if (!shown || !assign(context, shown.get(), ChangePhase::AllAtOnce))
        return;
    refreshValues(context);
    // The others have asked before, and would each set it again.
    forAllControls(BoxRoot(*this), [&](ControlBox& other) {
        if (&other == this || !other.value() || other.value()->written() != value()->written())
            return;
        other.storeAnswer(OwnValue, shown.get(), false);
        other.isInitialized = true; // also when the answer from before comes later
    });
}

bool ControlBox::isEnabled() const
{
    return resolvedStyle && GetCellStyleBool(resolvedStyle, StyleOption::Enabled);
}

ControlForReaders ControlBox::toldAs(ReadableControl::Role role) const
{
    ControlForReaders told{.state = {.role = role}, .value = childCount() > 0 ? child(0) : nullptr};
    if (value()->hasValue())
        told.state.value = ExprToUnicode(value()->value()).view();
    return told;
}

ControlForReaders ControlBox::toldAsNumber(ReadableControl::Role role) const
{
    ControlForReaders told = toldAs(role);
    FloatIterator const& range = value(SecondValue)->iteratorValue();
    told.state.number = value()->hasValue() ? value()->value()->realValue() : 0;
    told.state.least = range.minimum;
    told.state.most = range.maximum;
    return told;
}

// Mouse.

void ControlBox::setPressed(bool isPressed)
{
    if (std::exchange(pressed, isPressed) != isPressed)
        redraw();
}

bool ControlBox::isHovered() const
{
    return hotControl && &hotControl->control == this;
}

void ControlBox::setHoveredControl(ControlBox* control)
{
    ControlRef const before = std::exchange(hotControl, control ? control->handle() : ControlRef());
    if (before == hotControl)
        return;
    for (ControlRef const& changed : {before, hotControl})
        if (changed)
            changed->control.redraw();
}

void ControlBox::redraw() const
{
    CoordinateFrames frames;
    const Point origin = BoxComputeRootOffset(this, frames);
    Rect rect = frames.rectToDrawing(boundingRect(origin.x, origin.y));
    InsetRect(rect, -FixCoordsPerPoint, -FixCoordsPerPoint); // focus marks and smooth edges
    GetCellServices().invalidateRect(Place::current(), rect);
}

// Layout.

void ControlBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    ControlFrame frame(*this, slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    measureContent(frame);
    frame.close();
}

// Others inside see it too.
CellStyle* ControlBox::ownStyle(CellStyle* style, FormatPass*)
{
    return StyleWithPermission(style, StyleOption::Enabled,
                               option(ControlOption::Enabled).keywordValue<Decision>());
}

void ControlBox::moveBaseline(FixCoord down)
{
    ascent += down;
    descent -= down;
    OffsetRect(frameRect, 0, -down);
    OffsetRect(contentPlace, 0, -down);
}

void ControlBox::shiftBaseline(FixCoord amount)
{
    const auto [least, most] = std::minmax({-ascent, descent});
    moveBaseline(std::clamp(amount, least, most));
}

FloatPoint ControlBox::linePosition() const
{
    auto [position, reference] = option(ControlOption::BaselinePosition).doublePairValue();
    const bool isInGrid = parent && StripPassThroughBoxes(parent)->is(BoxTypeNumber::GridBox);
    const auto usual = standsOnBaseline() && !isInGrid ? BaselinePosition::Baseline : BaselinePosition::Axis;
    return {int(position) == BaselinePosition::Automatic ? double(usual) : position,
            int(reference) == BaselinePosition::Automatic ? double(BaselinePosition::Baseline) : reference};
}

ImageSize ControlBox::resolveSize(FormatLimits const& available) const
{
    return ResolveImageSizeOption(option(ControlOption::ImageSize), available,
                                  GetFontMagnificationRatio(resolvedStyle->font));
}

ButtonKind KindOfFrame(ButtonFrame frame)
{
    static_assert(int(ButtonKind::ActionMenu) == int(ButtonFrame::ActionMenu));
    return ButtonKind(int(frame));
}

ButtonKind ControlBox::frameKind() const
{
    return KindOfFrame(option(ControlOption::Appearance).appearanceValue().frame);
}

Rect ControlBox::frameMargins() const
{
    Rect margins = ResolveMargins(option(ControlOption::FrameMargins).rectValue(),
                                  hasFrame() ? automaticFrameMargin() : 0);
    const double scale = GetFontMagnificationRatio(resolvedStyle->font);
    for (FixCoord* const side : {&margins.left, &margins.top, &margins.right, &margins.bottom})
        *side = RoundedLength(*side * scale);
    return margins;
}

Rect ControlBox::frameBorder() const
{
    if (!hasFrame())
        return EmptyRect;
    ButtonInfo info;
    describe(info, {0, 0, 100 * FixCoordsPerPoint, 100 * FixCoordsPerPoint});
    info.kind = frameKind();
    const Rect frame = info.bounds;
    info.bounds = ControlMeasures().buttonContentRectFromFrame(info);
    return {info.bounds.left - frame.left, info.bounds.top - frame.top, frame.right - info.bounds.right,
            frame.bottom - info.bounds.bottom};
}

ControlInfo::Size ControlBox::sizeClass() const
{
    using enum ControlInfo::Size;
    switch (option(ControlOption::Appearance).appearanceValue().size) {
    case AppearanceSize::Tiny:
        return Mini;
    case AppearanceSize::Small:
        return Small;
    case AppearanceSize::Medium:
        return Regular;
    case AppearanceSize::Large:
        return Large;
    case AppearanceSize::Automatic:
        break;
    }
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    double height = sizes[3];
    if ((height == OptionCode::Automatic || height == OptionCode::ImageAll) && sizes[1] < 0)
        height = sizes[1];
    return height < 0 ? ControlSizeForLength(height, -1, {}) : sizeBelow(height, {14, 18, 24});
}

void ControlBox::describe(ControlInfo& info, Rect const& bounds) const
{
    info.bounds = bounds;
    info.magnification = resolvedStyle ? GetFontMagnificationRatio(resolvedStyle->font) : 1;
    info.sizeClass = sizeClass();
    info.enabled = isEnabled();
    info.pressed = info.enabled && pressed;
    info.hover = info.enabled && !pressed && isHovered();
    info.genericRendering =
        resolvedStyle && GetCellStyleKeyword<ControlsRendering>(
                             resolvedStyle, StyleOption::ControlsRendering) == ControlsRendering::Generic;
    if (TypedColor const& background = option(ControlOption::Background).colorValue(); background.isColor())
        info.setBackground(TypedColorToRGBColor(background));
}

// Drawing.

// The margins outside of the frame show what is around.
void ControlBox::drawUnderlay(int x, int y, int position, DrawingWalk& data) const
{
    Rect frame = frameRect;
    OffsetRect(frame, x, y);
    if (frame == boundingRect(x, y))
        return IsolationBox::drawUnderlay(x, y, position, data);
    data.graphics.gsave();
    data.frames->clipToRect(frame);
    IsolationBox::drawUnderlay(x, y, position, data);
    data.graphics.grestore();
}

void ControlBox::drawSigns(int x, int y, DrawingWalk& data) const
{
    Rect frame = frameRect;
    OffsetRect(frame, x, y);
    drawControl(data.graphics, frame);
}

// Editing and writing.

bool ControlBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                         EditReport* update)
{
    return TypesetBox::replace(slot, left, right, replacement, selected, update);
}

bool ControlBox::equal(Box const& other, BoxComparison how) const
{
    if (typeNumber() != other.typeNumber() || (how.isStrict && optionValues() != other.optionValues()))
        return false;
    auto const& control = static_cast<ControlBox const&>(other);
    return std::ranges::equal(values, control.values, [](OptionValueRef const& a, OptionValueRef const& b) {
        return a && b ? a->written() == b->written() : !a && !b;
    });
}

std::vector<ExprRef> ControlBox::writtenArguments() const
{
    std::vector<ExprRef> written = {ExprRef(values[OwnValue]->written())};
    if (given[SecondValue])
        written.emplace_back(values[SecondValue]->written());
    return written;
}

ControlBox* AsControl(Box* box)
{
    return dynamic_cast<ControlBox*>(box);
}

// Ways from a cell to its controls.

ControlBox* ControlAt(Box& root, Point point)
{
    for (Box const* box = root.boxAtPoint(point); box; box = box->parent) {
        if (box->is(BoxFlag::InputField))
            return nullptr;
        auto* const control = AsControl(const_cast<Box*>(box));
        if (control && control->takesClickAt(PointInControl(*control, point)))
            return control;
    }
    return nullptr;
}

Point PointInControl(ControlBox const& control, Point point)
{
    CoordinateFrames frames;
    const Point origin = BoxComputeRootOffset(&control, frames);
    const Point inside = frames.frame().device.inverseMapFixPoint(point);
    return {inside.x - origin.x, inside.y - origin.y};
}

ControlInfo::Size ControlSizeForLength(double size, double length, std::array<int, 3> const& bounds)
{
    using enum ControlInfo::Size;
    if (size == OptionCode::ImageTiny)
        return Mini;
    if (size == OptionCode::ImageSmall)
        return Small;
    if (size == OptionCode::ImageMedium)
        return Regular;
    if (size == OptionCode::ImageLarge)
        return Large;
    if (size != OptionCode::Automatic && size != OptionCode::ImageAll)
        return sizeBelow(size, {15, 22, 32});
    return length < 0 ? Regular : sizeBelow(length, bounds);
}
