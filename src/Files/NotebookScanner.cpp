#include "Files/NotebookScanner.h"

#include <algorithm>
#include <array>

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

    void skipBlanks()
    {
        while (!isAtEnd()) {
            if (std::uint8_t(text[at]) <= ' ')
                ++at;
            else if (text.substr(at, 2) == "(*")
                skipComment();
            else
                return;
        }
    }

    bool take(std::string_view word)
    {
        skipBlanks();
        if (!text.substr(at).starts_with(word))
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
                if (text.substr(at, 2) == "(*") {
                    skipComment();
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
        std::size_t end = at;
        while (end > start && std::uint8_t(text[end - 1]) <= ' ')
            --end;
        return {std::uint32_t(start), std::uint32_t(end - start)};
    }

    std::string_view const text;
    std::size_t at = 0;

private:
    // With the whole name of a character, \[Alpha].
    void skipEscape()
    {
        const std::size_t end = text.substr(at, 2) == "\\[" ? text.find(']', at) : at + 1;
        at = std::min(end, text.size() - 1) + 1;
    }
    void skipString()
    {
        for (++at; !isAtEnd() && text[at] != '"'; ++at)
            at += text[at] == '\\';
        at = std::min(at + 1, text.size());
    }
    void skipComment()
    {
        int depth = 0;
        do {
            const std::size_t mark = text.find('*', at);
            if (mark == text.npos) {
                at = text.size();
                return;
            }
            const bool opens = mark > at && text[mark - 1] == '(';
            const bool closes = !opens && text.substr(mark + 1, 1) == ")";
            depth += opens - closes;
            at = mark + 1 + closes;
        } while (depth > 0);
    }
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
                if (depth-- == 0)
                    return;
                endGroup();
            } else if (startsGroup()) {
                ++depth;
                notebook.beginGroup();
            } else {
                scanCell();
            }
        }
    }
    void scanCell()
    {
        ScannedCell cell;
        const std::size_t start = in.at;
        if (in.take("Cell[")) {
            cell.content = in.skipArgument();
            cell.rest = takeRest();
            cell.whole = {std::uint32_t(start), std::uint32_t(in.at - start)};
        } else {
            cell.content = in.skipArgument();
            if (in.at == start) {
                in.at += !in.isAtEnd(); // a closing bracket too many
                return;
            }
            cell.whole = cell.content;
        }
        notebook.cell(cell);
    }

    // The arguments behind the next comma, and the closing bracket.
    ScannedRange takeRest()
    {
        in.skipBlanks();
        in.at += in.next() == ',';
        const std::size_t start = in.at;
        in.skipArgument();
        while (in.next() == ',') {
            ++in.at;
            in.skipArgument();
        }
        const std::size_t end = in.at;
        in.at += !in.isAtEnd();
        return {std::uint32_t(start), std::uint32_t(end - start)};
    }

private:
    bool startsGroup()
    {
        const std::size_t start = in.at;
        if (in.take("Cell[") && in.take("CellGroupData[") && in.take("{"))
            return true;
        in.at = start;
        return false;
    }
    // }, Open  ], option -> value]
    void endGroup()
    {
        const ScannedRange openState = takeRest();
        notebook.endGroup(openState, takeRest());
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
    if (beginning == Beginning::Notebook) {
        const ScannedRange options = cells.takeRest();
        if (options.length > 0)
            notebook.options(options);
    }
    return in.at;
}

ScannedCall ScanCall(std::string_view text, std::uint32_t start)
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
        do {
            ++in.at;
            call.arguments.push_back(in.skipArgument());
        } while (in.next() == ',');
        call.isClosed = in.next() == ']';
        in.at += call.isClosed;
    }
    call.end = std::uint32_t(in.at);
    return call;
}
