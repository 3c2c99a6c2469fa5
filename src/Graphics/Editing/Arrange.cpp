#include "Graphics/Editing/Arrange.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Writing/GraphicsDirectives.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Selecting/GraphicsContext.h"
#include "Editing/Selection.h"
#include "Editing/Update.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/ElementPress.h"
#include "Graphics/Editing/NewElement.h"
#include "Graphics/GraphEditRootBox.h"

#include <algorithm>
#include <vector>

namespace {

bool isList(Box const& box)
{
    return box.is(BoxTypeNumber::ListBox) || box.is(BoxTypeNumber::List3DBox);
}

bool isGroup(Box const& box)
{
    return box.is(BoxTypeNumber::GraphicsGroupBox) || box.is(BoxTypeNumber::GraphicsGroup3DBox);
}

// The elements and groups that are selected, with their own directives. A list is none of them.
void gatherUnits(Box& box, int position, SelectionSegments const& segments, std::vector<Box*>& units)
{
    const int end = position + box.nChars;
    const bool isSelected = segments.contains(position, end);
    if (!segments.intersects(position, end) || (isSelected && box.isGraphicsRoot()))
        return;
    if (isSelected && !isList(box) && box.parent && AsGraphEditBox(StripAdminBoxes(&box))) {
        units.push_back(&box);
        return;
    }
    std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
    box.childOffsets(offsets);
    for (int i = 0; i < box.childCount(); ++i)
        if (Box* const child = box.child(i))
            gatherUnits(*child, position + offsets[std::size_t(i)].characters, segments, units);
}

std::vector<Box*> selectedUnits(Selection const& selection)
{
    std::vector<Box*> units;
    if (selection.type == GraphicsBoxRange)
        gatherUnits(*selection.root, 0, selection.segments, units);
    return units;
}

// It looks there as it does here.
BoxSlot copyFor(Box const& unit, sCellStyle const* styleThere)
{
    BoxSlot copy = unit.clone();
    copy->setNeedsFormatRecursive();
    return unit.inheritedStyle && styleThere
               ? MakeStyleBox(std::move(copy), GraphicsDirectivesBetween(styleThere, unit.inheritedStyle))
               : std::move(copy);
}

BoxSlot copyTogether(std::vector<Box*> const& units, sCellStyle const* styleThere)
{
    std::vector<BoxSlot> copies;
    for (Box const* const unit : units)
        copies.push_back(copyFor(*unit, styleThere));
    const bool isInPlane = units.front()->resolvedContext() != BoxContext::Graphics3D;
    return copies.size() == 1
               ? std::move(copies.front())
               : CreateBox(isInPlane ? BoxTypeNumber::ListBox : BoxTypeNumber::List3DBox, copies);
}

}

bool GroupElements(Selection& selection)
{
    const std::vector<Box*> units = selectedUnits(selection);
    if (units.empty() || (units.size() == 1 && isGroup(*StripAdminBoxes(units.front()))))
        return false;
    const bool isInPlane = units.front()->resolvedContext() != BoxContext::Graphics3D;
    BoxSlot content = copyTogether(units, units.back()->inheritedStyle);
    BoxSlot group = CreateBoxAround(
        isInPlane ? BoxTypeNumber::GraphicsGroupBox : BoxTypeNumber::GraphicsGroup3DBox, std::move(content));
    const int length = group->nChars;
    return SelectionUpdate(selection, std::move(group), -length, 0);
}

bool UngroupElements(Selection& selection)
{
    std::vector<Box*> contents;
    for (Box* const unit : selectedUnits(selection)) {
        Box* const group = StripAdminBoxes(unit);
        if (!isGroup(*group))
            continue;
        Box* const parent = group->parent;
        BoxSlot content = group->child(0)->clone();
        content->setNeedsFormatRecursive();
        contents.push_back(content.get());
        SwitchOutBox(*group->slot(), std::move(content));
        BoxChildrenChanged(parent);
    }
    if (contents.empty())
        return false;
    selection.clearSegments();
    selection.box = nullptr;
    for (Box const* const content : contents) {
        const int start = content->ncharOffsetInAncestor(selection.root);
        selection.segments.include(start, start + content->nChars);
    }
    return true;
}

bool MoveElements(Selection& selection, bool isToFront)
{
    const std::vector<Box*> units = selectedUnits(selection);
    Box* const container = const_cast<Box*>(EnclosingGraphicsContainer(selection));
    if (units.empty() || !container || !container->child(0))
        return false;
    Box const* const content = container->child(0);
    const int start = content->ncharOffsetInAncestor(selection.root);
    if (selection.segments.contains(start, start + content->nChars))
        return false; // there is nothing else
    std::vector<BoxSlot> copies;
    for (Box const* const unit : units)
        copies.push_back(copyFor(*unit, content->cstyle));
    const BoxPlace place(*container);
    ReplaceSelection(selection, nullptr);
    Box* const changed = place.findIn(*selection.root);
    if (!changed)
        return true;
    const int front = changed->ncharOffsetToChild(0), before = changed->child(0)->nChars;
    int at = isToFront ? front + before : front;
    for (BoxSlot& copy : copies) {
        const int length = changed->nChars;
        CharacterRange behind;
        changed->replace(*changed->slot(), at, at, copy, behind, nullptr);
        at += changed->nChars - length;
    }
    changed->invalidateFormat();
    const int offset = changed->ncharOffsetInAncestor(selection.root) + front;
    const int added = changed->child(0)->nChars - before;
    const int first = offset + (isToFront ? before : 0);
    selection.setSegment(first, first + added);
    selection.box = nullptr;
    return true;
}

BoxSlot CopyOfElements(Selection const& selection)
{
    const std::vector<Box*> units = selectedUnits(selection);
    if (units.empty())
        return nullptr;
    Box const* graphic = units.front();
    while (graphic->parent && !graphic->isGraphicsRoot())
        graphic = graphic->parent;
    return copyTogether(units, graphic->isGraphicsRoot() ? graphic->child(0)->inheritedStyle : nullptr);
}

// That is selected, or that the selection is in.
static Box* graphicAt(Selection& selection)
{
    Box* const selected = SelectedGraphic(selection);
    return selected ? selected : selection.enclosingGraphicsBox();
}

static bool isElementOf(Box const& graphic, Box const& box)
{
    return OwnContext(box) == graphic.type().childContext;
}

bool TakesElements(Selection& selection, Box const& pasted)
{
    Box const* const graphic = graphicAt(selection);
    return graphic && (selection.isInsideGraphics() || isElementOf(*graphic, pasted));
}

bool PasteElements(Selection& selection, BoxSlot pasted)
{
    Box* const around = graphicAt(selection);
    if (!around || !pasted)
        return false;
    auto& graphic = static_cast<GraphEditRootBox&>(*around);
    const bool isElement = isElementOf(graphic, *pasted);
    BoxSlot element = BoxConvertToContext(std::move(pasted), graphic.type().childContext);
    const CharacterRange added = AddElement(graphic, std::move(element));
    const std::optional<NRect> before = FrameOfElements(selection);
    const int start = graphic.ncharOffsetInAncestor(selection.root) + added.start;
    selection.setSegment(start, start + added.length);
    selection.box = nullptr;
    // A copy covers neither what it was made of nor the copy before.
    if (const auto press = isElement ? PressElements(SelectedElements(selection)) : nullptr) {
        constexpr FixCoord beside = 10 * FixCoordsPerPoint;
        NPoint way = {beside, beside};
        const std::optional<NRect> now = FrameOfElements(selection);
        if (before && now && before->width() == now->width() && before->height() == now->height())
            way = {before->left - now->left + beside, before->top - now->top + beside};
        press->dragTo(*selection.root, {{}, way});
    }
    graphic.holdRange(false);
    return true;
}
