#include "Boxes/HarmlessContent.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Synaptor/LinkText.h"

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
        return isKeyword(symbol.text()) || isForm(symbol) || isMathematicalConstant(symbol);
    default:
        return &symbol == BuiltinSymbol(Symbol::Identity);
    }
}

// Linear syntax as typed text has it, and as strings of formulas do.
std::u16string withRawBoxes(std::u16string_view text)
{
    constexpr std::pair<Unicode, Unicode> signs[] = {
        {u'*', RawBox}, {u'(', RawOpen}, {u')', RawClose}, {u'!', RawInterpret}};
    std::u16string raw;
    for (std::size_t at = 0; at < text.size(); ++at) {
        auto const* const sign =
            text[at] == u'\\' && at + 1 < text.size()
                ? std::ranges::find(signs, text[at + 1], &std::pair<Unicode, Unicode>::first)
                : std::end(signs);
        raw += sign == std::end(signs) ? text[at] : sign->second;
        at += sign != std::end(signs);
    }
    return raw;
}

using BoxTest = bool (*)(ExprObject const& box);

bool areBoxes(BoxTest test, std::u16string const& raw)
{
    for (std::size_t at = raw.find(RawBox); at != raw.npos; at = raw.find(RawBox, at)) {
        int consumed = 0;
        const BoxSlot box = ParseBoxExpressionText(std::u16string_view(raw).substr(++at), consumed);
        const ExprRef written = box ? ExpressionFromBox(*box) : nullptr;
        if (box && (!written || !test(*written)))
            return false;
        at += std::size_t(consumed);
    }
    return true;
}

// Those in a string come to life where it shows in a formula, or is pasted there.
bool areBoxesInString(BoxTest test, ExprObject const& string)
{
    if (std::string_view(string.text()).find('\\') == std::string_view::npos)
        return true;
    const std::u16string text = DecodeLinkText(string.text());
    if (text.find(RawBox) == text.npos && text.find(u'\\') == text.npos)
        return true;
    return areBoxes(test, withRawBoxes(text)) &&
           areBoxes(test, withRawBoxes(WithResolvedCharacterEscapes(text)));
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
    std::vector<ExprObject const*> names, values;
    for (int i = 1; i <= parameters->length(); ++i) {
        if (!parameters->part(i)->isSymbol())
            return false;
        names.push_back(parameters->part(i));
        values.push_back(BuiltinSymbol(Symbol::None));
    }
    return IsHarmless(*ExprReplaceAll(function.part(2), names, values));
}

// Some options have the words evaluated that they belong to, or put others in their place. What stands around
// a notebook in its file is the notebook for who has lost the comments between them.
bool givesWordsPower(std::string_view option)
{
    constexpr std::string_view powerful[] = {"InitializationCell",
                                             "InitializationGroup",
                                             "InterpretationFunction",
                                             "InputAliases",
                                             "InputAutoReplacements",
                                             "ImportAutoReplacements",
                                             "ExportAutoReplacements",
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

// What a table has in new rows, and a button writes where the reader works, stands among his own words then.
bool isWrittenLater(std::string_view option)
{
    return option == "GridDefaultElement" || option == DataOfButton;
}

// Its data is the place where it leads.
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
    return name.isString() ? areBoxesInString(IsHarmless, name)
                           : (name.isSymbol() && (isInBox || IsCommandTableName(name.text())));
}

bool areArgumentsHarmless(ExprObject const& call)
{
    const bool isInBox = isBox(call.head()), leadsSomewhere = isLink(call);
    for (int i = 1; i <= call.length(); ++i) {
        ExprObject const& argument = *call.part(i);
        const bool isOption = argument.isRule() && isOptionName(*argument.part(1), isInBox);
        const bool isPlace = isOption && leadsSomewhere && argument.text(1) == DataOfButton;
        if (isOption && !isPlace ? !IsHarmlessOption(argument.text(1), *argument.part(2))
                                 : !IsHarmless(isPlace ? *argument.part(2) : argument))
            return false;
    }
    return true;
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
    return givesWordsPower(name) ? isOff(value)
                                 : IsHarmless(value) && !(isWrittenLater(name) && HoldsCalls(value));
}

bool IsHarmless(ExprObject const& content)
{
    switch (content.kind()) {
    case ExprKind::Symbol:
        return isKnownWord(content);
    case ExprKind::String:
        return areBoxesInString(IsHarmless, content);
    case ExprKind::Function:
        if (content.isCallOf("RawData", 1) && !isRawDataHarmless(*content.part(1)))
            return false;
        if (content.isCallOf(Symbol::Function, 2))
            return isFunctionHarmless(content);
        return (isData(content.head()) || isArithmetic(content)) && areArgumentsHarmless(content);
    case ExprKind::SparseArray:
        return IsHarmless(*content.defaultValue()) && IsHarmless(*content.storedEntries());
    default:
        return true;
    }
}

namespace {

// Its bytes are no words, whatever signs stand among them.
bool isPictureData(ExprObject const& content)
{
    if (!content.hasHead("GraphicsData"))
        return false;
    for (int i = 1; i <= content.length(); ++i)
        if (!content.part(i)->isString())
            return false;
    return true;
}

// One string of a formula, in which a kernel evaluates nothing.
bool isQuotedText(std::u16string_view token)
{
    constexpr std::size_t shortest = 2;
    if (token.size() < shortest || token.front() != u'"')
        return false;
    std::size_t end = 1;
    while (end < token.size() && token[end] != u'"')
        end += token[end] == u'\\' ? 2 : 1;
    return end + 1 == token.size();
}

// Letters of all scripts, without the signs of mathematics and those that only formulas have.
bool isLetter(char16_t c)
{
    return IsASCIILetter(c) || (c >= 0x00C0 && c < 0x2000) || (c >= 0x2E80 && (c < 0xE000 || c > 0xF8FF));
}

// Names, numbers and sums of them call nothing in any language: that takes other signs.
bool isWordsAlone(std::u16string_view text)
{
    constexpr std::u16string_view signs = u" .,+-*^\u2212";
    return isQuotedText(text) || std::ranges::all_of(text, [&](char16_t c) {
               return isLetter(c) || IsASCIIDigit(c) || signs.find(c) != signs.npos;
           });
}

// Boxes that show all they hold, but for their options.
bool showsAll(ExprObject const& box)
{
    constexpr std::string_view boxes[] = {"List",
                                          "TextData",
                                          "BoxData",
                                          "RowBox",
                                          "FractionBox",
                                          "SqrtBox",
                                          "RadicalBox",
                                          "SubscriptBox",
                                          "SuperscriptBox",
                                          "SubsuperscriptBox",
                                          "UnderscriptBox",
                                          "OverscriptBox",
                                          "UnderoverscriptBox",
                                          "FormBox"};
    char const* const head = box.head()->text();
    return head && std::ranges::find(boxes, std::string_view(head)) != std::end(boxes);
}

bool callsNothing(ExprObject const& content, bool isShown)
{
    if (content.isString()) {
        const auto callsNothingInside = [](ExprObject const& box) { return callsNothing(box, true); };
        return areBoxesInString(callsNothingInside, content) &&
               (isShown || isWordsAlone(DecodeLinkText(content.text())));
    }
    if (content.kind() != ExprKind::Function || isPictureData(content) || content.hasHead("URL"))
        return true;
    isShown = isShown && showsAll(content);
    // Words of a text in a formula are no code.
    const bool isText = content.hasHead("Cell") && content.length() > 0 && content.part(1)->isString();
    for (int i = 1; i <= content.length(); ++i)
        if (!callsNothing(*content.part(i), isShown || (isText && i == 1)))
            return false;
    return true;
}

}

bool HoldsCalls(ExprObject const& content)
{
    return !callsNothing(content, false);
}

bool HidesCalls(ExprObject const& content)
{
    return !callsNothing(content, true);
}
