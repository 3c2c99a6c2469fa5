#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"

ExprRef MakeStringExprFromUnicode(std::u16string_view characters)
{
    return MakeStringExpr(UnicodeToSYString(characters));
}

ExprRef MakeStringExprFromUnicode(NString const& text)
{
    return MakeStringExprFromUnicode(text.view());
}

ExprRef MakeStringExprFromBytes(std::span<std::uint8_t const> bytes)
{
    return MakeStringExpr(
        ByteCountToSYString(reinterpret_cast<char const*>(bytes.data()), int(bytes.size())));
}
