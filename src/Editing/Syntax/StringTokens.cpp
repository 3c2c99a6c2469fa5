#include "Editing/Syntax/StringTokens.h"

#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>
#include <optional>

namespace {

constexpr bool isLineEnd(Unicode c)
{
    return c == '\n' || c == '\r' || c == '\f';
}

void moveSelection(FormatPass* info, int place, int change)
{
    if (info && info->selection && change != 0)
        info->selection->segments.moveBehind(place, change);
}

// Resolves the escapes of one level of strings.
class SourceScanner
{
public:
    SourceScanner(std::u16string_view source, StringReading const& reading)
        : source(source), reading(reading), groups(reading.groups), isInString(reading.isInString),
          breaksLines(!reading.keepsLines)
    {
        text.reserve(source.size());
    }

    bool scan()
    {
        while (at < source.size()) {
            const Unicode c = source[at];
            if (std::exchange(hasBlank, false) && !IsASCIISpace(c))
                text += RawBlank;
            if (!(c == '\\' ? readEscape() : readCharacter(c)))
                return false;
        }
        return isInString == reading.isInString;
    }

    std::u16string text;
    int openGroups() const { return groups; }
    int place() const { return int(at); }

private:
    bool readCharacter(Unicode c)
    {
        ++at;
        if (breaksLines && isLineEnd(c)) {
            if (!isInString && groups > 0)
                skipBlank();
            else
                text += u' ';
        } else if (c == '"' && formGroups > 0) {
            isInForm = !isInForm;
            text += c;
        } else if (c == '"' || c == InvisibleQuoteCharacter) {
            isInString = !isInString;
            text += groups == 0 ? InvisibleQuoteCharacter : c;
        } else if (isInString) {
            if (groups == 0 && !isInForm)
                countForms(c);
            text += c;
        } else {
            groups += int(c == RawOpen) - int(c == RawClose);
            if (groups > 0 && IsASCIISpace(c))
                skipBlank();
            else
                text += c;
        }
        return groups >= 0;
    }

    // Blanks between tokens do not count in a group.
    void skipBlank()
    {
        hasBlank = true;
        moveSelection(reading.info, reading.position + int(text.size()), -1);
    }

    bool readEscape()
    {
        const std::u16string_view escape = source.substr(at);
        if (escape.size() < 2)
            return false;
        const Unicode next = escape[1];
        int length = 2;
        Unicode character = 0;
        if (const EscapedCharacter named = DecodeCharacterEscape(escape); named.length > 0) {
            length = named.length;
            character = named.character == '\r' ? u'\n' : named.character;
        } else if (isLineEnd(next)) {
            // The line goes on.
        } else if (isInString && (next == '<' || next == '>')) {
            breaksLines = next == '>';
        } else {
            character = meaningOf(next);
            if (character == 0)
                return false;
            if (!isInString)
                groups += int(character == RawOpen) - int(character == RawClose);
            else if (groups == 0 && !isInForm)
                countForms(character);
        }
        at += std::size_t(length);
        const bool isMark = next == '<' || next == '>';
        const bool isInner = isInForm || (isInString && groups > 0);
        if (isInner && length == 2 && (character != 0 || isMark)) {
            text += escape.substr(0, 2); // the strings in it have escapes of their own
            return true;
        }
        if (character != 0)
            text += character;
        moveSelection(reading.info, reading.position + int(text.size()) - int(character != 0),
                      int(character != 0) - length);
        return groups >= 0;
    }

    // The string may hold a box expression, whose strings can have plain quotes.
    void countForms(Unicode character)
    {
        if (character == RawOpen && (formGroups > 0 || isClosedLater()))
            ++formGroups;
        else if (character == RawClose && formGroups > 0)
            --formGroups;
    }

    bool isClosedLater()
    {
        const auto place = [this](std::size_t found) {
            return found == source.npos ? -1 : std::ptrdiff_t(found);
        };
        if (!lastClose)
            lastClose = std::max(place(source.rfind(u"\\)")), place(source.rfind(RawClose)));
        return *lastClose >= std::ptrdiff_t(at);
    }

    Unicode meaningOf(Unicode c) const
    {
        switch (c) {
        case ' ':
        case '\\':
            return c;
        case '"':
            return isInString ? c : Unicode(0);
        case 'f':
        case 'n':
        case 'r':
            return isInString || groups > 0 ? u'\n' : u'\0';
        case 't':
            return isInString || groups > 0 ? u'\t' : u'\0';
        default:
            return LinearSyntaxCharacterOf(c);
        }
    }

    std::u16string_view const source;
    StringReading const& reading;
    std::size_t at = 0;
    std::optional<std::ptrdiff_t> lastClose; // looked for once; -1 is none
    int groups;
    int formGroups = 0;    // those in a string
    bool isInForm = false; // in a string of the form
    bool isInString;
    bool breaksLines; // a line break in a string is a space
    bool hasBlank = false;
};

void selectFault(StringReading const& reading, int place)
{
    if (reading.info && reading.info->selection)
        reading.info->selection->segments.set(reading.position + std::max(place - 1, 0),
                                              reading.position + place);
}

// Makes tokens of resolved characters, and boxes of the strings and groups among them.
class StringTokenizer
{
public:
    StringTokenizer(std::u16string_view text, StringReading const& reading) : text(text), reading(reading) {}

    BoxSlot run()
    {
        while (at < text.size()) {
            if (text[at] == RawBlank)
                ++at;
            else if (startsGroup() ? !readGroup() : !readExpression() && !readToken())
                return nullptr;
        }
        if (!endString())
            return nullptr;
        if (line.leftCount() == 0)
            return nullptr;
        if (line.leftCount() == 1)
            return line.popLeft();
        line.moveAllToRight();
        ParseSettings settings(reading.style);
        settings.linearSyntax = reading.isGroup ? LinearSyntax::InGroup : LinearSyntax::InText;
        return Parse(line, settings);
    }

private:
    bool startsGroup() const
    {
        return text.size() - at > 2 && text[at] == RawInterpret && text[at + 1] == RawOpen;
    }

    bool readGroup()
    {
        const int length = LinearSyntaxLength(text.substr(at));
        if (length > int(text.size() - at) || LinearSyntaxDepth::isExceeded())
            return false;
        const LinearSyntaxDepth depth;
        StringReading inside = reading;
        inside.levels = 1;
        inside.position = reading.position + int(at) + 2;
        inside.groups = 1;
        inside.isInString = false;
        inside.isGroup = true;
        BoxSlot box = ScanAndTokenizeString(text.substr(at + 2, std::size_t(length) - 3), inside);
        if (!box)
            return false;
        at += std::size_t(length);
        add(std::move(box));
        return true;
    }

    bool readExpression()
    {
        int consumed = 0;
        if (text[at] != RawBox || openQuote > 0)
            return false;
        BoxSlot box = ParseBoxExpressionText(text.substr(at + 1), consumed);
        if (!box)
            return false;
        moveSelection(reading.info, reading.position + int(at), box->characterCount - 1 - consumed);
        at += 1 + std::size_t(consumed);
        add(std::move(box));
        return true;
    }

    bool readToken()
    {
        const LexedToken token = LexToken(previous, text.substr(at), reading.style);
        const std::u16string_view characters = text.substr(at, std::size_t(token.length));
        const bool isQuote = token.info == DoubleQuoteLexicalClass;
        const bool closes = isQuote && isInString() && quote == characters.front();
        if (isQuote && !isInString()) {
            openQuote = line.leftCount();
            quote = characters.front();
            sourceStart = at;
        }
        at += characters.size();
        const bool isMarkedInString = isInString() && token.info == MarkedNumberLexicalClass;
        add(BasicBox::create(characters, isMarkedInString ? NumberLexicalClass : token.info));
        if (closes)
            gatherString();
        return true;
    }

    void add(BoxSlot box)
    {
        LexicalClass const* const info = LexicalClassOf(*box);
        if (info->type() != WhitespaceToken)
            previous = info;
        line.pushLeft(std::move(box));
    }

    bool isInString() const { return openQuote >= 0; }

    void gatherString()
    {
        BoxSlot string = TextBox::create(line.leftBoxes().subspan(std::size_t(openQuote)), {});
        if (!reading.isGroup && string->is(BoxTypeNumber::TextBox))
            static_cast<TextBox&>(*string).setSource(
                StringSourceOf(text.substr(sourceStart, at - sourceStart)));
        previous = LexicalClassOf(*string);
        line.foldLeft(openQuote, line.leftCount(), std::move(string));
        openQuote = -1;
    }

    // A string that is left open goes to the end of the text, if it was typed so.
    bool endString()
    {
        if (!isInString())
            return true;
        const int length = line.leftCount() - openQuote;
        const bool isClosed = quote == '"' || (length > 1 && text.back() == InvisibleQuoteCharacter);
        if (!isClosed)
            selectFault(reading, int(text.size()));
        else if (!reading.isInString || length > 1)
            gatherString();
        return isClosed;
    }

    std::u16string_view const text;
    StringReading const& reading;
    LexicalClass const* previous = LineStartLexicalClass;
    SplitLine line;
    std::size_t at = 0, sourceStart = 0;
    int openQuote = -1; // on the line
    Unicode quote = 0;
};

}

BoxSlot ScanAndTokenizeString(std::u16string_view source, StringReading const& reading)
{
    SourceScanner scanner(source, reading);
    if (!scanner.scan()) {
        selectFault(reading, scanner.place());
        return nullptr;
    }
    StringReading resolved = reading;
    resolved.groups = scanner.openGroups();
    if (reading.levels <= 1)
        return TokenizeString(scanner.text, resolved);
    // The next level stands within the quotes of this one.
    const std::u16string_view text = scanner.text;
    if (text.size() < 2 || !text.starts_with(InvisibleQuoteCharacter) ||
        !text.ends_with(InvisibleQuoteCharacter))
        return nullptr;
    --resolved.levels;
    ++resolved.position;
    return ScanAndTokenizeString(text.substr(1, text.size() - 2), resolved);
}

BoxSlot TokenizeString(std::u16string_view text, StringReading const& reading)
{
    return StringTokenizer(text, reading).run();
}

std::u16string StringSourceOf(std::u16string_view text, bool isQuoted)
{
    std::u16string source;
    for (const Unicode c : text) {
        if (c == InvisibleQuoteCharacter) {
            source += u'"';
            isQuoted = true;
        } else if (c == '\\' || (c == '"' && isQuoted)) {
            source += {u'\\', c};
        } else if (c == '\n' || c == '\t') {
            source += {u'\\', c == '\n' ? u'n' : u't'};
        } else if (const char spelling = LinearSyntaxSpellingOf(c)) {
            source += {u'\\', Unicode(spelling)};
        } else {
            source += c;
        }
    }
    return source;
}
