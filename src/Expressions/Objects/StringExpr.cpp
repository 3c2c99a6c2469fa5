#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprTable.h"

ExprRef MakeStringExprFromUnicode(std::u16string_view characters)
{
    return ExprTable::text(ExprKind::String, UnicodeToLinkText(characters));
}

ExprRef MakeStringExprFromUnicode(String const& text)
{
    return MakeStringExprFromUnicode(text.view());
}

ExprRef MakeStringExprFromBytes(std::span<std::uint8_t const> bytes)
{
    return ExprTable::text(ExprKind::String,
                           BytesToLinkText(reinterpret_cast<char const*>(bytes.data()), int(bytes.size())));
}
