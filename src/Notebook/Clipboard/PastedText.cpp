#include "Notebook/Clipboard/PastedText.h"

#include <optional>
#include <utility>

namespace {

constexpr std::string_view Blanks = " \t\n\v\f\r";

bool isBlank(char c)
{
    return Blanks.find(c) != Blanks.npos;
}

struct Beginning
{
    std::size_t place;
    bool isInList; // a brace stands before it
};

// Behind blanks, comments and one brace; nothing where an expression can't begin like this.
std::optional<Beginning> findBeginning(std::string_view text)
{
    int commentDepth = 0;
    bool isInList = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i], next = i + 1 < text.size() ? text[i + 1] : '\0';
        if ((c == '(' && next == '*') || (c == '*' && next == ')')) {
            commentDepth += c == '(' ? 1 : -1;
            ++i;
        } else if (commentDepth != 0 || isBlank(c) || c == ')') {
            continue;
        } else if (c == '(' || c == '*') {
            if (std::string_view("()*{").find(next) == std::string_view::npos)
                return std::nullopt;
        } else if (c == '{') {
            if (std::exchange(isInList, true))
                return std::nullopt;
        } else {
            return Beginning{i, isInList};
        }
    }
    return std::nullopt;
}

// Whether the root element is that of a formula, with or without a declaration before it.
bool isMathML(std::string_view text)
{
    constexpr std::size_t shortest = 13;
    if (!text.starts_with('<') || text.size() < shortest)
        return false;
    std::size_t name = 1;
    if (text.substr(name).starts_with("?xml")) {
        const std::size_t end = text.find("?>");
        const std::size_t element = end == text.npos ? text.npos : text.find('<', end);
        if (element == text.npos)
            return false;
        name = element + 1;
    }
    const std::size_t end = text.find_first_of("> \t\n\v\f\r", name);
    return end != text.npos && text.substr(name, end - name).ends_with("math");
}

bool isTeXFormula(std::string_view text)
{
    if (!text.starts_with('$') || !text.ends_with('$'))
        return false;
    return text.size() <= 4 || (text[1] == '$') == (text[text.size() - 2] == '$');
}

}

PastedTextKind ClassifyPastedText(std::string_view text)
{
    const std::optional<Beginning> beginning = text.size() < 3 ? std::nullopt : findBeginning(text);
    if (!beginning)
        return PastedTextKind::Plain;
    text = text.substr(beginning->place, text.find_last_not_of(Blanks) + 1 - beginning->place);
    if (text.starts_with("Cell["))
        return PastedTextKind::CellExpression;
    if (beginning->isInList)
        return PastedTextKind::Plain;
    if (text.starts_with("Notebook["))
        return PastedTextKind::NotebookExpression;
    if (isMathML(text))
        return text.ends_with('>') ? PastedTextKind::MathML : PastedTextKind::Plain;
    if (text.starts_with("\\!\\(") && text.ends_with("\\)"))
        return PastedTextKind::LinearSyntax;
    const bool isTeX = text.starts_with("\\begin{") ? text.ends_with('}') : isTeXFormula(text);
    return isTeX ? PastedTextKind::TeX : PastedTextKind::Plain;
}

bool IsProse(std::u16string_view text)
{
    constexpr int fewestWords = 5;
    constexpr std::size_t shortestBeforeStop = 2;
    int words = 0;
    std::size_t length = 0;
    for (std::size_t i = 0; i <= text.size(); ++i) {
        const char16_t c = i < text.size() ? text[i] : u' ';
        const bool isSpace = c == u' ' || c == u'\n';
        const bool endsSentence =
            c == u'.' && (i + 1 == text.size() || text[i + 1] == u' ' || text[i + 1] == u'\n');
        if ((c | 0x20) >= u'a' && (c | 0x20) <= u'z') {
            ++length;
        } else if (c >= 0xC0 && c < 0x2000) {
            ++length;
        } else if (endsSentence && length >= shortestBeforeStop) {
            return true;
        } else {
            words = isSpace ? words + int(length > 0) : 0;
            length = 0;
            if (words >= fewestWords)
                return true;
        }
    }
    return false;
}
