#include "Cells/Typeset/Restyling.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/Selection.h"
#include "Editing/SelectionQueries.h"
#include "Editing/SelectionStyles.h"
#include "Editing/Update.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"

namespace {

void restyleCell(cellRecord& cell, sCellStyle* options, char const* styleName)
{
    if (styleName)
        SetCellStyleName(cell, styleName);
    if (options)
        SetOwnCellStyle(cell, CombineCellStyles(nullptr, cell.ownStyle(), options, nullptr,
                                                StyleCombination::BothValues, false));
}

// In a graphic lines and areas take the colour of texts, too.
sCellStyle* colorsOfElements(sCellStyle* options)
{
    if (!options || !CellStyleSetsOption(options, NMenuCommand::FontColor))
        return options;
    const RGBColor color = options->font->color;
    for (const CellStyleCommand option :
         {CellStyleCommand::GraphicsColor, CellStyleCommand::FrontFaceColor, CellStyleCommand::BackFaceColor})
        options = SetCellStyleColor(options, option, color);
    return options;
}

// Through what only places and restyles the box that is meant.
Box& innermost(Box& box)
{
    const bool isAround = box.is(BoxTypeNumber::BoxDataBox) || box.is(BoxTypeNumber::LineWrapBox) ||
                          box.is(BoxTypeNumber::StyleBox);
    return isAround && box.child(0) ? innermost(*box.child(0)) : box;
}

// The options that the style has for a type of box; null when it sets none of them.
BoxMetaclass const* optionsFor(BoxTypeNumber type, sCellStyle const* style)
{
    BoxMetaclass const* const options =
        style && style->boxOptions ? style->boxOptions->metaclasses[std::size_t(type)].get() : nullptr;
    return options && options->optionsPresent() ? options : nullptr;
}

sCellStyle* withoutOptionsFor(BoxTypeNumber type, sCellStyle* style)
{
    const BoxMetaclassRef none = optionsFor(type, style)->markAllOptions(false);
    return CellStyleWithBoxCellStyle(style, BoxCellStyleSetMetaclass(style->boxOptions, none.get()));
}

void replaceSelected(Selection& selection, BoxSlot content)
{
    selection.recomputeGeometry();
    SelectionUpdate(selection, std::move(content), selection.left() - selection.last(), 0, true, true,
                    SplitInfo(SplitInfo::OnlyCutWrappers));
}

void setBoxOptions(Selection& selection, BoxMetaclass const& options)
{
    BoxSlot content = SelectionToBoxCopy(selection);
    if (!content)
        return;
    Box& box = innermost(*content);
    EvaluationContext context(selection.place.at(box));
    box.setMetaclass(MergeBoxMetaclasses(&context, box.metaclass(), &options, nullptr,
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
    sCellStyle const* const options = box.ownOptions();
    return options && GetCellStyleBool(options, CellStyleCommand::Deployed);
}

void removeStyles(BoxSlot& slot, sCellStyle const* options)
{
    if (CellBox* const inside = AsCellBox(slot.get())) {
        cellRecord& cell = inside->getCell();
        SetOwnCellStyle(cell, CellStyleWithoutOptions(cell.ownStyle(), options));
        return;
    }
    for (BoxSlot& child : slot->children())
        if (child && !keepsItsStyles(*child))
            removeStyles(child, options);
    if (slot->is(BoxTypeNumber::StyleBox)) {
        static_cast<StyleBox&>(*slot).mergeOwnOptions(options);
        StripEmptyStyleBoxes(slot);
    }
}

}

void RestyleSelection(Selection& selection, sCellStyle* options, char const* styleName)
{
    Box* const selected = selection.isRange() ? selection.selectedBox() : nullptr;
    if (CellBox* const inside = AsCellBox(selected)) {
        restyleCell(inside->getCell(), options, styleName);
        return;
    }
    if (selected) {
        const BoxTypeNumber type = innermost(*selected).typeNumber();
        if (BoxMetaclass const* const own = optionsFor(type, options)) {
            setBoxOptions(selection, *own);
            options = withoutOptionsFor(type, options);
        }
    }
    if (selection.isInsideGraphics())
        options = colorsOfElements(options);
    const bool hasOptions = options && CellStyleHasValues(options);
    ApplyStyleToSelection(selection, hasOptions ? options : nullptr, styleName);
}

void RemoveStylesFromSelection(Selection& selection, sCellStyle const* options)
{
    if (selection.isCursor())
        return selection.clearStyleWrappers(); // what was chosen for the next characters
    BoxSlot content = SelectionToBoxCopy(selection);
    if (!content)
        return;
    removeStyles(content, options);
    replaceSelected(selection, std::move(content));
}

namespace {

sCellStyle* styleWithOptions(Box& shown)
{
    Box const& box = innermost(shown);
    sCellStyle* const style = box.cstyle ? box.cstyle : shown.cstyle;
    const bool hasOptions = style && box.metaclass() && box.metaclass()->shared()->hasOptions();
    return hasOptions ? CellStyleWithBoxCellStyle(
                            style, BoxCellStyleSetMetaclass(style->boxOptions, box.metaclass()))
                      : style;
}

void visitRange(Box& box, int left, int right, std::function<void(sCellStyle*)> const& visit)
{
    const bool isWhole = left <= 0 && right >= box.nChars;
    if (isWhole || box.children().empty()) {
        if (sCellStyle* const style = styleWithOptions(box))
            visit(style);
        return;
    }
    int start = box.type().charactersBefore;
    for (BoxSlot const& child : box.children()) {
        const int end = start + child->nChars;
        if (start < right && end > left)
            visitRange(*child, left - start, right - start, visit);
        start = end + box.type().charactersBetween;
    }
}

sCellStyle* typingStyle(Selection const& selection)
{
    Box const* const waiting = selection.hasStyleWrappers() ? selection.innermostStyleBox() : nullptr;
    sCellStyle* const options = waiting ? waiting->ownOptions() : nullptr;
    EvaluationContext context(selection.place);
    return CombineCellStyles(&context, selection.cstyle, options, nullptr, StyleCombination::BothValues,
                             true);
}

}

void ForEachSelectedStyle(Selection const& selection, std::function<void(sCellStyle*)> const& visit)
{
    if (selection.isCursor()) {
        if (selection.cstyle)
            visit(typingStyle(selection));
        return;
    }
    if (selection.isRange())
        for (SelectionSegment const& segment : selection.segments.all())
            visitRange(*selection.root, segment.left, segment.right, visit);
}
