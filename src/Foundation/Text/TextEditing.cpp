#include "Foundation/Text/TextEditing.h"

#include "Foundation/NData.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Types.h"

#include <algorithm>
#include <cstring>
#include <utility>

int FindBytes(std::string_view buffer, int start, std::string_view pattern, bool caseSensitive)
{
    if (pattern.empty() || start < 0 || std::size_t(start) >= buffer.size())
        return -1;
    if (caseSensitive)
        return int(buffer.find(pattern, std::size_t(start))); // npos is -1
    const auto found = std::search(buffer.begin() + start, buffer.end(), pattern.begin(), pattern.end(),
                                   [](char a, char b) { return ASCIIToLower(a) == ASCIIToLower(b); });
    return found == buffer.end() ? -1 : int(found - buffer.begin());
}

bool ReplaceInText(std::string& text, std::string_view pattern, std::string_view replacement, bool onlyFirst)
{
    std::size_t found = pattern.empty() ? text.npos : text.find(pattern);
    if (found == text.npos)
        return false;
    std::string result;
    std::size_t copied = 0;
    while (found != text.npos) {
        result.append(text, copied, found - copied);
        result += replacement;
        copied = found + pattern.size();
        found = onlyFirst ? text.npos : text.find(pattern, copied);
    }
    result.append(text, copied);
    text = std::move(result);
    return true;
}

bool ReplaceInNDataText(NData* text, std::string_view pattern, std::string_view replacement, bool onlyFirst)
{
    std::string edited(text->text());
    if (!ReplaceInText(edited, pattern, replacement, onlyFirst))
        return false;
    text->setText(edited);
    return true;
}

void NormalizeUnicodeByteOrder(NData* text)
{
    constexpr Unicode mark = 0xFEFF, swappedMark = 0xFFFE;
    Unicode first = 0;
    if (text->getSize() < int(sizeof first) || !text->getData(&first, sizeof first) ||
        (first != mark && first != swappedMark))
        return;
    if (first == swappedMark)
        for (int i = 0; i + 1 < text->getSize(); i += 2)
            std::swap(text->data()[i], text->data()[i + 1]);
    text->setSizeKeepingEnd(text->getSize() - int(sizeof mark));
}

int NormalizeLineEnds(char* text, int n, bool* pendingCR)
{
    char* out = text;
    bool isBehindCR = *pendingCR;
    for (const char* in = text; in < text + n; ++in) {
        const char c = *in;
        if (c != '\n' || !isBehindCR)
            *out++ = c == '\r' ? '\n' : c;
        isBehindCR = c == '\r';
    }
    if (n > 0)
        *pendingCR = isBehindCR;
    return int(out - text);
}

int RemoveCarriageReturns(char* text, int n)
{
    return int(std::remove(text, text + n, '\r') - text);
}

bool UnicodeTextNeedsEscapes(std::u16string_view text)
{
    constexpr std::size_t shortestFragment = 6;
    const std::size_t linearSyntax = text.find(u"\\!");
    const std::size_t escaped = text.find_first_of(u"\"\\\t");
    const bool isEscapedAlready = linearSyntax != text.npos && linearSyntax + shortestFragment < text.size();
    return escaped != text.npos && !(isEscapedAlready && linearSyntax <= escaped);
}

std::u16string EscapeUnicodeText(std::u16string_view text)
{
    std::u16string escaped;
    escaped.reserve(text.size() + text.size() / 8);
    for (const Unicode c : text) {
        if (c == '"' || c == '\\' || c == '\t')
            escaped += u'\\';
        escaped += c == '\t' ? u't' : c;
    }
    return escaped;
}
