#include "Graphics/Editing/ElementStyles.h"

#include "Boxes/BoxTree.h"
#include "Editing/Selection.h"
#include "Graphics/DirectiveReader.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicElement.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/OptionRule.h"
#include "Options/Styles/StyleRules.h"

#include <utility>

using enum CommandOrOption;

namespace {

constexpr std::pair<CommandOrOption, CommandOrOption> EdgesAndLines[] = {
    {EdgeColor, GraphicsColor}, {EdgeOpacity, Opacity}, {EdgeThickness, Thickness}, {EdgeDashing, Dashing}};

// What directives set, for one kind of elements or another.
bool isDirectiveOption(CommandOrOption option)
{
    return IsDrawnWith(ElementKind::Area, option) || IsDrawnWith(ElementKind::Arrow, option) ||
           IsDrawnWith(ElementKind::Point, option);
}

CellStyle* withColor(CellStyle* style, ExprObject const* color)
{
    ErrorList errors;
    ReadDirective(color, style, errors);
    return style;
}

OptionRuleArray setOptions(CellStyle const* style)
{
    OptionRuleArray options;
    GetCellStyleRules(style, EverySetOption, options);
    return options;
}

}

std::optional<ElementKind> KindOfElements(Box const& box)
{
    const ElementKind own = KindOfElement(box.typeNumber());
    if (own != ElementKind::Other || box.childCount() == 0 || box.is(BoxFlag::Dynamic))
        return own;
    std::optional<ElementKind> common;
    for (BoxSlot const& child : box.children()) {
        const std::optional<ElementKind> kind = child ? KindOfElements(*child) : common;
        if (!kind || (common && kind != common))
            return std::nullopt;
        common = kind;
    }
    return common;
}

CellStyle* WithWholeColor(CellStyle* options)
{
    return CellStyleSetsOption(options, FontColor)
               ? withColor(options, CellStyleOptionValue(options, FontColor)->value())
               : options;
}

CellStyle* StyleForElements(CellStyle* options, ElementKind kind)
{
    CellStyle* style = options;
    if (kind == ElementKind::Text) {
        for (OptionRule const& rule : setOptions(OnlyGraphicsDirectives(options)))
            if (rule.command != FontColor && rule.command != FontOpacity)
                style = MarkCellStyleOption(style, rule.command, false);
        return style;
    }
    const auto isMeant = [kind](CommandOrOption option) {
        return kind == ElementKind::Other || IsDrawnWith(kind, option);
    };
    for (OptionRule const& rule : setOptions(options))
        if (isDirectiveOption(rule.command) && !isMeant(rule.command))
            style = MarkCellStyleOption(style, rule.command, false);
    const bool isLine = kind == ElementKind::Line || kind == ElementKind::Arrow || kind == ElementKind::Point;
    return isLine && CellStyleSetsOption(style, GraphicsColor)
               ? withColor(style, CellStyleOptionValue(style, GraphicsColor)->value())
               : style;
}

CellStyle* StyleOfDirective(ExprObject const* directive)
{
    CellStyle* style = ReadCellStyleFromExprs({&directive, 1}, CellStyleWithNothingSet(GetBaseCellStyle()));
    if (!style)
        return nullptr;
    for (auto const& [edge, line] : EdgesAndLines)
        if (CellStyleSetsOption(style, edge) && !CellStyleSetsOption(style, line))
            style =
                SetCellStyleOptionValue(style, CommandStyleOption(line), CellStyleOptionValue(style, edge));
    return style;
}

StyledElements CountStyledElements(Selection const& selection, CellStyle* options)
{
    StyledElements count;
    for (SelectedElement const& each : SelectedElements(selection)) {
        const ElementKind kind = KindOfElement(each.element->typeNumber());
        CellStyle const* const present = each.element->resolvedStyle;
        int asked = 0, same = 0;
        for (OptionRule const& rule : setOptions(StyleForElements(options, kind)))
            if (present && IsDrawnWith(kind, rule.command)) {
                ++asked;
                same += CellStyleOptionValue(present, rule.command)->value() == rule.value;
            }
        count.able += asked > 0;
        count.styled += asked > 0 && same == asked;
    }
    return count;
}
