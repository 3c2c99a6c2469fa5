#include "Foundation/Text/QuotedMail.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::size_t LongestPrefix = 255;

template <class Char>
using View = std::basic_string_view<Char>;

template <class Char>
View<Char> takeLine(View<Char>& text)
{
    const std::size_t end = std::min(text.find(Char('\n')), text.size());
    const View<Char> line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return line;
}

template <class Char>
View<Char> quotePrefix(View<Char> line)
{
    constexpr Char marks[] = {'>', ' ', 0};
    return line.substr(0, std::min(line.find_first_not_of(marks), LongestPrefix));
}

template <class Char>
struct Candidate
{
    View<Char> prefix;
    int lines;
};

template <class Char>
std::basic_string<Char> findPrefix(View<Char> text)
{
    constexpr double share = 0.7;
    std::vector<Candidate<Char>> candidates;
    int lineCount = 0;
    while (!text.empty()) {
        const View<Char> line = takeLine(text);
        if (line.empty() || lineCount++ == 0)
            continue;
        const View<Char> prefix = quotePrefix(line);
        if (prefix.empty())
            continue;
        const auto related =
            std::find_if(candidates.begin(), candidates.end(), [prefix](auto const& candidate) {
                return prefix.starts_with(candidate.prefix) || candidate.prefix.starts_with(prefix);
            });
        if (related == candidates.end()) {
            candidates.push_back({prefix, 1});
        } else {
            related->prefix = std::min(related->prefix, prefix); // the shorter one begins the other
            ++related->lines;
        }
    }
    const auto best = std::max_element(candidates.begin(), candidates.end(),
                                       [](auto const& a, auto const& b) { return a.lines < b.lines; });
    const bool isQuoted = best != candidates.end() && best->lines > int((lineCount - 1) * share) &&
                          best->prefix.find(Char('>')) != View<Char>::npos;
    return isQuoted ? std::basic_string<Char>(best->prefix) : std::basic_string<Char>();
}

template <class Char>
void joinWrappedLines(std::basic_string<Char>& text, View<Char> prefix)
{
    for (std::size_t i = 0; i + 1 < text.size(); ++i)
        if (text[i] == '\n' && text[i + 1] != '>' && !View<Char>(text).substr(i + 1).starts_with(prefix))
            text[i] = ' ';
}

template <class Char>
std::basic_string<Char> removePrefix(View<Char> text, View<Char> prefix)
{
    // The beginning of a selection may lack the blank that ends the prefix.
    if (!text.starts_with(prefix) && prefix.ends_with(Char(' ')) &&
        text.starts_with(prefix.substr(0, prefix.size() - 1)))
        text.remove_prefix(prefix.size() - 1);
    std::basic_string<Char> result;
    while (!text.empty()) {
        if (text.starts_with(prefix))
            text.remove_prefix(prefix.size());
        if (text.empty())
            break;
        const std::size_t lineLength = std::min(text.find(Char('\n')), text.size() - 1) + 1;
        result += text.substr(0, lineLength);
        text.remove_prefix(lineLength);
    }
    return result;
}

template <class Char>
std::basic_string<Char> unquote(View<Char> text, View<Char> firstPrefix, bool repeat)
{
    if (!repeat)
        return removePrefix(text, firstPrefix);
    std::basic_string<Char> result(text), prefix(firstPrefix);
    while (!prefix.empty()) {
        joinWrappedLines<Char>(result, prefix);
        result = removePrefix<Char>(result, prefix);
        prefix = findPrefix<Char>(result);
    }
    return result;
}

}

std::string FindQuotePrefix(std::string_view text)
{
    return findPrefix(text);
}

std::u16string FindQuotePrefix(std::u16string_view text)
{
    return findPrefix(text);
}

std::string UnquoteText(std::string_view text, std::string_view prefix, bool repeat)
{
    return unquote(text, prefix, repeat);
}

std::u16string UnquoteText(std::u16string_view text, std::u16string_view prefix, bool repeat)
{
    return unquote(text, prefix, repeat);
}
