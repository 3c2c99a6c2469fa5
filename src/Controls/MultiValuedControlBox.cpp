#include "Controls/MultiValuedControlBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/SelectionInLayout.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Controls/ClippedContent.h"
#include "Controls/ControlFrame.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Editing/Syntax/LineRows.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>

MultiValuedControlBox::MultiValuedControlBox(MultiValuedControlBox const& other)
    : ControlWithContent(other), label(other.label ? other.label->clone() : nullptr),
      display(other.display ? other.display->clone() : nullptr), hasLabel(other.hasLabel), shown(other.shown)
{
    for (Entry const& entry : other.list)
        list.push_back({entry.form, entry.value, entry.box ? entry.box->clone() : nullptr});
}

// Reading and writing.

BoxSlot MultiValuedControlBox::readInto(std::unique_ptr<MultiValuedControlBox> made, BoxArguments& arguments,
                                        Arguments const& taken)
{
    made->readValues(arguments, taken);
    return made;
}

void MultiValuedControlBox::readValues(BoxArguments& arguments, Arguments const& taken)
{
    char const* const name = type().name;
    arguments.require(1);
    const ExprRef value = arguments.readExpr();
    const auto hasMore = [&] { return arguments.count() > 0 && !arguments.isAtRule(); };
    if (!hasMore() && taken.takesSingleValue)
        BoxArguments::fail(TextResource::MEMissingValues, name);

    ExprRef next = hasMore() ? arguments.readExpr() : nullptr;
    if (next && next->isList()) {
        if (next->length() < taken.leastValues)
            BoxArguments::fail(TextResource::MEMultivaluedControlValuesListShort, name, next->length());
        for (int i = 1; i <= next->length(); ++i) {
            if (next->part(i)->isRule() && !taken.takesBoxes)
                BoxArguments::fail(TextResource::MEValuesListHasRule, name);
            addEntry(next->part(i));
        }
        next = hasMore() ? arguments.readExpr() : nullptr;
    } else if (next && taken.takesSingleValue) {
        addEntry(next.get());
        next = hasMore() ? arguments.readExpr() : nullptr;
    }
    if (next && !taken.takesLabel)
        BoxArguments::fail(TextResource::MEControlTakesNoLabel, name);
    if (next)
        setLabel(next.get());
    if (taken.takesDisplay && hasMore())
        display = BoxFromExpression(arguments.readExpr().get());
    setOptionValues(arguments.readOptions());
    giveValue(OwnValue, CommandOrOption::FEFullFormNumerical, value.get());
    recomputeMarks();
}

void MultiValuedControlBox::addEntry(ExprObject const* element)
{
    if (!element->isRule()) {
        list.push_back({Entry::Plain, element, boxOfPlainValue(element)});
        return;
    }
    const auto form = element->isCallOf(Symbol::RuleDelayed) ? Entry::RuleDelayed : Entry::Rule;
    list.push_back({form, element->part(1), BoxFromExpression(element->part(2))});
}

void MultiValuedControlBox::setLabel(ExprObject const* box)
{
    label = BoxFromExpression(box);
    hasLabel = true;
}

namespace {

ExprRef expressionOf(Box const* box)
{
    return box ? ExpressionFromBox(*box) : ExprRef(MakeStringExpr(""));
}

}

ExprRef MultiValuedControlBox::entryExpression(int index) const
{
    Entry const& entry = list[std::size_t(index)];
    if (entry.form == Entry::Plain)
        return entry.value;
    const Symbol head = entry.form == Entry::RuleDelayed ? Symbol::RuleDelayed : Symbol::Rule;
    return MakeFunctionExpr(head, entry.value, expressionOf(boxOfEntry(index)));
}

ExprRef MultiValuedControlBox::labelExpression() const
{
    return hasLabel ? expressionOf(shown == Label ? child() : label.get()) : nullptr;
}

ExprRef MultiValuedControlBox::displayExpression() const
{
    return hasDisplay() ? expressionOf(shown == Display ? child() : display.get()) : nullptr;
}

std::vector<ExprRef> MultiValuedControlBox::writtenArguments() const
{
    std::vector<ExprRef> written = {ExprRef(value()->written())}, values;
    for (int i = 0; i < int(list.size()); ++i)
        values.push_back(entryExpression(i));
    // Without its list a label would be read as the values, but for togglers, whose list may not be empty.
    if (!values.empty() || (hasLabel && !is(BoxTypeNumber::TogglerBox)))
        written.push_back(MakeListExpr(std::span(values)));
    if (hasLabel)
        written.push_back(labelExpression());
    if (hasDisplay())
        written.push_back(displayExpression());
    return written;
}

bool MultiValuedControlBox::equal(Box const& other, BoxComparison how) const
{
    return ControlBox::equal(other, how) && writtenArguments() == other.writtenArguments();
}

void MultiValuedControlBox::markStylesInUse() const
{
    ControlWithContent::markStylesInUse();
    for (BoxSlot const* const slot : {&label, &display})
        if (*slot)
            MarkBoxStylesInUse(**slot);
    for (Entry const& entry : list)
        if (entry.box)
            MarkBoxStylesInUse(*entry.box);
}

// Values.

int MultiValuedControlBox::currentIndex() const
{
    ExprObject const* const present = value()->value();
    for (std::size_t i = 0; present && i < list.size(); ++i)
        if (NumbersEqualWithin(present, list[i].value.get(), 0))
            return int(i);
    return -1;
}

int MultiValuedControlBox::nextIndex(int step) const
{
    const int count = int(list.size()), index = currentIndex();
    return count == 0 || index < 0 ? 0 : ((index + step) % count + count) % count;
}

ExprRef MultiValuedControlBox::shownValue() const
{
    return list.empty() ? ExprRef(Symbol::False) : list.front().value;
}

// What shows.

Box const* MultiValuedControlBox::boxOfEntry(int index) const
{
    return index == shown ? child() : list[std::size_t(index)].box.get();
}

std::vector<BoxSlot*> MultiValuedControlBox::hiddenBoxes()
{
    std::vector<BoxSlot*> hidden;
    for (BoxSlot* const slot : {&label, &display})
        if (*slot)
            hidden.push_back(slot);
    for (Entry& entry : list)
        if (entry.box)
            hidden.push_back(&entry.box);
    return hidden;
}

BoxSlot& MultiValuedControlBox::placeOfShown()
{
    return shown == Label ? label : shown == Display ? display : list[std::size_t(shown)].box;
}

void MultiValuedControlBox::showEntry(int index)
{
    const bool hasBox = index >= 0 && (index == shown || list[std::size_t(index)].box);
    const bool takesLabel = hasLabel && (index < 0 || labelsPlainValues());
    const int wanted = hasDisplay() ? Display : hasBox ? index : takesLabel ? Label : Nothing;
    if (wanted == shown)
        return;
    if (shown != Nothing)
        placeOfShown() = std::move(slots[0]);
    shown = wanted;
    setChild(0, shown == Nothing ? MakeSpaceToken() : std::move(placeOfShown()));
    child()->set(BoxMark::NeedsFormat);
}

ImageSize MultiValuedControlBox::resolveSize(FormatLimits const& available) const
{
    constexpr NamedSizes names = {.tiny = 100, .small = 150, .medium = 300, .large = 600};
    return ResolveImageSizeOption(option(ControlOption::ImageSize), available,
                                  GetFontMagnificationRatio(resolvedStyle->font), names);
}

// A control that is as large as its largest entry stays so whatever it shows.
void MultiValuedControlBox::measureContent(ControlFrame& frame)
{
    const int before = child() ? child()->characterCount : 0;
    showEntry(currentIndex());
    if (!child())
        setChild(0, MakePlaceholder());
    KeepSelection(frame.info(), frame.offset() + characterOffsetToChild(0), before, child()->characterCount);
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, &frame.info()), frame.contentExtent());
    Rect bounds = ContentBounds(*child());
    double const* const sizes = option(ControlOption::ImageSize).doubleValues();
    const bool isWide = !hasDisplay() && sizes[1] == OptionCode::ImageAll;
    const bool isHigh = !hasDisplay() && sizes[3] == OptionCode::ImageAll;
    if (isWide || isHigh || listsEntries()) {
        const Rect all = boundsOfAll(frame);
        if (isWide)
            bounds.right = std::max(bounds.right, all.right);
        if (isHigh) {
            bounds.top = std::min(bounds.top, all.top);
            bounds.bottom = std::max(bounds.bottom, all.bottom);
        }
    }
    placeContent(frame, bounds);
}

Rect MultiValuedControlBox::boundsOfAll(ControlFrame& frame)
{
    Rect all = EmptyRect;
    FormatPass hidden(frame.info(), FormatPass::Outline{});
    hidden.handed.extent = frame.contentExtent();
    CellStyle* const style = childStyle(frame.style(), 0, &hidden);
    for (Entry& entry : list) {
        if (!entry.box)
            continue;
        entry.box->parent = this;
        entry.box->format(entry.box, style, frame.offset(), &hidden);
        LineWrapIfNeeded(entry.box, &hidden);
        entry.box->parent = this;
        all.unionWith(ContentBounds(*entry.box));
    }
    return all;
}

bool MultiValuedControlBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return DrawWithClippedContent(*this, contentPlace, x, y, position, data);
}

// Editing.

bool UndividedControlBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                                  CharacterRange& selected, EditReport* update)
{
    return ControlBox::replace(slot, left, right, replacement, selected, update);
}

BoxSlot UndividedControlBox::splitAround(BoxSlot self, int left, int right, SplitLine& line,
                                         BoxSlot replacement, int& shift, SplitOptions const&)
{
    shift = -left;
    if (left == right) {
        shift += characterCount;
        line.pushLeft(std::move(self));
    }
    return replacement;
}

// Signs.

ControlForReaders GlyphControlBox::forReaders() const
{
    return {
        .state = {.role = isRadio() ? ReadableControl::Role::RadioButton : ReadableControl::Role::CheckBox,
                  .isOn = state() == 1}};
}

void GlyphControlBox::measureContent(ControlFrame&)
{
    const Point size = glyphSize();
    setMetrics(size.x, 0, size.y);
}

FloatPoint GlyphControlBox::linePosition() const
{
    const auto [position, reference] = option(ControlOption::BaselinePosition).doublePairValue();
    if (int(position) != BaselinePosition::Automatic)
        return {position,
                int(reference) == BaselinePosition::Automatic ? double(BaselinePosition::Ex) : reference};
    const bool isUsual =
        int(reference) == BaselinePosition::Baseline || int(reference) == BaselinePosition::Automatic;
    return {double(BaselinePosition::Center), isUsual ? double(BaselinePosition::Center) : reference};
}

Point GlyphControlBox::glyphSize() const
{
    CheckboxInfo info;
    describe(info, EmptyRect);
    info.radio = isRadio();
    return ControlMeasures().controlSize(info);
}

void GlyphControlBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    CheckboxInfo info;
    describe(info, frame);
    info.radio = isRadio();
    info.value = state();
    graphics.drawControl(info);
}
