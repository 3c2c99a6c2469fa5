#include "Boxes/BoxContexts.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Writing/GraphicsDirectives.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

namespace {

constexpr int TrueContexts = 4; // Typeset to GraphicsRoot

constexpr bool isTrueContext(BoxContext context)
{
    return int(context) < TrueContexts;
}

// What leads from one context to another, inside out.
std::initializer_list<BoxTypeNumber> wrappersBetween(BoxContext from, BoxContext to)
{
    using enum BoxTypeNumber;
    using Path = std::initializer_list<BoxTypeNumber>;
    static constexpr Path none = {};
    static constexpr Path inset = {InsetBox}, text3D = {Text3DBox}, inlineGraphic = {InlineGraphicBox};
    static constexpr Path graphic = {GraphicsBox}, graphic3D = {Graphics3DBox};
    static constexpr Path insetInGraphic = {InsetBox, GraphicsBox};
    static constexpr Path graphicInline = {GraphicsBox, InlineGraphicBox};
    static constexpr Path graphicInlineInText3D = {GraphicsBox, InlineGraphicBox, Text3DBox};
    static constexpr Path graphic3DInline = {Graphics3DBox, InlineGraphicBox};
    static constexpr Path graphic3DInset = {Graphics3DBox, InsetBox};
    static constexpr Path inlineInText3D = {InlineGraphicBox, Text3DBox};
    static constexpr Path inlineInInset = {InlineGraphicBox, InsetBox};
    static constexpr Path paths[TrueContexts][TrueContexts] = {
        {none, inset, text3D, insetInGraphic},
        {graphicInline, none, graphicInlineInText3D, graphic},
        {graphic3DInline, graphic3DInset, none, graphic3D},
        {inlineGraphic, inlineInInset, inlineInText3D, none},
    };
    return paths[int(from)][int(to)];
}

BoxSlot withOwnDirectives(BoxSlot box)
{
    CellStyle* const style = box->resolvedStyle;
    return style ? MakeStyleBox(std::move(box), OnlyGraphicsDirectives(style)) : std::move(box);
}

// What leaves a graphic takes the directives along that it was drawn with there.
BoxSlot carryDirectives(BoxSlot box)
{
    const bool isList = box->is(BoxTypeNumber::ListBox) || box->is(BoxTypeNumber::List3DBox);
    if (!isList)
        return withOwnDirectives(std::move(box));
    for (int i = 0; i < box->childCount(); ++i)
        box->setChild(i, withOwnDirectives(std::move(box->children()[i])));
    return box;
}

void addExtent(Box const& box, Rect& around)
{
    // A complex may come from a larger one.
    const bool isHolder = box.is(BoxFlag::Nary) || box.is(BoxTypeNumber::GraphicsComplexBox);
    if (box.is(BoxFlag::GraphicElement) && !isHolder) {
        if (Rect const& rect = box.boundingRect(); rect != EmptyRect)
            around.unionWith(rect);
        return;
    }
    for (BoxSlot const& child : box.children())
        if (child)
            addExtent(*child, around);
}

// They are as long as the graphic is wide.
bool hasUsualArrowheads(Box const& box)
{
    if (box.is(BoxTypeNumber::ArrowBox))
        return !box.resolvedStyle || GetCellStyleExpr(box.resolvedStyle, StyleOption::Arrowheads) ==
                                         BuiltinSymbol(Symbol::Automatic);
    return std::ranges::any_of(box.children(),
                               [](BoxSlot const& child) { return child && hasUsualArrowheads(*child); });
}

// What was drawn in a graphic stays as large in one of its own.
BoxSlot graphicAround(BoxSlot element)
{
    Rect extent = InvertedRect;
    addExtent(*element, extent);
    CellStyle const* const style = element->resolvedStyle;
    if (hasUsualArrowheads(*element)) {
        const ExprRef fixed = MakeSymbolExpr("Medium");
        element =
            MakeStyleBox(std::move(element), SetCellStyleExpr(CellStyleWithNothingSet(GetBaseCellStyle()),
                                                              StyleOption::Arrowheads, fixed.get(), true));
    }
    BoxSlot graphic = CreateBoxAround(BoxTypeNumber::GraphicsBox, std::move(element));
    if (extent == InvertedRect)
        return graphic;
    constexpr double least = 11;
    const double magnification = style ? GetFontMagnificationRatio(style->font) : 1;
    const auto length = [=](FixCoord size) {
        return MakeRealExpr(std::max(std::ceil(FixCoordToPoints(size) / magnification), least));
    };
    const OptionRule options[] = {
        {CommandOrOption::GraphicsBoxOptionsImageSize, false,
         MakeListExpr(length(extent.width()), length(extent.height()))},
        {CommandOrOption::GraphicsBoxOptionsAspectRatio, false, MakeSymbolExpr("Full")}};
    EvaluationContext context;
    graphic->setOptionValues(
        graphic->optionValues()->shared()->optionsFromRules(context, graphic->optionValues(), options));
    return graphic;
}

// What an inset shows, when it is no graphic that needs it.
BoxSlot unwrapInset(BoxSlot inset)
{
    BoxSlot content = std::move(inset->children()[0]);
    if (content && content->is(BoxTypeNumber::BoxDataBox))
        content = std::move(content->children()[0]);
    if (content)
        content->parent = nullptr;
    return content ? std::move(content) : MakePlaceholder();
}

BoxSlot convert(BoxSlot box, BoxContext from, BoxContext to)
{
    if (from == to || !isTrueContext(from) || !isTrueContext(to))
        return box;
    Box* const inset = StripWrapperBoxes(box.get());
    if (from == BoxContext::Graphics2D && to != BoxContext::GraphicsRoot &&
        inset->is(BoxTypeNumber::InsetBox)) {
        Box* const styled = inset == box.get() ? nullptr : inset->parent; // what it shows keeps that style
        const int index = styled ? styled->childIndex(inset) : 0;
        BoxSlot content = unwrapInset(std::move(styled ? styled->children()[std::size_t(index)] : box));
        const BoxContext inside = OwnContext(*content);
        content = convert(std::move(content), inside, to);
        if (!styled)
            return content;
        styled->setChild(index, std::move(content));
        BoxChildrenChanged(styled);
        return box;
    }
    if (from == BoxContext::Graphics2D || from == BoxContext::Graphics3D)
        box = carryDirectives(std::move(box));
    for (const BoxTypeNumber wrapper : wrappersBetween(from, to))
        box = from == BoxContext::Graphics2D && wrapper == BoxTypeNumber::GraphicsBox
                  ? graphicAround(std::move(box))
                  : CreateBoxAround(wrapper, std::move(box));
    return box;
}

}

BoxContext OwnContext(Box const& box)
{
    Box const* holder = &box;
    while (holder->type().ownContext == BoxContext::Any && !holder->is(BoxFlag::Dynamic)) {
        Box const* const child = holder->child(0);
        if (!child)
            break;
        holder = child;
    }
    return holder->type().ownContext;
}

bool ConvertBoxFromOtherContext(BoxSlot& slot, int offset, FormatPass& info)
{
    const BoxContext own = OwnContext(*slot);
    if (info.targetContext == BoxContext::Any) {
        if (own != BoxContext::Nowhere)
            info.targetContext = own;
        return false;
    }
    if (!isTrueContext(own) || own == info.targetContext)
        return false;
    // It is being laid out, and must not be marked for that again.
    Box* const parent = std::exchange(slot->parent, nullptr);
    const int end = offset + slot->characterCount;
    slot = convert(std::move(slot), own, info.targetContext);
    slot->parent = parent;
    const int added = offset + slot->characterCount - end;
    if (info.selection)
        info.selection->segments.mapEnds([&](int place) { return place < end ? place : place + added; });
    return true;
}

BoxSlot ConvertBoxToContext(BoxSlot box, BoxContext target)
{
    const BoxContext own = OwnContext(*box);
    return convert(std::move(box), own, target);
}

static bool isElement(Box const& box)
{
    const BoxContext own = OwnContext(box);
    return own == BoxContext::Graphics2D || own == BoxContext::Graphics3D;
}

BoxSlot OutsideOfGraphics(BoxSlot box)
{
    return isElement(*box) ? ConvertBoxToContext(std::move(box), BoxContext::Typeset) : std::move(box);
}

bool IsGraphicOutside(Box const& box)
{
    Box const& content = *StripWrapperBoxes(&box);
    return content.isGraphicsRoot() || (isElement(box) && !content.is(BoxTypeNumber::InsetBox));
}
