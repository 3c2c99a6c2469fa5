#include "Foundation/Text/QuotedMail.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::size_t LongestPrefix = 255;

std::string_view takeLine(std::string_view& text)
{
    const std::size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return line;
}

std::string_view quotePrefix(std::string_view line)
{
    constexpr char marks[] = {'>', ' ', 0};
    return line.substr(0, std::min(line.find_first_not_of(marks), LongestPrefix));
}

struct Candidate
{
    std::string_view prefix;
    int lines;
};

void joinWrappedLines(std::string& text, std::string_view prefix)
{
    for (std::size_t i = 0; i + 1 < text.size(); ++i)
        if (text[i] == '\n' && text[i + 1] != '>' &&
            !std::string_view(text).substr(i + 1).starts_with(prefix))
            text[i] = ' ';
}

std::string removePrefix(std::string_view text, std::string_view prefix)
{
    // The beginning of a selection may lack the blank that ends the prefix.
    if (!text.starts_with(prefix) && prefix.ends_with(' ') &&
        text.starts_with(prefix.substr(0, prefix.size() - 1)))
        text.remove_prefix(prefix.size() - 1);
    std::string result;
    while (!text.empty()) {
        if (text.starts_with(prefix))
            text.remove_prefix(prefix.size());
        if (text.empty())
            break;
        const std::size_t lineLength = std::min(text.find('\n'), text.size() - 1) + 1;
        result += text.substr(0, lineLength);
        text.remove_prefix(lineLength);
    }
    return result;
}

}

std::string FindQuotePrefix(std::string_view text)
{
    constexpr double share = 0.7;
    std::vector<Candidate> candidates;
    int lineCount = 0;
    while (!text.empty()) {
        const std::string_view line = takeLine(text);
        if (line.empty() || lineCount++ == 0)
            continue;
        const std::string_view prefix = quotePrefix(line);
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
                          best->prefix.find('>') != std::string_view::npos;
    return isQuoted ? std::string(best->prefix) : std::string();
}

std::string UnquoteText(std::string_view text, std::string_view firstPrefix)
{
    std::string result(text), prefix(firstPrefix);
    while (!prefix.empty()) {
        joinWrappedLines(result, prefix);
        result = removePrefix(result, prefix);
        prefix = FindQuotePrefix(result);
    }
    return result;
}
