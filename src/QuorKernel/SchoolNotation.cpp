#include "QuorKernel/SchoolNotation.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <vector>

namespace {

constexpr std::string_view integralSign = "\u222B", differentialSign = "\u2146";

struct BookName
{
    std::string_view written, function;
};
// Those that books write otherwise than in small letters come first.
constexpr BookName bookNames[] = {
    {"ln", "Log"},          {"lg", "Log10"},        {"exp", "Exp"},        {"sin", "Sin"},
    {"cos", "Cos"},         {"tan", "Tan"},         {"cot", "Cot"},        {"sec", "Sec"},
    {"csc", "Csc"},         {"sinh", "Sinh"},       {"cosh", "Cosh"},      {"tanh", "Tanh"},
    {"coth", "Coth"},       {"arcsin", "ArcSin"},   {"arccos", "ArcCos"},  {"arctan", "ArcTan"},
    {"arcsinh", "ArcSinh"}, {"arccosh", "ArcCosh"}, {"arctanh", "ArcTanh"}};

bool isInName(char c)
{
    return std::isalnum(static_cast<unsigned char>(c)) || c == '$' || c == '`' || c == '_';
}

std::string inSmallLetters(std::string_view name)
{
    std::string small(name);
    for (char& letter : small)
        letter = char(std::tolower(static_cast<unsigned char>(letter)));
    return small;
}

bool isFunctionOfUser(ExprObject const* symbol)
{
    const SymbolValues::Value value = Kernel::running().values.get(symbol);
    return value.expression && (value.parameters > 0 || value.expression->isCallOf(Symbol::Function));
}

// Behind strings and comments.
std::size_t behindText(std::string_view source, std::size_t at)
{
    const std::string_view end = source[at] == '"' ? "\"" : source.substr(at).starts_with("(*") ? "*)" : "";
    if (end.empty())
        return at;
    for (at += end.size(); at < source.size() && !source.substr(at).starts_with(end); ++at)
        at += source[at] == '\\';
    return std::min(at + end.size(), source.size());
}

// The name that ends there, also before blanks.
std::string_view nameBefore(std::string_view source, std::size_t end)
{
    const std::size_t last = source.find_last_not_of(' ', end - 1);
    if (end == 0 || last == source.npos)
        return {};
    std::size_t start = last + 1;
    while (start > 0 && isInName(source[start - 1]))
        --start;
    const std::string_view name = source.substr(start, last + 1 - start);
    return !name.empty() && std::isdigit(static_cast<unsigned char>(name[0])) ? std::string_view() : name;
}

bool isCallableOperand(std::string_view name, std::span<ExprRef const> operands)
{
    std::size_t index = operands.size();
    if (name.starts_with(OperandPrefix))
        std::from_chars(name.data() + OperandPrefix.size(), name.data() + name.size(), index);
    return index < operands.size() && operands[index]->isCallOf(Symbol::Function);
}

// Also where the algebra is missing: whoever asks for it learns what to install.
bool isKnownFunction(std::string_view name)
{
    return IsFunctionName(name) || IsAlgebraName(name);
}

}

std::string FunctionMeantBy(std::string_view written)
{
    const ExprRef symbol = SymbolOfInput(written, Kernel::running().currentContext);
    if (Kernel::running().values.get(symbol.get()).expression)
        return isFunctionOfUser(symbol.get()) ? std::string(written) : std::string();
    if (isKnownFunction(written))
        return std::string(written);
    if (written.size() < 2)
        return {};
    auto const* const book = std::ranges::find(bookNames, written, &BookName::written);
    if (book != std::end(bookNames) && isKnownFunction(book->function))
        return std::string(book->function);
    for (auto const& names : {FunctionNames(), AlgebraNames()})
        for (const std::string_view name : names)
            if (name.size() == written.size() && inSmallLetters(name) == written)
                return std::string(name);
    return {};
}

std::string_view NameInBooks(std::string_view function)
{
    auto const* const book = std::ranges::find(bookNames, function, &BookName::function);
    return book == std::end(bookNames) ? std::string_view() : book->written;
}

std::string WithSquareBrackets(std::string_view source, std::span<ExprRef const> operands)
{
    std::string result;
    std::vector<bool> areCalls; // for each round bracket that is open
    for (std::size_t at = 0; at < source.size(); ++at) {
        if (const std::size_t behind = behindText(source, at); behind > at) {
            result += source.substr(at, behind - at);
            at = behind - 1;
            continue;
        }
        char sign = source[at];
        if (sign == '(') {
            const std::string_view name = nameBefore(source, at);
            const std::string function = name.empty()                        ? std::string()
                                         : isCallableOperand(name, operands) ? std::string(name)
                                                                             : FunctionMeantBy(name);
            areCalls.push_back(!function.empty());
            if (!function.empty()) {
                result.resize(result.find_last_not_of(' ') + 1 - name.size());
                result += function;
            }
            sign = areCalls.back() ? '[' : '(';
            if (areCalls.back() && at + 1 < source.size() && source[at + 1] == '[')
                result += "[ "; // two of them would take a part
            else
                result += sign;
            continue;
        } else if (sign == ')' && !areCalls.empty()) {
            sign = areCalls.back() ? ']' : ')';
            areCalls.pop_back();
        }
        result += sign;
    }
    return result;
}

std::string WithIntegralCalls(std::string_view source)
{
    const std::size_t sign = source.rfind(integralSign); // the innermost one
    if (sign == source.npos)
        return std::string(source);
    std::string_view rest = source.substr(sign + integralSign.size());
    const std::size_t end = rest.find(differentialSign);
    if (end == rest.npos)
        return std::string(source);
    std::string_view integrand = rest.substr(0, end);
    std::string limits;
    if (const std::size_t brace = integrand.find_first_not_of(' ');
        brace != integrand.npos && integrand[brace] == '{') {
        const std::size_t close = integrand.find('}', brace);
        if (close == integrand.npos)
            return std::string(source);
        limits = integrand.substr(brace + 1, close - brace - 1);
        integrand.remove_prefix(close + 1);
    }
    rest = rest.substr(end + differentialSign.size());
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    std::size_t length = 0;
    while (length < rest.size() && (isInName(rest[length]) || (rest[length] & 0x80)))
        ++length;
    const std::string variable(rest.substr(0, length));
    const std::string range = limits.empty() ? variable : "{" + variable + "," + limits + "}";
    const bool isNothing = integrand.find_first_not_of(' ') == integrand.npos;
    return WithIntegralCalls(std::string(source.substr(0, sign)) + " Integrate[" +
                             (isNothing ? "1" : std::string(integrand)) + "," + range + "] " +
                             std::string(rest.substr(length)));
}
