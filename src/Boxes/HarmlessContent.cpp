#include "Boxes/HarmlessContent.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Drawing/Fonts/FontMetrics.h"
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
#include "Options/Font.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <span>
#include <string_view>
#include <unordered_map>
#include <utility>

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

// Options of formulas that leave their words as plain to see as they were.
bool isPlainLook(ExprObject const& option)
{
    return option.isRule() && option.part(1)->isSymbol() &&
           (option.text(1) == std::string_view("FontWeight") ||
            option.text(1) == std::string_view("FontSlant"));
}

enum class PartPlaces
{
    InLines, // which end at the edge of the window
    Beside,
    Stacked
};

// A box that shows all it holds, and what stands in it before its options.
struct ShowingBox
{
    std::string_view name;
    int partCount;
    PartPlaces places;
};

// Null for all others. A named style, or any other option, could make it too small to be seen.
ShowingBox const* showingBox(ExprObject const& box)
{
    using enum PartPlaces;
    static constexpr ShowingBox boxes[] = {
        {"List", INT_MAX, InLines},       {"TextData", 1, InLines},
        {"BoxData", 1, InLines},          {"RowBox", 1, InLines},
        {"StyleBox", 1, InLines},         {"FormBox", 2, InLines},
        {"SqrtBox", 1, Beside},           {"RadicalBox", 2, Beside},
        {"SubscriptBox", 2, Beside},      {"SuperscriptBox", 2, Beside},
        {"SubsuperscriptBox", 3, Beside}, {"GridBox", 1, Stacked},
        {"FractionBox", 2, Stacked},      {"UnderscriptBox", 2, Stacked},
        {"OverscriptBox", 2, Stacked},    {"UnderoverscriptBox", 3, Stacked}};
    char const* const head = box.head()->text();
    auto const* const found =
        head ? std::ranges::find(boxes, std::string_view(head), &ShowingBox::name) : std::end(boxes);
    if (found == std::end(boxes))
        return nullptr;
    for (int i = box.length(); i > found->partCount; --i)
        if (!isPlainLook(*box.part(i)))
            return nullptr;
    return found;
}

// How long nothing has shown while words are read one after the other.
class Gap
{
public:
    // Whether the next character ends one that nobody looks behind: half a page.
    bool isEndedBy(char16_t character)
    {
        constexpr std::size_t longest = 200;
        if (shows(character))
            return std::exchange(length, 0) > longest;
        const bool isLineEnd = character == u'\n' || isPrivate(character);
        length += isLineEnd ? line : 1;
        return false;
    }
    // One without words has its place, too.
    void endBox() { length += isEmpty() ? 0 : line; }
    bool isEmpty() const { return length == 0; }

private:
    static bool isPrivate(char16_t character) { return character >= 0xE000 && character <= 0xF8FF; }
    static bool shows(char16_t character)
    {
        const bool isSurrogate = character >= 0xD800 && character < 0xE000;
        return (character > u' ' && IsASCIIPrintable(character)) || isSurrogate ||
               !GetCharacterBounds(GetDefaultFont(), character).isEmpty();
    }

    static constexpr std::size_t line = 20;

    std::size_t length = 0;
};

// Reads boxes as a kernel would, and looks whether a person sees as much.
class CallSearch
{
public:
    bool findsNone(ExprObject const& content)
    {
        read(content, false);
        return !hidesCalls;
    }
    // Or those that it finds stand where everybody sees them.
    bool findsPlainOnes(ExprObject const& content)
    {
        read(content, true);
        return !hidesCalls && !(showsCalls && isSpread);
    }

private:
    // How many characters wide it is.
    std::size_t read(ExprObject const& content, bool isShown)
    {
        if (content.isString())
            return readString(content, isShown);
        if (content.kind() != ExprKind::Function || isPlainLook(content) || isPictureData(content) ||
            content.hasHead("URL"))
            return 0;
        ShowingBox const* const box = isShown ? showingBox(content) : nullptr;
        const bool isStacked = (box && box->places == PartPlaces::Stacked) ||
                               (content.isList() && content.length() > 0 && content.part(1)->isList());
        std::size_t width = 0;
        for (int i = 1; i <= content.length(); ++i) {
            const std::size_t part = isTextOfCell(content, i) ? 0 : read(*content.part(i), box);
            width = isStacked ? std::max(width, part) : width + part;
        }
        constexpr std::size_t window = 100;
        isSpread |= !box || (box->places != PartPlaces::InLines && width > window);
        return width;
    }
    // Words of a text in a formula are no code, but for what they spell.
    bool isTextOfCell(ExprObject const& cell, int part)
    {
        const bool isText = part == 1 && cell.hasHead("Cell") && cell.part(1)->isString();
        hidesCalls |= isText && !areBoxesInString(spellsNoHiddenCalls, *cell.part(1));
        return isText;
    }
    std::size_t readString(ExprObject const& string, bool isShown)
    {
        const std::u16string text = DecodeLinkText(string.text());
        for (const char16_t character : text)
            isSpread |= gap.isEndedBy(character);
        gap.endBox();
        if (!isWordsAlone(text))
            (isShown ? showsCalls : hidesCalls) = true;
        hidesCalls |= !areBoxesInString(spellsNoHiddenCalls, string);
        return text.size();
    }
    static bool spellsNoHiddenCalls(ExprObject const& box) { return CallSearch().findsPlainOnes(box); }

    Gap gap;
    bool hidesCalls = false, showsCalls = false;
    bool isSpread = false; // over more than a window
};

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

// What a table has in new rows, a button writes where the reader works, and a new drawing begins with, stands
// among his own words then.
bool isWrittenLater(std::string_view option)
{
    return option == "GridDefaultElement" || option == "DefaultNewGraphics" || option == DataOfButton;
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

// One without data writes what it shows.
bool isButtonHarmless(ExprObject const& button)
{
    return button.length() == 0 || isLink(button) || CallSearch().findsPlainOnes(*button.part(1));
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
    return IsHarmless(value) && (!isWrittenLater(name) || CallSearch().findsNone(value));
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
        if (content.hasHead("ButtonBox") && !isButtonHarmless(content))
            return false;
        return (isData(content.head()) || isArithmetic(content)) && areArgumentsHarmless(content);
    case ExprKind::SparseArray:
        return IsHarmless(*content.defaultValue()) && IsHarmless(*content.storedEntries());
    default:
        return true;
    }
}

std::u16string WithoutGaps(std::u16string_view text)
{
    std::u16string kept;
    std::size_t endOfWords = 0;
    Gap gap;
    for (const char16_t character : text) {
        if (gap.isEndedBy(character))
            kept.replace(endOfWords, kept.npos, u"\n");
        kept += character;
        if (gap.isEmpty())
            endOfWords = kept.size();
    }
    return kept;
}

bool IsPlainToSee(ExprObject const& content)
{
    return IsHarmless(content) && CallSearch().findsPlainOnes(content);
}
