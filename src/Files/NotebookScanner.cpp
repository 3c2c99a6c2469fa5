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
                at += 2;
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
        return {std::uint32_t(start), std::uint32_t(at - start)};
    }

    std::string_view const text;
    std::size_t at = 0;

private:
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
            if (in.next() == ',')
                ++in.at;
            const std::size_t rest = in.at;
            skipToClosing();
            cell.rest = {std::uint32_t(rest), std::uint32_t(in.at - rest)};
            in.at += !in.isAtEnd();
        } else {
            cell.content = in.skipArgument();
            if (in.at == start)
                ++in.at; // a closing bracket too many
        }
        cell.whole = {std::uint32_t(start), std::uint32_t(in.at - start)};
        notebook.cell(cell);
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
        const std::size_t start = in.at;
        skipToClosing();
        in.at += !in.isAtEnd();
        skipToClosing();
        notebook.endGroup({std::uint32_t(start), std::uint32_t(in.at - start)});
        in.at += !in.isAtEnd();
    }
    void skipToClosing()
    {
        in.skipArgument();
        while (in.next() == ',') {
            ++in.at;
            in.skipArgument();
        }
    }

    Scanner& in;
    ScannedNotebook& notebook;
};

}

bool ScanNotebook(std::string_view text, ScannedNotebook& notebook)
{
    Scanner in(text);
    CellScan cells(in, notebook);
    in.skipBlanks();
    if (text.substr(in.at).starts_with("Cell[")) {
        cells.scanCell();
        return true;
    }
    const bool isWhole = in.take("Notebook[");
    if (!in.take("{"))
        return false;
    cells.scanList();
    in.skipBlanks();
    if (isWhole && in.next() == ',') {
        const std::size_t start = ++in.at;
        while (in.skipArgument(), in.next() == ',')
            ++in.at;
        notebook.options({std::uint32_t(start), std::uint32_t(in.at - start)});
    }
    return true;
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
