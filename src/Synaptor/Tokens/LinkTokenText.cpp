#include "Synaptor/Tokens/LinkTokenText.h"

#include "Synaptor/LinkText.h"
#include "Synaptor/NumberText.h"

namespace {

// Numbers are given without their precision mark.
std::string NumberTextOf(SYToken const& token)
{
    if (token.machine && token.type == SYTypeInteger)
        return std::to_string(token.integer);
    if (token.machine) {
        char text[LongestRealText + 1];
        return {text, std::size_t(WriteRealText(token.real, PrecisionMark::Never, text))};
    }
    const std::size_t mark = token.text.find('`');
    if (mark == std::string_view::npos)
        return std::string(token.text);
    const std::size_t exponent = token.text.find("*^", mark);
    std::string text(token.text.substr(0, mark));
    return exponent == std::string_view::npos ? text : text.append(token.text.substr(exponent));
}

}

LinkTokenText::LinkTokenText(SYToken const& token) : narrow(token.text), wide(token.wideText)
{
    const bool isNumber = token.type == SYTypeInteger || token.type == SYTypeReal;
    const bool isWritten = token.type == SYTypeInteger && !token.machine; // as it stands, however long
    if (isNumber && !isWritten) {
        narrow = numberText = NumberTextOf(token);
    } else if (token.type == SYTypeSymbol && narrow.find('\\') != std::string_view::npos) {
        wide = decoded = DecodeLinkText(narrow);
    }
}

std::size_t LinkTokenText::length(TextForm form, char16_t character)
{
    switch (form) {
    case TextForm::Characters:
        return 1;
    case TextForm::Bytes:
        return character < 256 ? 1 : EscapeLength;
    case TextForm::LinkText:
        return IsPlainInLinkText(character) ? 1 : EscapeLength;
    }
    return 0;
}

std::size_t LinkTokenText::length(TextForm form, std::size_t from) const
{
    if (form == TextForm::Characters || (form == TextForm::Bytes && isNarrow()))
        return size() - from;
    std::size_t length = 0;
    for (std::size_t i = from; i < size(); ++i)
        length += LinkTokenText::length(form, (*this)[i]);
    return length;
}
