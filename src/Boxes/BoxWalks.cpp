#include "Boxes/BoxWalks.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatPass.h"
#include "Foundation/Assertions.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"

#include <algorithm>

namespace {

constexpr Unicode EndCharacter = 0xFFFF;

bool showsContents(Box const& box)
{
    return box.resolvedStyle && GetCellStyleBool(box.resolvedStyle, StyleOption::ShowContents);
}

DebuggerState debuggerStateOf(Box const& box, DrawingWalk const& data)
{
    return box.has(BoxMark::HasObjectNumber) ? GetEvaluationServices().debuggerState(data.place.at(box))
                                             : DebuggerState();
}

void drawAnnotations(Box const& box, int x, int y, int position, AnnotationPart part, DrawingWalk& data)
{
    const auto draw = [&](BoxAnnotation annotation) {
        DrawBoxAnnotation(box, position, x, y, annotation, part, data);
    };
    const DebuggerState debugger = debuggerStateOf(box, data);
    if (debugger.isBreakpoint)
        draw(BoxAnnotation::Breakpoint);
    if (debugger.isEvaluatorPosition)
        draw(BoxAnnotation::EvaluatorPosition);
    else if (debugger.isOnStack)
        draw(BoxAnnotation::StackPosition);
    if (box.hasErrors() || (box.isGraphicsRoot() && box.has(BoxMark::HoldsErrors)))
        draw(BoxAnnotation::FormattingError);
}

}

bool Box::traverseChildPositions(int position, PositionWalk& data)
{
    position += type().charactersBefore;
    for (BoxSlot& child : children()) {
        if (!child)
            continue;
        const int end = position + child->characterCount;
        if ((!data.segments || data.segments->intersects(position, end)) && data.visit(*child, position))
            return true;
        position = end + type().charactersBetween;
    }
    return false;
}

bool Box::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    position += type().charactersBefore;
    const LineCursor firstLine = data.line;
    const std::span<BoxSlot> slots = children();
    for (std::size_t i = 0; i < slots.size(); ++i) {
        Box* const child = slots[i].get();
        if (!child)
            continue;
        const int end = position + child->characterCount;
        data.line.advanceTo(position, x, y);
        if (data.concerns(position, end)) {
            const Point place = pointOffsetToChild(int(i));
            if (data.visit(*child, x + place.x, y + place.y, position))
                return true;
        }
        position = end + type().charactersBetween;
    }
    data.line = firstLine;
    return false;
}

bool Box::find(int position, bool isForward, FindPredicate const& predicate) const
{
    const std::span<BoxSlot const> slots = children();
    if (slots.empty()) {
        if (characterCount != 1 && !is(BoxFlag::Nary))
            AssertionFailed("missing find() for leaf box");
        return false;
    }
    BoxType const& row = type();
    const auto passStructure = [&](int characters) {
        if (characters == 0)
            return false;
        if (predicate(StructureToken(), position, isForward))
            return true;
        position += isForward ? characters : -characters;
        return false;
    };
    if (passStructure(isForward ? row.charactersBefore : row.charactersAfter))
        return true;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (i > 0 && passStructure(row.charactersBetween))
            return true;
        Box const* const child = slots[isForward ? i : slots.size() - 1 - i].get();
        if (!child)
            continue;
        if (predicate(*child, position, isForward))
            return true;
        position += isForward ? child->characterCount : -child->characterCount;
    }
    return passStructure(isForward ? row.charactersAfter : row.charactersBefore);
}

bool Box::draw(int x, int y, int position, DrawingWalk& data)
{
    const bool isDecorated = showsContents(*this);
    if (isDecorated) {
        drawUnderlay(x, y, position, data);
        drawSigns(x, y, data);
    }
    const bool isStopped = traverseChildren(x, y, position, data);
    if (isDecorated)
        drawOverlay(x, y, position, data);
    return isStopped;
}

void Box::drawUnderlay(int x, int y, int position, DrawingWalk& data) const
{
    const DebuggerState debugger = debuggerStateOf(*this, data);
    const bool isHighlighted = debugger.highlight && !debugger.isBreakpoint && !debugger.isOnStack &&
                               !debugger.isEvaluatorPosition &&
                               CellStyleSetsOption(debugger.highlight, CommandOrOption::Background);
    if (isHighlighted || (has(BoxMark::DrawsBackground) && showsContents(*this)))
        DrawBoxOrnament(*this, position, x, y, BoxOrnament::Background, data);
    DrawBoxAnnotationFills(*this, x, y, position, data);
}

void Box::drawOverlay(int x, int y, int position, DrawingWalk& data) const
{
    drawAnnotations(*this, x, y, position, AnnotationPart::Outline, data);
}

void DrawBoxAnnotationFills(Box const& box, int x, int y, int position, DrawingWalk& data)
{
    drawAnnotations(box, x, y, position, AnnotationPart::Fill, data);
}

Rect const* PlaceWalk::knownClip() const
{
    return !frames || frames->keepsPlaces() ? clip : nullptr;
}

std::optional<Rect> PlaceWalk::reachIn(Box const& box) const
{
    if (!knownClip() || box.has(BoxMark::Overhangs))
        return std::nullopt;
    // Smoothed glyphs reach a pixel beyond their boxes.
    Rect reach = *clip;
    InsetRect(reach, -FixCoordsPerPoint, -FixCoordsPerPoint);
    return reach;
}

void DrawBox(Graphics& graphics, Box& box, FixCoord x, FixCoord y, Place const& place, Rect const& clip)
{
    if (!CheckThat(box.resolvedStyle != nullptr)) {
        BoxSlot* const slot = box.slot();
        if (!slot)
            return;
        FormatBox(*slot, GetBaseCellStyle());
        return DrawBox(graphics, **slot, x, y, place, clip);
    }
    CoordinateFrames frames;
    frames.captureGraphicsTransform(graphics);
    DrawingWalk data(graphics, place, frames, clip);
    data.visit(box, x, y, 0);
}

bool Box::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position);
    const int end = position + characterCount;
    position += type().charactersBefore;
    int gap = 0;
    for (BoxSlot& child : children()) {
        if (!child)
            continue;
        data.padTo(position, structureCharacter(gap++));
        if (data.visit(*child, position))
            return true;
        position += child->characterCount + type().charactersBetween;
    }
    data.padTo(end, structureCharacter(gap));
    return false;
}

bool Box::flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data)
{
    return flatten(position, data);
}

Unicode Box::structureCharacter(int) const
{
    return StructureCharacter;
}

void FlatteningWalk::padTo(int position, Unicode character)
{
    if (position > int(text.size()))
        text.resize(std::size_t(position), character);
}

std::u16string FlattenTree(Box const* box)
{
    if (!box)
        return {};
    FlatteningWalk data;
    data.text.reserve(std::size_t(box->characterCount) + 1);
    const_cast<Box*>(box)->flatten(0, data);
    if (!CheckThat(box->characterCount == int(data.text.size())))
        return {};
    // Spaces of the parser's own read as plain ones.
    for (Unicode& character : data.text)
        if (character == TypedSpaceCharacter || character == SpaceTimesCharacter)
            character = u' ';
    data.text.push_back(EndCharacter);
    return std::move(data.text);
}

bool FindingWalk::visit(Box& box, int position)
{
    if (accepts(box, position)) {
        boxes.push_back(&box);
        positions.push_back(position);
        if (stopsAtFirst || !looksIntoMatches)
            return stopsAtFirst;
    }
    return box.traverseChildPositions(position, *this);
}
