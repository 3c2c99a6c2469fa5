#include "Files/Packages/PackageParts.h"

#include "Expressions/LexicalClass.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view HeaderStart = "(* ::Package::", SectionStart = "(* ::", SectionEnd = ":: *)";
constexpr std::string_view Blanks = " \t\f\r\n";

std::string_view trimmed(std::string_view line)
{
    const std::size_t start = std::min(line.find_first_not_of(Blanks), line.size());
    line.remove_prefix(start);
    return line.substr(0, line.find_last_not_of(Blanks) + 1);
}

// Where the comment ends that begins there; npos when it never does.
std::size_t endOfComment(std::string_view text, std::size_t start)
{
    int depth = 0;
    for (std::size_t star = text.find('*', start); star != text.npos; star = text.find('*', star + 1)) {
        if (star > start && text[star - 1] == '(')
            ++depth;
        else if (text.substr(star + 1, 1) == ")" && --depth == 0)
            return star + 2;
    }
    return text.npos;
}

bool isComment(std::string_view line)
{
    line = trimmed(line);
    return line.size() >= 4 && line.starts_with("(*") && endOfComment(line, 0) == line.size();
}

// Of what stands before the blank lines: an operator that another operand has to follow.
bool wantsOperand(std::string_view code)
{
    constexpr std::string_view marks = "!#%&'*+,-./:;<=>?@^|~\\";
    code = code.substr(0, code.find_last_not_of(" \t\f\r\n") + 1);
    const std::size_t start = code.find_last_not_of(marks) + 1;
    std::string_view rest = code.substr(start);
    if (rest.empty())
        return false;
    const bool isDecimalPoint = rest == "." && start > 0 && code[start - 1] >= '0' && code[start - 1] <= '9';
    if (isDecimalPoint)
        return false;
    bool isBehindOperand =
        start > 0 && std::string_view("\n([{").find(code[start - 1]) == std::string_view::npos;
    while (!rest.empty()) {
        OperatorToken const* const token = FindOperatorToken(rest);
        if (!token)
            return rest.back() == '\\';
        LexicalClass const* const infix = isBehindOperand ? token->after : token->before;
        const bool isPostfixToo = infix && infix->next && infix->next->type() == PostfixToken;
        isBehindOperand = !infix || !infix->expectsOperandAfter() || (isBehindOperand && isPostfixToo);
        rest.remove_prefix(token->text.size());
    }
    return !isBehindOperand;
}

enum class Mark : std::uint8_t
{
    None,
    Open,
    Close,
    Quote,
    Backslash,
    LineEnd
};

constexpr std::array<Mark, 256> Marks = [] {
    std::array<Mark, 256> marks{};
    for (const char c : std::string_view("([{"))
        marks[std::uint8_t(c)] = Mark::Open;
    for (const char c : std::string_view(")]}"))
        marks[std::uint8_t(c)] = Mark::Close;
    marks['"'] = Mark::Quote;
    marks['\\'] = Mark::Backslash;
    marks['\n'] = Mark::LineEnd;
    return marks;
}();

class Divider
{
public:
    Divider(std::string_view text, int blankLines) : text(text), blankLines(std::max(blankLines, 1)) {}

    std::vector<PackagePart> divide()
    {
        for (std::size_t at = 0; at = skipBlankLines(at), at < text.size();) {
            const std::size_t header = at < endlessComment ? PackageHeader(text.substr(at)).size() : 0;
            at = header > 0 ? at + header : takePart(at);
        }
        return std::move(parts);
    }

private:
    std::string_view lineAt(std::size_t start) const
    {
        return text.substr(start, std::min(text.find('\n', start), text.size()) - start);
    }
    std::size_t behindLine(std::size_t start) const
    {
        return std::min(start + lineAt(start).size() + 1, text.size());
    }
    bool isSectionAt(std::size_t start) const
    {
        return text[start] == '(' && !ReadPackageSection(lineAt(start)).style.empty();
    }

    // To the beginning of the first line that has something in it.
    std::size_t skipBlankLines(std::size_t at) const
    {
        const std::size_t next = std::min(text.find_first_not_of(" \t\f\r\n", at), text.size());
        const std::size_t lineEnd = next > at ? text.rfind('\n', next - 1) : text.npos;
        return next == text.size() ? next : lineEnd == text.npos || lineEnd < at ? at : lineEnd + 1;
    }

    std::size_t takePart(std::size_t start)
    {
        const std::string_view style = ReadPackageSection(lineAt(start)).style;
        const std::size_t body = style.empty() ? start : behindLine(start);
        std::size_t end = body;
        const bool isText = !style.empty() && style != "Code";
        if (isText)
            while (end < text.size() && !isSectionAt(end) && isComment(lineAt(end)))
                end = behindLine(end);
        // A style without a text of its own belongs to the code below it.
        const bool isCode =
            end == body && end < text.size() && !trimmed(lineAt(end)).empty() && !isSectionAt(end);
        if (isCode)
            end = endOfCode(body);
        const std::size_t last = text.find_last_not_of(" \t\f\r\n", end - 1);
        const std::size_t length = std::min(last + 1, end) - start;
        parts.push_back({std::uint32_t(start), std::uint32_t(std::max(length, body - start)),
                         std::uint32_t(body - start), isCode || style.empty() || !isText});
        return end;
    }

    // Behind the line end that is its last one.
    std::size_t endOfCode(std::size_t start)
    {
        int depth = 0;
        for (std::size_t at = start; at < text.size();) {
            switch (Marks[std::uint8_t(text[at])]) {
            case Mark::None:
                do
                    ++at;
                while (at < text.size() && Marks[std::uint8_t(text[at])] == Mark::None);
                break;
            case Mark::Open:
                if (text.substr(at, 2) == "(*") {
                    at = endOfCommentAt(at);
                    break;
                }
                ++depth;
                ++at;
                break;
            case Mark::Close:
                depth = std::max(depth - 1, 0);
                ++at;
                break;
            case Mark::Quote:
                at = endOfStringAt(at);
                break;
            case Mark::Backslash:
                at = std::min(at + 2, text.size());
                break;
            case Mark::LineEnd:
                if (++at == text.size() || isSectionAt(at))
                    return at;
                if (text[at] <= ' ' && depth == 0) {
                    const std::size_t next = skipBlankLines(at);
                    if (endsAt(start, at, next))
                        return at;
                    at = std::max(at, next - 1); // the last of the blank lines says no more
                }
                break;
            }
        }
        return text.size();
    }

    // Whether the code is complete before the blank lines, behind which the next line begins.
    bool endsAt(std::size_t start, std::size_t at, std::size_t next) const
    {
        return next == text.size() || (std::count(text.begin() + std::ptrdiff_t(at),
                                                  text.begin() + std::ptrdiff_t(next), '\n') >= blankLines &&
                                       !wantsOperand(text.substr(start, at - start)));
    }

    // What never closes counts for nothing; it is looked for only once.
    std::size_t endOfCommentAt(std::size_t at)
    {
        const std::size_t end = at < endlessComment ? endOfComment(text, at) : text.npos;
        if (end != text.npos)
            return end;
        endlessComment = std::min(endlessComment, at);
        return at + 2;
    }
    std::size_t endOfStringAt(std::size_t at)
    {
        if (at >= endlessString)
            return at + 1;
        for (std::size_t end = at + 1; end < text.size(); ++end) {
            if (text[end] == '"')
                return end + 1;
            end += text[end] == '\\';
        }
        endlessString = at;
        return at + 1;
    }

    std::string_view const text;
    std::ptrdiff_t const blankLines;
    std::size_t endlessComment = std::string_view::npos, endlessString = std::string_view::npos;
    std::vector<PackagePart> parts;
};

}

PackageSection ReadPackageSection(std::string_view line)
{
    line = trimmed(line);
    if (!line.starts_with(SectionStart) || !line.ends_with(SectionEnd) ||
        line.size() < SectionStart.size() + SectionEnd.size() || endOfComment(line, 0) != line.size())
        return {};
    line = line.substr(SectionStart.size(), line.size() - SectionStart.size() - SectionEnd.size());
    PackageSection section{.style = line.substr(0, line.find("::")), .options = {}};
    for (std::string_view rest = line.substr(section.style.size()); !rest.empty();) {
        const std::string_view option = rest.substr(0, rest.find(':'));
        if (!option.empty())
            section.options.push_back(option);
        rest.remove_prefix(std::min(option.size() + 1, rest.size()));
    }
    return section;
}

bool IsClosedPackageSection(std::string_view line)
{
    return line.find("Closed") != line.npos &&
           std::ranges::count(ReadPackageSection(line).options, "Closed") > 0;
}

std::vector<PackagePart> DividePackage(std::string_view text, int blankLines)
{
    return Divider(text, blankLines).divide();
}

std::string_view PackageHeader(std::string_view text)
{
    if (!text.starts_with(HeaderStart))
        return {};
    const std::size_t end = endOfComment(text, 0);
    return end == text.npos ? std::string_view() : text.substr(0, end);
}

std::string PackageComment(std::string_view line)
{
    // A bracket before the closing mark would open another comment.
    const auto wrapped = [](std::string const& text) {
        return "(*" + text + (text.ends_with('(') ? " *)" : "*)");
    };
    std::string text(line);
    if (const std::string comment = wrapped(text); endOfComment(comment, 0) == comment.size())
        return ReadPackageSection(comment).style.empty() ? comment : wrapped(' ' + text);
    for (char const* const mark : {"(*", "*)"})
        for (std::size_t at = 0; (at = text.find(mark, at)) != text.npos;)
            text.insert(at + 1, " ");
    return wrapped(text);
}

std::string_view TextOfPackageComment(std::string_view comment)
{
    comment = trimmed(comment);
    return comment.size() < 4 ? std::string_view() : comment.substr(2, comment.size() - 4);
}
