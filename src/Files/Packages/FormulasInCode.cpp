#include "Files/Packages/FormulasInCode.h"

#include "Editing/Syntax/LinearSyntax.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>
#include <utility>

namespace {

std::u16string marked(std::u16string_view formula, bool isInString)
{
    std::u16string text(formula);
    if (!isInString) {
        LinearSyntaxToRaw(text, false); // leaves what is malformed
        return text;
    }
    // All else keeps the escapes that it has in the string.
    text.clear();
    for (; !formula.empty(); formula.remove_prefix(1)) {
        const bool isEscape = formula.front() == '\\' && formula.size() > 1;
        const Unicode mark = isEscape ? LinearSyntaxCharacterOf(formula[1]) : u'\0';
        text += mark ? mark : formula.front();
        if (isEscape)
            formula.remove_prefix(1);
        if (isEscape && !mark)
            text += formula.front();
    }
    return text;
}

}

std::u16string CodeWithFormulas(std::u16string_view code)
{
    std::u16string text;
    bool isInString = false;
    while (!code.empty()) {
        std::size_t length = code.front() == '\\' ? 2 : 1;
        if (code.starts_with(LinearFormStart)) {
            length = LinearFormLength(code, isInString);
            if (length == 0)
                break;
            text += marked(code.substr(0, length), isInString);
        } else {
            isInString ^= code.front() == '"';
            text += code.substr(0, length);
        }
        code.remove_prefix(std::min(length, code.size()));
    }
    return text.append(code);
}

std::vector<TextPart> DivideAtFormulas(std::u16string_view text)
{
    std::vector<TextPart> parts;
    while (!text.empty()) {
        const std::size_t start = std::min(text.find(LinearFormStart), text.size());
        const std::size_t length = LinearFormLength(text.substr(start), false);
        const std::size_t end = length == 0 ? text.size() : start;
        if (end > 0)
            parts.push_back({std::u16string(text.substr(0, end))});
        if (length > 0)
            parts.push_back({marked(text.substr(start, length), false), true, text.substr(start, length)});
        text.remove_prefix(end + length);
    }
    return parts;
}
