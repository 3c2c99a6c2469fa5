#include "Editing/Syntax/TextToBoxes.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/HarmlessContent.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/StringTokens.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

namespace {

// Cuts a text into tokens and gathers its strings.
class TextReader
{
public:
    TextReader(std::u16string_view text, CellStyle* style, TextReading const& reading,
               LexicalClass const* previous)
        : text(text), style(style), reading(reading), previous(previous)
    {
        if (reading.isImport && style)
            replacements = GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::ImportAutoReplacements);
    }

    // Onto the left part of the line.
    void read(SplitLine& onto)
    {
        line = &onto;
        while (at < text.size()) {
            if (text[at] == RawBlank)
                ++at;
            else if (!readGroup() && !readExpression())
                readToken();
        }
        if (isInString())
            closeString();
    }

    bool endsInString() const { return togglesQuote; }

private:
    struct OpenString
    {
        int start = -1; // on the line
        Unicode quote = 0;
        bool isInComment = false;
        int groups = 0; // open ones in it
        std::size_t place = 0;
    };

    bool isInString() const { return string.start >= 0; }
    bool readGroup();
    bool readExpression();
    void readToken();
    bool replaceToken(std::u16string_view token);
    void readQuote(Unicode quote);
    void closeString();
    void add(BoxSlot box, LexicalClass const* info)
    {
        line->pushLeft(std::move(box));
        previous = PreviousClassBehind(previous, info);
    }

    std::u16string_view const text;
    CellStyle* const style;
    TextReading const& reading;
    LexicalClass const* previous;
    ExprObject const* replacements = nullptr;
    SplitLine* line = nullptr;
    std::size_t at = 0;
    OpenString string;
    int comments = 0;
    bool togglesQuote = false;
};

// A group of linear syntax is one box.
bool TextReader::readGroup()
{
    const std::u16string_view rest = text.substr(at);
    if (rest.front() != RawInterpret || rest.size() < 3 || rest[1] != RawOpen ||
        (!isInString() && previous->scanMode != LexicalScan::Token) || LinearSyntaxDepth::isExceeded())
        return false;
    const int length = LinearSyntaxLength(rest, isInString());
    if (length > int(rest.size()))
        return false;
    const std::u16string_view inside = rest.substr(2, std::size_t(length) - 3);
    BoxSlot box;
    if (isInString()) {
        box =
            ScanAndTokenizeString(rest.substr(0, std::size_t(length)), {.isInString = true, .style = style});
    } else {
        const LinearSyntaxDepth depth;
        TextReading group = reading;
        group.isGroup = true;
        box = TokenizeAndCreate(inside, style, group);
    }
    if (!box)
        return false;
    at += std::size_t(length);
    LexicalClass const* const info = LexicalClassOf(*box);
    add(std::move(box), info);
    return true;
}

// "\*" and a box expression.
bool TextReader::readExpression()
{
    if (text[at] != RawBox || isInString())
        return false;
    int consumed = 0;
    BoxSlot box = ParseBoxExpressionText(text.substr(at + 1), consumed);
    if (!box)
        return false;
    at += 1 + std::size_t(consumed);
    LexicalClass const* const info = LexicalClassOf(*box);
    add(std::move(box), info);
    return true;
}

void TextReader::readToken()
{
    LexedToken token = LexTokenInText(previous, text.substr(at), style, isInString() || comments > 0);
    if (token.info == AliasTextLexicalClass)
        token = LexToken(previous, text.substr(at), style);
    const std::u16string_view characters = text.substr(at, std::size_t(token.length));
    at += characters.size();
    LexicalClass const* info = token.info;
    if (info == DoubleQuoteLexicalClass) {
        readQuote(characters.front());
        return;
    }
    if (isInString()) {
        string.groups +=
            int(info == RawOpenLexicalClass) - int(info == RawCloseLexicalClass && string.groups > 0);
        if (info == MarkedNumberLexicalClass)
            info = NumberLexicalClass;
        // Only a string that was opened in a comment ends with it.
        if (string.isInComment && info == CommentCloseLexicalClass)
            closeString();
    } else if (replacements && replaceToken(characters)) {
        return;
    }
    if (!isInString())
        comments +=
            int(info == CommentOpenLexicalClass) - int(info == CommentCloseLexicalClass && comments > 0);
    add(MakeScannedToken(characters, info), info);
}

void TextReader::readQuote(Unicode quote)
{
    togglesQuote = !togglesQuote;
    const bool closes = isInString() && string.groups == 0 && string.quote == quote;
    if (!isInString())
        string = {line->leftCount(), quote, comments > 0, 0, at - 1};
    add(BasicBox::create(quote, DoubleQuoteLexicalClass), DoubleQuoteLexicalClass);
    if (closes)
        closeString();
}

// The boxes from the opening quote on become one.
void TextReader::closeString()
{
    const std::span<BoxSlot> boxes = line->leftBoxes().subspan(std::size_t(string.start));
    BoxSlot box = TextBox::create(boxes, {});
    // Formulas in it stay as they were written.
    const std::u16string_view source = text.substr(string.place, at - string.place);
    if (source.ends_with(u'"') && source.find(RawInterpret) != source.npos)
        static_cast<TextBox&>(*box).setSource(WithLineMarks(std::u16string(source)));
    previous = LexicalClassOf(*box);
    line->foldLeft(string.start, line->leftCount(), std::move(box));
    string = {};
}

// Abbreviations in imported text: a list of names, each followed by its box expression.
bool TextReader::replaceToken(std::u16string_view token)
{
    constexpr std::size_t longestName = 126;
    if (replacements->length() < 2 || token.size() > longestName)
        return false;
    const std::string name = EncodeLinkText(token);
    for (int i = 1; i < replacements->length(); i += 2) {
        ExprObject const* const each = replacements->part(i);
        if (!each->isString() || name != each->text())
            continue;
        BoxSlot box = BoxFromExpression(replacements->part(i + 1));
        if (!box)
            return false;
        LexicalClass const* const info = LexicalClassOf(*box);
        add(std::move(box), info);
        return true;
    }
    return false;
}

// What boxes are read from is mostly a token of its own. Null when there are more, or what needs a closer
// look.
BoxSlot onlyToken(std::u16string_view text, CellStyle* style, TextReading const& reading,
                  LexicalClass const* previous)
{
    if (text.empty() || text.front() < ' ' || IsLinearSyntaxCharacter(text.front()) || reading.isImport)
        return nullptr;
    const LexedToken token = LexTokenInText(previous, text, style);
    if (std::size_t(token.length) < text.size()) {
        LexicalClass const* const info = reading.keepsTokens ? ClassInOtherLanguages(text) : nullptr;
        return info ? MakeScannedToken(text, info) : nullptr;
    }
    return token.info != DoubleQuoteLexicalClass ? MakeScannedToken(text, token.info) : nullptr;
}

ParseSettings settingsFor(CellStyle* style, TextReading const& reading)
{
    ParseSettings settings(style);
    if (!style) {
        settings.traditionalCalls = reading.traditionalCalls;
        settings.matchesDelimiters = reading.matchesDelimiters;
    }
    settings.linearSyntax = reading.isGroup ? LinearSyntax::InGroup : LinearSyntax::InText;
    settings.collapsesWhitespace = reading.collapsesBlanks;
    settings.keepsRows = reading.keepsRows;
    return settings;
}

// Signs of products are plain spaces in such texts.
BoxSlot restOfLine(std::u16string_view characters)
{
    std::u16string text(characters);
    std::ranges::replace_if(text, IsSpaceVariant, u' ');
    return BasicBox::create(text, RestOfLineLexicalClass);
}

BoxSlot readTokens(std::u16string_view text, CellStyle* style, TextReading const& reading,
                   LexicalClass const* previous, bool* endsInString)
{
    SplitLine line;
    TextReader reader(text, style, reading, previous);
    reader.read(line);
    if (endsInString)
        *endsInString = reader.endsInString();
    if (line.leftCount() == 0)
        return MakeEmptyOperand();
    if (line.leftCount() == 1)
        return line.popLeft();
    line.moveAllToRight();
    return Parse(line, settingsFor(style, reading));
}

BoxSlot readText(std::u16string_view text, CellStyle* style, TextReading const& reading,
                 LexicalClass const* previous, bool* endsInString)
{
    BoxSlot token = onlyToken(text, style, reading, previous);
    if (!token)
        return readTokens(text, style, reading, previous, endsInString);
    if (endsInString)
        *endsInString = false;
    return token;
}

}

BoxSlot MakeScannedToken(std::u16string_view characters, LexicalClass const* info)
{
    return info == RestOfLineLexicalClass ? restOfLine(characters) : BasicBox::create(characters, info);
}

BoxSlot TokenizeAndCreate(std::u16string_view text, CellStyle* style, TextReading const& reading,
                          LexicalClass const* previous, bool* endsInString)
{
    const bool isName = text.size() == 1 && IsASCIILetter(text.front()) &&
                        previous->scanMode == LexicalScan::Token && !reading.isImport;
    if (isName) {
        if (endsInString)
            *endsInString = false;
        return std::make_unique<BasicBox>(text, SymbolLexicalClass);
    }
    const bool hasEscapes =
        reading.resolvesEscapes && style && text.size() > 3 && text.find(u'\\') != text.npos;
    return hasEscapes ? readText(WithResolvedCharacterEscapes(text), style, reading, previous, endsInString)
                      : readText(text, style, reading, previous, endsInString);
}

std::u16string PlainDigits(std::u16string_view raised)
{
    std::u16string digits;
    for (const Unicode digit : raised)
        digits += u"0123456789-"[RaisedDigits.find(digit)];
    return digits;
}

namespace {

bool isPartOfWord(Unicode c)
{
    return IsASCIIDigit(c) || IsASCIILetter(c) || (c >= 0x00C0 && c < 0x2000) || c == u'$' || c == u'.';
}

// Where the name, number, call or bracket begins that the text ends with; its length when there is none.
std::size_t startOfBase(std::u16string_view text)
{
    std::size_t start = text.size();
    int brackets = 0;
    while (start > 0) {
        const Unicode c = text[start - 1];
        const bool closes = std::u16string_view(u")]}").find(c) != text.npos;
        const bool opens = std::u16string_view(u"([{").find(c) != text.npos;
        if (brackets == 0 && (opens || (!closes && !isPartOfWord(c)) || (closes && start < text.size())))
            break;
        brackets += int(closes) - int(opens);
        --start;
    }
    return brackets == 0 ? start : text.size();
}

// Letters that pages and documents slant by characters of their own, as formulas do by their font. Bold ones
// and those of scripts mean something else.
constexpr struct
{
    char32_t first;
    std::u16string_view letters;
} slantedLetters[] = {{0x210E, u"h"},
                      {0x1D434, u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"},
                      {0x1D6E2, u"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡϴΣΤΥΦΧΨΩ∇αβγδεζηθικλμνξοπρςστυφχψω∂ϵϑϰϕϱϖ"}};

std::u16string_view withoutSlant(std::u16string_view character)
{
    const char32_t code = character.size() > 1 ? JoinSurrogates(character[0], character[1]) : character[0];
    for (auto const& [first, letters] : slantedLetters)
        if (code >= first && code - first < letters.size())
            return letters.substr(code - first, 1);
    return character;
}

// 𝑥² as it is typed. Strings stay.
std::u16string asTyped(std::u16string_view text)
{
    std::u16string converted;
    bool isInString = false, isEscaped = false;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_not_of(RaisedDigits), text.size());
        const std::u16string_view raised = text.substr(0, end);
        const std::size_t base = raised.empty() || isInString ? converted.size() : startOfBase(converted);
        if (base == converted.size()) {
            isInString ^= text.front() == u'"' && !isEscaped;
            isEscaped = text.front() == u'\\' && !isEscaped;
            const std::u16string_view character = text.substr(0, IsHighSurrogate(text.front()) ? 2 : 1);
            converted += isInString ? character : withoutSlant(character);
            text.remove_prefix(character.size());
            continue;
        }
        converted.insert(base, u"\\!\\(");
        converted += u"\\^\\(" + PlainDigits(raised) + u"\\)\\)";
        text.remove_prefix(end);
    }
    return converted;
}

// Code in mails and on pages spells \[Alpha]; typed, that is the character as well. Other escapes may be
// those of another language's strings.
std::u16string withNamedCharacters(std::u16string_view text)
{
    std::u16string converted;
    while (!text.empty()) {
        const NamedCharacter named =
            text.starts_with(u"\\[") ? LookupNamedCharacter(text.substr(2)) : NamedCharacter();
        const std::size_t length = named.character
                                       ? std::size_t(named.length) + 2
                                       : std::min<std::size_t>(1 + (text.front() == u'\\'), text.size());
        converted += named.character ? std::u16string_view(&named.character, 1) : text.substr(0, length);
        text.remove_prefix(length);
    }
    return converted;
}

// What linear syntax brings can run as soon as it shows, or hide what it does.
bool holdsCode(Box const& boxes, std::u16string_view text)
{
    const auto isOperator = [](Unicode c) { return c == u'\\' || IsLinearSyntaxCharacter(c); };
    if (std::ranges::none_of(text, isOperator))
        return false;
    const ExprRef written = ExpressionFromBox(boxes);
    return !written || !IsPlainToSee(*written);
}

// All that people see. In strings linear syntax is read in any case, so that it has to go.
BoxSlot boxesOfCharacters(std::u16string_view text, CellStyle* style, TextReading const& reading)
{
    const std::u16string characters = WithSpelledOperators(text);
    BoxSlot boxes = TokenizeAndCreate(characters, style, reading);
    return holdsCode(*boxes, characters) ? TokenizeAndCreate(WithoutSpellings(characters), style, reading)
                                         : std::move(boxes);
}

BoxSlot boxesSpelledIn(std::u16string_view text, CellStyle* style, bool isBoxText, TextReading const& reading)
{
    std::u16string converted(text);
    const bool isRead = LinearSyntaxToRaw(converted, isBoxText);
    if (!isRead || converted.size() < text.size())
        return BasicBox::create(converted, DefaultLexicalClass);
    if (reading.isImport) {
        converted = withNamedCharacters(WithRawForms(asTyped(converted)));
        if (reading.collapsesBlanks) {
            RemoveLineContinuations(converted);
            converted.resize(WithoutLastLineEnds(converted).size());
        }
    }
    return TokenizeAndCreate(converted, style, reading);
}

BoxSlot createBox(std::u16string_view text, CellStyle* style, SpelledCode code, TextReading const& reading)
{
    BoxSlot boxes = boxesSpelledIn(text, style, false, reading);
    return code == SpelledCode::StaysText && holdsCode(*boxes, text) ? boxesOfCharacters(text, style, reading)
                                                                     : std::move(boxes);
}

}

BoxSlot CreateBoxFromText(std::u16string_view text, CellStyle* style, bool isImport, SpelledCode code)
{
    return createBox(text, style, code, {.isImport = isImport, .collapsesBlanks = isImport});
}

std::u16string_view WithoutLastLineEnds(std::u16string_view text)
{
    return text.substr(0, text.find_last_not_of(u'\n') + 1);
}

BoxSlot CreateBoxFromLinearSyntax(std::u16string_view text, CellStyle* style)
{
    return boxesSpelledIn(text, style, true, {});
}

BoxSlot CreateBoxFromWords(std::u16string_view text, CellStyle* style, SpelledCode code)
{
    return createBox(text, style, code, {.isImport = true});
}

BoxSlot CreateBoxFromText(std::string_view text, CellStyle* style)
{
    std::u16string wide;
    std::ranges::transform(text, std::back_inserter(wide), [](char c) { return Unicode(std::uint8_t(c)); });
    return CreateBoxFromText(wide, style);
}
