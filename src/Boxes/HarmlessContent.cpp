#include "Boxes/HarmlessContent.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/PlainSight.h"
#include "Boxes/SpelledBoxes.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/CounterNumerals.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>
#include <unordered_map>

namespace {

bool isKeyword(std::string_view name)
{
    static std::unordered_map<std::string, bool> known;
    const auto [entry, isNew] = known.try_emplace(std::string(name));
    for (int list = 0; isNew && list < KeywordListCount && !entry->second; ++list)
        entry->second = IsKeywordOfList(KeywordList(list), name);
    return entry->second;
}

bool isAmong(std::span<std::string_view const> names, ExprObject const& symbol)
{
    return std::ranges::find(names, std::string_view(symbol.text())) != names.end();
}

bool isMathematicalConstant(ExprObject const& symbol)
{
    constexpr std::string_view constants[] = {"Pi",          "E",          "I",       "Degree",
                                              "GoldenRatio", "EulerGamma", "Catalan", "ComplexInfinity"};
    return isAmong(constants, symbol);
}

// They write the numbers of pages and sections.
bool isNumeralFunction(ExprObject const& symbol)
{
    return std::ranges::find(NumeralFunctions, symbol.text(), &NumeralFunction::name) !=
           std::end(NumeralFunctions);
}

// MatrixForm and others, which say how a kernel shows their operand.
bool isForm(ExprObject const& symbol)
{
    const std::string_view name = symbol.text();
    return name.ends_with("Form") && name.find('`') == name.npos;
}

bool isKnownWord(ExprObject const& symbol)
{
    switch (SymbolClass(&symbol)) {
    case ExprSymbolClass::Value:
    case ExprSymbolClass::Head:
    case ExprSymbolClass::Held:
        return true;
    case ExprSymbolClass::None:
        return isKeyword(symbol.text()) || isForm(symbol) || isMathematicalConstant(symbol) ||
               isNumeralFunction(symbol);
    default:
        return &symbol == BuiltinSymbol(Symbol::Identity);
    }
}

// Numbers that are worked out at once.
bool isArithmetic(ExprObject const& call)
{
    constexpr double largestExponent = 100;
    const auto isSmall = [&](ExprObject const& operand) {
        return operand.isNumber() ? std::abs(operand.realValue()) <= largestExponent
                                  : operand.isSymbol() && isMathematicalConstant(operand);
    };
    return call.isCallOf(Symbol::Plus) || call.isCallOf(Symbol::Times) ||
           (call.isCallOf(Symbol::Power, 2) && isSmall(*call.part(1)) && isSmall(*call.part(2)));
}

// Options are written in it.
bool isBox(ExprObject const* head)
{
    return SymbolClass(head) == ExprSymbolClass::Held ||
           (head->isSymbol() && head != BuiltinSymbol(Symbol::List) &&
            FindBoxType(head->text(), BoxContext::Any));
}

bool isData(ExprObject const* head)
{
    constexpr std::string_view others[] = {"Rational", "Complex", "URL"};
    return head->isSymbol() && (SymbolClass(head) == ExprSymbolClass::Head || isBox(head) || isForm(*head) ||
                                isAmong(others, *head));
}

// One with named parameters.
bool isFunctionHarmless(ExprObject const& function)
{
    const ExprRef parameters =
        function.part(1)->isList() ? ExprRef(function.part(1)) : MakeListExpr(ExprRef(function.part(1)));
    const std::vector<ExprRef> names = ArgumentsOf(parameters.get()), values(names.size(), Symbol::None);
    return std::ranges::all_of(names, &ExprObject::isSymbol, &ExprRef::get) &&
           IsHarmless(*ExprReplaceAll(function.part(2), names, values));
}

// Some options have the words evaluated that they belong to, or put others in their place, as in a button
// that writes what stands around it. What stands around a notebook in its file is the notebook for who has
// lost the comments between them.
bool givesWordsPower(std::string_view option)
{
    constexpr std::string_view powerful[] = {"InitializationCell",
                                             "InitializationGroup",
                                             "InterpretationFunction",
                                             "InputAliases",
                                             "InputAutoReplacements",
                                             "ImportAutoReplacements",
                                             "ExportAutoReplacements",
                                             "ButtonSource",
                                             "FileLeader",
                                             "FileTrailer"};
    return std::ranges::count(powerful, option) > 0;
}

bool isOff(ExprObject const& value)
{
    return &value == BuiltinSymbol(Symbol::False) || &value == BuiltinSymbol(Symbol::Automatic) ||
           (value.isList() && value.length() == 0);
}

constexpr std::string_view DataOfButton = "ButtonData";

// What a table has in new rows, a button writes where the reader works, and a new drawing begins with, stands
// among his own words then.
bool isWrittenLater(std::string_view option)
{
    return option == "GridDefaultElement" || option == "DefaultNewGraphics" || option == DataOfButton;
}

// Its data is the place where it leads. Where styles make another button of it, it writes that.
bool isLink(ExprObject const& box)
{
    static ExprRef const styles[] = {MakeStringExpr("Hyperlink"), MakeStringExpr("Link")};
    bool isStyled = false;
    for (int i = 1; box.hasHead("ButtonBox") && i <= box.length(); ++i) {
        ExprObject const& option = *box.part(i);
        char const* const name = option.isRule() ? option.text(1) : nullptr;
        if (!name || name != std::string_view("BaseStyle"))
            continue;
        isStyled = true;
        if (std::ranges::none_of(styles,
                                 [&](ExprRef const& style) { return option.part(2)->contains(style.get()); }))
            return false;
    }
    return isStyled;
}

// Boxes keep options that nobody knows; elsewhere a kernel could know the name.
bool isOptionName(ExprObject const& name, bool isInBox)
{
    return name.isString() ? AreSpelledBoxes(IsHarmless, name)
                           : (name.isSymbol() && (isInBox || IsCommandTableName(name.text())));
}

bool areArgumentsHarmless(ExprObject const& call)
{
    const bool isInBox = isBox(call.head()), leadsSomewhere = isLink(call);
    for (int i = 1; i <= call.length(); ++i) {
        ExprObject const& argument = *call.part(i);
        const bool isOption = argument.isRule() && isOptionName(*argument.part(1), isInBox);
        const bool isPlace = isOption && leadsSomewhere && argument.text(1) == DataOfButton;
        if (isPlace    ? !IsPlainToSee(*argument.part(2))
            : isOption ? !IsHarmlessOption(argument.text(1), *argument.part(2))
                       : !IsHarmless(argument))
            return false;
    }
    return true;
}

// It can write what it shows.
bool isButtonHarmless(ExprObject const& button)
{
    return button.length() == 0 || ShowsItsCalls(*button.part(1));
}

// It can be shown as the cell that it describes.
bool isRawDataHarmless(ExprObject const& text)
{
    const ExprRef cell = text.isString()
                             ? ParseStringToExpr(text.text(), TextEncoding::LinkText, UnparsedAsNull)
                             : ExprRef(&text);
    return !cell || IsHarmless(*cell);
}

}

bool IsHarmlessOption(std::string_view name, ExprObject const& value)
{
    name.remove_prefix(name.rfind('`') + 1); // an option means the same in any context
    if (givesWordsPower(name))
        return isOff(value);
    return IsHarmless(value) && (!isWrittenLater(name) || HoldsNoCalls(value));
}

bool IsHarmless(ExprObject const& content)
{
    switch (content.kind()) {
    case ExprKind::Symbol:
        return isKnownWord(content);
    case ExprKind::String:
        return AreSpelledBoxes(IsHarmless, content);
    case ExprKind::Function:
        if (content.isCallOf("RawData", 1) && !isRawDataHarmless(*content.part(1)))
            return false;
        if (content.isCallOf(Symbol::Function, 2))
            return isFunctionHarmless(content);
        if (content.hasHead("ButtonBox") && !isButtonHarmless(content))
            return false;
        return (isData(content.head()) || isArithmetic(content)) && areArgumentsHarmless(content);
    case ExprKind::SparseArray:
        return IsHarmless(*content.defaultValue()) && IsHarmless(*content.storedEntries());
    default:
        return true;
    }
}

bool IsPlainToSee(ExprObject const& content)
{
    return IsHarmless(content) && ShowsItsCalls(content);
}
