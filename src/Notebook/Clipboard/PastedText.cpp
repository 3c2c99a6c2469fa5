#include "Notebook/Clipboard/PastedText.h"

#include "Editing/Syntax/LexToken.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/NumberText.h"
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

// Files have quotes around what holds a divider.
std::size_t findDivider(std::u16string_view text, char16_t divider)
{
    const std::size_t quote = text.starts_with(u'"') ? text.find(u'"', 1) : text.npos;
    return text.find(divider, quote == text.npos ? 0 : quote);
}

// Of a line, side by side in it.
using Entries = std::vector<std::u16string_view>;

// Several blanks divide no more than one.
Entries divided(std::u16string_view text, char16_t divider)
{
    Entries parts;
    for (std::size_t end = 0; end != text.npos; text.remove_prefix(std::min(end + 1, text.size()))) {
        end = findDivider(text, divider);
        const std::u16string_view part = trimmed(text.substr(0, end), u" \r");
        if (divider != u' ' || !part.empty())
            parts.push_back(part);
    }
    return parts;
}

// Without empty lines and columns at the sides.
std::vector<std::u16string_view> linesOfValues(std::u16string_view text)
{
    const auto isEmpty = [](std::u16string_view line) { return trimmed(line, u" \t").empty(); };
    std::vector<std::u16string_view> lines = divided(text, u'\n');
    while (!lines.empty() && isEmpty(lines.back()))
        lines.pop_back();
    lines.erase(lines.begin(), std::ranges::find_if_not(lines, isEmpty));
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

std::deque<Entries> rowsOf(std::span<std::u16string_view const> lines, char16_t divider)
{
    std::deque<Entries> rows;
    std::ranges::transform(lines, std::back_inserter(rows),
                           [&](auto line) { return divided(line, divider); });
    return rows;
}

std::u16string_view lineOf(Entries const& row)
{
    return row.empty() ? std::u16string_view()
                       : std::u16string_view(row.front().data(), row.back().data() + row.back().size());
}

struct ListNotation
{
    std::u16string_view open, close, exponent;
    bool hasNames;
};
constexpr ListNotation OwnNotation = {u"{", u"}", u"*^", true};
constexpr ListNotation OtherNotation = {u"[", u"]", u"e", false};

constexpr char16_t FractionSlash = u'\u2044';

std::u16string_view withoutBrackets(std::u16string_view text)
{
    return text.starts_with(u'(') && text.ends_with(u')') ? text.substr(1, text.size() - 2) : text;
}

// Numbers as people write them: 1,234.5 or 1.234,5, with money and percents.
class ValueReader
{
public:
    ValueReader(char16_t fractionMark, std::u16string_view exponentSign)
        : mark(fractionMark), exponent(exponentSign)
    {}

    // As code has it; empty for what is no number.
    std::u16string read(std::u16string_view entry) const
    {
        const std::size_t slash = entry.find(FractionSlash);
        if (slash == entry.npos)
            return readNumber(entry);
        const std::u16string above = readNumber(withoutBrackets(entry.substr(0, slash))),
                             below = readNumber(withoutBrackets(entry.substr(slash + 1)));
        return above.empty() || below.empty() ? std::u16string() : above + u'/' + below;
    }

private:
    std::u16string readNumber(std::u16string_view entry) const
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

// Inches, and quotes within those of a file. Code has strings instead.
bool areQuotesOfWords(std::u16string_view entry)
{
    for (std::size_t i = entry.find(u'"'); i != entry.npos; i = entry.find(u'"', i + 1)) {
        const bool isDoubled = entry.substr(i).starts_with(u"\"\"");
        if (!isDoubled && (i == 0 || !IsASCIIDigit(entry[i - 1])))
            return false;
        i += isDoubled;
    }
    return true;
}

// Names, dates and gaps among the numbers of a spreadsheet. Code whose lines are aligned has other signs, or
// brackets around what is divided.
bool isWords(std::u16string_view entry)
{
    return std::ranges::count(entry, u'(') == std::ranges::count(entry, u')') && areQuotesOfWords(entry) &&
           std::ranges::all_of(entry, [](char16_t c) {
               return IsASCIIDigit(c) || ((c | 0x20) >= u'a' && (c | 0x20) <= u'z') || c >= 0x80 ||
                      std::u16string_view(u" -/.,:%'\"()#&$_?").find(c) != std::u16string_view::npos;
           });
}

// Where commas divide, 12,5 kg is one value.
bool isMeasure(std::u16string_view entry)
{
    return !entry.empty() && IsASCIIDigit(entry.front()) && (entry.back() | 0x20) >= u'a' &&
           (entry.back() | 0x20) <= u'z';
}

bool isNumber(std::u16string_view entry)
{
    return !ValueReader(u'.', {}).read(entry).empty() || !ValueReader(u',', {}).read(entry).empty();
}

bool isHeading(std::u16string_view entry)
{
    return isWords(entry) && !isNumber(entry) && !IsCalculation(entry);
}

// 0,5 1,25 are two values, and 10 000,5 is one.
bool areFractionsBetweenBlanks(std::u16string_view line)
{
    const auto isFraction = [](std::u16string_view word) {
        return IsASCIIDigit(word.back()) && !ValueReader(u',', {}).read(word).empty();
    };
    return line.find(u' ') != line.npos && std::ranges::all_of(divided(line, u' '), isFraction) &&
           ValueReader(u',', {}).read(line).empty();
}

char16_t dividerOf(std::u16string_view line)
{
    for (const char16_t divider : std::u16string_view(u"\t;,"))
        if (line.find(divider) != line.npos)
            return divider == u',' && areFractionsBetweenBlanks(line) ? u' ' : divider;
    return u' ';
}

// Above three numbers or more; fewer may be lines of code.
void dropNameOfColumn(std::deque<Entries>& rows)
{
    constexpr std::size_t fewestRows = 4;
    const std::u16string_view name = withoutQuotes(lineOf(rows.front()));
    if (rows.size() >= fewestRows && isHeading(name))
        rows.pop_front();
}

std::u16string listOf(std::vector<std::u16string> const& elements, ListNotation const& notation)
{
    std::u16string list;
    for (std::u16string const& element : elements)
        list.append(list.empty() ? notation.open : u", ").append(element);
    return list.append(notation.close);
}

struct ValueTable
{
    std::vector<std::u16string> names, rows;
    std::size_t numbers = 0;
};

// Without rows where something else stands among the numbers.
ValueTable readTable(std::deque<Entries> const& rows, char16_t divider, char16_t mark,
                     ListNotation const& notation)
{
    const std::size_t columns = rows.back().size();
    const ValueReader reader(mark, notation.exponent);
    // A comma behind each line is that of a list.
    const bool isList =
        divider == u',' && std::ranges::all_of(rows, [](Entries const& row) { return row.back().empty(); });
    const auto mayStand = [&](std::u16string_view entry) {
        return !reader.read(entry).empty() || (isWords(entry) && !(divider == u',' && isMeasure(entry)));
    };
    const bool mayHaveWords = columns > 1 && divider != u' ' && !isList;
    ValueTable table;
    for (Entries entries : rows) {
        std::ranges::transform(entries, entries.begin(), withoutQuotes);
        std::vector<std::u16string> row;
        std::ranges::transform(entries, std::back_inserter(row),
                               [&](auto entry) { return reader.read(entry); });
        const std::size_t missing = std::size_t(std::ranges::count(row, std::u16string()));
        table.numbers += row.size() - missing;
        // Above the others they would pass for names.
        const auto isValue = [&](auto entry) { return !reader.read(entry).empty() || IsCalculation(entry); };
        if (missing > 0 && table.rows.empty() && table.names.empty() && std::ranges::all_of(entries, isValue))
            return {};
        if (missing == columns && columns > 1 && table.rows.empty() && table.names.empty()) {
            std::ranges::transform(entries, std::back_inserter(table.names), quoted);
            continue;
        }
        if (row.size() != columns ||
            (missing > 0 && (!mayHaveWords || !std::ranges::all_of(entries, mayStand))))
            return {};
        for (std::size_t i = 0; i < columns; ++i)
            if (row[i].empty())
                row[i] = quoted(entries[i]);
        table.rows.push_back(columns == 1 ? row.front() : listOf(row, notation));
    }
    const bool fitsNames = table.names.empty() || table.names.size() == columns;
    return fitsNames && table.numbers > 0 ? table : ValueTable();
}

// The one that makes more of the entries numbers.
char16_t fractionMarkIn(std::vector<std::u16string_view> const& lines)
{
    std::ptrdiff_t gain = 0; // of a point over a comma
    bool hasPoint = false;
    for (std::u16string_view const line : lines)
        for (std::u16string_view const entry : divided(line, u'\t')) {
            gain += !ValueReader(u'.', {}).read(entry).empty();
            gain -= !ValueReader(u',', {}).read(entry).empty();
            hasPoint |= entry.find(u'.') != entry.npos;
        }
    return gain > 0 || (gain == 0 && hasPoint) ? u'.' : u',';
}

// Commas divide columns, unless each line is one value: with thousands or, as in 12,5, with a fraction.
ValueTable readRowsWithCommas(std::deque<Entries> const& rows, char16_t usersMark,
                              ListNotation const& notation)
{
    std::deque<Entries> column;
    std::ranges::transform(rows, std::back_inserter(column),
                           [](Entries const& row) { return Entries{lineOf(row)}; });
    const bool hasNames = rows.front().size() == rows.back().size() && !isNumber(column.front().front());
    dropNameOfColumn(column);
    ValueTable fractions = readTable(column, u'\n', u',', notation);
    if (usersMark == u',' && !hasNames && !fractions.rows.empty())
        return fractions;
    for (ValueTable table : {readTable(rows, u',', u'.', notation), readTable(column, u'\n', u'.', notation)})
        if (!table.rows.empty())
            return table;
    return fractions;
}

ValueTable readRows(std::deque<Entries> const& rows, char16_t divider, ListNotation const& notation)
{
    const bool hasPoints = std::ranges::any_of(
        rows, [](Entries const& row) { return lineOf(row).find(u'.') != std::u16string_view::npos; });
    ValueTable table = readTable(rows, divider, u'.', notation);
    ValueTable other = readTable(rows, divider, u',', notation);
    // 1,250 may have thousands or a fraction.
    if (other.numbers == table.numbers && other.rows != table.rows && !hasPoints)
        return {};
    return other.numbers > table.numbers ? other : table;
}

// Empty where the rows are no table.
std::u16string listOfRows(std::deque<Entries> rows, char16_t divider, char16_t usersMark,
                          ListNotation const& notation)
{
    constexpr std::size_t fewestRows = 2;
    if (rows.size() < fewestRows)
        return {};
    const bool isColumn = rows.back().size() == 1;
    if (isColumn || divider != u' ')
        std::erase_if(rows, [](Entries const& row) { return lineOf(row).empty(); });
    if (isColumn)
        dropNameOfColumn(rows);
    ValueTable table =
        divider == u',' ? readRowsWithCommas(rows, usersMark, notation) : readRows(rows, divider, notation);
    if (table.rows.size() < fewestRows)
        return {};
    if (!table.names.empty() && notation.hasNames)
        table.rows.insert(table.rows.begin(), listOf(table.names, notation));
    return listOf(table.rows, notation);
}

// A row alone is a column that lies. Empty where it has fewer than two numbers.
std::u16string listOfRow(std::u16string_view line, ListNotation const& notation)
{
    Entries row = divided(line, u'\t');
    std::erase(row, std::u16string_view());
    std::deque<Entries> column = rowsOf(row, u'\t');
    dropNameOfColumn(column);
    row.erase(row.begin(), row.end() - std::ptrdiff_t(column.size()));
    const ValueTable table = readRows({row}, u'\t', notation);
    return table.numbers > 1 ? table.rows.front() : std::u16string();
}

// Where blanks divide, a name may hold single ones.
Entries entriesOf(std::u16string_view line, char16_t divider)
{
    if (divider != u' ')
        return divided(line, divider);
    Entries entries;
    while (!line.empty()) {
        const std::size_t end = std::min(line.find(u"  "), line.size());
        const std::u16string_view entry = line.substr(0, end);
        const Entries words = divided(entry, u' ');
        if (std::ranges::all_of(words, isNumber))
            entries.insert(entries.end(), words.begin(), words.end());
        else
            entries.push_back(entry);
        line = trimmed(line.substr(end), u" ");
    }
    return entries;
}

bool isComment(std::u16string_view line)
{
    return line.starts_with(u'#') || line.starts_with(u'%');
}

// What files have above their values. A single letter may be code.
bool isRemark(std::u16string_view line, char16_t divider)
{
    if (isComment(line) || line.size() == 1)
        return isComment(line);
    return std::ranges::all_of(entriesOf(line, divider),
                               [](auto entry) { return isHeading(withoutQuotes(entry)); });
}

// Numbers and names stand in the same columns. A single letter may be a factor.
bool haveSameColumns(std::deque<Entries> const& rows)
{
    const auto isName = [](std::u16string_view entry) { return entry.size() > 1 && isWords(entry); };
    return std::ranges::all_of(rows, [&](Entries const& row) {
        return std::ranges::equal(row, rows.front(), {}, isNumber, isNumber) &&
               std::ranges::any_of(row, isNumber) &&
               std::ranges::all_of(row, [&](auto entry) { return isNumber(entry) || isName(entry); });
    });
}

// 2020-01-05, 5/1/2020 and 10:30.
bool isDate(std::u16string_view word)
{
    const auto isSign = [](char16_t c) { return c == u'-' || c == u'/' || c == u'.' || c == u':'; };
    return IsASCIIDigit(word.front()) && IsASCIIDigit(word.back()) &&
           std::ranges::all_of(word, [&](char16_t c) { return IsASCIIDigit(c) || isSign(c); }) &&
           (word.find(u':') != word.npos || std::ranges::count_if(word, isSign) == 2);
}

// Where single blanks divide, and the words before the last numbers are one name. In code a number stands
// before what it multiplies, and letters alone are factors.
std::deque<Entries> rowsWithNames(std::span<std::u16string_view const> lines)
{
    std::deque<Entries> rows;
    auto numbers = std::numeric_limits<std::ptrdiff_t>::max();
    for (std::u16string_view const line : lines) {
        Entries const& words = rows.emplace_back(divided(line, u' '));
        const auto lastWord = std::ranges::find_if_not(words.rbegin(), words.rend(), isNumber);
        numbers = std::min(numbers, lastWord - words.rbegin());
    }
    for (Entries& words : rows) {
        const auto name = std::ranges::find_if_not(words, isNumber), end = words.end() - numbers;
        if (numbers == 0 || name >= end ||
            !(isDate(*name) || (name->size() > 1 && !IsASCIIDigit(name->front()))))
            return {};
        *name = {name->data(), std::prev(end)->data() + std::prev(end)->size()};
        words.erase(std::next(name), end);
    }
    return rows;
}

// Those of a line above the values, if it has one for each column.
Entries namesOfColumns(std::u16string_view line, char16_t divider, std::size_t columns)
{
    if (isComment(line))
        line = trimmed(line, u"#% ");
    Entries names = entriesOf(line, divider);
    if (names.size() != columns)
        names = divided(line, divider);
    const bool areNames = names.size() == columns && columns > 1 && !std::ranges::all_of(names, isNumber);
    return areNames ? names : Entries();
}

// The heading, and rows without a number below it.
void addRowsAbove(std::deque<Entries>& rows, std::span<std::u16string_view const> remarks, char16_t divider)
{
    const std::size_t columns = rows.front().size();
    while (!remarks.empty() && remarks.back().empty())
        remarks = remarks.first(remarks.size() - 1);
    for (bool isNearest = true; !remarks.empty(); isNearest = false) {
        const std::u16string_view line = remarks.back();
        Entries names = namesOfColumns(line, divider, columns);
        if (names.empty() || (!isNearest && (divider == u' ' || isComment(line))))
            return;
        rows.push_front(std::move(names));
        remarks = remarks.first(remarks.size() - 1);
    }
}

// The rows below remarks. Fewer than three may be lines of code.
std::deque<Entries> rowsBelowRemarks(std::vector<std::u16string_view> const& lines, char16_t divider)
{
    constexpr std::size_t fewestRows = 3;
    const auto isAbove = [&](auto line) { return isRemark(line, divider); };
    std::span<std::u16string_view const> values(std::ranges::find_if_not(lines, isAbove), lines.end());
    std::deque<Entries> rows;
    std::ranges::transform(values, std::back_inserter(rows),
                           [&](auto line) { return entriesOf(line, divider); });
    if (divider == u' ' && !(rows.size() >= fewestRows && haveSameColumns(rows))) {
        const auto endsWithNumber = [](auto line) {
            return !line.empty() && !isComment(line) && isNumber(divided(line, u' ').back());
        };
        values = {std::find_if_not(lines.rbegin(), lines.rend(), endsWithNumber).base(), lines.end()};
        rows = rowsWithNames(values);
    }
    const auto above = std::span(lines).first(lines.size() - values.size());
    if (rows.size() < fewestRows || !std::ranges::all_of(above, isAbove) ||
        (divider == u' ' && !haveSameColumns(rows)))
        return {};
    addRowsAbove(rows, above, divider);
    return rows;
}

// Devices write their settings above the values, with numbers among them. Below stand rows with the same
// columns; a line above that could be one of them is no setting.
std::deque<Entries> rowsBelowSettings(std::vector<std::u16string_view> const& lines, char16_t divider)
{
    constexpr std::ptrdiff_t fewestRows = 3, fewestWithBlanks = 10; // numbers beside each other are factors
    std::deque<Entries> rows = rowsOf(lines, divider);
    const Entries last = rows.back();
    const auto value = std::ranges::find_if(last, isNumber);
    if (last.size() < 2 || value == last.end() || !std::ranges::all_of(last, isWords))
        return {};
    const auto isRow = [&](Entries const& row) {
        return std::ranges::equal(row, last, {}, isNumber, isNumber);
    };
    const auto mayBeRow = [&](Entries const& row) {
        std::u16string_view const* const entry =
            row.size() == last.size() ? &row[std::size_t(value - last.begin())] : nullptr;
        return entry && (entry->empty() || isNumber(*entry));
    };
    const auto first = std::find_if_not(rows.rbegin(), rows.rend(), isRow).base();
    if (rows.end() - first < (divider == u' ' ? fewestWithBlanks : fewestRows) ||
        std::any_of(rows.begin(), first, mayBeRow))
        return {};
    const auto above = std::span(lines).first(std::size_t(first - rows.begin()));
    rows.erase(rows.begin(), first);
    addRowsAbove(rows, above, divider);
    return rows;
}

std::u16string listOfValues(std::u16string text, char16_t usersMark, ListNotation const& notation)
{
    const std::vector<std::u16string_view> lines = linesOfValues(text);
    if (lines.empty())
        return text;
    const char16_t divider = dividerOf(lines.back());
    std::u16string list = lines.size() == 1
                              ? listOfRow(lines.front(), notation)
                              : listOfRows(rowsOf(lines, divider), divider, usersMark, notation);
    // Names among the numbers may hold blanks, but then these divide no more.
    for (auto const rowsBelow : {rowsBelowRemarks, rowsBelowSettings})
        if (list.empty())
            list =
                listOfRows(rowsBelow(lines, divider), divider == u' ' ? u'\t' : divider, usersMark, notation);
    return list.empty() ? text : list;
}

// 2025/26, with or without the century.
bool areYears(std::u16string_view first, std::u16string_view second)
{
    constexpr std::size_t length = 4;
    const auto inCentury = [](std::u16string_view year) {
        return (year[year.size() - 2] - u'0') * 10 + year.back() - u'0';
    };
    return first.size() == length && (second.size() == length || second.size() == length / 2) &&
           (inCentury(first) + 1) % 100 == inCentury(second);
}

bool hasSentence(std::u16string_view text)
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
    if (!hasSentence(text))
        return false;
    // Comments hold sentences, and so do some languages' loops; but an exercise begins with words.
    int sentences = 0, codes = 0;
    for (std::u16string_view line : divided(text, u'\n')) {
        line = trimmed(line, u" \t");
        if (line.empty() || IsASCIIPunctuation(line.front()))
            continue;
        if (hasSentence(line))
            ++sentences;
        else
            codes += int(line.find_first_of(u"=()[]{};") != line.npos);
        if (sentences > 0 && codes == 0)
            return true;
    }
    return codes <= sentences;
}

char16_t UsersFractionMark()
{
    const locale_t users = newlocale(LC_NUMERIC_MASK, "", locale_t());
    const bool hasComma = users && *nl_langinfo_l(RADIXCHAR, users) == ',';
    if (users)
        freelocale(users);
    return hasComma ? u',' : u'.';
}

std::u16string ListOfValues(std::u16string text, char16_t usersMark)
{
    return listOfValues(std::move(text), usersMark, OwnNotation);
}

std::u16string WithFractionSlashes(std::u16string table)
{
    for (std::size_t slash = table.find(u'/'); slash != table.npos; slash = table.find(u'/', slash + 1)) {
        const std::size_t start = table.find_last_of(u"\t\n", slash) + 1;
        const std::size_t end = std::min(table.find_first_of(u"\t\n", slash), table.size());
        const std::u16string_view entry = std::u16string_view(table).substr(start, end - start);
        const std::u16string_view above = entry.substr(0, slash - start),
                                  below = entry.substr(above.size() + 1);
        if (isNumber(withoutBrackets(above)) && isNumber(withoutBrackets(below)) && !areYears(above, below))
            table[slash] = FractionSlash;
    }
    return table;
}

std::u16string ListOfValuesInText(std::u16string text, CellStyle const* style)
{
    return IsCodeInOtherLanguage(style) ? listOfValues(std::move(text), UsersFractionMark(), OtherNotation)
                                        : text;
}

std::vector<std::vector<std::u16string>> EntriesOfTable(std::u16string_view text, bool isCode)
{
    std::vector<std::vector<std::u16string>> rows;
    if (text.find(u'\t') == text.npos)
        return rows;
    const std::vector<std::u16string_view> lines = divided(text, u'\n');
    const ValueReader reader(fractionMarkIn(lines), OwnNotation.exponent);
    for (std::u16string_view const line : lines) {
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
