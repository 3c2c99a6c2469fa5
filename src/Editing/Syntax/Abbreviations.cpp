#include "Editing/Syntax/Abbreviations.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/CellServices.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Options/CellStyle.h"
#include "Resources/CharacterSyntax.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

namespace {

constexpr std::size_t LongestName = 65;

class RuleSearch
{
public:
    RuleSearch(std::string_view name, CellStyleCommand option) : name(name), option(option) {}

    // In this list and, at the place of each mark, in those of the styles around.
    ExprObject const* find(ExprObject const* list, std::span<sCellStyle* const> outer) const
    {
        for (int i = 1; i <= list->length(); ++i) {
            ExprObject const* const rule = list->part(i);
            ExprObject const* const left = rule->isRule() ? rule->part(1) : nullptr;
            const bool isName = left && left->isString() && std::string_view(left->text()) != "-ParentList";
            if (isName && name == left->text())
                return rule->part(2);
            if (!isName)
                if (ExprObject const* const found = findOuter(list, outer))
                    return found;
        }
        return nullptr;
    }

private:
    ExprObject const* findOuter(ExprObject const* inner, std::span<sCellStyle* const> outer) const
    {
        while (!outer.empty()) {
            ExprObject const* const list = GetCellStyleExpr(outer.front(), option);
            outer = outer.subspan(1);
            if (list != inner)
                return find(list, outer);
        }
        return nullptr;
    }

    std::string_view const name;
    CellStyleCommand const option;
};

}

BoxSlot ExpandAbbreviation(std::u16string_view name, CellStyleCommand rules, sCellStyle* style)
{
    const bool mayBeName =
        name.size() <= LongestName && std::ranges::all_of(name, [](Unicode c) { return c <= 0xFF; });
    if (!mayBeName)
        return nullptr;
    const std::vector<sCellStyle*> outer = GetCellServices().outerStyles(CurrentNotebookEnv);
    sCellStyle* const innermost = style ? style : outer.front();
    const std::string text = EncodeLinkText(name);
    return BoxFromBoxExpr(RuleSearch(text, rules).find(GetCellStyleExpr(innermost, rules), outer));
}

BoxSlot ExpandAlias(std::u16string_view name, sCellStyle* style)
{
    if (BoxSlot box = ExpandAbbreviation(name, CellStyleCommand::InputAliases, style))
        return box;
    const std::optional<Unicode> character = LookupShortName(EncodeLinkText(name));
    return character ? BasicBox::create(*character, DefaultLexInfo) : nullptr;
}
