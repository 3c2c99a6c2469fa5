#include "Files/NotebookScanner.h"

#include <algorithm>
#include <array>
#include <string>

namespace {

enum class Mark : std::uint8_t
{
    None,
    Open,
    Close,
    Comma,
    Quote,
    Backslash
};

constexpr std::array<Mark, 256> Marks = [] {
    std::array<Mark, 256> marks{};
    for (const char c : std::string_view("([{"))
        marks[std::uint8_t(c)] = Mark::Open;
    for (const char c : std::string_view(")]}"))
        marks[std::uint8_t(c)] = Mark::Close;
    marks[','] = Mark::Comma;
    marks['"'] = Mark::Quote;
    marks['\\'] = Mark::Backslash;
    return marks;
}();

bool isNameCharacter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '$' || c == '`';
}

class Scanner
{
public:
    explicit Scanner(std::string_view text) : text(text) {}

    bool isAtEnd() const { return at >= text.size(); }
    char next() const { return isAtEnd() ? '\0' : text[at]; }

    bool isBefore(std::string_view word) const
    {
        return at < text.size() && text.substr(at).starts_with(word);
    }

    void skipBlanks()
    {
        while (!isAtEnd()) {
            if (std::uint8_t(text[at]) <= ' ')
                ++at;
            else if (isBefore(BrokenLine))
                at += BrokenLine.size();
            else if (!isBefore("(*") || !skipComment())
                return;
        }
    }

    bool take(std::string_view word)
    {
        skipBlanks();
        if (!isBefore(word))
            return false;
        at += word.size();
        return true;
    }

    // To the comma or closing bracket that ends the expression here.
    ScannedRange skipArgument()
    {
        skipBlanks();
        const std::size_t start = at;
        for (int depth = 0; !isAtEnd();) {
            const Mark mark = Marks[std::uint8_t(text[at])];
            if (mark == Mark::None) {
                ++at;
            } else if (mark == Mark::Quote) {
                skipString();
            } else if (mark == Mark::Backslash) {
                skipEscape();
            } else if (mark == Mark::Open) {
                if (isBefore("(*")) {
                    at += skipComment() ? 0 : 2;
                    continue;
                }
                ++depth;
                ++at;
            } else if (depth == 0) {
                break;
            } else {
                depth -= mark == Mark::Close;
                ++at;
            }
        }
        at = std::min(at, text.size());
        return trimmed(start, at);
    }

    std::vector<ScannedRange> skipArguments()
    {
        std::vector<ScannedRange> arguments = {skipArgument()};
        while (next() == ',') {
            ++at;
            arguments.push_back(skipArgument());
        }
        return arguments;
    }

    ScannedRange trimmed(std::size_t start, std::size_t end) const
    {
        while (end > start &&
               (std::uint8_t(text[end - 1]) <= ' ' || text.substr(end - 1).starts_with(BrokenLine)))
            --end;
        return {start, end - start};
    }

    // Where an expression that came to harm has taken in cells or the end of a list behind it, it ends before
    // them. True when it was so.
    bool giveBack(std::size_t start)
    {
        // Each time the rest of the text may have been read in vain.
        constexpr std::size_t mostReadings = 16;
        if (findLineOfNotebook(start, at) == text.npos || readInVain / mostReadings > text.size())
            return false;
        const std::size_t fault = findFault(start, at);
        const std::size_t line = fault == text.npos ? text.npos : findLineOfNotebook(fault, at);
        if (line == text.npos)
            return false;
        readInVain += at - line;
        at = line;
        return true;
    }

    std::string_view const text;
    std::size_t at = 0;

private:
    static constexpr std::string_view BrokenLine = "\\\n";

    // Cells and the ends of their lists begin a line.
    std::size_t findLineOfNotebook(std::size_t start, std::size_t end) const
    {
        for (std::size_t line = text.find('\n', start); line < end; line = text.find('\n', line + 1)) {
            const std::string_view rest = text.substr(line + 1);
            if (rest.starts_with("Cell[") || rest.starts_with('}'))
                return line;
        }
        return text.npos;
    }

    // The first place that shows that a quote or bracket is missing, or one too many.
    std::size_t findFault(std::size_t start, std::size_t end) const
    {
        Scanner in(text.substr(0, end));
        in.at = start;
        std::string closing;
        while (!in.isAtEnd()) {
            const std::size_t place = in.at;
            const char c = in.next();
            const Mark mark = Marks[std::uint8_t(c)];
            if (mark == Mark::Quote) {
                in.skipString();
                const bool touches = (place > start && isNameCharacter(text[place - 1])) ||
                                     isNameCharacter(in.next()) || in.next() == '"';
                if (touches || in.at - place < 2 || text[in.at - 1] != '"')
                    return place;
            } else if (mark == Mark::Backslash) {
                in.skipEscape();
            } else if (in.isBefore("(*")) {
                if (!in.skipComment())
                    return place;
            } else {
                ++in.at;
                if (mark == Mark::Open) {
                    closing += c == '(' ? ')' : c == '[' ? ']' : '}';
                } else if (mark == Mark::Close) {
                    if (!closing.ends_with(c))
                        return place;
                    closing.pop_back();
                }
            }
        }
        return closing.empty() ? text.npos : start;
    }

    // With the whole name of a character, \[Alpha].
    void skipEscape()
    {
        const std::size_t end = text.substr(at, 2) == "\\[" ? text.find(']', at) : at + 1;
        at = std::min(end, text.size() - 1) + 1;
    }
    // Most are short. In a long one it is quicker to look for its quotes.
    void skipString()
    {
        const std::size_t near = std::min(at + 32, text.size());
        for (++at; at < near && text[at] != '"'; ++at)
            at += text[at] == '\\';
        for (std::size_t start = at; at >= near && !isAtEnd(); ++at) {
            at = std::min(text.find('"', at), text.size());
            std::size_t escapes = 0;
            while (escapes < at - start && text[at - escapes - 1] == '\\')
                ++escapes;
            if (escapes % 2 == 0)
                break;
        }
        at = std::min(at + 1, text.size());
    }
    // False, and nothing is skipped, when it has no end.
    bool skipComment()
    {
        if (std::ranges::binary_search(endless, at))
            return false;
        std::vector<std::size_t> open;
        std::size_t place = at;
        do {
            const std::size_t mark = text.find('*', place);
            if (mark == text.npos) {
                endless = std::move(open);
                return false;
            }
            const bool opens = mark > place && text[mark - 1] == '(';
            const bool closes = !opens && text.substr(mark + 1, 1) == ")";
            if (opens)
                open.push_back(mark - 1);
            else if (closes)
                open.pop_back();
            place = mark + 1 + closes;
        } while (!open.empty());
        at = place;
        return true;
    }

    std::vector<std::size_t> endless; // comments without an end
    std::size_t readInVain = 0;
};

// Elements of a list of cells, groups inside of them. Groups are kept on a stack: a text may nest them as it
// likes.
class CellScan
{
public:
    CellScan(Scanner& scanner, ScannedNotebook& notebook) : in(scanner), notebook(notebook) {}

    // Behind the opening brace; the scanner stands behind the closing one afterwards.
    void scanList()
    {
        for (int depth = 0; !in.isAtEnd();) {
            in.skipBlanks();
            if (in.next() == ',') {
                ++in.at;
            } else if (in.next() == '}') {
                ++in.at;
                const ListEnd end = endOfList(depth);
                if (end == ListEnd::Group)
                    endGroup(depth);
                if (end != ListEnd::Notebook)
                    continue;
                for (; depth > 0; --depth)
                    notebook.endGroup({}, {});
                return;
            } else if (startsGroup()) {
                ++depth;
                notebook.beginGroup();
            } else if (depth == 0 && startsOption()) {
                return; // the closing brace is missing
            } else {
                scanCell();
            }
        }
    }
    void scanCell()
    {
        ScannedCell cell;
        const std::size_t start = in.at;
        const bool isCell = in.take("Cell[");
        cell.content = in.skipArgument();
        if (isCell) {
            cell.rest = readRest();
            cell.whole = {start, in.at - start};
        } else if (in.at == start) {
            in.at += !in.isAtEnd(); // a closing bracket too many
            return;
        } else {
            cell.whole = cell.content;
        }
        if (in.giveBack(start)) {
            cell = {};
            std::size_t end = in.at;
            while (end > start && (std::uint8_t(in.text[end - 1]) <= ' ' || in.text[end - 1] == ','))
                --end;
            cell.whole = cell.content = {start, end - start};
            cell.isDamaged = true;
        }
        notebook.cell(cell);
    }

    // The arguments behind the next comma, and the closing bracket.
    ScannedRange takeRest()
    {
        const std::size_t start = in.at;
        const ScannedRange rest = readRest();
        if (!in.giveBack(start))
            return rest;
        return in.trimmed(rest.start, std::max<std::size_t>(in.at, rest.start));
    }

    // Cells that stand behind a notebook, since a bracket too many has ended it, or words that nobody
    // understands. What people write behind one are comments.
    bool continues()
    {
        const std::size_t end = in.at;
        in.skipBlanks();
        while (in.next() == ',' || Marks[std::uint8_t(in.next())] == Mark::Close) {
            ++in.at;
            in.skipBlanks();
        }
        const bool isBehindComment = in.text.substr(end, in.at - end).find("(*") != in.text.npos;
        if (in.isBefore("Cell[") || (!in.isAtEnd() && !isBehindComment))
            return true;
        in.at = end;
        return false;
    }

private:
    // Cells are no arguments behind a content: before them a bracket is missing.
    ScannedRange readRest()
    {
        in.skipBlanks();
        std::size_t end = in.at;
        in.at += in.next() == ',';
        const std::size_t start = in.at;
        for (in.skipBlanks(); !in.isBefore("Cell["); in.skipBlanks()) {
            if (in.skipArgument().length > 0)
                end = in.at;
            if (in.next() != ',') {
                const std::size_t length = in.at - start;
                in.at += in.next() == ']';
                return {start, length};
            }
            ++in.at;
        }
        in.at = end;
        return {start, std::max(start, end) - start};
    }

    bool startsGroup()
    {
        const std::size_t start = in.at;
        if (in.take("Cell[") && in.take("CellGroupData[") && in.take("{"))
            return true;
        in.at = start;
        return false;
    }
    // name -> value, which no cell is
    bool startsOption()
    {
        const std::size_t start = in.at;
        while (isNameCharacter(in.next()))
            ++in.at;
        const bool hasName = in.at > start;
        in.skipBlanks();
        const bool isOption = hasName && (in.isBefore("->") || in.isBefore(":>"));
        in.at = start;
        return isOption;
    }
    enum class ListEnd
    {
        None, // a closing brace too many
        Group,
        Notebook
    };
    // By what follows a closing brace. Where the groups of several people were merged, some begin that do not
    // end, and some end that have not begun.
    ListEnd endOfList(int depth)
    {
        const std::size_t start = in.at;
        in.skipBlanks();
        const char next = in.next();
        bool ends = next != '}' && !in.isBefore("Cell[");
        bool isGroup = depth > 0;
        if (next == ',' || next == ']') {
            ++in.at;
            in.skipBlanks();
            if (next == ',') {
                ends = !in.isBefore("Cell[") && in.next() != '"';
                isGroup = ends && !startsOption() && (isGroup || isBeforeGroupEnd());
            } else
                ends = depth > 0 ? in.next() == ']' || in.isAtEnd() : in.next() != ',' && in.next() != ']';
        }
        in.at = start;
        return !ends ? ListEnd::None : isGroup ? ListEnd::Group : ListEnd::Notebook;
    }
    // Open  ]]
    bool isBeforeGroupEnd()
    {
        in.skipArgument();
        return in.take("]") && in.take("]");
    }
    // }, Open  ], option -> value]
    void endGroup(int& depth)
    {
        const ScannedRange openState = takeRest(), options = takeRest();
        if (depth == 0)
            return; // none has begun
        --depth;
        notebook.endGroup(openState, options);
    }
    Scanner& in;
    ScannedNotebook& notebook;
};

enum class Beginning
{
    Cell,     // the scanner stands before it
    List,     // behind the brace
    Notebook, // behind the brace of its list
    Other
};
void skipToBeginning(Scanner& in)
{
    constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF"; // some editors put it there
    in.take(ByteOrderMark);
    in.skipBlanks();
}

Beginning findBeginning(Scanner& in)
{
    skipToBeginning(in);
    if (in.text.substr(in.at).starts_with("Cell["))
        return Beginning::Cell;
    const bool isWhole = in.take("Notebook[");
    if (!in.take("{"))
        return Beginning::Other;
    return isWhole ? Beginning::Notebook : Beginning::List;
}

}

std::size_t FindNotebook(std::string_view text, std::size_t start)
{
    Scanner in(text);
    in.at = start;
    skipToBeginning(in);
    const std::size_t found = in.at;
    return findBeginning(in) == Beginning::Other ? text.npos : found;
}

std::size_t ScanNotebook(std::string_view text, ScannedNotebook& notebook, std::size_t start)
{
    Scanner in(text);
    in.at = start;
    CellScan cells(in, notebook);
    const Beginning beginning = findBeginning(in);
    if (beginning == Beginning::Other)
        return 0;
    if (beginning == Beginning::Cell) {
        cells.scanCell();
        return in.at;
    }
    cells.scanList();
    if (beginning == Beginning::List)
        return in.at;
    for (;;) {
        notebook.options(cells.takeRest());
        if (!cells.continues())
            return in.at;
        cells.scanList();
    }
}

namespace {

struct OptionsAlone final : ScannedNotebook
{
    void cell(ScannedCell const&) override {}
    void beginGroup() override {}
    void endGroup(ScannedRange, ScannedRange) override {}
    void options(ScannedRange range) override { last = range; }

    ScannedRange last;
};

}

ScannedRange FindNotebookOptions(std::string_view text)
{
    OptionsAlone options;
    options.last.start = text.size();
    ScanNotebook(text, options);
    return options.last;
}

ScannedCall ScanCall(std::string_view text, std::size_t start)
{
    Scanner in(text);
    in.at = start;
    in.skipBlanks();
    ScannedCall call;
    const std::size_t nameStart = in.at;
    while (isNameCharacter(in.next()))
        ++in.at;
    call.head = text.substr(nameStart, in.at - nameStart);
    if (in.next() == '[') {
        ++in.at;
        call.arguments = in.skipArguments();
        call.isClosed = in.next() == ']';
        in.at += call.isClosed;
    }
    call.end = in.at;
    return call;
}

std::vector<ScannedRange> ScanArguments(std::string_view text)
{
    return Scanner(text).skipArguments();
}
