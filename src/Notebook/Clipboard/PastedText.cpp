#include "Notebook/Clipboard/PastedText.h"

#include "Editing/Syntax/LexToken.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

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

std::u16string_view trimmed(std::u16string_view text)
{
    const std::size_t start = text.find_first_not_of(u" \t\r"), end = text.find_last_not_of(u" \t\r");
    return start == text.npos ? std::u16string_view() : text.substr(start, end + 1 - start);
}

// Several blanks divide no more than one.
std::vector<std::u16string_view> divided(std::u16string_view text, char16_t divider)
{
    std::vector<std::u16string_view> parts;
    for (std::size_t end = 0; end != text.npos; text.remove_prefix(std::min(end + 1, text.size()))) {
        end = text.find(divider);
        if (const std::u16string_view part = trimmed(text.substr(0, end)); divider != u' ' || !part.empty())
            parts.push_back(part);
    }
    return parts;
}

char16_t dividerOf(std::u16string_view line)
{
    for (const char16_t divider : std::u16string_view(u"\t;,"))
        if (line.find(divider) != line.npos)
            return divider;
    return u' ';
}

struct ListNotation
{
    std::u16string_view open, close, exponent;
    bool hasNames;
};
constexpr ListNotation OwnNotation = {u"{", u"}", u"*^", true};
constexpr ListNotation OtherNotation = {u"[", u"]", u"e", false};

// The numbers of one text, which agree on the sign in front of their fractions.
class ValueReader
{
public:
    ValueReader(std::u16string_view text, char16_t divider, std::u16string_view exponent)
        : exponent(exponent), mark(divider == u',' || text.find(u'.') != text.npos ? u'.' : u',')
    {}

    // As code has it; empty for what is no number.
    std::u16string read(std::u16string_view value)
    {
        std::u16string number;
        if (!value.empty() && std::u16string_view(u"+-\u2212").find(value.front()) != value.npos) {
            number = value.front() == u'+' ? u"" : u"-";
            value.remove_prefix(1);
        }
        const std::size_t whole = takeDigits(value, number);
        std::size_t fraction = 0;
        if (!value.empty() && value.front() == mark) {
            value.remove_prefix(1);
            number += u'.';
            fraction = takeDigits(value, number);
            constexpr std::size_t thousands = 3;
            isCertain |= mark == u'.' || fraction != thousands;
            hasFractions = true;
        }
        if (whole + fraction > 0 && !value.empty() && (value.front() | 0x20) == u'e') {
            value.remove_prefix(1);
            number += exponent;
            if (!value.empty() && (value.front() == u'-' || value.front() == u'+')) {
                number += value.front() == u'-' ? u"-" : u"";
                value.remove_prefix(1);
            }
            if (takeDigits(value, number) == 0)
                return {};
        }
        return whole + fraction > 0 && value.empty() ? number : std::u16string();
    }
    // A comma may stand between thousands as well.
    bool areFractionsCertain() const { return isCertain || !hasFractions; }

private:
    static std::size_t takeDigits(std::u16string_view& value, std::u16string& number)
    {
        const auto end = std::ranges::find_if_not(value, IsASCIIDigit);
        const std::size_t count = std::size_t(end - value.begin());
        number += value.substr(0, count);
        value.remove_prefix(count);
        return count;
    }

    std::u16string_view const exponent;
    char16_t const mark;
    bool hasFractions = false, isCertain = false;
};

std::u16string quoted(std::u16string_view name)
{
    std::u16string text = u"\"";
    for (const char16_t c : name)
        if (c != u'"')
            text.append(c == u'\\' ? 2 : 1, c);
    return text + u'"';
}

std::u16string listOf(std::vector<std::u16string> const& elements, ListNotation const& notation)
{
    std::u16string list;
    for (std::u16string const& element : elements)
        list.append(list.empty() ? notation.open : u", ").append(element);
    return list.append(notation.close);
}

std::u16string listOfValues(std::u16string text, ListNotation const& notation)
{
    std::vector<std::u16string_view> lines = divided(text, u'\n');
    while (!lines.empty() && lines.back().empty())
        lines.pop_back();
    constexpr std::size_t fewestRows = 2;
    if (lines.size() < fewestRows)
        return text;
    const char16_t divider = dividerOf(lines.back());
    const std::size_t columns = divided(lines.back(), divider).size();
    ValueReader reader(text, divider, notation.exponent);
    std::vector<std::u16string> rows, names;
    for (std::u16string_view const line : lines) {
        const std::vector<std::u16string_view> entries = divided(line, divider);
        std::vector<std::u16string> row;
        std::ranges::transform(entries, std::back_inserter(row),
                               [&](auto entry) { return reader.read(entry); });
        const std::size_t missing = std::size_t(std::ranges::count(row, std::u16string()));
        if (missing == columns && columns > 1 && rows.empty() && names.empty())
            std::ranges::transform(entries, std::back_inserter(names), quoted);
        else if (missing > 0 || row.size() != columns)
            return text;
        else
            rows.push_back(columns == 1 ? row.front() : listOf(row, notation));
    }
    if (rows.size() < fewestRows || (!names.empty() && names.size() != columns) ||
        !reader.areFractionsCertain())
        return text;
    if (!names.empty() && notation.hasNames)
        rows.insert(rows.begin(), listOf(names, notation));
    return listOf(rows, notation);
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

std::u16string ListOfValues(std::u16string text)
{
    return listOfValues(std::move(text), OwnNotation);
}

std::u16string ListOfValuesInText(std::u16string text, sCellStyle const* style)
{
    const bool isCode = GetCellStyleBool(style, CellStyleCommand::Evaluatable) && IsOtherLanguage(style);
    return isCode ? listOfValues(std::move(text), OtherNotation) : text;
}

std::vector<std::vector<std::u16string>> EntriesOfTable(std::u16string_view text, bool isCode)
{
    std::vector<std::vector<std::u16string>> rows;
    if (text.find(u'\t') == text.npos)
        return rows;
    ValueReader reader(text, u'\t', OwnNotation.exponent);
    for (std::u16string_view const line : divided(text, u'\n')) {
        auto& row = rows.emplace_back();
        for (std::u16string_view const entry : divided(line, u'\t')) {
            std::u16string number = isCode ? reader.read(entry) : std::u16string(entry);
            row.push_back(number.empty() && !entry.empty() ? quoted(entry) : std::move(number));
        }
    }
    while (!rows.empty() && rows.back() == std::vector<std::u16string>{u""})
        rows.pop_back();
    return rows;
}
