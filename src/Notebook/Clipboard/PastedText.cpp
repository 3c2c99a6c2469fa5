#include "Notebook/Clipboard/PastedText.h"

#include "Editing/Syntax/LexToken.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/ParseNumbers.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <langinfo.h>
#include <limits>
#include <locale.h>
#include <optional>
#include <span>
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
    if (text.starts_with("\\begin{"))
        return text.ends_with('}');
    if (text.starts_with("\\["))
        return text.ends_with("\\]");
    if (!text.starts_with('$') || !text.ends_with('$'))
        return false;
    return text.size() <= 4 || (text[1] == '$') == (text[text.size() - 2] == '$');
}

constexpr std::u16string_view InnerBlanks = u" \u00A0\u2009\u202F";

std::u16string_view trimmed(std::u16string_view text, std::u16string_view blanks)
{
    const std::size_t start = text.find_first_not_of(blanks), end = text.find_last_not_of(blanks);
    return start == text.npos ? text.substr(0, 0) : text.substr(start, end + 1 - start);
}

// Spreadsheets have quotes around what holds a tab.
std::size_t findDivider(std::u16string_view text, char16_t divider)
{
    const std::size_t quote = text.starts_with(u'"') ? text.find(u'"', 1) : text.npos;
    return text.find(divider, quote == text.npos ? 0 : quote);
}

using Parts = std::vector<std::u16string_view>;

Parts divided(std::u16string_view text, char16_t divider)
{
    Parts parts;
    for (std::size_t end = 0; end != text.npos; text.remove_prefix(std::min(end + 1, text.size()))) {
        end = findDivider(text, divider);
        parts.push_back(trimmed(text.substr(0, end), u" \r"));
    }
    return parts;
}

// Without empty ones. Tabs that all of them have at a side are no columns.
Parts linesOf(std::u16string_view text)
{
    Parts lines = divided(text, u'\n');
    std::erase_if(lines, [](std::u16string_view line) { return trimmed(line, u" \t").empty(); });
    const auto begins = [](std::u16string_view line) { return line.starts_with(u'\t'); };
    const auto ends = [](std::u16string_view line) { return line.ends_with(u'\t'); };
    while (!lines.empty() && std::ranges::all_of(lines, begins))
        for (std::u16string_view& line : lines)
            line.remove_prefix(1);
    while (!lines.empty() && std::ranges::all_of(lines, ends))
        for (std::u16string_view& line : lines)
            line.remove_suffix(1);
    return lines;
}

struct ListNotation
{
    std::u16string_view open, close, exponent;
};
constexpr ListNotation OwnNotation = {u"{", u"}", u"*^"};
constexpr ListNotation OtherNotation = {u"[", u"]", u"e"};

// Numbers as the desktop writes them: 1,234.5 or 1.234,5, with money and percents.
class ValueReader
{
public:
    ValueReader(char16_t fractionMark, std::u16string_view exponentSign)
        : mark(fractionMark), exponent(exponentSign)
    {}

    // As code has it; empty for what is no number.
    std::u16string read(std::u16string_view entry) const
    {
        std::u16string_view value = withoutMoney(entry);
        std::u16string number;
        if (!value.empty() && std::u16string_view(u"+-\u2212").find(value.front()) != value.npos) {
            number = value.front() == u'+' ? u"" : u"-";
            value = withoutMoney(value.substr(1));
        }
        std::size_t digits = takeWhole(value, number);
        if (!value.empty() && value.front() == mark) {
            value.remove_prefix(1);
            number += u'.';
            digits += takeDigits(value, number);
        }
        if (digits > 0 && !value.empty() && (value.front() | 0x20) == u'e') {
            value.remove_prefix(1);
            number += exponent;
            if (!value.empty() && (value.front() == u'-' || value.front() == u'+')) {
                number += value.front() == u'-' ? u"-" : u"";
                value.remove_prefix(1);
            }
            if (takeDigits(value, number) == 0)
                return {};
        }
        if (digits > 0 && trimmed(value, InnerBlanks) == u"%")
            return number + u"/100";
        return digits > 0 && value.empty() ? number : std::u16string();
    }

private:
    static std::u16string_view withoutMoney(std::u16string_view value)
    {
        const std::u16string_view signs = u"$\u00A3\u00A5\u20AC";
        const bool isBefore = !value.empty() && signs.find(value.front()) != signs.npos;
        const bool isBehind = !value.empty() && signs.find(value.back()) != signs.npos;
        return isBefore || isBehind ? trimmed(trimmed(value, signs), InnerBlanks) : value;
    }

    static std::size_t takeDigits(std::u16string_view& value, std::u16string& number)
    {
        const auto end = std::ranges::find_if_not(value, IsASCIIDigit);
        const std::size_t count = std::size_t(end - value.begin());
        number += value.substr(0, count);
        value.remove_prefix(count);
        return count;
    }

    // Thousands may stand apart.
    std::size_t takeWhole(std::u16string_view& value, std::u16string& number) const
    {
        constexpr std::size_t thousands = 3;
        const bool beginsWithZero = value.starts_with(u'0');
        std::size_t digits = takeDigits(value, number);
        if (digits == 0 || digits > thousands || beginsWithZero)
            return digits;
        const std::u16string_view between =
            mark == u'.' ? u",'\u2019 \u00A0\u2009\u202F" : u".'\u2019 \u00A0\u2009\u202F";
        while (!value.empty() && between.find(value.front()) != between.npos) {
            std::u16string_view rest = value.substr(1);
            std::u16string group;
            if (takeDigits(rest, group) != thousands)
                break;
            number += group;
            digits += thousands;
            value = rest;
        }
        return digits;
    }

    char16_t mark;
    std::u16string_view exponent;
};

std::u16string_view withoutQuotes(std::u16string_view entry)
{
    const bool isQuoted = entry.size() > 1 && entry.starts_with(u'"') && entry.ends_with(u'"');
    return isQuoted ? entry.substr(1, entry.size() - 2) : entry;
}

std::u16string quoted(std::u16string_view name)
{
    std::u16string text = u"\"";
    for (; !name.empty(); name.remove_prefix(1)) {
        if (name.starts_with(u"\"\"")) // as files have one
            name.remove_prefix(1);
        if (name.front() == u'"' || name.front() == u'\\')
            text += u'\\';
        text += name.front();
    }
    return text + u'"';
}

std::u16string listOf(std::vector<std::u16string> const& elements, ListNotation const& notation)
{
    std::u16string list;
    for (std::u16string const& element : elements)
        list.append(list.empty() ? notation.open : u", ").append(element);
    return list.append(notation.close);
}

// Empty where the lines are neither columns nor a number each.
std::u16string listOfLines(Parts const& lines, ValueReader const& reader, ListNotation const& notation)
{
    std::vector<std::u16string> rows;
    bool holdsNumbers = false;
    const std::size_t columns = lines.empty() ? 0 : divided(lines.front(), u'\t').size();
    for (std::u16string_view const line : lines) {
        std::vector<std::u16string> row;
        for (std::u16string_view const entry : divided(line, u'\t')) {
            std::u16string number = reader.read(withoutQuotes(entry));
            if (number.empty() && columns == 1)
                return {};
            holdsNumbers |= !number.empty();
            row.push_back(number.empty() ? quoted(withoutQuotes(entry)) : std::move(number));
        }
        if (row.size() != columns)
            return {};
        rows.push_back(columns == 1 ? row.front() : listOf(row, notation));
    }
    if (!holdsNumbers || (rows.size() == 1 && columns == 1))
        return {};
    return rows.size() == 1 ? rows.front() : listOf(rows, notation);
}

std::u16string listOfValues(std::u16string text, char16_t fractionMark, ListNotation const& notation)
{
    std::u16string list = listOfLines(linesOf(text), ValueReader(fractionMark, notation.exponent), notation);
    return list.empty() ? text : list;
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
    return isTeXFormula(text) ? PastedTextKind::TeX : PastedTextKind::Plain;
}

char16_t FractionMarkOfDesktop()
{
    const locale_t users = newlocale(LC_NUMERIC_MASK, "", locale_t());
    const bool hasComma = users && *nl_langinfo_l(RADIXCHAR, users) == ',';
    if (users)
        freelocale(users);
    return hasComma ? u',' : u'.';
}

std::u16string ListOfValues(std::u16string text, char16_t fractionMark)
{
    return listOfValues(std::move(text), fractionMark, OwnNotation);
}

std::u16string ListOfValuesInText(std::u16string text, CellStyle const* style)
{
    return IsCodeInOtherLanguage(style)
               ? listOfValues(std::move(text), FractionMarkOfDesktop(), OtherNotation)
               : text;
}

std::vector<std::vector<std::u16string>> EntriesOfTable(std::u16string_view text, bool isCode)
{
    std::vector<std::vector<std::u16string>> rows;
    if (text.find(u'\t') == text.npos)
        return rows;
    const ValueReader reader(FractionMarkOfDesktop(), OwnNotation.exponent);
    for (std::u16string_view const line : divided(text, u'\n')) {
        auto& row = rows.emplace_back();
        for (std::u16string_view const entry : divided(line, u'\t')) {
            std::u16string number = isCode ? reader.read(entry) : std::u16string(entry);
            row.push_back(number.empty() && !entry.empty() ? quoted(withoutQuotes(entry))
                                                           : std::move(number));
        }
    }
    while (!rows.empty() && rows.back() == std::vector<std::u16string>{u""})
        rows.pop_back();
    return rows;
}
