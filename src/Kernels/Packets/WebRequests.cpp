#include "Kernels/Packets/WebRequests.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"

namespace {

std::string textOf(ExprObject const& value)
{
    return value.isString() ? String(value.text()).toUTF8() : ExprToString(&value);
}

std::string encoded(std::string_view value)
{
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    for (const char c : value) {
        const auto byte = static_cast<unsigned char>(c);
        text += {'%', digits[byte >> 4], digits[byte & 15]};
    }
    return text;
}

// False for what is no list of fields.
bool readFields(ExprObject const& fields, std::string& body)
{
    for (int i = 1; i <= fields.length(); ++i) {
        ExprObject const* const field = fields.part(i);
        if (!field->isRule() || !field->part(1)->isString())
            return false;
        body += (body.empty() ? "" : "&") + textOf(*field->part(1)) + '=' + encoded(textOf(*field->part(2)));
    }
    return true;
}

}

std::optional<WebRequest> ReadWebRequest(ExprObject const& expression)
{
    if (!expression.isCallOf("URLRequest") || expression.length() == 0 || !expression.part(1)->isString() ||
        !*expression.text(1))
        return std::nullopt;
    WebRequest request{textOf(*expression.part(1))};
    for (int i = 2; i <= expression.length(); ++i) {
        ExprObject const& part = *expression.part(i);
        if (part.isList() && i == 2 && !readFields(part, request.body))
            return std::nullopt;
        if (part.isRule() && part.text(1) && std::string_view(part.text(1)) == "Method" && part.text(2))
            request.method = part.text(2);
    }
    return request;
}
