#include "Cells/StyleDataContent.h"

#include "Cells/Cell.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"

#include <string_view>

namespace {

using namespace std::string_view_literals;

std::u16string nameText(ExprObject const* name)
{
    return name ? std::u16string(ExprToUnicode(name).view()) : std::u16string();
}

std::u16string shownText(ExprObject const& data)
{
    ExprObject const* const first = data.part(1);
    if (first && first->isRule())
        return u"Style definitions of " + nameText(first->part(2));
    const std::u16string name = first && first->isString() ? nameText(first) : u"All styles";
    return data.length() > 1 ? name + u"   (" + nameText(data.part(2)) + u")" : name;
}

}

std::unique_ptr<CellContent> StyleDataContent::read(Cell& cell, SYLink* link)
{
    ExprRef data = ReadExprFromLink(link);
    if (!data)
        return nullptr;
    std::u16string text = shownText(*data);
    return std::unique_ptr<CellContent>(new StyleDataContent(cell, std::move(data), std::move(text)));
}

std::unique_ptr<CellContent> StyleDataContent::makeEmpty(Cell& cell)
{
    ExprRef data = MakeFunctionExpr("StyleData", MakeStringExpr(""));
    return std::unique_ptr<CellContent>(new StyleDataContent(cell, std::move(data), std::u16string()));
}

char const* StyleDataContent::formatName() const
{
    static char const* const name = InternText("StyleData");
    return name;
}

std::unique_ptr<CellContent> StyleDataContent::duplicate(Cell& target) const
{
    return std::unique_ptr<CellContent>(new StyleDataContent(target, expression, shownText(*expression)));
}

char const* StyleDataContent::definedName() const
{
    ExprObject const* const name = expression->part(1);
    return name && name->isString() ? InternText(name->text()) : nullptr;
}

char const* StyleDefinedByCell(Cell const& cell)
{
    return cell.content && cell.content->type() == CellType::StyleData
               ? static_cast<StyleDataContent const&>(*cell.content).definedName()
               : nullptr;
}
