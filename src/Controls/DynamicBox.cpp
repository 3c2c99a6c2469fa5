#include "Controls/DynamicBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/SelectionInLayout.h"
#include "Boxes/Wrappers/TransparentBox.h"
#include "Controls/DynamicModuleBox.h"
#include "Controls/InputFieldBox.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Time1900.h"
#include "Graphics/SettingsByHand.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/KeywordTypes.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

namespace {

bool areValuesMissing = false;

constexpr char const* ContextNames[] = {"UnevaluatedDynamicBox", "UnevaluatedDynamicBoxIn2DGraphics",
                                        "UnevaluatedDynamicBoxIn3DGraphics",
                                        "UnevaluatedDynamicBoxInRootGraphicsContext"};

ExprRef placeholderFor(EvaluationContext& context, BoxContext place, char const* reason)
{
    const std::size_t kind = std::size_t(place) < std::size(ContextNames) ? std::size_t(place) : 0;
    const ExprRef resource = MakeFunctionExpr("FEPrivate`FrontEndResource", MakeStringExpr("FEExpressions"),
                                              MakeStringExpr(ContextNames[kind]));
    OptionEvaluation settings;
    settings.kernelAllowed = false;
    return EvaluateForOption(
        context,
        MakeFunctionExpr(resource, MakeStringExpr("UnevaluatedDynamicDisplayString"), MakeStringExpr(reason))
            .get(),
        settings);
}

std::vector<ControlBox*> controlsIn(Box& content)
{
    std::vector<ControlBox*> controls;
    FindInTree(&content, [&](Box& box) {
        if (ControlBox* const control = AsControl(&box))
            controls.push_back(control);
        return false;
    });
    return controls;
}

// Keys stay with the control that they operate: the new content has it, too, as many controls from its start
// or from its end. `selected` was in the content before. Both contents begin at that character.
void keepSelectedControl(SelectionSegments& segments, SelectionSegment selected, Box& before, Box& now,
                         int start)
{
    const auto rangeOf = [=](ControlBox const& control, Box const& content) {
        const int left = start + control.characterOffsetInAncestor(&content);
        return SelectionSegment{left, left + control.characterCount};
    };
    const auto holdsSelection = [&](ControlBox const* control) {
        const auto [left, right] = rangeOf(*control, before);
        return selected.length() == 0 ? left < selected.left && selected.left < right
                                      : left <= selected.left && selected.right <= right;
    };
    const std::vector<ControlBox*> old = controlsIn(before), present = controlsIn(now);
    // The innermost one stands last.
    const auto found = std::find_if(old.rbegin(), old.rend(), holdsSelection);
    if (found == old.rend())
        return;
    const auto fromStart = std::size_t(old.rend() - found) - 1, fromEnd = std::size_t(found - old.rbegin());
    for (const std::size_t place : {fromStart, present.size() - 1 - fromEnd}) {
        if (place >= present.size() || present[place]->typeNumber() != (*found)->typeNumber())
            continue;
        const SelectionSegment from = rangeOf(**found, before), to = rangeOf(*present[place], now);
        // What is within the old one is within the new one, also where that holds less.
        const int firstWithin = to.left + present[place]->type().charactersBefore;
        const auto follow = [&](int end) {
            return end == from.left ? to.left : std::max(to.right - (from.right - end), firstWithin);
        };
        return segments.set(follow(selected.left), follow(selected.right));
    }
}

}

DynamicBox::DynamicBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{}

DynamicBox::DynamicBox(DynamicBox const& other)
    : ConcreteBox(other), isPlaceholderShown(other.isPlaceholderShown), shown(other.shown),
      isEvaluated(other.isEvaluated), isOverdue(other.isOverdue)
{}

DynamicBox::~DynamicBox()
{
    if (atEnd)
        GetEvaluationServices().evaluateLater(kernelOfValues(), atEnd.get());
}

// The content comes with the value.
BoxSlot DynamicBox::create(std::span<BoxSlot>, BoxOptionsRef optionValues)
{
    const auto type = BoxTypeNumber(optionValues->shared()->typeNumber);
    BoxSlot box = std::make_unique<DynamicBox>(type, std::move(optionValues));
    box->setChild(0, MakePlaceholder());
    box->recomputeMarks();
    return box;
}

BoxSlot DynamicBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    const ExprRef expression = arguments.readExpr();
    const ExprRef function = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    BoxOptionsRef options = arguments.readOptions();
    if (function)
        options = options->withArgument(function.get());
    BoxSlot box = create({}, std::move(options));
    static_cast<DynamicBox&>(*box).giveValue(OwnValue, CommandOrOption::FEFullFormPreserveDynamics,
                                             MakeFunctionExpr(Symbol::Dynamic, expression).get());
    return box;
}

bool DynamicBox::isGiven(Option::Place which) const
{
    return optionValues()->hasOption(type().firstOption + int(which));
}

// Values.

void DynamicBox::refresh(FormatPass const& info)
{
    if (!DynamicUpdatingOn(resolvedStyle))
        return;
    EvaluationContext context(info.place.at(*this));
    noteKernel(context);
    initialization.run(context, option(Option::Initialization).value());
    refreshValues(context);
    planLastAction(context);
}

// The kernel that knows the box's values is told when it goes.
void DynamicBox::planLastAction(EvaluationContext& context)
{
    ExprObject const* const code = option(Option::Deinitialization).value();
    EvaluationData data(&context);
    if (!IsGivenCode(code) || atEnd || GetEvaluationServices().isCopy(context.notebook()) ||
        !GetFrontEndServices().mayRun(data, code))
        return;
    DynamicModuleBox* const module = InnermostModuleAround(this);
    atEnd = MakeFunctionExpr("CompoundExpression", module ? module->toKernelSymbols(code) : ExprRef(code),
                             Symbol::Null);
}

char const* DynamicBox::evaluator() const
{
    char const* const name = option(Option::Evaluator).textValue();
    const std::string_view text = name ? name : "Automatic";
    return text == "Automatic" || text == "Inherited" ? nullptr : name;
}

ExprRef DynamicBox::refreshed(ExprRef expression) const
{
    if (!isGiven(Option::TrackedSymbols) && !isGiven(Option::UpdateInterval))
        return expression;
    DynamicModuleBox* const module = InnermostModuleAround(this);
    const ExprRef symbols = option(Option::TrackedSymbols).written();
    return MakeFunctionExpr("Refresh", std::move(expression),
                            MakeFunctionExpr(Symbol::RuleDelayed, Symbol::TrackedSymbols,
                                             module ? module->toKernelSymbols(symbols) : symbols),
                            MakeFunctionExpr(Symbol::RuleDelayed, Symbol::UpdateInterval,
                                             ExprRef(option(Option::UpdateInterval).written())));
}

// Whether the layout waits for the kernel's answer; else it comes when the kernel has time. Automatic waits
// while the user operates a control, and where nothing shows yet that could stay meanwhile.
bool DynamicBox::isAwaited() const
{
    const auto setting = option(Option::SynchronousUpdating).keywordValue<SynchronousUpdating>();
    if (setting == SynchronousUpdating::False)
        return false;
    if (setting == SynchronousUpdating::True || ControlActiveState())
        return true;
    return isAwaitedFirst();
}

bool DynamicBox::isAwaitedFirst() const
{
    const auto setting = option(Option::SynchronousUpdating).keywordValue<SynchronousUpdating>();
    return setting == SynchronousUpdating::Automatic && !isEvaluated && !isGiven(Option::ImageSizeCache);
}

// The whole expression is to be evaluated, with or without a Dynamic around it.
void DynamicBox::refreshValues(EvaluationContext& context)
{
    OptionValue const& own = *value();
    // Of a copy nobody knows yet who has to tell it of changes.
    const bool isKnown = has(BoxMark::HasObjectNumber) || GetEvaluationServices().isCopy(context.notebook());
    if (isAskedInBackground)
        return;
    if (isEvaluated && (own.isSettled() || (!own.isStale() && isKnown)))
        return;
    context.valueNumber = OwnValue;
    bool isConstant = true;
    constexpr int synchronous = 1, inBackground = 2;
    const ExprRef answer = EvaluateForOption(
        context, own.written(), {.updateMode = isAwaited() ? synchronous : inBackground}, &isConstant);
    const bool isOnItsWay = answer == own.written() && !isConstant;
    isAskedOfKernel |= isOnItsWay;
    if (answer == Symbol::Aborted)
        isOverdue = isAskedInBackground = true;
    // An assignment that comes back was refused, and may be allowed later.
    if (isOnItsWay || answer == Symbol::Aborted || (answer && answer->isCallOf(Symbol::Set)))
        return;
    storeAnswer(OwnValue, answer.get(), isConstant || isEvaluatedOnce());
    if (!std::exchange(isEvaluated, true))
        NoteFirstValueShown();
    isOverdue = false;
}

// Inside of another one it comes anew with that one's value.
bool DynamicBox::isEvaluatedOnce() const
{
    return option(Option::SingleEvaluation).boolValue() && parent &&
           !parent->findAncestorOfType(BoxTypeNumber::DynamicBox, CrossCells::Yes);
}

void DynamicBox::markStale(ObjectValueNumber valueNumber)
{
    isAskedInBackground &= valueNumber != OwnValue && valueNumber != AllObjectValues;
    ControlBox::markStale(valueNumber);
}

void DynamicBox::takeAnswer(ObjectValueNumber valueNumber, ExprObject const* answer, bool isSettled)
{
    ControlBox::takeAnswer(valueNumber, answer, isSettled || isEvaluatedOnce());
    isEvaluated = true;
    isOverdue = isAskedInBackground = false;
}

// The boxes around it are dynamic too, each with what the one outside shows.
bool DynamicBox::isNestedTooDeep() const
{
    const int limit = option(Option::RecursionLimit).intValue();
    if (limit == int(InfiniteCount::Infinity))
        return false;
    // Whole numbers are kept in sixteenths.
    int depth = 0;
    for (Box const* box = parent; box; box = box->parent)
        depth += box->is(BoxFlag::Dynamic);
    return depth > limit / FixCoordsPerPoint;
}

ExprRef DynamicBox::displayed(FormatPass const& info)
{
    const bool isTooDeep = isNestedTooDeep();
    isPlaceholderShown = false;
    if (!isTooDeep && isEvaluated && value()->value())
        return value()->value();
    if (!isTooDeep && isGiven(Option::CachedValue))
        return option(Option::CachedValue).value();
    isPlaceholderShown = !isTooDeep;
    EvaluationContext context(info.place.at(*this));
    return placeholderFor(context, info.targetContext,
                          isTooDeep ? "UnevaluatedDynamicReasonRecursionLimitExceeded"
                                    : "UnevaluatedDynamicReasonEvaluationDisabled");
}

// Whoever types there is not interrupted: what he has typed would be gone.
bool DynamicBox::isTypedInto() const
{
    return FindInTree(const_cast<Box*>(child()), [](Box& box) {
        return box.is(BoxFlag::InputField) && static_cast<InputFieldBox&>(box).isEdited();
    });
}

void DynamicBox::show(ExprRef const& boxes, FormatPass& info)
{
    const bool isFirstAnswer = isEvaluated && !std::exchange(showsAnswer, isEvaluated);
    if (boxes == shown || isTypedInto())
        return;
    // The first answer may come from a kernel that does not know yet what the saved value was made of.
    hasNews |= isEvaluated && !isPlaceholderShown && (!isFirstAnswer || !isGiven(Option::CachedValue));
    // What is no box leaves the content as it was.
    if (BoxSlot content = BoxFromExpression(boxes.get(), info.targetContext)) {
        SettingsByHand settings;
        settings.gather(*child());
        settings.giveTo(*content);
        InputFieldBox::passTypingOn(*child(), *content);
        info.replacedBoxes.push_back(std::move(slots[0]));
        setChild(0, std::move(content));
    }
    shown = boxes;
}

void DynamicBox::update(FormatPass& info)
{
    refresh(info);
    show(displayed(info), info);
}

// Layout.

void DynamicBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    Box* const before = child(); // the layout keeps what it replaces
    const int start = offset + characterOffsetToChild(0);
    SelectionSegments* const selected = info->selection ? &info->selection->segments : nullptr;
    const SelectionSegment range =
        selected && selected->segmentCount() == 1 ? selected->all().front() : SelectionSegment();
    update(*info);
    KeepSelection(*info, start, before->characterCount, child()->characterCount);
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, info));
    if (child() != before && start <= range.left && range.right <= start + before->characterCount)
        keepSelectedControl(*selected, range, *before, *child(), start);
    recomputeMarks();
    takeExtent();
    keepExtent(*info);
}

CellStyle* DynamicBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    style =
        StyleWithPermission(style, StyleOption::Editable, option(Option::Editable).keywordValue<Decision>());
    style = StyleWithPermission(style, StyleOption::Selectable,
                                option(Option::Selectable).keywordValue<Decision>());
    return StyleOnGround(style, ControlBox::option(ControlOption::Background).colorValue());
}

// What is not known yet takes the room that it had when it was saved: {width, {descent, ascent}}, {width,
// height} or the sides of a rectangle.
void DynamicBox::takeExtent()
{
    // In whole points, so that digits which change move nothing around them.
    setMetrics(child()->width, CeilToPoint(child()->ascent), CeilToPoint(child()->descent));
    if (!isPlaceholderShown || !isGiven(Option::ImageSizeCache))
        return;
    double const* const sizes = option(Option::ImageSizeCache).doubleValues();
    ExprObject const* const written = option(Option::ImageSizeCache).written();
    const auto isKnown = [](double size) { return size != OptionCode::Automatic; };
    const auto length = [](double points) { return RoundedLength(points * FixCoordsPerPoint); };
    const bool isRectangle = written->isListOf(2) && written->part(1)->isList();
    if (isKnown(sizes[1]))
        width = length(isRectangle ? sizes[1] - sizes[0] : sizes[1]);
    if (!isKnown(sizes[3]))
        return;
    if (written->isListOf(2) && written->part(2)->isList() && !isRectangle) {
        descent = length(sizes[2]);
        ascent = length(sizes[3]);
        return;
    }
    const FixCoord height = length(isRectangle ? sizes[2] - sizes[3] : sizes[3]);
    ascent = height / 2;
    descent = height - ascent;
}

// With a ShrinkingDelay it stays as large as it was for so many seconds.
void DynamicBox::keepExtent(FormatPass const& info)
{
    const double delay = option(Option::ShrinkingDelay).doubleValue();
    if (delay == 0)
        return;
    if (!history)
        history = std::make_unique<ExtentHistory>();
    const double now = GetSteadyTime1900();
    Rect extent = boundingRect();
    if (history->widen(extent, delay, now)) {
        constexpr double little = 0.1;
        constexpr ObjectValueNumber extentAlone = 4;
        EvaluationContext context(info.place.at(*this));
        context.valueNumber = extentAlone;
        GetEvaluationServices().addUpdateRequest(context, {now + delay + little});
    }
    setMetrics(extent.right, -extent.top, extent.bottom);
}

// Drawing.

bool DynamicBox::draw(int x, int y, int position, DrawingWalk& data)
{
    const bool isHidden = resolvedStyle && !GetCellStyleBool(resolvedStyle, StyleOption::ShowContents);
    if (!(isPlaceholderShown || isOverdue) || isHidden)
        return Box::draw(x, y, position, data);
    areValuesMissing |= !data.graphics.hasPixels();
    drawUnderlay(x, y, position, data);
    constexpr RGBColor gray{0x7FFF, 0x7FFF, 0x7FFF};
    data.graphics.setForeground(gray);
    data.graphics.paintRect(boundingRect(x, y));
    drawOverlay(x, y, position, data);
    return false;
}

bool AreValuesMissingInDocuments()
{
    return areValuesMissing;
}

void DynamicBox::drawUnderlay(int x, int y, int position, DrawingWalk& data) const
{
    Box::drawUnderlay(x, y, position, data);
}

// Writing.

void DynamicBox::setOption(Option::Place which, ExprObject const* newValue)
{
    std::unique_ptr<BoxOptions> changed = optionValues()->clone();
    const CommandOrOption command = type().firstOption + int(which);
    if (newValue) {
        changed->setOptionFromExpr(command, newValue);
    } else {
        changed->slot(command) = OptionValueRef(DefaultOptionsOf(typeNumber())->option(command));
        changed->setPresent(command, false);
    }
    setOptionValues(BoxOptions::intern(std::move(changed)));
}

// Who opens the document sees what was there, before anything is evaluated.
void DynamicBox::keepShownValue()
{
    if (!resolvedStyle)
        return;
    if (isOverdue || !GetCellStyleBool(resolvedStyle, StyleOption::MaintainDynamicCaches)) {
        if (isGiven(Option::CachedValue))
            setOption(Option::CachedValue, nullptr);
        return;
    }
    if (isPlaceholderShown || isNestedTooDeep() || !shown || shown == Symbol::Null)
        return;
    if (shown != option(Option::CachedValue).written())
        setOption(Option::CachedValue, shown.get());
    const ExprRef size = MakeListExpr(MakeRealExpr(FixCoordToPoints(width)),
                                      MakeListExpr({FixCoordToPoints(descent), FixCoordToPoints(ascent)}));
    if (size != option(Option::ImageSizeCache).written())
        setOption(Option::ImageSizeCache, size.get());
}

void DynamicBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const_cast<DynamicBox*>(this)->keepShownValue(); // no change of the document
    ConcreteBox::writeUnnumberedToLink(link, info);
}

bool DynamicBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (info.isExpression())
        const_cast<DynamicBox*>(this)->keepShownValue();
    return ConcreteBox::writeToTextStream(stream, info);
}

std::vector<ExprRef> DynamicBox::writtenArguments() const
{
    std::vector<ExprRef> written = {value()->written()->part(1)};
    if (isGiven(Option::UpdateFunction))
        written.emplace_back(option(Option::UpdateFunction).written());
    return written;
}
