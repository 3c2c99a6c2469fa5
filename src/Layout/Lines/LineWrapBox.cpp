#include "Layout/Lines/LineWrapBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/LayoutMoment.h"
#include "Drawing/Fonts/LineHeights.h"
#include "Foundation/Assertions.h"
#include "Foundation/Temporarily.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Lines/LineFinder.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

constexpr int AllCharacters = std::numeric_limits<int>::max();

// From here on what was laid out before is known.
void forgetNews(Box& box)
{
    if (!box.has(BoxMark::IsNew))
        return;
    box.set(BoxMark::IsNew, false);
    for (BoxSlot& child : box.children())
        if (child)
            forgetNews(*child);
}

bool isContentOfCell(Box const& box)
{
    return box.parent && box.parent->is(BoxTypeNumber::BoxDataBox) && !box.parent->parent;
}

// What a formula holds is laid out once more when it comes to stand along the line. Lines deep in such
// formulas, in grids of grids, hold none, or each level would double the time.
bool mayHoldLinearForms(Box const& lines)
{
    constexpr int mostAround = 3;
    int around = 0;
    for (Box const* box = lines.parent; box && around <= mostAround; box = box->parent)
        around += box->hasLinearForm();
    return around <= mostAround;
}

}

BoxSlot LineWrapBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    if (children.front()->is(BoxTypeNumber::LineWrapBox))
        return std::move(children.front());
    auto wrapper = std::make_unique<LineWrapBox>(BoxTypeNumber::LineWrapBox, std::move(optionValues));
    wrapper->setChild(0, std::move(children.front()));
    wrapper->recomputeMarks();
    return wrapper;
}

void LineWrapBox::discardLines()
{
    breaks.clear();
    breakWidth = -1;
}

void LineWrapBox::standOn(std::vector<BrokenLine> lines)
{
    breaks = std::move(lines);
    breakStyle = nullptr;
    takeLinesExtent();
}

void LineWrapBox::recomputeMarks()
{
    PassThroughBox::recomputeMarks();
    set(BoxMark::HoldsLineBreak, false);
}

void LineWrapBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    const FormatLimits extent = info->handed.extent;
    const FixCoord limit = extent.breaksLines ? extent.width : UnboundedWidth;
    const bool isAnew = limit != breakWidth || style != inheritedStyle;
    if (isAnew)
        discardLines();
    FormatFrame frame(slot, style, offset, info);
    if (frame.isDone())
        return;
    if (frame.needsFormat()) {
        alignsToContent = info->inGrid;
        const KeptLinearForms none(false);
        formatContent(frame);
    }
    if (IsLeftToNextPass(*this))
        return;
    // Formulas that stand along the line may hold others that are still too wide.
    const KeptLinearForms kept(true);
    for (int level = 0; level < FormatDepthLimit && !findLines(limit); ++level)
        formatContent(frame);
}

void LineWrapBox::formatContent(FormatFrame& frame)
{
    FormatPass& info = frame.info();
    const Temporarily inGrid(info.inGrid, info.inGrid && !isContentOfCell(*this));
    info.handed.code.inSyntaxError = BoxIsSingleOperatorCharacter(child());
    frame.formatChild(0);
    recomputeMarks();
}

// A style box around the whole content styles its lines too.
CellStyle* LineWrapBox::lineStyle() const
{
    return child()->is(BoxTypeNumber::StyleBox) && child()->resolvedStyle ? child()->resolvedStyle
                                                                          : resolvedStyle;
}

// False when formulas have taken another form, so that the content must be laid out again.
bool LineWrapBox::findLines(FixCoord limit)
{
    CellStyle* const style = lineStyle();
    const bool isKnown = limit == breakWidth && style == breakStyle && !breaks.empty();
    if (isKnown && !child()->has(BoxMark::IsNew) && knownBefore == AllCharacters)
        return true;
    const LineSettings settings = LineSettingsOf(*child(), style, limit);
    if (hasLinearForms) {
        const LinearForms forms = FindLinearForms(*child(), settings);
        hasLinearForms = forms.areThere;
        if (changeForms(forms.fitting))
            return false;
    }
    const KnownLines known = isKnown ? KnownLines{breaks, knownBefore, knownBehind} : KnownLines();
    FoundLines found = FindLines(*child(), settings, known);
    breaks = std::move(found.lines);
    breakWidth = limit;
    breakStyle = style;
    knownBefore = knownBehind = AllCharacters;
    const bool isFinal = !changeForms(found.wideFormulas);
    if (isFinal)
        forgetNews(*child());
    else
        hasLinearForms = true;
    placeLines(settings);
    return isFinal;
}

// Answers whether there were any.
bool LineWrapBox::changeForms(std::span<Box const* const> formulas)
{
    if (formulas.empty() || !mayHoldLinearForms(*this))
        return false;
    for (Box const* const formula : formulas)
        LinearFormBox::changeForm(*formula, this);
    return true;
}

// One below the other, each as far to the right as the style says.
void LineWrapBox::placeLines(LineSettings const& settings)
{
    CellStyle* const style = lineStyle();
    alignLines(GetCellStyleDouble(style, StyleOption::TextAlignment));
    const bool usesWholePoints = style->font->hasIntegerLineHeights;
    const auto halfSpacing = [style](BrokenLine const& line) {
        return LineSpacingForHeight(style, line.bottom - line.top) / 2;
    };
    breaks.front().advance = 0;
    for (std::size_t i = 1; i < breaks.size(); ++i) {
        BrokenLine const& before = breaks[i - 1];
        BrokenLine& line = breaks[i];
        line.advance = std::max(settings.ascent, -line.top) + std::max(settings.descent, before.bottom) +
                       halfSpacing(before) + halfSpacing(line);
        if (usesWholePoints)
            line.advance = CeilToPoint(line.advance);
    }
    takeLinesExtent();
}

void LineWrapBox::takeLinesExtent()
{
    FixCoord height = 0;
    width = breaks.front().right;
    for (BrokenLine const& line : breaks) {
        height += line.advance;
        width = std::max(width, line.right);
    }
    ascent = -breaks.front().top;
    descent = height + breaks.back().bottom;
    if (breaks.size() == 1) {
        ascent = child()->ascent;
        descent = child()->descent;
    }
}

// -1 is left and 1 right. 2 aligns a character of each line. 3 and 4 begin paragraphs on the left, and end
// them on the right.
void LineWrapBox::alignLines(double alignment)
{
    constexpr double left = -1, byCharacter = 2, spread = 3, spreadFromMiddle = 4;
    if (alignment == left)
        return;
    if (alignment == byCharacter) {
        const FixCoord farthest = std::ranges::max_element(breaks, {}, &BrokenLine::alignmentX)->alignmentX;
        for (BrokenLine& line : breaks) {
            const FixCoord shift = line.alignmentX > 0 ? farthest - line.alignmentX - line.left : farthest;
            line.left += shift;
            line.right += shift;
        }
        return;
    }

    FixCoord room = breakWidth;
    if (alignsToContent || room == UnboundedWidth)
        room = std::ranges::max_element(breaks, {}, &BrokenLine::right)->right;
    const bool usesWholePoints = lineStyle()->font->hasIntegerLineHeights;
    bool beginsParagraph = true;
    for (std::size_t i = 0; i < breaks.size(); ++i) {
        BrokenLine& line = breaks[i];
        const bool goesOn = i + 1 < breaks.size() && !line.endsInLineBreak;
        double place = std::clamp(alignment, -1.0, 1.0);
        if (alignment == spread || alignment == spreadFromMiddle) {
            if (beginsParagraph)
                place = alignment == spread || goesOn ? -1 : 0;
            else
                place = goesOn ? 0 : 1;
        }
        const FixCoord extent = line.right - line.left;
        line.left = FixCoord((room - extent) * (place + 1) / 2);
        if (usesWholePoints)
            line.left = FloorToPoint(line.left + FixCoordsPerPoint / 2);
        line.right = line.left + extent;
        beginsParagraph = line.endsInLineBreak;
    }
}

bool LineWrapBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    if (!CheckThat(!breaks.empty()))
        return false;
    if (!data.concerns(position, position + characterCount))
        return false;
    const FixCoord edge = breakWidth == UnboundedWidth ? width : breakWidth;
    const Temporarily ownLines(data.line, LineCursor(breaks, position, {x, y}, edge));
    return data.visit(*child(), x + breaks.front().left, y, position);
}

// Writing: there is nothing to write of it.

void LineWrapBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    child()->writeToLink(link, info);
}

bool LineWrapBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return child()->writeToTextStream(stream, info);
}

// Around other boxes.

namespace {

// A box that lines can end in, or that shows content of which nobody knows how wide it becomes.
bool isBreakable(Box const& box)
{
    Box const* const content = StripPassThroughBoxes(&box);
    constexpr int quotesAndOneMore = 3;
    const bool hidesQuotes = content->is(BoxTypeNumber::TextBox) && content->resolvedStyle &&
                             !GetCellStyleBool(content->resolvedStyle, StyleOption::ShowStringCharacters);
    if ((hidesQuotes && box.characterCount <= quotesAndOneMore) ||
        (box.is(BoxTypeNumber::BasicBox) && box.characterCount < 2))
        return false;
    return box.hasLinearForm() || !box.is(BoxFlag::StructureUnit) || box.is(BoxFlag::Dynamic);
}

bool mustBreak(Box const& box, FixCoord width)
{
    return box.is(BoxFlag::Dynamic) ||
           (isBreakable(box) && (box.has(BoxMark::HoldsLineBreak) || box.width >= width));
}

}

void LineWrapIfNeeded(BoxSlot& slot, FormatPass* info)
{
    const bool isOneCharacter = slot && slot->is(BoxTypeNumber::BasicBox) && slot->characterCount < 2;
    if (!slot || isOneCharacter || slot->is(BoxTypeNumber::BoxDataBox))
        return;
    if (slot->is(BoxTypeNumber::ItemBox) && slot->child(0)) {
        Box const* const before = slot->child(0);
        LineWrapIfNeeded(slot->children()[0], info);
        if (slot->child(0) == before)
            return;
        slot->recomputeMarks();
        slot->set(BoxMark::NeedsFormat);
        if (info && slot->inheritedStyle)
            slot->format(slot, slot->inheritedStyle, 0, info);
        return;
    }
    const FixCoord width =
        info && info->handed.extent.breaksLines ? info->handed.extent.width : UnboundedWidth;
    if (slot->is(BoxTypeNumber::LineWrapBox)) {
        if (!mustBreak(*slot->child(0), width))
            UnwrapLines(slot);
        return;
    }
    if (!mustBreak(*slot, width))
        return;
    CellStyle* const style = slot->inheritedStyle;
    Box* const parent = slot->parent;
    BoxSlot content[] = {std::move(slot)};
    slot = LineWrapBox::create(content, {});
    slot->parent = parent;
    if (style && info)
        slot->format(slot, style, 0, info);
}

void UnwrapLines(BoxSlot& slot)
{
    if (!slot->is(BoxTypeNumber::LineWrapBox))
        return;
    BoxSlot content = std::move(slot->children()[0]);
    content->parent = slot->parent;
    slot = std::move(content);
}

namespace {

LineWrapBox const* linesIn(Box const& box)
{
    Box const* const content = box.is(BoxTypeNumber::BoxDataBox) ? box.child(0) : &box;
    return content && content->is(BoxTypeNumber::LineWrapBox) ? static_cast<LineWrapBox const*>(content)
                                                              : nullptr;
}

}

std::span<BrokenLine const> LinesIn(Box const& box)
{
    LineWrapBox const* const wrapper = linesIn(box);
    return wrapper ? wrapper->lines() : std::span<BrokenLine const>();
}

bool StandsOnLinesOfText(Box const& box)
{
    LineWrapBox const* const wrapper = linesIn(box);
    return wrapper && wrapper->standsOnLinesOfText();
}

std::vector<FixCoord> GetLineBreakPositions(Box const& box, FixCoord top)
{
    std::vector<FixCoord> positions = {top};
    const std::span<BrokenLine const> lines = LinesIn(box);
    if (lines.empty())
        return positions;
    const bool usesWholePoints = linesIn(box)->resolvedStyle->font->hasIntegerLineHeights;
    FixCoord baseline = top - lines.front().top;
    for (std::size_t i = 1; i < lines.size(); ++i) {
        const FixCoord above = baseline + lines[i - 1].bottom;
        baseline += lines[i].advance;
        const FixCoord middle = (above + baseline + lines[i].top) / 2;
        positions.push_back(usesWholePoints ? FloorToPoint(middle) : middle);
    }
    return positions;
}

void DiscardLineBreaks(Box& box)
{
    if (LineWrapBox const* const wrapper = linesIn(box))
        const_cast<LineWrapBox*>(wrapper)->discardLines();
}
