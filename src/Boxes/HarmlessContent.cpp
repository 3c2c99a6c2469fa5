#include "Boxes/HarmlessContent.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <limits>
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

bool isPicture(ExprObject const& content)
{
    return isPictureData(content) ||
           (content.hasHead("Cell") && content.length() > 0 && isPictureData(*content.part(1)));
}

bool holdsText(ExprObject const& content)
{
    if (isPicture(content))
        return false;
    if (content.isAtom() || content.isPackedArray() || content.isSparseArray())
        return content.isString();
    for (int i = 1; i <= content.length(); ++i)
        if (holdsText(*content.part(i)))
            return true;
    return false;
}

// Boxes that show what their first operands say.
struct ShownBox
{
    std::string_view head;
    int operands;
    bool isRead = false;   // by what stands behind them, and not by that alone
    bool isStyled = false; // by sheets, as whoever has examined them knows
};
constexpr int AllOperands = std::numeric_limits<int>::max();
constexpr ShownBox ShownBoxes[] = {
    {"List", AllOperands},
    {"TextData", AllOperands},
    {"RowBox", 1},
    {"FractionBox", 2},
    {"SqrtBox", 1},
    {"RadicalBox", 2},
    {"SubscriptBox", 2},
    {"SuperscriptBox", 2},
    {"SubsuperscriptBox", 3},
    {"UnderscriptBox", 2},
    {"OverscriptBox", 2},
    {"UnderoverscriptBox", 3},
    {"GridBox", 1},
    {"FrameBox", 1},
    {"PanelBox", 1},
    {"URL", 1},
    {"StyleBox", 1},
    {"BoxData", 1, true},
    {"FormBox", 1, true},
    {"TagBox", 1, true},
    {"InterpretationBox", 1, true},
    {"Cell", 1, false, true},
    {"ButtonBox", 1, false, true},
};

// Columns in which words can be read.
bool areWide(ExprObject const& sizes)
{
    constexpr double narrowest = 4;
    if (sizes.isAtom())
        return !sizes.isNumber() || sizes.realValue() >= narrowest;
    for (int i = 1; i <= sizes.length(); ++i)
        if (!areWide(*sizes.part(i)))
            return false;
    return true;
}

// Options that hide nothing. A style's name could.
bool isPlainLook(ExprObject const& argument, StyledWords styled)
{
    constexpr std::string_view options[] = {
        "LimitsPositioning", "MultilineFunction", "SurdForm",          "FontWeight",        "FontSlant",
        "StripOnInput",      "GridBoxAlignment",  "GridBoxDividers",   "ColumnAlignments",  "RowAlignments",
        "ColumnLines",       "RowLines",          "TextJustification", "GridDefaultElement"};
    constexpr std::string_view examined[] = {"FontColor",      "FontFamily", "FontSize",
                                             "FontVariations", "Background", "ButtonData",
                                             "ButtonNote",     "FormatType", "ExpressionUUID"};
    const bool isExamined = styled == StyledWords::Examined;
    char const* const name = argument.isRule() ? argument.text(1) : nullptr;
    if (!name)
        return isExamined && argument.isString();
    if (isExamined && name == std::string_view("BaseStyle"))
        return argument.part(2)->isString();
    return (std::ranges::count(options, name) > 0 || (isExamined && std::ranges::count(examined, name) > 0) ||
            (name == std::string_view("GridBoxItemSize") && areWide(*argument.part(2)))) &&
           IsHarmless(*argument.part(2));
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

bool isShownAlone(ExprObject const& boxes)
{
    return ShowsWhatItSays(boxes);
}

ShownBox const* shownBox(ExprObject const& boxes)
{
    char const* const head = boxes.head()->text();
    auto const* const box =
        std::ranges::find(ShownBoxes, std::string_view(head ? head : ""), &ShownBox::head);
    return box == std::end(ShownBoxes) ? nullptr : box;
}

// As labels of plots have them.
bool isOfNumbers(std::u16string_view function)
{
    constexpr std::u16string_view known[] = {
        u"sin",  u"cos",   u"tan",  u"cot",  u"arcsin", u"arccos", u"arctan", u"sinh", u"cosh",
        u"tanh", u"exp",   u"log",  u"sqrt", u"abs",    u"re",     u"im",     u"arg",  u"max",
        u"min",  u"gamma", u"zeta", u"erf",  u"floor",  u"mod",    u"besselj"};
    std::u16string name(function);
    std::ranges::transform(name, name.begin(), [](char16_t c) { return char16_t(std::tolower(int(c))); });
    return name.size() == 1 || std::ranges::count(known, name) > 0;
}

std::u16string_view wordBefore(std::u16string_view code, std::size_t end)
{
    const auto isOfName = [](char16_t c) {
        return (c < 0x80 && std::isalnum(int(c))) || c == u'$' || c == u'`' || c == u'_';
    };
    std::size_t start = end;
    while (start > 0 && isOfName(code[start - 1]))
        --start;
    return code.substr(start, end - start);
}

bool isName(std::u16string_view word)
{
    return !std::ranges::all_of(word, [](char16_t c) { return c >= u'0' && c <= u'9'; });
}

// The bracket behind a name. Some languages write f[x], where f(x) is a product; for others that is the call.
bool isBracketOfCall(std::u16string_view code, std::size_t bracket)
{
    const std::u16string_view function = wordBefore(code, bracket);
    return !isOfNumbers(function) && (code[bracket] == u'[' || isName(function));
}

// f[x], f(x), f@x, x//f, x~f~y, x=y, x:y, <<file
bool callsSomething(std::u16string_view code)
{
    constexpr std::u16string_view brackets = u"[(", calling = u"@~\uF76D", doubled = u"/<>",
                                  comparing = u"=!<>";
    for (std::size_t at = 0; at < code.size(); ++at) {
        const char16_t before = at > 0 ? code[at - 1] : u' ', sign = code[at],
                       next = at + 1 < code.size() ? code[at + 1] : u' ';
        const bool isAssignment =
            (sign == u'=' && next != u'=' && comparing.find(before) == comparing.npos) ||
            (sign == u':' && next != u' ' && isName(wordBefore(code, at)));
        if ((brackets.find(sign) != brackets.npos && isBracketOfCall(code, at)) || isAssignment ||
            calling.find(sign) != calling.npos || (sign == next && doubled.find(sign) != doubled.npos))
            return true;
    }
    return false;
}

// Without the blanks that may stand before the bracket of a call, and behind the colon of an assignment.
void addWords(std::u16string_view words, std::u16string& code)
{
    for (const char16_t character : words) {
        while (character == u'(' && code.ends_with(u' '))
            code.pop_back();
        if (character != u' ' || !code.ends_with(u':'))
            code += character;
    }
}

bool isProse(ExprObject const& content)
{
    return content.hasHead("TextData") ||
           (content.hasHead("Cell") && content.length() > 0 && content.part(1)->isString());
}

enum class Prose
{
    Code,
    KeepsBlanks // as in "speed (m/s)", which calls nothing
};

void addCode(ExprObject const& content, std::u16string& code, Prose prose, bool isInProse = false)
{
    if (isPicture(content))
        return;
    if (content.isString()) {
        const std::u16string text = DecodeLinkText(content.text());
        if (isQuotedText(text))
            code += u'"';
        else if (isInProse && prose == Prose::KeepsBlanks)
            code += text;
        else
            addWords(text, code);
    } else if (content.kind() == ExprKind::Function) {
        // The tokens of a row make a name together.
        std::u16string_view const between = content.isList() ? u"" : u",";
        isInProse = !content.hasHead("BoxData") && (isInProse || isProse(content));
        code += between;
        for (int i = 1; i <= content.length(); ++i)
            addCode(*content.part(i), code, prose, isInProse), code += between;
    }
}

// Words as small or as pale as that are passed over, on the usual page.
bool isSeenWith(ExprObject const& option)
{
    constexpr double smallest = 4, palest = 0.8;
    if (!option.isRule() || !option.text(1))
        return true;
    const std::string_view name = option.text(1);
    ExprObject const& value = *option.part(2);
    if (name == "FontSize")
        return !value.isNumber() || value.realValue() >= smallest;
    if (name != "FontColor" || value.kind() != ExprKind::Function)
        return true;
    for (int i = 1; i <= value.length(); ++i)
        if (value.part(i)->isNumber() && value.part(i)->realValue() < palest)
            return true;
    return false;
}

bool showsCalls(ExprObject const& content)
{
    if (content.isString())
        return areBoxesInString(showsCalls, content);
    if (content.kind() != ExprKind::Function)
        return true;
    ShownBox const* const box = shownBox(content);
    bool isPlain = box;
    for (int i = 1; isPlain && i <= content.length(); ++i)
        isPlain = i <= box->operands || box->isRead ||
                  (isPlainLook(*content.part(i), StyledWords::Examined) && isSeenWith(*content.part(i)) &&
                   (!content.part(i)->isRule() || showsCalls(*content.part(i, 2))));
    if (!isPlain) {
        std::u16string code;
        addCode(content, code, Prose::KeepsBlanks);
        return !callsSomething(code);
    }
    for (int i = 1; i <= std::min(box->operands, content.length()); ++i)
        if (!showsCalls(*content.part(i)))
            return false;
    return true;
}

}

bool HidesCalls(ExprObject const& content)
{
    return !showsCalls(content);
}

bool HoldsCalls(ExprObject const& content)
{
    std::u16string code;
    addCode(content, code, Prose::Code);
    return callsSomething(code);
}

bool ShowsWhatItSays(ExprObject const& boxes, StyledWords styled)
{
    if (boxes.isString())
        return IsHarmless(boxes) &&
               (isQuotedText(DecodeLinkText(boxes.text())) || areBoxesInString(isShownAlone, boxes));
    if (boxes.isAtom() || isPicture(boxes))
        return IsHarmless(boxes);
    ShownBox const* const box = shownBox(boxes);
    // A picture of numbers is what it shows.
    if (!box || (box->isStyled && styled == StyledWords::Suspected))
        return IsHarmless(boxes) && !holdsText(boxes);
    // Who looks at a text sees only that there are cells in it.
    const StyledWords inside = box->head == "Cell" ? StyledWords::Suspected : styled;
    for (int i = 1; i <= boxes.length(); ++i) {
        ExprObject const& argument = *boxes.part(i);
        const bool isPlain = i <= box->operands ? ShowsWhatItSays(argument, inside)
                             : box->isRead      ? IsHarmless(argument)
                                                : isPlainLook(argument, styled);
        if (!isPlain)
            return false;
    }
    return true;
}
