#include "Foundation/Text/TextEditing.h"

#include "Foundation/ByteArray.h"
#include "Foundation/Types.h"

#include <cstring>
#include <utility>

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
