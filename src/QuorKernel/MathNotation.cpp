#include "QuorKernel/MathNotation.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <string_view>

std::vector<ExprRef> PartsOfRow(ExprObject const* row)
{
    const bool hasParts = row->isCallOf("RowBox", 1) && row->part(1)->isList() && row->part(1)->length() > 0;
    return hasParts ? ArgumentsOf(row->part(1)) : std::vector<ExprRef>{row};
}

namespace {

bool isToken(ExprObject const* box, std::u16string_view text)
{
    return box->isString() && LinkTextToUnicode(box->text()) == text;
}

// The bracket of the )² that ends (x + 1)² where that is a row of tokens; any other box itself.
ExprRef withoutPower(ExprRef const& box)
{
    return box->isCallOf("SuperscriptBox", 2) && box->part(1)->isString() ? ExprRef(box->part(1)) : box;
}

ExprRef readParts(std::span<ExprRef const> parts)
{
    return ReadBoxes(MakeListExpr(parts).get());
}

struct Enclosure
{
    std::u16string_view open, close;
    char const* function;
};
constexpr Enclosure enclosures[] = {{u"|", u"|", "BracketingBar"},
                                    {u"\u230A", u"\u230B", "Floor"},
                                    {u"\u2308", u"\u2309", "Ceiling"},
                                    {u"\u27E8", u"\u27E9", "Dot"},
                                    {u"\u2329", u"\u232A", "Dot"}}; // as TeX is pasted

Enclosure const* enclosureOf(ExprObject const* box)
{
    auto const* const found = std::ranges::find_if(
        enclosures, [box](Enclosure const& enclosure) { return isToken(box, enclosure.open); });
    return found == std::end(enclosures) ? nullptr : found;
}

ExprRef readEnclosed(Enclosure const& enclosure, std::span<ExprRef const> inside)
{
    std::vector<ExprRef> call = {MakeStringExpr("{"), MakeStringExpr("}")};
    call.insert(call.begin() + 1, inside.begin(), inside.end());
    const std::vector<ExprRef> arguments = ArgumentsOf(readParts(call).get());
    return MakeFunctionExpr(MakeSymbolExpr(enclosure.function), std::span(arguments));
}

// Nobody multiplies the numbers of (1|2|3), where bars stand between them.
bool isBetweenNumbers(std::string_view before, std::span<ExprRef const> behind)
{
    const std::size_t last = before.find_last_not_of(' ');
    return last != before.npos && IsASCIIDigit(before[last]) && NameBefore(before).empty() &&
           !behind.empty() && behind[0]->isString() && IsASCIIDigit(behind[0]->text()[0]);
}

// 3.2 ± 0.1
bool isMeasured(std::span<ExprRef const> boxes)
{
    return boxes.size() == 3 && isToken(boxes[1].get(), u"\u00B1");
}

// A brace with a table behind it, and none at its end.
bool isBraced(std::span<ExprRef const> boxes)
{
    return boxes.size() > 1 && (isToken(boxes[0].get(), u"{") || isToken(boxes[0].get(), u"\uF361")) &&
           boxes[1]->hasHead("GridBox") && !(boxes.size() > 2 && isToken(boxes[2].get(), u"}"));
}

// Values with their conditions, the last of which may be missing, or equations below each other.
ExprRef readBraced(ExprObject const* grid)
{
    std::vector<ExprRef> rows = ArgumentsOf(ReadBoxes(grid).get());
    const auto has = [&rows](int columns) {
        return std::ranges::all_of(rows, [columns](ExprRef const& row) { return row->isListOf(columns); });
    };
    if (has(1)) {
        for (ExprRef& row : rows)
            row = ExprRef(row->part(1));
        return MakeListExpr(std::span(rows));
    }
    if (!has(2))
        throw SyntaxFault{0, Told("Behind the brace stand values, and beside each the condition for it.")};
    if (rows.back()->part(2) == BuiltinSymbol(Symbol::Null))
        rows.back() = MakeListExpr(rows.back()->part(1), Symbol::True);
    return MakeFunctionExpr("Piecewise", MakeListExpr(std::span(rows)));
}

// x̄ and v⃗ are names of their own, which end with the mark.
struct Accent
{
    std::u16string_view above;
    char16_t mark;
};
constexpr Accent accents[] = {{u"_", 0x304},       {u"\u00AF", 0x304}, {u"\u203E", 0x304},
                              {u"\u2192", 0x20D7}, {u"^", 0x302},      {u"~", 0x303}};

bool isLimit(ExprObject const* box)
{
    return (box->isCallOf("UnderscriptBox", 2) || box->isCallOf("SubscriptBox", 2)) &&
           isToken(box->part(1), u"lim");
}

// Of ∑ and ∏ with their limits; null for any other box.
char const* seriesFunction(ExprObject const* box)
{
    return HasLimits(box, u"\u2211") ? "Sum" : HasLimits(box, u"\u220F") ? "Product" : nullptr;
}

bool isSignOfIntegral(ExprObject const* box)
{
    return IsDifferential(box) || isToken(box, u"\u2146");
}

// With its limits or without.
bool beginsIntegral(ExprRef const& box)
{
    return isToken(box.get(), u"\u222B") || HasLimits(box.get(), u"\u222B");
}

// The letters of dx, as it is typed.
bool isTypedDifferential(ExprObject const* box)
{
    const std::u16string name = box->isString() ? LinkTextToUnicode(box->text()) : std::u16string();
    return name.size() == 2 && name[0] == u'd' && name[1] > u'9';
}

// The d of d x, which pasted formulas have for dx.
bool isLetterOfDifferential(std::span<ExprRef const> boxes)
{
    if (boxes.size() < 2 || !isToken(boxes[0].get(), u"d"))
        return false;
    const std::u16string next = boxes[1]->isString() ? LinkTextToUnicode(boxes[1]->text()) : u"(";
    return next == u"(" || !NameBefore(ToUTF8(next)).empty();
}

// d, ∂ and d².
bool isSignOfDerivative(ExprObject const* box)
{
    return isSignOfIntegral(box) || isToken(box, u"\u2202") || isToken(box, u"d") ||
           (box->isCallOf("SuperscriptBox", 2) && isSignOfDerivative(box->part(1)));
}

bool isAnyOf(ExprRef const& box, std::span<std::u16string_view const> signs)
{
    return std::ranges::any_of(signs, [&](std::u16string_view sign) { return isToken(box.get(), sign); });
}

// How many boxes belong to the product behind the first one, which the dx of an integral around it ends. Its
// brackets may stand among them.
std::size_t countToEndOfProduct(std::span<ExprRef const> boxes, bool isInIntegral = false)
{
    constexpr std::u16string_view opening[] = {u"(", u"[", u"{"}, closing[] = {u")", u"]", u"}"},
                                  ends[] = {u"+", u"-", u"\u2212", u"=",      u"==",    u",",
                                            u";", u"<", u">",      u"\u2264", u"\u2265"};
    int depth = 0, integrals = 0;
    for (std::size_t at = 1; at < boxes.size(); ++at) {
        depth += int(isAnyOf(boxes[at], opening)) - int(isAnyOf(withoutPower(boxes[at]), closing));
        integrals += int(beginsIntegral(boxes[at]));
        const bool isSign = isSignOfIntegral(boxes[at].get()),
                   isDifferential = isSign || isTypedDifferential(boxes[at].get()) ||
                                    isLetterOfDifferential(boxes.subspan(at)),
                   isOfInner = isDifferential && integrals > 0;
        integrals -= int(isOfInner);
        const bool isEnd =
            isAnyOf(boxes[at], ends) || (!isOfInner && (isSign || (isInIntegral && isDifferential)));
        if (at > 1 && (depth < 0 || (depth == 0 && isEnd)))
            return at;
    }
    return boxes.size();
}

// Empty where no such sign begins the product. In ∂f(x) and ∂x²y it stands in a row of its own with the first
// factor.
std::vector<ExprRef> partsFromSign(ExprObject const* row)
{
    std::vector<ExprRef> parts = PartsOfRow(row);
    for (auto first = PartsOfRow(parts.front().get()); first.size() > 1;
         first = PartsOfRow(parts.front().get())) {
        parts.erase(parts.begin());
        parts.insert(parts.begin(), first.begin(), first.end());
    }
    const bool isFactor =
        parts.size() > 1 && isToken(parts.front().get(), u"d") && !isLetterOfDifferential(parts);
    const bool isFromSign =
        !isFactor && isSignOfDerivative(parts.front().get()) && countToEndOfProduct(parts) == parts.size();
    return isFromSign ? parts : std::vector<ExprRef>();
}

// What a fraction such as d²y/dx² has above and below, behind the signs, and the 2 of d²; null without one.
struct Derivative
{
    std::vector<ExprRef> function, variable;
    ExprRef order = nullptr;
};
Derivative derivativeIn(ExprObject const* box)
{
    if (!box->isCallOf("FractionBox", 2) || !Kernel::running().algebra.isInstalled())
        return {};
    Derivative derivative{partsFromSign(box->part(1)), partsFromSign(box->part(2))};
    if (derivative.variable.size() < 2 || derivative.function.empty())
        return {};
    const bool isLetter = isToken(derivative.variable[0].get(), u"d"); // of d²/(d x) and d F/(d A E) a factor
    if (isLetter && (derivative.variable.size() > 2 || derivative.variable[1]->hasHead("SuperscriptBox") !=
                                                           derivative.function[0]->hasHead("SuperscriptBox")))
        return {};
    if (derivative.function[0]->hasHead("SuperscriptBox"))
        derivative.order = ExprRef(derivative.function[0]->part(2));
    derivative.function.erase(derivative.function.begin());
    derivative.variable.erase(derivative.variable.begin());
    return derivative;
}

// The x and y of ∂x ∂y, whose first sign is gone.
std::vector<std::vector<ExprRef>> variablesIn(std::vector<ExprRef> const& boxes)
{
    std::vector<std::vector<ExprRef>> variables(1);
    for (ExprRef const& box : boxes)
        for (ExprRef const& part : PartsOfRow(box.get()))
            if (isToken(part.get(), u"\u2202"))
                variables.emplace_back();
            else
                variables.back().push_back(part);
    return variables;
}

// Of d²y/d²x, too, as some people write it.
ExprRef derivativeOf(std::span<ExprRef const> function, Derivative const& derivative)
{
    const std::vector<std::vector<ExprRef>> variables = variablesIn(derivative.variable);
    const ExprRef order = derivative.order ? ReadBoxes(derivative.order.get()) : MakeIntegerExpr(1);
    OpenSymbols letters(Kernel::running().typedInput->derivedBy);
    std::vector<std::pair<ExprRef, ExprRef>> orders;
    int sum = 0;
    for (std::vector<ExprRef> const& variable : variables) {
        const ExprRef by = readParts(variable);
        const bool hasOrder = by->isCallOf(Symbol::Power, 2);
        orders.emplace_back(hasOrder ? by->part(1) : by, hasOrder               ? ExprRef(by->part(2))
                                                         : variables.size() > 1 ? MakeIntegerExpr(1)
                                                                                : order);
        letters.add(orders.back().first);
        sum += orders.back().second->isMachineInteger() ? orders.back().second->integerValue() : 0;
    }
    if (variables.size() > 1 && order != MakeIntegerExpr(sum))
        throw SyntaxFault{0, Told("The expression is incomplete, or cannot be read here.")};
    ExprRef formula = readParts(function);
    if (formula->isSymbol() && FunctionMeantBy(formula->text()) == formula->text() &&
        IsAlsoLetter(formula->text())) // the population N of dN/dt
        throw SyntaxFault{0, TextOnNameInUse(formula->text())};
    for (auto const& [letter, times] : orders)
        formula = DerivativeBy(letter.get(), times, formula);
    return formula;
}

// Where the variable goes, perhaps from one side: 0⁺.
std::vector<ExprRef> readPlaceOfLimit(ExprObject const* below)
{
    std::vector<ExprRef> parts = PartsOfRow(below);
    char const* side = nullptr;
    if (const ExprRef last = parts.back(); last->isCallOf("SuperscriptBox", 2)) {
        side = isToken(last->part(2), u"+")                                        ? "FromAbove"
               : isToken(last->part(2), u"-") || isToken(last->part(2), u"\u2212") ? "FromBelow"
                                                                                   : nullptr;
        if (side)
            parts.back() = ExprRef(last->part(1));
    }
    const ExprRef place = readParts(parts);
    if (!place->isRule())
        throw SyntaxFault{0, Told("Below lim stands where the variable goes, such as x -> 0.")};
    if (!side)
        return {place};
    return {place, MakeRuleExpr(MakeSymbolExpr("Direction"), MakeStringExpr(side))};
}

ExprRef readRangeOfSeries(ExprObject const* sign)
{
    const ExprRef first = ReadBoxes(sign->part(2));
    if (!first->isCallOf("Set", 2) || !first->part(1)->isSymbol())
        throw SyntaxFault{0, Told("Below the sign stands where it begins, such as n = 1.")};
    return MakeListExpr(first->part(1), first->part(2), ReadBoxes(sign->part(3)));
}

}

bool HasLimits(ExprObject const* box, std::u16string_view sign)
{
    return (box->hasHead("UnderoverscriptBox") || box->hasHead("SubsuperscriptBox")) && box->length() > 2 &&
           isToken(box->part(1), sign);
}

std::size_t CountOfNotation(std::span<ExprRef const> boxes, std::string_view before)
{
    if (isMeasured(boxes))
        return boxes.size();
    if (isBraced(boxes))
        return 2;
    ExprObject const* const first = boxes.front().get();
    if (Enclosure const* const enclosure = enclosureOf(first); enclosure && boxes.size() > 2) {
        const auto close = std::find_if(boxes.begin() + 2, boxes.end(), [enclosure](ExprRef const& box) {
            return isToken(withoutPower(box).get(), enclosure->close);
        });
        if (close == boxes.end() || isBetweenNumbers(before, boxes.subspan(1)))
            return 1;
        const std::size_t count = std::size_t(close - boxes.begin()) + 1;
        const ExprRef last = PartsOfRow(boxes[count - 2].get()).back();
        return isBetweenNumbers(last->isString() ? last->text() : "", boxes.subspan(count)) ? 1 : count;
    }
    const bool takesProduct = isLimit(first) || seriesFunction(first) ||
                              (!derivativeIn(first).variable.empty() && derivativeIn(first).function.empty());
    if (!takesProduct || boxes.size() < 2)
        return 1;
    return countToEndOfProduct(boxes, IsInIntegral(before));
}

void OpenRowBeforeDifferential(std::vector<ExprRef>& boxes, std::string_view before)
{
    while (!boxes.empty()) {
        const std::vector<ExprRef> last = PartsOfRow(boxes.back().get());
        if (last.size() < 2 || !isTypedDifferential(last.back().get()) || !IsInIntegral(before))
            return;
        boxes.pop_back();
        boxes.insert(boxes.end(), last.begin(), last.end());
    }
}

std::u16string LetterBelow(ExprObject const* sign)
{
    const ExprRef first = isLimit(sign) || seriesFunction(sign) ? PartsOfRow(sign->part(2)).front() : nullptr;
    return first && first->isString() ? LinkTextToUnicode(first->text()) : std::u16string();
}

bool HoldsFreeLetter(ExprObject const* box, std::u16string_view letter)
{
    if (!box->isCall())
        return isToken(box, letter);
    const std::vector<ExprRef> parts = ArgumentsOf(box);
    const auto isBound = [letter](ExprRef const& part) { return LetterBelow(part.get()) == letter; };
    return std::ranges::none_of(parts, isBound) && std::ranges::any_of(parts, [letter](ExprRef const& part) {
               return HoldsFreeLetter(part.get(), letter);
           });
}

ExprRef ReadNotation(ExprObject const* boxes)
{
    const std::vector<ExprRef> parts = ArgumentsOf(boxes);
    if (isMeasured(parts))
        return MakeFunctionExpr("PlusMinus", ReadBoxes(parts[0].get()), ReadBoxes(parts[2].get()));
    if (isBraced(parts))
        return readBraced(parts[1].get());
    const std::span<ExprRef const> behind = std::span(parts).subspan(1);
    if (Enclosure const* const enclosure = enclosureOf(parts.front().get())) {
        const ExprRef value = readEnclosed(*enclosure, behind.first(behind.size() - 1)), last = parts.back();
        return withoutPower(last) == last ? value
                                          : MakeFunctionExpr(Symbol::Power, value, ReadBoxes(last->part(2)));
    }
    if (const Derivative derivative = derivativeIn(parts.front().get()); !derivative.variable.empty())
        return derivativeOf(behind, derivative);
    const ExprRef function = readParts(behind);
    if (char const* const series = seriesFunction(parts.front().get()))
        return MakeFunctionExpr(series, function, readRangeOfSeries(parts.front().get()));
    std::vector<ExprRef> arguments = readPlaceOfLimit(parts.front()->part(2));
    arguments.insert(arguments.begin(), function);
    return MakeFunctionExpr(MakeSymbolExpr("Limit"), std::span(arguments));
}

std::u16string AccentedName(ExprObject const* box)
{
    for (Accent const& accent : accents)
        if (box->isCallOf("OverscriptBox", 2) && box->part(1)->isString() &&
            isToken(box->part(2), accent.above))
            return LinkTextToUnicode(box->text(1)) + accent.mark;
    return {};
}

ExprRef MakeAccentedName(std::string_view name)
{
    const std::u16string characters = LinkTextToUnicode(std::string(name).c_str());
    auto const* const accent = characters.size() < 2
                                   ? std::end(accents)
                                   : std::ranges::find(accents, characters.back(), &Accent::mark);
    return accent == std::end(accents)
               ? nullptr
               : MakeFunctionExpr("OverscriptBox",
                                  MakeStringExprFromUnicode(characters.substr(0, characters.size() - 1)),
                                  MakeStringExprFromUnicode(accent->above));
}

ExprRef ReadDerivative(ExprObject const* fraction)
{
    const Derivative derivative = derivativeIn(fraction);
    if (derivative.variable.empty())
        return nullptr;
    if (derivative.function.empty())
        throw SyntaxFault{0, Told("Behind this sign stands what the derivative is of.")};
    return derivativeOf(derivative.function, derivative);
}

bool IsDifferential(ExprObject const* box)
{
    return box->isCallOf("TagBox", 2) && box->part(2)->isString() &&
           std::string_view(box->text(2)) == "Differential" && Kernel::running().algebra.isInstalled();
}

std::vector<ExprRef> QuotientBeforeDifferential(ExprObject const* box, std::string_view before)
{
    if (!box->isCallOf("FractionBox", 2) || isSignOfIntegral(PartsOfRow(box->part(2)).front().get()) ||
        !derivativeIn(box).variable.empty())
        return {};
    std::vector<ExprRef> above = PartsOfRow(box->part(1));
    const std::vector<ExprRef> last =
        above.size() > 1 ? PartsOfRow(above.back().get()) : std::vector<ExprRef>();
    if (last.size() == 2) { // f dx, where dx is a row of its own
        above.pop_back();
        above.insert(above.end(), last.begin(), last.end());
    }
    if (std::ranges::any_of(above, beginsIntegral)) // whose dx it is
        return {};
    const bool hasSign =
        above.size() > 1 && (isSignOfIntegral(above[above.size() - 2].get()) ||
                             (above.back()->isString() && // no d(x²)/dx
                              isLetterOfDifferential(std::span(above).last(2)) && IsInIntegral(before)));
    if (!hasSign && !(isTypedDifferential(above.back().get()) && IsInIntegral(before)))
        return {};
    const auto differential = above.end() - (hasSign ? 2 : 1);
    std::vector<ExprRef> parts(differential, above.end());
    above.erase(differential, above.end());
    const ExprRef rest =
        above.empty() ? MakeStringExpr("1") : MakeFunctionExpr("RowBox", MakeListExpr(std::span(above)));
    parts.insert(parts.begin(), MakeFunctionExpr("FractionBox", rest, box->part(2)));
    return parts;
}
