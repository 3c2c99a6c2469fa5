#include "Cells/OutputFormContent.h"

#include "Cells/CellContent.h"
#include "Cells/Layout/PageWidths.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/TextResources.h"

namespace {

constexpr char const* DataHead = "OutputFormData";

std::u16string emptyText()
{
    return FromUTF8(GetTextResource(TextResource::defaultCellText).value_or(""));
}

// Expressions with other arguments show that there is nothing, and stay as they are.
std::u16string shownText(ExprObject const& data)
{
    ExprObject const* const last =
        data.length() == 1 || data.length() == 2 ? data.part(data.length()) : nullptr;
    return last && last->isString() ? std::u16string(ExprToUnicode(last).view()) : emptyText();
}

}

std::unique_ptr<CellContent> OutputFormContent::make(Cell& cell, ExprObject const* first,
                                                     ExprObject const* second)
{
    const ExprRef shown = second ? ExprRef(second) : MakeStringExprFromUnicode(emptyText());
    ExprRef data = first ? MakeFunctionExpr(DataHead, first, shown) : MakeFunctionExpr(DataHead, shown);
    std::u16string text = shownText(*data);
    return std::unique_ptr<CellContent>(new OutputFormContent(cell, std::move(data), std::move(text)));
}

std::unique_ptr<CellContent> OutputFormContent::read(Cell& cell, SYLink* link)
{
    ExprRef data = ReadExprFromLink(link);
    if (!data)
        return nullptr;
    std::u16string text = shownText(*data);
    return std::unique_ptr<CellContent>(new OutputFormContent(cell, std::move(data), std::move(text)));
}

std::unique_ptr<CellContent> OutputFormContent::makeEmpty(Cell& cell)
{
    return make(cell, nullptr, nullptr);
}

char const* OutputFormContent::formatName() const
{
    static char const* const name = InternText("OutputForm");
    return name;
}

std::u16string OutputFormContent::asText(TextUse use, ContentSelection const* part) const
{
    const bool isInput = use == TextUse::Input || use == TextUse::Package;
    ExprObject const* const input = isInput && expression->length() == 2 ? expression->part(1) : nullptr;
    return input && input->isString() ? std::u16string(ExprToUnicode(input).view())
                                      : ExpressionContent::asText(use, part);
}

FixCoord OutputFormContent::roomForLines() const
{
    return CellWindowTextWidth(cell);
}

std::unique_ptr<CellContent> OutputFormContent::duplicate(Cell& target) const
{
    return std::unique_ptr<CellContent>(new OutputFormContent(target, expression, shownText(*expression)));
}
