#include "Editing/Syntax/Abbreviations.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/CellServices.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

namespace {

constexpr std::size_t LongestName = 65;

using Visitor = std::function<bool(std::string_view name, ExprObject const* meaning)>;

class RuleWalk
{
public:
    RuleWalk(StyleOption option, Visitor const& visit) : option(option), visit(visit) {}

    // This list and, at the place of each mark, those of the styles around. True when a rule was taken.
    bool walk(ExprObject const* list, std::span<CellStyle* const> outer) const
    {
        for (int i = 1; i <= list->length(); ++i) {
            ExprObject const* const rule = list->part(i);
            ExprObject const* const left = rule->isRule() ? rule->part(1) : nullptr;
            const bool isName = left && left->isString() && std::string_view(left->text()) != "-ParentList";
            if (isName ? visit(left->text(), rule->part(2)) : walkOuter(list, outer))
                return true;
        }
        return false;
    }

private:
    bool walkOuter(ExprObject const* inner, std::span<CellStyle* const> outer) const
    {
        while (!outer.empty()) {
            ExprObject const* const list = GetCellStyleExpr(outer.front(), option);
            outer = outer.subspan(1);
            if (list != inner)
                return walk(list, outer);
        }
        return false;
    }

    StyleOption const option;
    Visitor const& visit;
};

}

void ForEachAbbreviation(StyleOption rules, CellStyle* style, Visitor const& visit)
{
    const std::vector<CellStyle*> outer = GetCellServices().outerStyles(Place::current());
    // A notebook of others has only those of its reader around.
    const bool isForeign = Place::current().notebook && outer.front() == GetGlobalCellStyle();
    CellStyle* const innermost = style && !isForeign ? style : outer.front();
    RuleWalk(rules, visit).walk(GetCellStyleExpr(innermost, rules), outer);
}

ExprObject const* FindAbbreviation(std::u16string_view name, StyleOption rules, CellStyle* style)
{
    const bool mayBeName =
        name.size() <= LongestName && std::ranges::all_of(name, [](Unicode c) { return c <= 0xFF; });
    if (!mayBeName)
        return nullptr;
    ExprObject const* found = nullptr;
    ForEachAbbreviation(rules, style, [&, text = EncodeLinkText(name)](auto rule, ExprObject const* meaning) {
        found = rule == text ? meaning : nullptr;
        return found != nullptr;
    });
    return found;
}

BoxSlot ExpandAbbreviation(std::u16string_view name, StyleOption rules, CellStyle* style)
{
    return BoxFromExpression(FindAbbreviation(name, rules, style));
}

BoxSlot ExpandAlias(std::u16string_view name, CellStyle* style)
{
    if (BoxSlot box = ExpandAbbreviation(name, StyleOption::InputAliases, style))
        return box;
    const std::optional<Unicode> character = LookupShortName(EncodeLinkText(name));
    return character ? BasicBox::create(*character, DefaultLexicalClass) : nullptr;
}
