#include "QuorKernel/LispTrees.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Synaptor/NumberText.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

namespace {

void appendName(std::string& text, std::string_view name)
{
    text += '|';
    for (const char character : name) {
        if (character == '|' || character == '\\')
            text += '\\';
        text += character;
    }
    text += '|';
}

void appendReal(std::string& text, double value)
{
    if (!std::isfinite(value)) {
        text += "|Indeterminate|";
        return;
    }
    std::array<char, 32> digits;
    const auto [end, error] =
        std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::scientific);
    text.append(digits.data(), end);
}

// One that is longer than a double keeps all its digits: -1.25 with 30 of them is (|Real| -125 -2 30).
std::optional<std::string> longReal(std::string_view written)
{
    NumberSyntax number;
    if (!ParseNumberSyntax(written, number) || number.base != 10)
        return std::nullopt;
    std::string digits(number.digits);
    const std::size_t point = std::min(digits.find('.'), digits.size());
    const int behindPoint = int(digits.size() - std::min(point + 1, digits.size()));
    std::erase(digits, '.');
    const std::size_t first = digits.find_first_not_of('0');
    if (first == digits.npos)
        return std::nullopt;
    long exponent = 0, precision = long(digits.size() - first);
    const auto read = [](std::string_view text, long& value) {
        text.remove_prefix(text.starts_with('+'));
        return text.empty() ||
               std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc();
    };
    const bool isAccuracy = number.precision.starts_with("``");
    const std::string_view marked = number.precision.substr(number.precision.empty() || isAccuracy ? 0 : 1);
    if (!read(number.exponent, exponent) || (!isAccuracy && !read(marked, precision)) || precision < 1)
        return std::nullopt;
    return "(|Real| " + std::string(number.negative ? "-" : "") + digits.substr(first) + ' ' +
           std::to_string(exponent - behindPoint) + ' ' + std::to_string(precision) + ')';
}

// The other way. What it reads has been written by our own engine.
class TreeReader
{
public:
    explicit TreeReader(std::string_view line) : text(line) {}

    ExprRef read()
    {
        skipBlanks();
        if (text.empty())
            return nullptr;
        if (text[0] == '(')
            return readCall();
        if (text[0] == '|')
            return MakeSymbolExpr(readQuoted('|'));
        if (text[0] == '"')
            return MakeStringExpr(readQuoted('"'));
        return readNumber();
    }

private:
    void skipBlanks() { text.remove_prefix(std::min(text.find_first_not_of(' '), text.size())); }

    ExprRef readCall()
    {
        text.remove_prefix(1);
        std::vector<ExprRef> parts;
        for (skipBlanks(); !text.empty() && text[0] != ')'; skipBlanks()) {
            parts.push_back(read());
            if (!parts.back())
                return nullptr;
        }
        if (text.empty())
            return nullptr;
        text.remove_prefix(1);
        if (parts.empty())
            return MakeListExpr(std::span<ExprRef const>());
        // A number with as many digits as were asked for.
        if (parts.size() == 2 && parts[0]->isSymbol() && parts[1]->isString() &&
            std::string_view(parts[0]->text()) == "Real")
            return MakeNumberExpr(parts[1]->text());
        return MakeFunctionExpr(parts[0], std::span(parts).subspan(1));
    }

    std::string readQuoted(char mark)
    {
        std::string content;
        std::size_t at = 1;
        for (; at < text.size() && text[at] != mark; ++at) {
            at += text[at] == '\\' && at + 1 < text.size();
            content += text[at];
        }
        text.remove_prefix(std::min(at + 1, text.size()));
        return content;
    }

    // Or a name without small letters, as X or $, which needs no bars.
    ExprRef readNumber()
    {
        const std::size_t length = std::min(text.find_first_of(" )"), text.size());
        const std::string_view token = text.substr(0, length);
        text.remove_prefix(length);
        if (token[0] != '-' && !std::isdigit(static_cast<unsigned char>(token[0])))
            return MakeSymbolExpr(token);
        if (token.find_first_of(".eE") == token.npos)
            return MakeNumberExpr(token);
        double value = 0;
        const auto [end, error] = std::from_chars(token.data(), token.data() + token.size(), value);
        return error == std::errc() && end == token.end() ? MakeRealExpr(value) : ExprRef();
    }

    std::string_view text;
};

}

void AppendLispString(std::string& text, std::string_view content)
{
    text += '"';
    for (const char character : content) {
        if (character == '"' || character == '\\')
            text += '\\';
        text += character;
    }
    text += '"';
}

void AppendLispTree(std::string& text, ExprObject const* expression)
{
    char buffer[LongestMachineNumber];
    switch (expression->kind()) {
    case ExprKind::Symbol:
        return appendName(text, expression->text());
    case ExprKind::String:
        return AppendLispString(text, expression->text());
    case ExprKind::MachineInteger:
    case ExprKind::BigInteger:
        text += WriteNumber(expression, buffer);
        return;
    case ExprKind::BigReal:
        if (const std::optional<std::string> number = longReal(WriteNumber(expression, buffer))) {
            text += *number;
            return;
        }
        [[fallthrough]];
    case ExprKind::MachineReal:
        return appendReal(text, expression->realValue());
    default:
        text += '(';
        AppendLispTree(text, expression->head());
        for (int i = 1; i <= expression->length(); ++i) {
            text += ' ';
            AppendLispTree(text, expression->part(i));
        }
        text += ')';
    }
}

ExprRef ReadLispTree(std::string_view text)
{
    return TreeReader(text).read();
}
