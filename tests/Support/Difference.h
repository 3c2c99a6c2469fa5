// The lines in which two texts differ.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace test {

struct ComparedLine
{
    char sign; // '-' has gone, '+' is new
    std::string_view text;
};

inline std::vector<std::string_view> linesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    for (std::size_t end = 0; end != text.npos; text.remove_prefix(end == text.npos ? 0 : end + 1)) {
        end = text.find('\n');
        lines.push_back(text.substr(0, end));
    }
    return lines;
}

inline std::vector<ComparedLine> compareLines(std::string_view before, std::string_view after)
{
    const std::vector<std::string_view> old = linesOf(before), now = linesOf(after);
    // How many lines the two have in common from a place on.
    std::vector<std::vector<int>> common(old.size() + 1, std::vector<int>(now.size() + 1));
    for (std::size_t i = old.size(); i-- > 0;)
        for (std::size_t j = now.size(); j-- > 0;)
            common[i][j] =
                old[i] == now[j] ? common[i + 1][j + 1] + 1 : std::max(common[i + 1][j], common[i][j + 1]);
    std::vector<ComparedLine> lines;
    for (std::size_t i = 0, j = 0; i < old.size() || j < now.size();) {
        if (i < old.size() && j < now.size() && old[i] == now[j])
            lines.push_back({' ', old[i++]}), ++j;
        else if (j == now.size() || (i < old.size() && common[i + 1][j] >= common[i][j + 1]))
            lines.push_back({'-', old[i++]});
        else
            lines.push_back({'+', now[j++]});
    }
    return lines;
}

// With three lines around them, below the title of their case, "= What it is about".
inline std::string difference(std::string_view before, std::string_view after)
{
    constexpr std::ptrdiff_t around = 3;
    const std::vector<ComparedLine> lines = compareLines(before, after);
    const auto isNear = [&](auto line) {
        const auto first = line - std::min(around, line - lines.begin());
        const auto end = line + std::min(around + 1, lines.end() - line);
        return std::any_of(first, end, [](ComparedLine const& each) { return each.sign != ' '; });
    };
    std::string shown;
    std::string_view title;
    bool isBehindGap = true;
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        const bool isTitle = line->text.starts_with("= ");
        if (isTitle)
            title = line->text;
        if (!isNear(line)) {
            isBehindGap = true;
            continue;
        }
        if (isBehindGap)
            shown += isTitle || title.empty() ? "\n" : "\n  " + std::string(title) + "\n  …\n";
        isBehindGap = false;
        shown += std::string(1, line->sign) + ' ' + std::string(line->text) + '\n';
    }
    return shown;
}

}
