#include "Editing/Syntax/LinearSyntax.h"

#include "Boxes/BoxExpressions.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"

namespace {

constexpr bool isLineEnd(Unicode c)
{
    return c == '\n' || c == '\r' || c == 0x2028 || c == 0x2029;
}

// Of the line end that begins the text; 0 when there is none.
std::size_t lineEndLength(std::u16string_view text)
{
    if (text.empty() || !isLineEnd(text.front()))
        return 0;
    return text.starts_with(u"\r\n") ? 2 : 1;
}

// Whether it is written as a form from its first character to its last.
bool isForm(std::u16string_view text)
{
    while (!text.empty() && IsASCIISpace(text.back()))
        text.remove_suffix(1);
    while (!text.empty() && IsASCIISpace(text.front()))
        text.remove_prefix(1);
    return text.size() >= 6 && text.starts_with(u"\\!\\(") && text.ends_with(u"\\)");
}

// Puts single characters in the place of the escapes within groups.
class RawConversion
{
public:
    explicit RawConversion(std::u16string_view text) : text(text) { raw.reserve(text.size()); }

    bool run()
    {
        while (at < text.size())
            if (!(text[at] == '\\' ? convertEscape() : convertCharacter()))
                return false;
        return groups == 0 && !isInString;
    }

    std::u16string raw;

private:
    bool convertCharacter()
    {
        const Unicode c = text[at++];
        if (c == '"')
            isInString = !isInString;
        if (groups > 0 && !isInString && IsASCIISpace(c)) {
            if (raw.back() != RawBlank)
                raw += RawBlank;
        } else {
            raw += groups > 0 && isInString && !keepsLines && isLineEnd(c) ? u' ' : c;
        }
        return true;
    }

    bool convertEscape()
    {
        const std::u16string_view escape = text.substr(at);
        const Unicode next = escape.size() > 1 ? escape[1] : u'\0';
        if (isInString || (groups == 0 && next != '!' && next != '(')) {
            if (next == '<' || next == '>')
                keepsLines = next == '<';
            copy(2);
            return true;
        }
        if (const std::size_t lineEnd = lineEndLength(escape.substr(1))) {
            at += 1 + lineEnd;
            return true;
        }
        if (const EscapedCharacter escaped = DecodeCharacterEscape(escape); escaped.length > 0) {
            raw += escaped.character;
            at += std::size_t(escaped.length);
            return true;
        }
        // Outside of groups a parenthesis opens one only behind "\!".
        if (groups == 0 && next == '(' && !raw.ends_with(RawInterpret)) {
            copy(2);
            return true;
        }
        const Unicode meaning = meaningOf(next);
        if (meaning == 0)
            return false;
        raw += meaning;
        at += 2;
        groups += int(meaning == RawOpen) - int(meaning == RawClose);
        return groups >= 0;
    }

    static Unicode meaningOf(Unicode c)
    {
        switch (c) {
        case 'n':
        case 'r':
        case 'f':
            return u'\n';
        case 't':
            return u'\t';
        case '\\':
        case ' ':
            return c;
        default:
            return LinearSyntaxCharacterOf(c);
        }
    }

    void copy(std::size_t count)
    {
        raw += text.substr(at, count);
        at = std::min(at + count, text.size());
    }

    std::u16string_view const text;
    std::size_t at = 0;
    int groups = 0;
    bool isInString = false;
    bool keepsLines = false; // in a string, between \< and \>
};

// How far the first string or bracketed expression goes; 0 when a bracket, a group or a string does not end
// in it. What groups hold is another matter.
std::size_t expressionLength(std::u16string_view text)
{
    int brackets = 0, groups = 0;
    bool isInString = false;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const Unicode c = text[at];
        if (c == '\\' && isInString) {
            ++at;
        } else if (c == '"') {
            isInString = !isInString;
            if (!isInString && groups == 0 && brackets == 0)
                return at + 1;
        } else if (!isInString && (groups > 0 || c == RawOpen || c == RawClose)) {
            groups += int(c == RawOpen) - int(c == RawClose);
        } else if (!isInString) {
            brackets += int(c == '[' || c == '{') - int(c == ']' || c == '}');
            if (brackets == 0 && (c == ']' || c == '}'))
                return at + 1;
        }
        if (groups < 0 || brackets < 0)
            return 0;
    }
    return 0;
}

}

bool LinearSyntaxToRaw(std::u16string& text, bool isBoxText)
{
    if (!isBoxText && !isForm(text))
        return true;
    RawConversion conversion(text);
    if (!conversion.run())
        return false;
    text = std::move(conversion.raw);
    return true;
}

std::size_t LinearFormLength(std::u16string_view text, bool isInString)
{
    int groups = 0;
    bool isQuoted = false;
    for (std::size_t at = 0; at + 1 < text.size(); ++at) {
        if (text[at] == '"' && isInString)
            return 0;
        isQuoted ^= text[at] == '"';
        if (text[at] != '\\')
            continue;
        ++at;
        if (!isQuoted)
            groups += int(text[at] == '(') - int(text[at] == ')');
        if (groups == 0 && text[at] == ')')
            return at + 1;
    }
    return 0;
}

std::u16string WithRawForms(std::u16string_view code)
{
    std::u16string text;
    int comments = 0;
    bool isInString = false;
    while (!code.empty()) {
        std::size_t length =
            code.front() == '\\' || code.starts_with(u"(*") || code.starts_with(u"*)") ? 2 : 1;
        std::u16string piece;
        if (comments == 0 && !isInString && code.starts_with(LinearFormStart)) {
            length = LinearFormLength(code, false);
            if (length == 0)
                break;
            piece = code.substr(0, length);
            LinearSyntaxToRaw(piece, false); // leaves what is malformed
        } else {
            isInString ^= comments == 0 && code.front() == '"';
            if (!isInString)
                comments = std::max(comments + code.starts_with(u"(*") - code.starts_with(u"*)"), 0);
            piece = code.substr(0, length);
        }
        text += piece;
        code.remove_prefix(std::min(length, code.size()));
    }
    return text.append(code);
}

int LinearSyntaxLength(std::u16string_view text, bool isSource)
{
    int groups = 0;
    Unicode quote = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const Unicode c = text[at];
        if (c == '\\' && (isSource || quote != 0)) {
            ++at;
        } else if (quote != 0) {
            if (c == quote)
                quote = 0;
        } else if (c == '"' || c == InvisibleQuoteCharacter) {
            quote = c;
        } else if (c == RawOpen) {
            ++groups;
        } else if (c == RawClose && --groups == 0) {
            return int(at) + 1;
        }
    }
    return int(text.size()) + 1;
}

void RemoveLineContinuations(std::u16string& text)
{
    std::u16string joined;
    const std::u16string_view view = text;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t lineEnd = text[at] == '\\' ? lineEndLength(view.substr(at + 1)) : 0;
        if (lineEnd > 0 && at + 1 + lineEnd < text.size() && IsUnescaped(text, at)) {
            at += 1 + lineEnd;
            continue;
        }
        joined += text[at++];
    }
    text = std::move(joined);
}

BoxSlot ParseBoxExpressionText(std::u16string_view text, int& consumed)
{
    const std::size_t length = expressionLength(text);
    if (length == 0)
        return nullptr;
    // In groups blanks keep tokens apart, and a space, line break or backslash is one that somebody typed.
    std::u16string expression;
    int groups = 0;
    bool isInString = false, isEscaped = false;
    for (const Unicode c : text.substr(0, length)) {
        groups += int(c == RawOpen) - int(c == RawClose);
        isInString ^= c == '"' && !isEscaped;
        isEscaped = isInString && c == '\\' && !isEscaped;
        if (c == '\n' && groups > 0 && !isInString)
            expression += u"\\n";
        else if (c == '\\' && groups > 0 && !isInString)
            expression += u"\\\\";
        else
            expression += c == RawBlank && groups == 0 ? u' ' : c;
    }
    consumed = int(length);
    return ParseBoxText(expression);
}
