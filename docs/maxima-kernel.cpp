// A kernel that lets maxima answer. After tools/build release synaptor it is built in the project's root by
//
//     g++ -std=c++20 -Isrc docs/maxima-kernel.cpp build/release/libsynaptor.a -lmd -lpthread -o maxima-kernel
#include "Synaptor/Synaptor.h"
#include "Synaptor/UTF8Text.h"

#include <algorithm>
#include <cctype>
#include <csignal>
#include <cstdlib>
#include <poll.h>
#include <set>
#include <string>
#include <sys/prctl.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

SYLink* program;
int message = 0; // SYMessageInterrupt, SYMessageAbort or SYMessageTerminate, when the user wants that

// Packets.

void send(char const* packet, std::string const& text)
{
    SYPutFunction(program, packet, 1);
    SYPutUTF8String(program, text);
    SYEndPacket(program);
    SYFlush(program);
}

// In an input of formulas everything is typed as maxima has it, where a name before a bracket is called.
bool isInput = false;

// A formula, or a part of one, in maxima's language.
struct Part
{
    std::string text;
    bool isBracketed = false;  // by a bracket that the user sees
    std::string function = {}; // what its end is before a bracket: sin²(x) is the square of sin(x)
    std::size_t functionStart = 0;
    bool isCalled = false;      // by a bracket behind it: li[2](x)
    bool isApart = false;       // by a blank from what comes next
    bool isApplied = false;     // ends with a function that is no variable, as sin is
    std::string arguments = {}; // what it is behind a function: f(x)² is the square of f(x), f(x)₁ its entry
    std::size_t lastFactor = 0; // where that begins in a name such as πx, and all that an exponent raises
    std::string series = {}; // of ∑ and ∏ with limits, what takes all behind them: sum(…,n,1,5) has it for …
};

bool isWord(char c)
{
    return std::isalnum((unsigned char)c) || c == '%' || c == '_' || (unsigned char)c >= 0x80;
}

bool isOperator(std::string const& word)
{
    constexpr std::string_view words =
        " and or not if then elseif else for from step next thru in while unless do ";
    return words.find(' ' + word + ' ') != words.npos;
}

std::string wordBefore(std::string const& text, std::size_t place)
{
    auto const end = text.begin() + long(std::min(place, text.size()));
    return {std::find_if_not(std::reverse_iterator(end), text.rend(), isWord).base(), end};
}

// What stands before the bracket that ends a text.
std::string_view beforeBracket(std::string_view text)
{
    int depth = 0;
    for (std::size_t place = text.size(); place-- > 0;) {
        depth +=
            int(text[place] == ')' || text[place] == ']') - int(text[place] == '(' || text[place] == '[');
        if (depth <= 0)
            return text.substr(0, place);
    }
    return {};
}

// Formulas take the sign in front of %e and %pi for a word of its own.
bool takeSign(std::string& text, Part& part)
{
    std::size_t const start = part.text.find_first_not_of('(');
    bool const isAlone = text.ends_with('%') && (text.size() == 1 || !isWord(text[text.size() - 2]));
    if (!isAlone || start == part.text.npos || !std::isalpha((unsigned char)part.text[start]))
        return false;
    auto const end = std::find_if_not(part.text.begin() + long(start), part.text.end(), isWord);
    if (end != part.text.end() && *end == '(')
        return false; // the last result, multiplied with a root
    text.pop_back();
    part.text.insert(start, "%");
    return true;
}

// Signs that stay until all between them, or in front of them, is known.
constexpr std::string_view Integral = "∫", Differential = "ⅆ", Degree = "°";

bool endsWithSign(std::string_view text)
{
    return text.ends_with(Integral) || text.ends_with(Differential);
}

// Stands for the sign between two words without a blank. They can be one number: formulas that were typed
// for another kernel have 2.5e-3 as 2.5, e, - and 3.
constexpr char joined = '\5';

bool isDigit(char c)
{
    return std::isdigit((unsigned char)c);
}

// Single letters are variables for the rest: x²(x+1) is a product.
std::set<std::string> definedFunctions;

// Whether that is the end of a number that begins before it: e-3, and b-3 of one with a point.
bool isExponent(std::string_view before, std::string_view text)
{
    std::size_t start = before.size();
    while (start > 0 && (isDigit(before[start - 1]) || before[start - 1] == '.'))
        --start;
    std::string_view const number = before.substr(start);
    bool const hasPoint = number.find('.') != number.npos;
    bool const isNumber = std::ranges::any_of(number, isDigit) && (start == 0 || !isWord(before[start - 1]));
    std::size_t const digits = text.find_first_of("+-") == 1 ? 2 : 1;
    std::size_t const end = std::min(text.find_first_not_of("0123456789", digits), text.size());
    return isNumber && std::string_view(hasPoint ? "eEbB" : "eE").find(text[0]) != text.npos &&
           end > digits && (end == text.size() || !(isWord(text[end]) || text[end] == '.'));
}

// Nobody multiplies with the last result, %, without a sign.
constexpr char const* noPercent = "error(\"Maxima takes % for the last result. 20 percent are 20/100, and a "
                                  "remainder is mod(7, 2).\")";

std::string withNumbers(std::string_view text)
{
    auto const isPercent = [&](std::size_t place) {
        return text[place] == '%' && (place + 1 == text.size() || !isWord(text[place + 1]));
    };
    std::string written;
    for (std::size_t place = 0; place < text.size(); ++place)
        if (text[place] != joined)
            written += text[place];
        else if (isPercent(place + 1))
            written += noPercent;
        else if (!isExponent(written, text.substr(place + 1)))
            written += '*';
    return written;
}

// Where the argument of sin x y ends, only brackets tell.
constexpr char const* noBrackets = "error(\"Maxima wants brackets behind a function, as in sin(x)^2.\")";

bool isElementary(std::string_view name)
{
    constexpr std::string_view functions[] = {"sin",  "cos",  "tan",  "cot",  "sec",  "csc", "asin", "acos",
                                              "atan", "sinh", "cosh", "tanh", "sqrt", "exp", "log",  "ln"};
    return std::ranges::find(functions, name) != std::end(functions);
}

// What can only be a factor: x, v0, α, Δt, %pi. Longer words can be functions, or any of the language.
bool isVariable(std::string const& word)
{
    if (word.empty() || !isWord(word[0]) || isDigit(word[0]) || definedFunctions.contains(word))
        return false;
    bool const isForeign = std::ranges::any_of(word, [](char c) { return (unsigned char)c >= 0x80; });
    constexpr std::string_view constants[] = {"%pi", "%phi", "%gamma"};
    return isForeign || word.find_last_not_of("0123456789") == std::size_t(word[0] == '%') ||
           std::ranges::find(constants, word) != std::end(constants);
}

// Of these the power -1 in front of a bracket is the inverse function, also where none has been defined.
bool isUsualFunction(std::string_view name)
{
    return name.size() == 1 && std::string_view("fghFGH").find(name) != std::string_view::npos;
}

// Whether one is (1/2) behind 3, which may be meant as their sum. In texts the program itself puts such a
// sign between a number and a formula.
constexpr std::string_view ofMixedNumber = " *(";

bool isMixedNumber(std::string_view number, std::string_view fraction)
{
    auto const digitsAt = [&](std::size_t start) {
        return fraction.substr(start, fraction.find_first_not_of("0123456789", start) - start);
    };
    if (number.empty() || !std::ranges::all_of(number, isDigit) || !fraction.starts_with('('))
        return false;
    std::string_view const above = digitsAt(1), below = digitsAt(std::min(above.size() + 2, fraction.size()));
    std::size_t const line = above.size() + 1, end = line + 1 + below.size();
    return !above.empty() && !below.empty() && fraction[line] == '/' && end < fraction.size() &&
           fraction[end] == ')' && std::pair(above.size(), above) < std::pair(below.size(), below);
}

constexpr char const* noBlanks =
    "error(\"Maxima wants a number without blanks, as in 1250, and a product with its sign: 1*250.\")";

constexpr char const* noCurrency =
    "error(\"Maxima takes a letter and digits for a name. An amount has no letter: 1250.00.\")";

std::string_view behindBrackets(std::string_view text)
{
    return text.substr(std::min(text.find_first_not_of('('), text.size()));
}

// Whether both are meant as one number: 1 250, also where only its end is above a line or raised.
bool isDigitGroup(std::string const& before, std::string_view behind)
{
    constexpr std::size_t most = 3;
    std::string const number = wordBefore(before, before.size());
    std::string_view const group = behindBrackets(behind), rest = group.substr(std::min(most, group.size()));
    return !number.empty() && number.size() <= most && std::ranges::all_of(number, isDigit) &&
           !before.substr(0, before.size() - number.size()).ends_with('.') && group.size() >= most &&
           std::ranges::all_of(group.substr(0, most), isDigit) &&
           (rest.empty() || std::string_view("./^*\5").find(rest[0]) != std::string_view::npos);
}

// Of 15 %/2, where a line or an exponent has taken the sign.
bool isPercentOfPart(std::string_view part)
{
    std::string_view const sign = behindBrackets(part);
    return sign.starts_with("%/") || sign.starts_with("%^");
}

// Maxima wants the sign that formulas leave out: 2 x, but f(x).
void append(Part& whole, Part part)
{
    std::string& text = whole.text;
    const bool isApart = std::exchange(whole.isApart, part.text == " ");
    if (part.text.empty() || part.text == " ")
        return;
    if (part.text == ".") {
        text += " . "; // a product, and no part of the numbers beside it
        return;
    }
    if (takeSign(text, part)) {
        text += part.text;
        return;
    }
    bool const isPowerOfCall = part.isBracketed && !whole.function.empty();
    if (isPowerOfCall)
        text.replace(whole.functionStart, text.npos, whole.function);
    std::string const word = wordBefore(text, text.size());
    bool const isOperand =
        !text.empty() && !endsWithSign(text) &&
        (isWord(text.back()) || std::string_view(")]!").find(text.back()) != std::string_view::npos);
    bool const isName = !word.empty() && !std::isdigit((unsigned char)word[0]);
    bool const isFunctionName = isName && !isApart && (!isVariable(word) || isUsualFunction(word));
    bool const isPowerBehindCalled = (whole.isCalled || isFunctionName) && !part.arguments.empty();
    bool const isBehindCalled = whole.isCalled && (isInput || !isApart);
    // Formulas that were typed for another kernel have brackets behind a name as those of a factor.
    bool const isBehindFunction =
        part.text == "(" ? isName || text.ends_with(']') : isFunctionName || (isName && isInput);
    bool const isCall =
        isPowerBehindCalled || (part.isBracketed && (isPowerOfCall || isBehindCalled || isBehindFunction));
    bool const begins = (isWord(part.text[0]) || part.text[0] == '(') && !part.text.starts_with(Degree);
    bool const goesOn = text.ends_with('_') || part.text[0] == '_'; // formulas may take x_1 for x_ and 1
    if (isOperator(word) || isOperator(part.text))
        text += ' ';
    else if (isOperand && begins && !isCall && !goesOn && whole.isApplied)
        text += noBrackets;
    else if (isDigitGroup(text, part.text))
        text += noBlanks;
    else if (isName && isDigit(word.back()) && behindBrackets(part.text).starts_with('.'))
        text += noCurrency;
    else if (isOperand && begins && !isCall && !goesOn && isMixedNumber(word, part.text))
        text += " *";
    else if (isOperand && begins && !isCall && !goesOn)
        text += isApart && !behindBrackets(part.text).starts_with('%') ? '*' : joined;
    whole.isApplied = part.isApplied;
    whole.isBracketed |= text.empty() && part.isBracketed;
    whole.function = part.function;
    whole.functionStart = text.size() + part.functionStart;
    text += isPowerBehindCalled ? part.arguments : part.text;
    std::string_view const before = beforeBracket(text);
    bool const isIndex = text.back() == ']' && (part.text == "]" || part.text[0] == '[');
    whole.isCalled = part.isCalled || (text.back() == ')' && before.ends_with("lambda")) ||
                     (isIndex && !before.empty() && isWord(before.back()));
}

// What has no meaning here is an error: a part left out would be another formula.
constexpr char const* noMeaning = "error(\"Maxima is not told what this means: ";
constexpr char const* noPartner = "error(\"A bracket has no partner in the same place.\")";
constexpr char const* noPart = "error(\"A place is still empty.\")";
constexpr char const* noIntegral = "error(\"Maxima writes integrals as in integrate(x^2, x, 0, 1).\")";
constexpr char const* noInverse =
    "error(\"The power -1 of a function is 1/sin(x) for some, asin(x) for others: write one of them.\")";
constexpr char const* noDerivative =
    "error(\"Maxima writes derivatives as in diff(f(x), x), and second ones as in diff(f(x), x, 2).\")";
constexpr char const* noRoot = "error(\"Maxima writes roots as in sqrt(2) and 8^(1/3).\")";
constexpr char const* noLimit = "error(\"Maxima writes limits as in limit(sin(x)/x, x, 0).\")";
constexpr char const* noLogarithm =
    "error(\"Maxima writes the logarithm of 8 to the base 2 as log(8)/log(2).\")";
constexpr char const* noLimits =
    "error(\"Maxima writes values between limits as in subst(1, x, x^2)-subst(0, x, x^2).\")";
constexpr char const* noLine = "error(\"Without a line this is no fraction. Binomials are binomial(5, 2).\")";
constexpr char const* noEnd = "error(\"Maxima reads on in the next line: end each input with a semicolon.\")";
constexpr char const* noComma =
    "error(\"Maxima takes a comma for the end of a value. A number has a point: 3.5.\")";

std::string unknown(std::string const& part)
{
    return noMeaning + part + "\")";
}

// The first of these in a text. Maxima would only see what else is wrong around it.
std::string errorIn(std::string const& text)
{
    std::size_t start = text.npos;
    for (char const* const error :
         {noMeaning, noPartner, noPart, noIntegral, noInverse, noDerivative, noRoot, noLimit, noLogarithm,
          noLimits, noLine, noBrackets, noEnd, noComma, noPercent, noBlanks, noCurrency})
        start = std::min(start, text.find(error));
    return start == text.npos ? "" : text.substr(start, text.find("\")", start) + 2 - start);
}

// A bracket in a fraction or power that closes one outside of it would be taken for another one.
std::string closed(std::string const& part)
{
    int depth = 0;
    bool isInString = false, isClosed = true;
    for (std::size_t i = 0; i < part.size(); ++i) {
        char const c = part[i];
        isInString ^= c == '"';
        if (!isInString)
            depth += int(c == '(' || c == '[') - int(c == ')' || c == ']');
        isClosed &= depth >= 0;
        i += int(c == '\\'); // what stands behind it means itself
    }
    return isClosed && depth == 0 ? part : noPartner;
}

// What maxima calls otherwise. Formulas take xπ for a name.
std::string translated(std::string token)
{
    constexpr std::pair<std::string_view, char const*> constants[] = {
        {"π", "%pi"}, {"∞", "inf"}, {"ⅇ", "%e"}, {"ⅈ", "%i"}, {"ⅉ", "%i"}};
    constexpr std::pair<std::string_view, char const*> names[] = {
        {"×", "*"},          {"⋅", "*"},          {"·", "*"},         {"\u2062", "*"}, {"−", "-"},
        {"÷", "/"},          {"≤", "<="},         {"≥", ">="},        {"≠", "#"},      {"∧", " and "},
        {"∨", " or "},       {"\uF527", noPart},  {"\uF528", noPart}, {"‖", "||"},     {"′", noDerivative},
        {"″", noDerivative}, {"∂", noDerivative}, {"√", noRoot},      {"∛", noRoot}};
    for (std::string_view const blank : {"\u00A0", "\u2009", "\u202F"}) // of 1 250
        if (token.starts_with(blank))
            token = token.size() > blank.size() ? token.substr(blank.size()) : " ";
    for (auto const& [sign, word] : constants)
        for (std::size_t place; token[0] != '"' && (place = token.find(sign)) != token.npos;) {
            bool const isLast = place + sign.size() == token.size();
            token.replace(place, sign.size(),
                          (place > 0 ? "*" : "") + std::string(word) + (isLast ? "" : "*"));
        }
    auto const* const name = std::ranges::find(names, token, [](auto const& pair) { return pair.first; });
    if (name != std::end(names))
        return name->second;
    // Results of the program's own kernel say how precise they are: 1.5`*^3.
    std::size_t const power = token.find("*^"), end = std::min(token.find('`'), power);
    if (end == token.npos || !std::isdigit((unsigned char)token[0]) || token.find("^^") != token.npos)
        return token;
    return token.substr(0, end) + (token[end - 1] == '.' ? "0" : "") +
           (power == token.npos ? "" : 'e' + token.substr(power + 2));
}

// With a letter for each character in quotes.
std::string withoutTexts(std::string text)
{
    bool isInText = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        bool const isEscaped = text[i] == '\\' && i + 1 < text.size();
        if (text[i] == '"')
            isInText = !isInText;
        else if (isInText)
            text[i] = '_';
        if (isEscaped)
            text[++i] = '_';
    }
    return text;
}

bool endsWithOperand(std::string_view text)
{
    std::size_t const end = text.find_last_not_of(' ') + 1;
    std::string const word = wordBefore(std::string(text), end);
    return end > 0 && !endsWithSign(text.substr(0, end)) &&
           (word.empty() ? std::string_view(")]!\"").find(text[end - 1]) != text.npos : !isOperator(word));
}

bool beginsOperand(std::string_view text)
{
    return !text.empty() && (isWord(text[0]) || text[0] == '(');
}

// Whether it has values side by side, as 2,5 has. In a bracket of their own maxima would keep the last one.
bool hasComma(std::string const& text)
{
    int depth = 0;
    return std::ranges::any_of(withoutTexts(text), [&](char c) {
        depth += int(c == '(' || c == '[') - int(c == ')' || c == ']');
        return depth == 0 && c == ',';
    });
}

// With limits an integral has them behind its sign, between two characters that nothing else has.
constexpr char limit = '\6';

// Where the factors end that begin there, which is in so many brackets.
std::size_t endOfTerm(std::string_view text, std::size_t start, int depth)
{
    std::size_t end = start;
    for (; end < text.size(); ++end) {
        char const c = text[end];
        depth += int(c == '(' || c == '[') - int(c == ')' || c == ']');
        bool const isBetween = std::string_view(",;$").find(c) != text.npos ||
                               (std::string_view("+-=<>#").find(c) != text.npos &&
                                endsWithOperand(text.substr(start, end - start)));
        if (depth < 0 || (depth == 0 && isBetween))
            break;
    }
    return end;
}

// Of ∫ x²ⅆx, and of ∫ ⅆx/x, where the rest of the term is integrated. What is not all there stays as it is:
// the rest may stand beside this formula.
std::string withIntegrals(std::string text)
{
    for (std::size_t sign = text.size(); sign > 0;) {
        std::string const shape = withoutTexts(text);
        sign = shape.rfind(Integral, sign - 1);
        if (sign == shape.npos)
            break;
        std::size_t start = sign + Integral.size();
        std::string limits;
        if (shape[start] == limit) {
            std::size_t const end = shape.find(limit, start + 1);
            limits = ',' + text.substr(start + 1, end - start - 1);
            start = end + 1;
        }
        std::size_t const differential = shape.find(Differential, start);
        std::size_t const name = shape.find_first_not_of(' ', differential + Differential.size());
        if (differential == shape.npos || name == shape.npos) {
            if (!limits.empty())
                return noIntegral;
            continue;
        }
        std::size_t const next = std::min(shape.find(Differential, name), shape.size());
        std::size_t const behind = std::size_t(
            std::find_if_not(shape.begin() + long(name), shape.begin() + long(next), isWord) - shape.begin());
        std::string body = text.substr(start, differential - start);
        int const depth = int(std::ranges::count_if(body, [](char c) { return c == '(' || c == '['; }) -
                              std::ranges::count_if(body, [](char c) { return c == ')' || c == ']'; }));
        std::size_t end = behind;
        if (std::size_t const last = body.find_last_not_of(" *"); depth == 0 && last != body.npos) {
            body.erase(last + 1);
        } else {
            end = endOfTerm(shape, behind, depth);
            std::size_t const rest = std::min(shape.find_first_not_of(" *", behind), end);
            body += (beginsOperand(shape.substr(rest)) ? "1*" : "1") + text.substr(rest, end - rest);
        }
        if (hasComma(body))
            return noComma;
        text.replace(sign, end - sign,
                     (endsWithOperand(text.substr(0, sign)) ? "*integrate(" : "integrate(") + body + ',' +
                         text.substr(name, behind - name) + limits + ')' +
                         (beginsOperand(shape.substr(end)) ? "*" : ""));
    }
    return text;
}

// The inputs with texts, which make operators of signs and words: infix("|"), postfix("deg").
std::string quotingInputs;

bool isOwnOperator(std::string const& sign)
{
    return quotingInputs.find('"' + sign + '"') != std::string::npos;
}

// Where the number ends that begins there: 2e3 is one, and 2e is none.
std::size_t endOfNumber(std::string const& text, std::size_t start)
{
    auto const behindDigits = [&](std::size_t place) {
        return std::min(text.find_first_not_of("0123456789", place), text.size());
    };
    std::size_t end = behindDigits(start);
    if (text[end] == '.' && isDigit(text[end + 1]))
        end = behindDigits(end + 1);
    if (end == text.size() || std::string_view("eEbBdDfFsS").find(text[end]) == std::string_view::npos)
        return end;
    std::size_t const digits = end + (text[end + 1] == '+' || text[end + 1] == '-' ? 2 : 1);
    return isDigit(text[digits]) ? behindDigits(digits) : end;
}

// Of sin^2(x) and f^-1(x), which would be products with x. Nothing behind any other power.
std::string powerOfFunction(std::string const& text, std::size_t exponent)
{
    bool const isNegative = exponent > 0 && text[exponent - 1] == '-';
    std::size_t const sign = exponent - std::size_t(isNegative);
    std::string const name = sign > 0 && text[sign - 1] == '^' ? wordBefore(text, sign - 1) : "";
    if (isNegative && isUsualFunction(name))
        return noInverse;
    if (name.empty() || (!isElementary(name) && !definedFunctions.contains(name)))
        return "";
    return isNegative ? noInverse : noBrackets;
}

// Between two lines. What stands in the next one belongs to another input, as far as one can tell.
constexpr char lineEnd = '\7';
constexpr char const blanks[] = {' ', lineEnd, 0};

// Of a: 5 b: 6, where a semicolon is missing.
bool isDefined(std::string const& text, std::size_t behindName)
{
    std::size_t place = behindName;
    for (int depth = 0; place < text.size(); ++place) {
        char const c = text[place];
        depth += int(c == '(' || c == '[') - int(c == ')' || c == ']');
        if (depth < 0 || (depth == 0 && std::string_view(" )]").find(c) == std::string_view::npos))
            break;
    }
    return text[place] == ':';
}

// Whether it calculates a value, by which what is behind its bracket is multiplied. Of functions it makes
// another one, as in (f+g)(x).
bool isCalculation(std::string const& text)
{
    int depth = 0;
    bool calculates = text.find_first_not_of("0123456789.") == text.npos;
    for (std::size_t start = 0, end; start < text.size(); start = end) {
        end = std::size_t(std::find_if_not(text.begin() + long(start), text.end(), isWord) - text.begin());
        std::string const word = text.substr(start, end - start);
        end = std::max(end, start + 1);
        if (text[end] != '(' && (isUsualFunction(word) || definedFunctions.contains(word)))
            return false;
        depth +=
            int(text[start] == '(' || text[start] == '[') - int(text[start] == ')' || text[start] == ']');
        calculates |= depth == 0 && std::string_view("+-*/^!").find(text[start]) != std::string_view::npos;
    }
    return calculates;
}

// Of (x+1)(x-1) and sin(x)(x+1), which maxima takes for calls. Nothing of f(2)(x) and (lambda([x],x^2))(3).
std::string signBehindBracket(std::string const& text)
{
    std::string const before(beforeBracket(text)), name = wordBefore(before, before.size());
    std::string const inside = text.substr(before.size() + 1, text.size() - before.size() - 2);
    if (!name.empty() && !isDigit(name[0]))
        return isElementary(name) ? "*" : "";
    if (before.ends_with(']') || (before.ends_with(')') && signBehindBracket(before).empty()))
        return "";
    std::string const function = inside.substr(0, inside.find('^'));
    bool const isPower = function.size() < inside.size();
    return isPower && (isElementary(function) || definedFunctions.contains(function)) ? noBrackets
           : isCalculation(inside)                                                    ? "*"
                                                                                      : "";
}

// Of 2x, 2(x+1), a b and (x+1)(x-1), which are errors or calls for maxima.
std::string withFactors(std::string const& text)
{
    static bool hasOtherDigits = false; // ibase: 16 makes a number of 2F
    hasOtherDigits |= text.find("ibase") != text.npos;
    if (hasOtherDigits)
        return text;
    std::string const shape = withoutTexts(text);
    auto const endOfWord = [&](std::size_t start) {
        return std::size_t(std::find_if_not(shape.begin() + long(start), shape.end(), isWord) -
                           shape.begin());
    };
    std::string written;
    for (std::size_t start = 0, end; start < text.size(); start = end) {
        bool const isNumber = isDigit(shape[start]);
        end = isNumber ? endOfNumber(shape, start) : std::max(endOfWord(start), start + 1);
        std::string const part = shape.substr(start, end - start);
        std::size_t const behind = std::min(shape.find_first_not_of(' ', end), shape.size());
        std::string const next = shape.substr(behind, endOfWord(behind) - behind);
        // Packages have operators of their own: a xor b.
        std::size_t const last = behind + next.size(),
                          other = std::min(shape.find_first_not_of(blanks, last), shape.size());
        bool const mayBeInfix = !isVariable(next) && !isElementary(next) && other > last &&
                                beginsOperand(shape.substr(other)) &&
                                !isOperator(shape.substr(other, endOfWord(other) - other));
        bool const isName = !mayBeInfix && !next.empty() && next != "%" && next[0] != '_' &&
                            !isDigit(next[0]) && !next.starts_with(Differential) && !isOperator(next) &&
                            !isOwnOperator(next) && !isDefined(shape, last);
        bool const isFactor = isNumber || part == ")" || part == "]" || part == "!" ||
                              (isVariable(part) && !isOwnOperator(part));
        written += text.substr(start, behind - start);
        end = behind;
        if (isNumber && shape[behind] == '(' && isDigitGroup(part, shape.substr(behind)))
            written += noBlanks;
        else if (isNumber && shape[behind] == '(' && isPercentOfPart(shape.substr(behind)))
            written += noPercent;
        else if (isNumber && shape[behind] == '(')
            written += powerOfFunction(shape, start) + '*';
        else if (part == ")" && shape[behind] == '(')
            written += signBehindBracket(shape.substr(0, start + 1));
        else if (isFactor && isName)
            written += '*';
    }
    return written;
}

// Of |x| and ||x||, unless the user has made an operator of that sign.
std::string withAbsoluteValues(std::string const& text)
{
    if (isOwnOperator("|"))
        return text;
    std::string const shape = withoutTexts(text);
    std::string written;
    std::vector<std::size_t> open; // bars and brackets
    for (std::size_t i = 0; i < text.size(); ++i) {
        char const c = shape[i];
        bool const isInBars = !open.empty() && written[open.back()] == '|';
        if (c == '|' && isInBars && endsWithOperand(written)) {
            bool const isFactor = endsWithOperand(written.substr(0, open.back()));
            written.replace(open.back(), 1, isFactor ? "*in_bars(" : "in_bars(");
            std::size_t const next = std::min(shape.find_first_not_of(' ', i + 1), shape.size());
            written += beginsOperand(shape.substr(i + 1)) || shape[next] == '(' ? ")*" : ")";
            open.pop_back();
            continue;
        }
        if (c == '(' || c == '[' || c == '|') {
            open.push_back(written.size());
        } else if (c == ')' || c == ']') {
            while (!open.empty() && written[open.back()] == '|')
                open.pop_back();
            if (!open.empty())
                open.pop_back();
        }
        written += text[i];
    }
    return written;
}

// A side of a structure: numbers, names and what has brackets need none.
std::string operand(std::string const& part)
{
    if (hasComma(part))
        return noComma;
    bool const isWhole = std::ranges::all_of(part, isWord) && !isOperator(part);
    bool const isBracket = part.starts_with('(') && part.ends_with(')') && beforeBracket(part).empty();
    return !part.empty() && (isWhole || isBracket) ? part : '(' + part + ')';
}

Part takePart();

std::vector<std::string> takeParts(int count)
{
    std::vector<std::string> parts;
    for (; count > 0; --count)
        parts.push_back(takePart().text);
    return parts;
}

std::string listed(std::vector<std::string> const& parts)
{
    std::string list;
    for (std::string const& part : parts)
        list += (list.empty() ? "" : ",") + (hasComma(part) ? noComma : part);
    return '[' + list + ']';
}

bool isFunction(std::string const& text)
{
    return std::ranges::all_of(text, isWord) && std::isalpha((unsigned char)text[0]) &&
           (text.size() > 1 || definedFunctions.contains(text));
}

// A text, or what boxes stand for.
Part takePart()
{
    if (SYGetType(program) != SYTypeFunction) {
        std::string text;
        SYGetUTF8String(program, &text);
        std::string const meaning = translated(text);
        return {.text = meaning,
                .isBracketed = text.starts_with('('),
                .isApplied = isElementary(text),
                .lastFactor = meaning == text ? 0 : meaning.rfind('*') + 1};
    }
    char const* name = "";
    int count = 0;
    SYGetFunction(program, &name, &count);
    std::string const head = name;
    SYDisownSymbol(program, name);
    if (head == "RowBox" || head == "TextBox") {
        // The pieces stand in a list.
        if (SYGetType(program) == SYTypeFunction) {
            SYGetFunction(program, &name, &count);
            SYDisownSymbol(program, name);
        }
        Part row;
        std::string series;
        for (; count > 0; --count) {
            Part part = takePart();
            if (!part.series.empty() && row.text.empty() && series.empty())
                series = part.series;
            else
                append(row, std::move(part));
        }
        return series.empty() ? row : Part{series.replace(series.find("…"), 3, row.text)};
    }
    // The lines of an input, which are inputs of their own.
    if (int lines = 0; head == "BoxData" && SYTestHead(program, "List", &lines)) {
        std::string inputs;
        for (std::string const& line : takeParts(lines))
            inputs += line + ";\n";
        takeParts(count - 1);
        return {inputs};
    }
    bool const isPower = head == "SuperscriptBox" && count > 1,
               isIndexed = head == "SubscriptBox" && count > 1;
    Part const base = isPower || isIndexed ? takePart() : Part();
    std::vector<std::string> parts = takeParts(count - int(isPower || isIndexed));
    if (isIndexed)
        parts.insert(parts.begin(), base.text);
    auto const is = [&](char const* box, std::size_t least) { return head == box && parts.size() >= least; };
    if (is("TagBox", 2) && parts[1] == "Differential")
        return {std::string(Differential)};
    if (head == "List")
        return {listed(parts)};
    if (is("BoxData", 1) || is("FormBox", 1) || is("StyleBox", 1) || is("TagBox", 1) ||
        is("AdjustmentBox", 1))
        return {parts[0]};
    std::ranges::transform(parts, parts.begin(), closed);
    if (is("SqrtBox", 1))
        return {"sqrt(" + parts[0] + ")"};
    if (is("RadicalBox", 2))
        return {'(' + operand(parts[0]) + "^(1/" + operand(parts[1]) + "))"};
    if (head == "Rule" && parts.size() == 2)
        return {parts[0] + "->" + parts[1]};
    if (head == "FractionBox" && std::ranges::find(parts, "FractionLine->0") != parts.end())
        return {noLine};
    // The letters of dx are factors in displayed formulas, and d would cancel out in d/dx.
    const std::string differential = std::string("d") + joined;
    if (is("FractionBox", 2) && parts[1].starts_with(differential) &&
        (parts[0] == "d" || parts[0].starts_with(differential) || parts[0].starts_with("(d^")))
        return {noDerivative};
    if (is("FractionBox", 2))
        return {'(' + operand(parts[0]) + '/' + operand(parts[1]) + ')'};
    if (isPower) {
        std::string const factors = base.text.substr(0, base.lastFactor);
        std::string const text = closed(base.text.substr(base.lastFactor));
        bool const isBracket = base.isBracketed && text.back() == ')' && beforeBracket(text).empty();
        std::string const name = wordBefore(text, text.size());
        bool const isDerivative = !name.empty() && name == text && !isDigit(name[0]) &&
                                  parts[0] == '(' + wordBefore(parts[0], parts[0].size() - 1) + ')';
        bool const isInverse = parts[0] == "-1" && (isFunction(text) || isUsualFunction(text));
        std::string const power = '^' + operand(parts[0]);
        return {.text = '(' + factors + operand(text) + power + ')',
                .function = isDerivative        ? noDerivative
                            : isInverse         ? noInverse
                            : !isFunction(text) ? ""
                                                : factors + "lambda([%u]," + text + "(%u)" + power + ")",
                .isApplied = isElementary(text),
                .arguments = isBracket ? text + power : ""};
    }
    if ((is("UnderscriptBox", 2) || is("SubscriptBox", 2)) && parts[0] == "lim")
        return {noLimit};
    bool const isScript = is("SubscriptBox", 2) || is("SubsuperscriptBox", 3);
    if (isScript && parts[0] == "log")
        return {noLogarithm};
    // Behind a list one index is that of an entry.
    if (isScript && (parts[0] == "|" || (parts.size() > 2 && parts[0].starts_with('['))))
        return {noLimits};
    if (is("SubscriptBox", 2)) {
        std::string const entry = parts[0] + "[" + parts[1] + "]";
        return {.text = entry, .arguments = base.isBracketed && beforeBracket(parts[0]).empty() ? entry : ""};
    }
    bool const isSum = !parts.empty() && parts[0] == "∑", isProduct = !parts.empty() && parts[0] == "∏";
    if ((isSum || isProduct) && (is("UnderoverscriptBox", 3) || is("SubsuperscriptBox", 3)))
        if (std::size_t const sign = parts[1].find('='); sign != std::string::npos)
            return {.text = unknown(parts[0]),
                    .series = (isSum ? "sum(…," : "product(…,") + parts[1].replace(sign, 1, ",") + "," +
                              parts[2] + ")"};
    if ((is("UnderoverscriptBox", 3) || is("SubsuperscriptBox", 3)) && parts[0] == Integral)
        return {parts[0] + limit + parts[1] + ',' + parts[2] + limit};
    if (is("SubsuperscriptBox", 3))
        return {"(" + parts[0] + "[" + parts[1] + "]^" + operand(parts[2]) + ")"};
    if (is("GridBox", 1) && !parts[0].starts_with('['))
        return {parts[0]}; // the error in its place
    if (is("GridBox", 1))
        return {"matrix(" + parts[0].substr(1, parts[0].size() - 2) + ")"};
    return {unknown(head)};
}

// The text of a packet, or its boxes with the name of their form behind them.
std::string takeInput()
{
    std::string text;
    if (SYGetType(program) != SYTypeFunction) {
        SYGetUTF8String(program, &text);
        return text;
    }
    int count = 0;
    if (SYTestHead(program, "MakeExpression", &count) || SYTestHead(program, "TextPacket", &count))
        return takeInput();
    return withIntegrals(withNumbers(takePart().text));
}

// The function for messages is called from within the library alone.
bool isPacketThere()
{
    bool const isThere = SYReady(program);
    if (message == SYMessageTerminate || SYError(program) != SYErrorNone)
        _exit(0);
    return isThere;
}

// The program asks the user, and gives the answer as a packet. Its dialog has one line, and closes when the
// input is answered: nothing for who stops instead.
std::string ask(std::string question)
{
    question.erase(0, question.find_first_not_of('\n'));
    std::ranges::replace(question, '\n', ' ');
    send("InputStringPacket", question);
    SYNewPacket(program);
    while (!isPacketThere() && message != SYMessageAbort)
        poll(nullptr, 0, 50);
    return message == SYMessageAbort ? "" : takeInput();
}

// The user chooses what to do: "c" to go on, "a" to abort, "i" to look into the evaluation.
std::string askAtInterrupt()
{
    SYPutFunction(program, "MenuPacket", 2);
    SYPutInteger(program, 1);
    SYPutString(program, "Interrupt> ");
    SYEndPacket(program);
    SYFlush(program);
    SYNewPacket(program);
    return takeInput();
}

// Maxima, at the other ends of two pipes.

pid_t maxima;
int toMaxima, fromMaxima;
bool isReady = false; // A signal before its first prompt would end it in its debugger.
std::string arrived;

void tell(std::string const& line)
{
    if (write(toMaxima, (line + '\n').data(), line.size() + 1) < 0)
        _exit(1);
}

// Bars are the length of a vector, where abs is that of each entry. It shows as abs all the same.
constexpr char const* lengthInBars =
    " (defun $in_bars (x) (let ((parts (and (consp x) (cdr x)))) (cond"
    " ((or (and ($matrixp x) (cdr parts) (cddar parts)) (and ($listp x) (some '$listp parts)))"
    " (merror \"A matrix in bars can be determinant(A), mat_norm(A, frobenius), or abs(A) of each entry:"
    " write one of them.\"))"
    " (($matrixp x) ($in_bars (if (cdr parts) (cons '(mlist) (mapcar 'cadr parts)) (car parts))))"
    " (($listp x) (mfuncall '$sqrt (addn (mapcar (lambda (part)"
    " (power (if (among '$%i part) (mfuncall '$cabs part) part) 2)) parts) nil)))"
    " (t (mfuncall '$abs x)))))"
    " (setf (get '$in_bars 'reversealias) '$abs)";

void startMaxima()
{
    int in[2], out[2];
    if (pipe(in) != 0 || pipe(out) != 0)
        _exit(1);
    maxima = fork();
    if (maxima == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // it ends with this kernel
        dup2(in[0], STDIN_FILENO);
        dup2(out[1], STDOUT_FILENO);
        for (int const end : {in[0], in[1], out[0], out[1]})
            close(end);
        execlp("maxima", "maxima", "--quiet", nullptr);
        _exit(127);
    }
    close(in[0]);
    close(out[1]);
    toMaxima = in[1];
    fromMaxima = out[0];
    // Its prompts and questions stand between two characters that nothing else has, and its results in one
    // line, also behind reset(). A third one stands before what it says of an error.
    tell(":lisp (progn (setf *prompt-prefix* (string (code-char 1)) *prompt-suffix* (string (code-char 2))"
         " (gethash '$display2d *variable-initial-values*) nil"
         " (gethash '$linel *variable-initial-values*) 100000"
         " (gethash '$ratprint *variable-initial-values*) nil)" // 0.1 became 1/10 on the way
         " (dolist (setting '($display2d $inchar $outchar)) (putprop setting '(lambda (name value)"
         " (unless (eq value (gethash name *variable-initial-values*))"
         " (merror \"Results stand in one line here, behind their numbers.\"))) 'assign))" +
         std::string(lengthInBars) +
         " (let ((tell (symbol-function '$errormsg))) (setf (symbol-function '$errormsg)"
         " (lambda (&rest all) (format t \"~&~a\" (code-char 5)) (apply tell all))))"
         " (values))\n(display2d: false, linel: 100000, ratprint: false, kill(labels))$");
}

constexpr char const* syntaxError = "incorrect syntax: ";

std::size_t startOfError(std::string const& text)
{
    return std::min(text.find('\5'), text.find(syntaxError));
}

// Behind an error of syntax maxima repeats the code, and calls each blank in it Space.
void sendError(std::string const& text)
{
    std::string shown;
    bool isCode = false;
    for (std::size_t start = 0, end; start < text.size(); start = end) {
        end = std::min(text.find('\n', start), text.size() - 1) + 1;
        std::string line = text.substr(start, end - start);
        for (std::size_t blank; isCode && (blank = line.find("Space")) != line.npos;)
            line.replace(blank, 5, " ");
        isCode = line.starts_with(syntaxError);
        shown += line;
    }
    std::erase(shown, '\5');
    SYPutFunction(program, "MessagePacket", 2);
    SYPutSymbol(program, "Maxima");
    SYPutString(program, "error");
    SYEndPacket(program);
    send("TextPacket", shown.substr(shown.find_first_not_of('\n')));
}

void sendPrinted(std::string const& text)
{
    std::size_t const error = startOfError(text);
    if (text.find_first_not_of(" \n") < error)
        send("TextPacket", text.substr(0, error));
    if (error != text.npos)
        sendError(text.substr(error));
}

// Lines that are printed show at once, and stay when the user stops what would come behind them. An error is
// one message.
void showPrinted()
{
    std::size_t const other =
        std::min({arrived.find("(%o"), arrived.find_first_of("\1\2\3\4"), startOfError(arrived)});
    std::size_t const end = arrived.rfind('\n', other) + 1;
    if (arrived.find_first_not_of(" \n") >= end)
        return;
    sendPrinted(arrived.substr(0, end));
    arrived.erase(0, end);
}

// What it says up to the next prompt or question.
struct Answer
{
    std::string said, question;
    int mark = 0;   // the number that it was told to say
    int aborts = 0; // how often the program has asked, five times a second

    bool isAborted() const { return aborts > 0; }
    bool isLast() const { return question.starts_with("(%i"); }
    // Results have the numbers by which maxima knows them: Out[3] is %o3.
    std::string number() const { return question.substr(3, question.find(')') - 3); }
};

// Again after a second: one that comes before a statement runs is lost. Where maxima reads, it stops at the
// next line.
void stop(Answer& answer)
{
    if (answer.aborts++ % 5 == 0) {
        kill(maxima, SIGINT);
        tell("");
    }
}

Answer listen(bool wasAborted = false, bool isStillRunning = false)
{
    Answer answer;
    if (wasAborted && isStillRunning)
        stop(answer);
    // What is printed may hold these characters as well.
    while (arrived.find('\2', arrived.find('\1')) == arrived.npos) {
        isPacketThere();
        if (!isReady)
            message = 0;
        std::string const wish = message == SYMessageInterrupt ? askAtInterrupt() : "";
        if (wish == "a")
            message = SYMessageAbort;
        if (wish == "i")
            send("TextPacket", "Maxima cannot be paused. It goes on.");
        if (message == SYMessageAbort)
            stop(answer);
        message = 0;
        pollfd news{fromMaxima, POLLIN, 0};
        if (poll(&news, 1, 50) <= 0)
            continue;
        char block[65536];
        ssize_t const size = read(fromMaxima, block, sizeof block);
        if (size <= 0) {
            send("TextPacket", "Maxima has ended, or is not installed.");
            _exit(1);
        }
        arrived.append(block, std::size_t(size));
        if (isReady && !wasAborted && !answer.isAborted())
            showPrinted();
    }
    std::size_t const end = arrived.find('\2', arrived.find('\1')), start = arrived.rfind('\1', end);
    answer.said = arrived.substr(0, start);
    answer.question = arrived.substr(start + 1, end - start - 1);
    if (std::size_t const mark = answer.said.find('\3'); answer.said.find('\4', mark) != answer.said.npos)
        answer.mark = std::atoi(answer.said.c_str() + mark + 1);
    arrived.erase(0, end + 1);
    return answer;
}

// Where the number, name, call or bracket begins that ends there.
std::size_t startOfOperand(std::string const& text)
{
    for (std::size_t place = 0; place < text.size(); ++place)
        if (isDigit(text[place]) && (place == 0 || !isWord(text[place - 1])) &&
            endOfNumber(text, place) == text.size())
            return place;
    bool const isBracket = text.ends_with(')') || text.ends_with(']');
    std::size_t const end = isBracket ? beforeBracket(text).size() : text.size();
    return end - wordBefore(text, end).size();
}

// Longer words can be functions, or any of the language.
bool endsWithFactor(std::string const& text)
{
    std::size_t const end = text.find_last_not_of(blanks) + 1;
    std::string const word = wordBefore(text, end);
    return word.size() == 1 || (!word.empty() && isDigit(word[0])) ||
           (end > 0 && std::string_view(")]!").find(text[end - 1]) != std::string_view::npos);
}

// Code as it is typed. Maxima takes all that is not ASCII for letters, and would answer x² by itself.
struct Code
{
    std::string text, error = {}; // in the place of all of it
    bool isSign = false;          // behind one that is a word for maxima: of πx it would make another
    bool isRaised = false;        // behind the first digit of x²⁰
    bool isDegree = false;        // behind 20°, which may still become 20°C
    bool takesSign = false;       // ?; is a name of Lisp, and ends nothing
    bool beginsLine = false;

    void add(std::string_view character)
    {
        constexpr std::u32string_view raised = U"⁰¹²³⁴⁵⁶⁷⁸⁹⁻";
        constexpr std::u32string_view spaces = U"\n\r\u00A0\u2002\u2003\u2009\u200A\u202F\u3000\uFEFF";
        std::size_t start = 0;
        char32_t const code = NextUTF8(character, start);
        std::size_t const digit = raised.find(code);
        takesSign |= text.ends_with('?') && !isWord(character[0]) && character != " " && character != "?";
        beginsLine = code == '\n' || (beginsLine && (text.ends_with(' ') || text.ends_with(lineEnd)));
        bool const isLisp = text.starts_with(':');
        if (beginsLine && !isLisp && code == '(' && endsWithFactor(text))
            error = noEnd;
        bool const wasRaised = std::exchange(isRaised, digit != raised.npos);
        if (isRaised != wasRaised)
            text += isRaised ? "^(" : ")";
        std::string const meaning = translated(std::string(character));
        bool const wasSign = std::exchange(isSign, meaning != character && isWord(meaning[0]));
        std::size_t const end = text.size();
        if (std::exchange(isDegree, character == Degree) && isLetter(code) && isWord(character[0]))
            error = ::unknown(std::string(Degree) + std::string(character));
        if (isDegree)
            takeDegrees();
        else if (isRaised)
            text += "0123456789-"[digit];
        else if (code == '\n')
            text += lineEnd;
        else if (spaces.find(code) != spaces.npos)
            text += ' ';
        else if (meaning != character || isLetter(code))
            text += meaning;
        else
            error = ::unknown(std::string(character));
        bool const joins = end > 0 && isWord(text[end - 1]) && beginsOperand(text.substr(end));
        if (joins && (isSign || wasSign))
            text.insert(end, "*");
    }

    // All of it stands below the line in 90°/30°.
    void takeDegrees()
    {
        text.erase(text.find_last_not_of(' ') + 1);
        std::size_t const start = startOfOperand(text);
        if (start == text.size())
            error = ::unknown(std::string(Degree));
        std::size_t const before = text.find_last_not_of(' ', start - 1) + 1;
        bool const isFactor = start > 0 && before < start && isVariable(wordBefore(text, before));
        text = text.substr(0, start) + (isFactor ? "*(" : "(") + text.substr(start) + "*%pi/180)";
    }

    static bool isLetter(char32_t code)
    {
        constexpr std::pair<char32_t, char32_t> letters[] = {
            {0, 0x7F},        {0xAA, 0xAA},     {0xB5, 0xB5},     {0xBA, 0xBA},     {0xC0, 0x1FFF},
            {0x2080, 0x209C}, {0x2100, 0x214F}, {0x222B, 0x222B}, {0x2C00, 0xE7FF}, {0xF900, 0x10'FFFF}};
        return std::ranges::any_of(
            letters, [=](auto const& range) { return range.first <= code && code <= range.second; });
    }
};

std::string quoted(std::string const& text)
{
    std::string quoted = "\"";
    for (char const c : text)
        quoted += c == '"' || c == '\\' ? std::string{'\\', c} : std::string{c};
    return quoted + '"';
}

// In one line: behind an error maxima drops the rest of the line, and would read the next one as an input of
// its own. What has lines in a text, or might not end where it ends here, is handed over as a text.
std::string statementOf(Code const& code)
{
    bool const isLisp = code.text.starts_with(':') || code.takesSign;
    if (code.text.find('"') != code.text.npos)
        quotingInputs += code.text;
    std::string line = isLisp ? code.text : withFactors(code.text);
    std::ranges::replace(line, lineEnd, ' ');
    std::string const text = isLisp ? line : withAbsoluteValues(withIntegrals(line));
    std::string const signs = isLisp ? "" : withoutTexts(text);
    // By itself ⅆ is no variable, which would cancel out in ⅆy/ⅆx.
    std::string const left = signs.find(Integral) != signs.npos       ? noIntegral
                             : signs.find(Differential) != signs.npos ? noDerivative
                                                                      : "";
    if (std::string const error = errorIn(text + code.error + left); !error.empty())
        return error + ';';
    if (!code.takesSign && text.find('\n') == text.npos)
        return text;
    return "eval_string(" + quoted(text) + ")" + text.back();
}

// The statements of an input, each with the ";" or "$" at its end, and without comments. Maxima would wait
// for the end of what is left open.
struct Statements
{
    std::vector<std::string> all;
    char const* open = nullptr;
};
Statements divided(std::string const& input)
{
    Statements found;
    Code code;
    int comments = 0;
    bool isInString = false;
    for (std::size_t i = 0; i < input.size(); ++i) {
        std::string const two = input.substr(i, 2);
        if (!isInString && (two == "/*" || (comments > 0 && two == "*/"))) {
            comments += two == "/*" ? 1 : -1;
            code.add(" ");
            ++i;
        } else if (comments == 0) {
            std::size_t end = i;
            NextUTF8(input, end);
            std::string const character = input.substr(i, end - i);
            if (isInString)
                code.text += character;
            else
                code.add(character);
            i = end - 1;
            if (input[i] == '\\')
                code.text += i + 1 < input.size() ? input[++i] : ' ';
            else if (input[i] == '"')
                isInString = !isInString;
            else if (!isInString && (input[i] == ';' || input[i] == '$'))
                found.all.push_back(statementOf(std::exchange(code, {})));
        }
    }
    code.add(";");
    found.all.push_back(statementOf(code));
    std::erase_if(found.all, [](auto const& each) { return each.find_first_not_of(" \t\n;$") == each.npos; });
    if (isInString || comments > 0)
        found.open =
            isInString ? "A \" is missing at the end of a text." : "A */ is missing at the end of a comment.";
    return found;
}

// The result of input 3 begins with "(%o3) "; what stands in front was printed. It is input as well, of which
// parts can be taken.
void show(std::string said, std::string const& number)
{
    std::size_t const name = said.find("(%o" + number + ") ");
    if (std::string const printed = said.substr(0, name); printed.find_first_not_of(" \n") != printed.npos)
        sendPrinted(printed);
    if (name == said.npos)
        return;
    said.erase(said.find_last_not_of('\n') + 1);
    send("OutputNamePacket", "Out[" + number + "]= ");
    send("ReturnInputFormPacket", said.substr(name + number.size() + 5));
}

// False when the user answers nothing, and wants no more of it.
bool answerQuestion(Answer const& question)
{
    show(question.said, {});
    Statements reply;
    while ((reply = divided(ask(question.question))).open)
        send("TextPacket", reply.open);
    if (!reply.all.empty())
        tell(reply.all[0]);
    return !reply.all.empty();
}

// What was given a value: x: 1.
std::set<std::string> variables;

// What people bring along from the program's own calculator, and maxima takes otherwise without a word.

std::string explainBrackets(std::string const& statement)
{
    struct OtherFunction
    {
        std::string_view name;
        char const* here; // null where the calculator has it as well
    };
    constexpr OtherFunction functions[] = {
        {"Cos", nullptr},
        {"D", "diff(x^2, x)"},
        {"Det", "determinant(A)"},
        {"Exp", nullptr},
        {"Expand", "expand((x + 1)^2)"},
        {"Factor", "factor(x^2 - 1)"},
        {"Fit", "lsquares_estimates(A, [x, y], y = a*x + b, [a, b])"},
        {"Integrate", "integrate(x^2, x)"},
        {"Inverse", "invert(A)"},
        {"Limit", "limit(sin(x)/x, x, 0)"},
        {"ListLinePlot", nullptr},
        {"ListPlot", nullptr},
        {"Log", nullptr},
        {"Mean", nullptr},
        {"Plot", nullptr},
        {"Simplify", "ratsimp(x^2/x)"},
        {"Sin", nullptr},
        {"Solve", "solve(x^2 = 4, x)"},
        {"Sqrt", nullptr},
        {"StandardDeviation", "std([8.4, 8.5])"},
        {"Table", nullptr},
        {"Tan", nullptr},
        {"Total", nullptr},
    };
    for (std::size_t place = 0; (place = statement.find('[', place)) != statement.npos; ++place) {
        std::string const name = wordBefore(statement, place);
        auto const* const other = std::ranges::find(functions, name, &OtherFunction::name);
        if (other == std::end(functions))
            continue;
        std::string const rule = "Maxima writes functions with small letters and round brackets, as in ";
        return other->here ? rule + other->here + "."
                           : rule + "sin(x). " + name +
                                 "[...] is for the program's own calculator: choose Evaluation | Cell's "
                                 "Kernel | Local.";
    }
    return {};
}

std::string explainEquation(std::string const& statement, std::string const&)
{
    std::size_t const sign = statement.find('=');
    if (sign == statement.npos || statement[sign + 1] == '=')
        return {};
    std::size_t const end = statement.find_last_not_of(" =", sign) + 1;
    std::string const name = wordBefore(statement, end);
    if (name.empty() || isDigit(name[0]) || statement.find_first_not_of(' ') != end - name.size())
        return {};
    return name + " = ... is an equation for maxima. " + name + ": ... gives " + name + " a value.";
}

std::string takesCall(std::string const& name)
{
    return "Maxima takes " + name + "(...) for a function of that name. The product is " + name + "*(...).";
}

// Products are written like that elsewhere.
std::string explainCalls(std::string const& statement, std::string const& said)
{
    std::string const shape = withoutTexts(statement);
    for (std::size_t place = 0; (place = shape.find('(', place)) != shape.npos; ++place) {
        std::string const name = wordBefore(shape, place);
        bool const isValueCalled =
            variables.contains(name) && (said.find(")(") != said.npos || said.find("](") != said.npos);
        if (name.size() != 1 || definedFunctions.contains(name) ||
            (said.find(name + '(') == said.npos && !isValueCalled))
            continue;
        if (isValueCalled)
            return takesCall(name);
        for (std::size_t other = 0; (other = shape.find(name, other)) != shape.npos; ++other)
            if (wordBefore(shape, other).empty() && !isWord(shape[other + 1]) && shape[other + 1] != '(')
                return takesCall(name);
    }
    return {};
}

// Whether a name, or one with the sign behind it, was typed and is still in the result.
bool isLeft(std::string_view name, std::string const& statement, std::string const& said)
{
    auto const isIn = [name](std::string_view text) {
        for (std::size_t place = 0; (place = text.find(name, place)) != text.npos; ++place) {
            std::size_t const end = place + name.size();
            bool const isWhole = !isWord(name.back()) || end == text.size() || !isWord(text[end]);
            if (isWhole && (place == 0 || !isWord(text[place - 1])))
                return true;
        }
        return false;
    };
    return isIn(withoutTexts(statement)) &&
           isIn(std::string_view(said).substr(std::min(said.rfind("(%o"), said.size())));
}

std::string explainNames(std::string const& statement, std::string const& said)
{
    for (char const* const name : {"e^", "ln(", "pi"})
        if (isLeft(name, statement, said))
            return "Maxima writes the number e as %e, i as %i, π as %pi, and the natural logarithm as "
                   "log(x).";
    return {};
}

std::string explainFunctions(std::string const& statement, std::string const& said)
{
    for (char const* const name : {"arcsin(", "arccos(", "arctan(", "lg("})
        if (isLeft(name, statement, said))
            return "Maxima writes inverse functions as asin(x), acos(x) and atan(x), and the logarithm to "
                   "the base 10 as log(x)/log(10).";
    return {};
}

std::string explainFactors(std::string const& statement, std::string const& said)
{
    std::string const shape = withoutTexts(statement);
    for (std::size_t place = 0; (place = shape.find(")(", place)) != shape.npos; ++place) {
        std::string_view const before = beforeBracket(std::string_view(shape).substr(0, place + 1));
        if ((before.empty() || !isWord(before.back())) && said.find(")(") != said.npos)
            return "Maxima takes (...)(...) for a function and its argument. The product is (...)*(...).";
    }
    return {};
}

// Of dy/dx and (d^2*w)/(dx^2), as long as dx has no value.
std::string explainDerivatives(std::string const& statement, std::string const& said)
{
    std::string const shape = withoutTexts(statement);
    std::string const result = said.substr(std::min(said.rfind("(%o"), said.size()));
    auto const wordAt = [&](std::size_t start) {
        return std::string(shape.begin() + long(start),
                           std::find_if_not(shape.begin() + long(start), shape.end(), isWord));
    };
    auto const isDifferential = [](std::string const& word) {
        return word[0] == 'd' && (word.size() == 2 || (word.size() == 3 && (unsigned char)word[1] >= 0x80));
    };
    for (std::size_t line = 0; (line = shape.find('/', line)) != shape.npos; ++line) {
        std::string const below = wordAt(std::min(shape.find_first_not_of(" (", line + 1), shape.size()));
        if (!isDifferential(below) || result.find(below) == result.npos)
            continue;
        std::size_t start = line;
        for (int depth = 0; start > 0; --start) {
            char const c = shape[start - 1];
            if (depth == 0 && c != ')' && c != '^' && !isWord(c))
                break;
            depth += int(c == ')') - int(c == '(');
        }
        std::string const above = wordAt(std::min(shape.find_first_not_of('(', start), shape.size()));
        if (above == "d" || isDifferential(above))
            return "Maxima takes dy/dx for a quotient. A derivative is diff(f(x), x), a second one "
                   "diff(f(x), x, 2).";
    }
    return {};
}

// With x: 1 and y: 1 the names σ_x and σ_y would be the same one. By i to n entries are counted.
std::string explainIndices(std::string const& statement, std::string const&)
{
    std::string const shape = withoutTexts(statement);
    for (std::size_t place = 0; (place = shape.find('[', place)) != shape.npos; ++place) {
        std::string const name = wordBefore(shape, place);
        std::string const index = shape.substr(place + 1, shape.find(']', place) - place - 1);
        bool const isCount = index.size() == 1 && index[0] >= 'i' && index[0] <= 'n';
        if (!name.empty() && !isCount && variables.contains(index) &&
            shape.find(',' + index + ',') == shape.npos && shape.find("for " + index) == shape.npos)
            return "Maxima takes the index in " + name + '[' + index + "] for the variable " + index +
                   ", which has a value. " + name + index + " is a name of its own.";
    }
    return {};
}

std::string explainMixedNumbers(std::string const& statement, std::string const&)
{
    std::string const shape = withoutTexts(statement);
    for (std::size_t sign = 0; (sign = shape.find(ofMixedNumber, sign)) != shape.npos; ++sign) {
        std::string const number = wordBefore(shape, sign), behind = shape.substr(sign + 2);
        std::string const fraction = behind.substr(1, behind.find(')') - 1);
        if (isMixedNumber(number, behind) && !(shape.substr(0, sign - number.size()).ends_with('.')))
            return "Here " + number + " " + fraction + " is the product of both. Their sum is " + number +
                   " + " + fraction + ".";
    }
    return {};
}

std::string explainUnequal(std::string const& statement, std::string const&)
{
    return withoutTexts(statement).find("!=") == statement.npos
               ? ""
               : "Maxima takes a!=b for an equation with the factorial of a. Unequal is #, as in a # b.";
}

std::string explainSets(std::string const& statement, std::string const& said)
{
    std::size_t const start = statement.find('{'), end = statement.rfind('}');
    if (start == statement.npos || end == statement.npos || end < start)
        return {};
    std::string typed = statement.substr(start, end + 1 - start);
    std::erase(typed, ' ');
    if (said.find(typed) != said.npos)
        return {};
    return "Maxima takes {...} for a set: it sorts the values, and keeps equal ones once. In a list, [...], "
           "all "
           "stay in their places.";
}

// Unknown functions stay as they were typed.
std::string explainPackages(std::string const& statement, std::string const& said)
{
    constexpr std::pair<std::string_view, char const*> packages[] = {
        {" mean median std std1 var var1 ", "descriptive"},
        {" lsquares_estimates ", "lsquares"},
        {" linear_regression ", "stats"}};
    std::string_view const result = std::string_view(said).substr(std::min(said.rfind("(%o"), said.size()));
    for (std::size_t place = 0; (place = statement.find('(', place)) != statement.npos; ++place) {
        std::string const name = wordBefore(statement, place);
        for (auto const& [functions, package] : packages)
            if (!name.empty() && functions.find(' ' + name + ' ') != functions.npos &&
                result.find(name + '(') != result.npos)
                return "Maxima knows " + name + " after load(" + package + ").";
    }
    return {};
}

std::string textOf(std::string const& error)
{
    return error.substr(error.find('"') + 1, error.rfind('"') - error.find('"') - 1);
}

// Of 4*(1-0,25), which is 4*25: maxima calculates the first value for nothing, unless a variable keeps it.
std::string explainSequences(std::string const& statement)
{
    std::string const shape = withoutTexts(statement);
    for (std::size_t comma = 0; (comma = shape.find(',', comma + 1)) != shape.npos;) {
        std::string const before(beforeBracket(shape.substr(0, comma) + ')'));
        std::string const values = shape.substr(before.size(), comma - before.size());
        bool const isSequence = values.starts_with('(') && !endsWithOperand(before);
        bool const isKept = values.find(':', values.rfind(',') + 1) != values.npos;
        bool const isNumber =
            isDigit(shape[comma - 1]) && (isDigit(shape[comma + 1]) || shape[comma + 1] == '(');
        if (isSequence && !isKept && isNumber)
            return textOf(noComma);
    }
    return {};
}

std::string explainErrors(std::string const& said)
{
    // apply: found a evaluates to 5 where a function was expected.
    constexpr std::string_view found = "apply: found ", hasValue = " evaluates to ",
                               noFunction = " where a function was expected";
    if (std::size_t const start = said.find(found), end = said.find(noFunction, start); end != said.npos) {
        std::string const called = said.substr(start + found.size(), end - start - found.size());
        std::size_t const value = called.find(hasValue);
        std::string const name = called.substr(0, value);
        std::string const is =
            value == called.npos ? " is" : " is " + called.substr(value + hasValue.size()) + " here, and";
        return name + is + " no function. The product is " + name + "*(...).";
    }
    if (said.find("ev: improper argument") != said.npos ||
        said.find("expected exactly 1 arguments but got 2") != said.npos)
        return textOf(noComma);
    if (said.find("Found LOGICAL expression where ALGEBRAIC") != said.npos)
        return "Maxima compares two values at a time, as in 1 < x and x < 3.";
    if (said.find("% is not an infix") != said.npos)
        return textOf(noPercent);
    if (said.find("incorrect syntax: | is not") != said.npos)
        return "Maxima writes the absolute value of x as abs(x).";
    if (said.find("' is not an infix") != said.npos)
        return "A ' makes no derivative for maxima. It writes diff(f(x), x), and for the second one "
               "diff(f(x), x, 2).";
    std::string const word = wordBefore(said, std::min(said.find(" is not an infix operator"), said.size()));
    return word.empty() || isDigit(word[0])
               ? ""
               : "Maxima wants a * in products, as in a*x, and a semicolon behind each input.";
}

std::string explainPlots(std::string const& statement, std::string const&)
{
    constexpr char const* functions[] = {"plot2d(", "plot3d(", "draw2d(", "draw3d("};
    if (std::ranges::none_of(functions,
                             [&](char const* name) { return statement.find(name) != statement.npos; }))
        return {};
    return "Maxima shows plots in a window of their own. The program's own calculator plots in the notebook, "
           "as "
           "in Plot[Sin[x], {x, 0, 10}]: choose Evaluation | Cell's Kernel | Local.";
}

std::string explainMatrices(std::string const& statement, std::string const& said)
{
    std::size_t const result = said.rfind("(%o");
    if (said.find(") matrix(", result) == said.npos && said.find(") [", result) == said.npos)
        return {};
    const auto isBehindNumber = [&](std::size_t place) {
        std::string const word = wordBefore(statement, statement.find_last_not_of(' ', place - 1) + 1);
        return !word.empty() && isDigit(word[0]);
    };
    int depth = 0; // in entries and arguments
    for (std::size_t place = 0; place < statement.size(); ++place) {
        char const sign = statement[place], next = statement[place + 1];
        if (sign == '(' || sign == '[')
            depth += int(depth > 0 || sign == '[' || !wordBefore(statement, place).empty());
        else if (sign == ')' || sign == ']')
            depth -= int(depth > 0);
        else if (sign == '^' && next == '^')
            ++place;
        else if (depth == 0 && (sign == '^' || (sign == '*' && !isDigit(next))) && !isBehindNumber(place))
            return "Maxima calculates ^ and * of lists and matrices entry by entry. A . B is their product, "
                   "A^^2 a power, A^^-1 the inverse, transpose(A) the transpose.";
    }
    return {};
}

// Functions that maxima doesn't know are a mistake each time. All else can be meant: it is told of one
// statement, and again only where that is evaluated anew, which takes away what was told.
void explain(std::string const& statement, std::string const& said)
{
    struct Explanation
    {
        std::string (*textFor)(std::string const&, std::string const&);
        std::string told = {};
    };
    static Explanation explanations[] = {{explainEquation},  {explainSets},         {explainMatrices},
                                         {explainPlots},     {explainCalls},        {explainFactors},
                                         {explainFunctions}, {explainMixedNumbers}, {explainNames},
                                         {explainUnequal},   {explainDerivatives},  {explainIndices}};
    std::string text = explainBrackets(statement);
    if (text.empty())
        text = explainPackages(statement, said);
    if (text.empty())
        text = explainErrors(said);
    if (text.empty())
        text = explainSequences(statement);
    for (Explanation& each : explanations)
        if (text.empty() && (each.told.empty() || each.told == statement)) {
            text = each.textFor(statement, said);
            if (!text.empty())
                each.told = statement;
        }
    if (!text.empty())
        send("TextPacket", text);
}

// False when it was aborted. Whatever maxima makes of a statement, all that it says up to a new mark belongs
// to it. A signal that comes late can take the mark away, so that behind each other answer a newer one is
// wanted.
bool evaluateStatement(std::string const& statement, std::string& number)
{
    static int newest = 0;
    bool isAborted = false;
    std::size_t const bracket = statement.find('('), definition = statement.find(":=");
    if (bracket < definition && definition != statement.npos)
        definedFunctions.insert(wordBefore(statement, bracket));
    if (std::size_t const colon = statement.find(':'); colon < statement.find_first_of("=(["))
        variables.insert(wordBefore(statement, statement.find_last_not_of(' ', colon - 1) + 1));
    tell(statement);
    for (Answer answer = listen();; answer = listen(isAborted, !answer.isLast())) {
        isAborted |= answer.isAborted();
        if (!answer.isLast()) {
            isAborted = isAborted || !answerQuestion(answer);
            continue;
        }
        number = answer.number();
        if (answer.mark == 0) {
            if (!isAborted) {
                explain(statement, answer.said);
                show(answer.said, std::to_string(std::stoi(number) - 1));
            }
            tell(":lisp (progn (format t \"~a~d~a\" (code-char 3) " + std::to_string(++newest) +
                 " (code-char 4)) (values))");
        } else if (answer.mark == newest) {
            break;
        }
    }
    if (isAborted)
        send("ReturnInputFormPacket", "$Aborted");
    return !isAborted;
}

// The number of the next input.
std::string evaluate(std::string const& input, std::string number)
{
    message = 0; // what came before was not meant for this input
    Statements const statements = divided(input);
    if (statements.open) {
        send("TextPacket", statements.open);
        return number;
    }
    for (std::string const& statement : statements.all)
        if (!evaluateStatement(statement, number))
            break;
    return number;
}

// What the program asks for while maxima waits for an input. Lisp answers it, which counts no inputs.
std::string saidByLisp(std::string const& form)
{
    tell(":lisp (progn (princ (code-char 3)) " + form + " (princ (code-char 4)) (values))");
    std::string const said = listen().said;
    std::size_t const start = said.find('\3') + 1, end = said.find('\4', start);
    return end == said.npos ? "" : said.substr(start, end - start);
}

// Heads and symbols come with their contexts.
std::string withoutContext(std::string const& name)
{
    return name.substr(name.rfind('`') + 1);
}

std::string takeHead(int& count)
{
    char const* head = "";
    SYGetFunction(program, &head, &count);
    std::string const name = withoutContext(head);
    SYDisownSymbol(program, head);
    return name;
}

void sendCompletions()
{
    std::string const start = takePart().text;
    std::string const found = saidByLisp("(dolist (name (cdr (mfuncall '$apropos " + quoted(start) +
                                         "))) (format t \"~a~%\" (print-invert-case (stripdollar name))))");
    std::vector<std::string> names;
    for (std::size_t place = 0, end; (end = found.find('\n', place)) != found.npos; place = end + 1)
        if (std::string const name = found.substr(place, end - place);
            name.starts_with(start) && std::ranges::all_of(name, isWord))
            names.push_back(name);
    SYPutFunction(program, "CompletionsListPacket", 1);
    SYPutFunction(program, "List", int(names.size()));
    for (std::string const& name : names)
        SYPutUTF8String(program, name);
    SYEndPacket(program);
}

// A variable that is shown or set, t or Set[t, 6.82], stands in functions that say how. Nothing for any other
// expression.
std::string takeVariable()
{
    int const type = SYGetType(program);
    if (type != SYTypeFunction) {
        std::string const name = withoutContext(takePart().text);
        return type == SYTypeSymbol && std::ranges::all_of(name, isWord) ? name : "";
    }
    int count = 0;
    std::string const head = takeHead(count);
    constexpr std::string_view around = " TimeConstrained Refresh ReleasedDynamic N ToBoxes Set ";
    std::string variable = count > 0 ? takeVariable() : "", value;
    for (int part = 1; part < count; ++part) {
        bool const isText = SYGetType(program) == SYTypeString;
        value = takePart().text;
        value = isText ? quoted(value) : value == "True" ? "true" : value == "False" ? "false" : value;
    }
    if (variable.empty() || around.find(' ' + head + ' ') == around.npos)
        return "";
    return head == "Set" ? variable + ": " + value : head == "N" ? "float(" + variable + ")" : variable;
}

// The objects of the program that show a variable.
std::set<int> showing;

void putObjects(std::set<int> const& objects)
{
    SYPutFunction(program, "List", int(objects.size()));
    for (int const object : objects)
        SYPutInteger(program, object);
}

// Its value, and who else is to show it anew.
void sendVariable()
{
    std::string const variable = takeVariable();
    int object = 0;
    SYGetInteger(program, &object);
    if (object != 0 && !variable.empty())
        showing.insert(object);
    std::string const value =
        variable.empty() ? ""
                         : saidByLisp("(let ((value (mfuncall '$eval_string " + quoted(variable) +
                                      "))) (princ (if (stringp value) value (mfuncall '$string value))))");
    SYPutFunction(program, "ReturnPacket", 1);
    SYPutFunction(program, "List", 3);
    char* end = nullptr;
    double const number = std::strtod(value.c_str(), &end);
    if (value.empty())
        SYPutSymbol(program, "$Aborted"); // a control goes back to where it was
    else if (value == "true" || value == "false")
        SYPutSymbol(program, value == "true" ? "True" : "False");
    else if (*end == 0)
        SYPutDouble(program, number);
    else
        SYPutUTF8String(program, value);
    SYPutSymbol(program, "True");
    bool const isSet = variable.find(':') != variable.npos; // each that is named here looks again
    putObjects(isSet ? showing : std::set<int>());
    SYEndPacket(program);
}

// The program counts on one answer to each.
void answerRequest()
{
    int count = 0;
    std::string const request = SYGetType(program) == SYTypeFunction ? takeHead(count) : "";
    if (request == "SynchronousDynamicEvaluate")
        return sendVariable();
    if (request == "CallFrontEnd") {
        // The kernel shall say that it is ready for requests.
        SYPutFunction(program, "CallPacket", 1);
        SYPutFunction(program, ("FrontEnd`" + takeHead(count)).c_str(), 0);
        SYEndPacket(program);
    } else if (request == "FC") {
        sendCompletions();
    }
    // A formula of an input is wanted in maxima's language. Nothing else is known here.
    send("ReturnPacket", request == "ConvertForm" ? takeInput() : "$Failed");
}

// An input may have changed what they show.
void updateObjects()
{
    if (showing.empty())
        return;
    SYPutFunction(program, "CallPacket", 1);
    SYPutFunction(program, "FrontEnd`UpdateDynamicObjects", 1);
    putObjects(showing);
    SYEndPacket(program);
}

}

int main(int count, char** words)
{
    int error = 0;
    program = SYOpenArgcArgv(SYInitialize(), count, words, &error);
    if (!program || !SYConnect(program))
        return 1;
    SYSetMessageHandler(program, [](SYLink*, int code, int) { message = code; });
    startMaxima();
    std::string number = listen().number();
    isReady = true;
    send("InputNamePacket", "In[" + number + "]:= ");
    int arguments;
    while (SYGetType(program) == SYTypeFunction) {
        std::string const packet = takeHead(arguments);
        if (packet == "EnterTextPacket" || packet == "EnterExpressionPacket") {
            isInput = true;
            std::string const input = takeInput();
            isInput = false;
            number = evaluate(input, number);
            updateObjects();
            send("InputNamePacket", "In[" + number + "]:= ");
        } else if (packet == "EvaluatePacket") {
            answerRequest();
        }
        SYNewPacket(program);
    }
}
