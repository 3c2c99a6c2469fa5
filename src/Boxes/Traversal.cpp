#include "Boxes/Traversal.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatInfo.h"
#include "Foundation/Assertions.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"

#include <algorithm>

namespace {

constexpr Unicode EndCharacter = 0xFFFF;

bool showsContents(Box const& box)
{
    return box.cstyle && GetCellStyleBool(box.cstyle, CellStyleCommand::ShowContents);
}

DebuggerState debuggerStateOf(Box const& box, DrawData const& data)
{
    return box.has(BoxMark::HasObjectNumber) ? GetEvaluationServices().debuggerState(data.place.at(box))
                                             : DebuggerState();
}

void drawAnnotations(Box const& box, int x, int y, int position, AnnotationPart part, DrawData& data)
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

bool Box::traverseChildPositions(int position, BasicTraverseData& data)
{
    position += type().charactersBefore;
    for (BoxSlot& child : children()) {
        if (!child)
            continue;
        const int end = position + child->nChars;
        if ((!data.segments || data.segments->intersects(position, end)) && data.visit(*child, position))
            return true;
        position = end + type().charactersBetween;
    }
    return false;
}

bool Box::traverseChildren(int x, int y, int position, TraverseData& data)
{
    position += type().charactersBefore;
    const LineCursor firstLine = data.line;
    const std::span<BoxSlot> slots = children();
    for (std::size_t i = 0; i < slots.size(); ++i) {
        Box* const child = slots[i].get();
        if (!child)
            continue;
        const int end = position + child->nChars;
        data.line.advanceTo(position, x, y);
        if (data.concerns(position, end)) {
            const NPoint place = xyOffsetToChild(int(i));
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
        if (nChars != 1 && !is(BoxFlag::Nary))
            FEAssertionFailed("missing find() for leaf box");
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
        position += isForward ? child->nChars : -child->nChars;
    }
    return passStructure(isForward ? row.charactersAfter : row.charactersBefore);
}

bool Box::drawFunc(int x, int y, int position, DrawData& data)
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

void Box::drawUnderlay(int x, int y, int position, DrawData& data) const
{
    const DebuggerState debugger = debuggerStateOf(*this, data);
    const bool isHighlighted = debugger.highlight && !debugger.isBreakpoint && !debugger.isOnStack &&
                               !debugger.isEvaluatorPosition &&
                               CellStyleSetsOption(debugger.highlight, NMenuCommand::Background);
    if (isHighlighted || (has(BoxMark::DrawsBackground) && showsContents(*this)))
        DrawBoxOrnamentation(*this, position, x, y, BoxOrnament::Background, data);
    DrawBoxAnnotationFills(*this, x, y, position, data);
}

void Box::drawOverlay(int x, int y, int position, DrawData& data) const
{
    drawAnnotations(*this, x, y, position, AnnotationPart::Outline, data);
}

void DrawBoxAnnotationFills(Box const& box, int x, int y, int position, DrawData& data)
{
    drawAnnotations(box, x, y, position, AnnotationPart::Fill, data);
}

NRect const* TraverseData::knownClip() const
{
    return !world || world->keepsPlaces() ? clip : nullptr;
}

std::optional<NRect> TraverseData::reachIn(Box const& box) const
{
    if (!knownClip() || box.has(BoxMark::Overhangs))
        return std::nullopt;
    // Smoothed glyphs reach a pixel beyond their boxes.
    NRect reach = *clip;
    InsetNRect(reach, -FixCoordsPerPoint, -FixCoordsPerPoint);
    return reach;
}

void DrawBox(NGraphics& graphics, Box& box, FixCoord x, FixCoord y, Place const& place, NRect const& clip)
{
    if (!FEAssert(box.cstyle != nullptr)) {
        BoxSlot* const slot = box.slot();
        if (!slot)
            return;
        FormatBox(*slot, GetBaseCellStyle());
        return DrawBox(graphics, **slot, x, y, place, clip);
    }
    DrawingWorld world;
    world.captureGraphicsTransform(graphics);
    DrawData data(graphics, place, world, clip);
    data.visit(box, x, y, 0);
}

bool Box::flattenTreeFunc(int position, FlattenTreeData& data)
{
    data.padTo(position);
    const int end = position + nChars;
    position += type().charactersBefore;
    int gap = 0;
    for (BoxSlot& child : children()) {
        if (!child)
            continue;
        data.padTo(position, structureCharacter(gap++));
        if (data.visit(*child, position))
            return true;
        position += child->nChars + type().charactersBetween;
    }
    data.padTo(end, structureCharacter(gap));
    return false;
}

bool Box::fastFlattenTreeFunc(int position, FastFlattenTreeData& data)
{
    return flattenTreeFunc(position, data);
}

Unicode Box::structureCharacter(int) const
{
    return StructureCharacter;
}

void FlattenTreeData::padTo(int position, Unicode character)
{
    if (position > int(text.size()))
        text.resize(std::size_t(position), character);
}

std::u16string FlattenTree(Box const* box)
{
    if (!box)
        return {};
    FlattenTreeData data;
    data.text.reserve(std::size_t(box->nChars) + 1);
    const_cast<Box*>(box)->flattenTreeFunc(0, data);
    if (!FEAssert(box->nChars == int(data.text.size())))
        return {};
    // Spaces of the parser's own read as plain ones.
    for (Unicode& character : data.text)
        if (character == TypedSpaceCharacter || character == SpaceTimesCharacter)
            character = u' ';
    data.text.push_back(EndCharacter);
    return std::move(data.text);
}

bool FindBoxesData::visit(Box& box, int position)
{
    if (accepts(box, position)) {
        boxes.push_back(&box);
        positions.push_back(position);
        if (stopsAtFirst || !looksIntoMatches)
            return stopsAtFirst;
    }
    return box.traverseChildPositions(position, *this);
}
