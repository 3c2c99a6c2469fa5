#include "Cells/Typeset/Restyling.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Cells/Cell.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/Selection.h"
#include "Editing/SelectionQueries.h"
#include "Editing/SelectionStyles.h"
#include "Graphics/Editing/ElementStyles.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicRoot.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>
#include <vector>

namespace {

void restyleCell(Cell& cell, CellStyle* options, char const* styleName)
{
    if (styleName)
        SetCellStyleName(cell, styleName);
    if (options)
        SetOwnCellStyle(cell, CombineCellStyles(nullptr, cell.ownStyle(), options, nullptr,
                                                StyleCombination::BothValues, false));
}

// Through what only places and restyles the box that is meant.
Box& innermost(Box& box)
{
    const bool isAround = box.is(BoxTypeNumber::BoxDataBox) || box.is(BoxTypeNumber::LineWrapBox) ||
                          box.is(BoxTypeNumber::StyleBox);
    return isAround && box.child(0) ? innermost(*box.child(0)) : box;
}

// The options that the style has for a type of box; null when it sets none of them.
BoxOptions const* optionsFor(BoxTypeNumber type, CellStyle const* style)
{
    BoxOptions const* const options =
        style && style->boxOptions ? style->boxOptions->optionsByType[std::size_t(type)].get() : nullptr;
    return options && options->optionsPresent() ? options : nullptr;
}

CellStyle* withoutOptionsFor(BoxTypeNumber type, CellStyle* style)
{
    const BoxOptionsRef none = optionsFor(type, style)->markAllOptions(false);
    return CellStyleWithBoxOptions(style, StyleBoxOptionsWith(style->boxOptions, none.get()));
}

void replaceSelected(Selection& selection, BoxSlot content)
{
    selection.recomputeGeometry();
    ReplaceSelectionOnScreen(selection, std::move(content), selection.left() - selection.last(), 0, true,
                             SplitOptions(SplitOptions::OnlyCutWrappers));
}

void setBoxOptions(Selection& selection, BoxOptions const& options)
{
    BoxSlot content = CopySelectedBoxes(selection);
    if (!content)
        return;
    Box& box = innermost(*content);
    EvaluationContext context(selection.place.at(box));
    box.setOptionValues(MergeBoxOptions(&context, box.optionValues(), &options, nullptr,
                                        int(StyleCombination::BothValues), true));
    box.setNeedsFormatRecursive();
    replaceSelected(selection, std::move(content));
}

// Dynamic content, graphics and deployed parts keep what they have.
bool keepsItsStyles(Box const& box)
{
    using enum BoxTypeNumber;
    if (box.isGraphicsRoot() || box.is(BoxDataBox) || box.is(DynamicModuleBox) || box.is(DynamicBox))
        return true;
    CellStyle const* const options = box.ownOptions();
    return options && GetCellStyleBool(options, StyleOption::Deployed);
}

void removeStyles(BoxSlot& slot, CellStyle const* options)
{
    if (CellBox* const inside = AsCellBox(slot.get()))
        return RemoveStylesFromCell(inside->getCell(), options);
    for (BoxSlot& child : slot->children())
        if (child && !keepsItsStyles(*child))
            removeStyles(child, options);
    if (slot->is(BoxTypeNumber::StyleBox)) {
        static_cast<StyleBox&>(*slot).mergeOwnOptions(options);
        StripEmptyStyleBoxes(slot);
    }
}

// The boxes in a graphic that are selected as a whole, lists too.
void gatherSelected(Box& box, int position, SelectionSegments const& segments, std::vector<Box*>& found)
{
    const int end = position + box.characterCount;
    if (!segments.intersects(position, end))
        return;
    const bool isContent = box.parent && FindEnclosingGraphic(box.parent) &&
                           (!box.parent->isGraphicsRoot() || &box == box.parent->child(0));
    if (isContent && segments.contains(position, end)) {
        found.push_back(&box);
        return;
    }
    std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
    box.childOffsets(offsets);
    for (int i = 0; i < box.childCount(); ++i)
        if (Box* const child = box.child(i))
            gatherSelected(*child, position + offsets[std::size_t(i)].characters, segments, found);
}

bool isOneElementList(Box const& box)
{
    return (box.is(BoxTypeNumber::ListBox) || box.is(BoxTypeNumber::List3DBox)) && box.childCount() == 1;
}

// Style boxes and lists around nothing else count as what is in them.
Box& bareElement(Box& box)
{
    const bool isAround = box.is(BoxTypeNumber::StyleBox) || isOneElementList(box);
    return isAround ? bareElement(*box.child(0)) : box;
}

Box& withOwnStyles(Box& element)
{
    Box* outermost = &element;
    for (Box* box = element.parent; box && !box->isGraphicsRoot(); box = box->parent) {
        if (box->is(BoxTypeNumber::StyleBox))
            outermost = box;
        else if (!isOneElementList(*box))
            break;
    }
    return *outermost;
}

// What the box has of it, and what stands around nothing else, makes room.
void restyleBox(Box& box, CellStyle* options)
{
    if (!CellStyleSetsAny(options))
        return;
    removeStyles(*withOwnStyles(box).slot(), options);
    Box* const around = box.parent;
    BoxSlot& slot = *(around->is(BoxTypeNumber::StyleBox) ? around : &box)->slot();
    Box* const parent = slot->parent;
    slot = MakeStyleBox(std::move(slot), options);
    slot->parent = parent;
    BoxChildrenChanged(parent);
    static_cast<GraphicRoot*>(FindEnclosingGraphic(parent))->keepEdit(*slot);
}

// Elements of one kind get it together.
void restyleByKind(Box& box, CellStyle* options)
{
    if (const std::optional<ElementKind> kind = KindOfElements(box))
        return restyleBox(box, StyleForElements(options, *kind));
    const int count = box.isGraphicsRoot() ? 1 : box.childCount(); // behind its elements it shows its options
    for (int i = 0; i < count; ++i)
        if (Box* const child = box.child(i))
            restyleByKind(bareElement(*child), options);
}

template <class Restyle>
void forSelectedElements(Selection& selection, Restyle restyle)
{
    std::vector<Box*> selected;
    gatherSelected(*selection.root, 0, selection.segments, selected);
    // One of which only points are selected gets it whole.
    if (selected.empty())
        for (SelectedElement const& each : SelectedElements(selection))
            selected.push_back(each.element);
    for (Box* const box : selected)
        restyle(bareElement(*box));
    selection.box = nullptr;
    selection.restructureAndCompute(RetryNearest);
}

}

void RestyleSelection(Selection& selection, CellStyle* options, char const* styleName)
{
    Box* const selected = selection.isRange() ? selection.selectedBox() : nullptr;
    if (CellBox* const inside = AsCellBox(selected)) {
        restyleCell(inside->getCell(), options, styleName);
        return;
    }
    if (selected) {
        const BoxTypeNumber type = innermost(*selected).typeNumber();
        if (BoxOptions const* const own = optionsFor(type, options)) {
            setBoxOptions(selection, *own);
            options = withoutOptionsFor(type, options);
        }
    }
    if (options && selection.isInsideGraphics()) {
        forSelectedElements(selection,
                            [whole = WithWholeColor(options)](Box& box) { restyleBox(box, whole); });
        options = nullptr;
    }
    const bool hasOptions = options && CellStyleSetsAny(options);
    ApplyStyleToSelection(selection, hasOptions ? options : nullptr, styleName);
}

void RestyleElementsByKind(Selection& selection, CellStyle* options)
{
    forSelectedElements(selection, [options](Box& box) { restyleByKind(box, options); });
}

void RemoveStylesFromSelection(Selection& selection, CellStyle const* options)
{
    if (selection.isCaret())
        return selection.clearStyleWrappers(); // what was chosen for the next characters
    BoxSlot content = CopySelectedBoxes(selection);
    if (!content)
        return;
    removeStyles(content, options);
    replaceSelected(selection, std::move(content));
}

namespace {

CellStyle* styleWithOptions(Box& shown)
{
    Box const& box = innermost(shown);
    CellStyle* const style = box.resolvedStyle ? box.resolvedStyle : shown.resolvedStyle;
    const bool hasOptions = style && box.optionValues() && box.optionValues()->shared()->hasOptions();
    return hasOptions
               ? CellStyleWithBoxOptions(style, StyleBoxOptionsWith(style->boxOptions, box.optionValues()))
               : style;
}

void visitRange(Box& box, int left, int right, std::function<void(CellStyle*)> const& visit)
{
    const bool isWhole = left <= 0 && right >= box.characterCount;
    if (isWhole || box.children().empty()) {
        if (CellStyle* const style = styleWithOptions(box)) {
            const bool mayHaveLetters = GetCellStyleBool(style, StyleOption::SingleLetterItalics);
            visit(mayHaveLetters && HasItalicLetters(box) ? StyleWithItalicSlant(style) : style);
        }
        return;
    }
    int start = box.type().charactersBefore;
    for (BoxSlot const& child : box.children()) {
        const int end = start + child->characterCount;
        if (start < right && end > left)
            visitRange(*child, left - start, right - start, visit);
        start = end + box.type().charactersBetween;
    }
}

CellStyle* typingStyle(Selection const& selection)
{
    Box const* const waiting = selection.hasStyleWrappers() ? selection.innermostStyleBox() : nullptr;
    CellStyle* const options = waiting ? waiting->ownOptions() : nullptr;
    EvaluationContext context(selection.place);
    return CombineCellStyles(&context, selection.resolvedStyle, options, nullptr,
                             StyleCombination::BothValues, true);
}

}

void ForEachSelectedStyle(Selection const& selection, std::function<void(CellStyle*)> const& visit)
{
    if (selection.isCaret()) {
        if (selection.resolvedStyle)
            visit(typingStyle(selection));
        return;
    }
    if (selection.isRange())
        for (SelectionSegment const& segment : selection.segments.all())
            visitRange(*selection.root, segment.left, segment.right, visit);
}
