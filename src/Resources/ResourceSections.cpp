#include "Resources/ResourceSections.h"

#include <algorithm>

namespace {

constexpr std::string_view header = "@@resource ";
constexpr std::string_view whiteSpace = " \t\v\f\r";

std::string_view lineEndOf(std::string_view file)
{
    const std::size_t end = file.find_first_of("\r\n");
    if (end == std::string_view::npos)
        return "\n";
    if (file[end] == '\n')
        return "\n";
    return file.substr(end, 2) == "\r\n" ? "\r\n" : "\r";
}

// The next line that begins with "@", from the start of a line on.
std::size_t findMarkedLine(std::string_view file, std::size_t at, std::string_view lineEnd)
{
    while (at < file.size() && file[at] != '@') {
        const std::size_t end = file.find(lineEnd, at);
        if (end == std::string_view::npos)
            return file.size();
        at = end + lineEnd.size();
    }
    return std::min(at, file.size());
}

std::vector<std::string_view> wordsOf(std::string_view line)
{
    std::vector<std::string_view> words;
    for (std::size_t at = line.find_first_not_of(whiteSpace); at != std::string_view::npos;) {
        const std::size_t end = std::min(line.find_first_of(whiteSpace, at), line.size());
        words.push_back(line.substr(at, end - at));
        at = line.find_first_not_of(whiteSpace, end);
    }
    return words;
}

}

std::vector<ResourceSection> ReadResourceSections(std::string_view file)
{
    const std::string_view lineEnd = lineEndOf(file);
    std::vector<ResourceSection> sections;
    for (std::size_t at = findMarkedLine(file, 0, lineEnd); at < file.size();) {
        const std::size_t lineLength = std::min(file.find(lineEnd, at), file.size()) - at;
        const std::string_view line = file.substr(at, lineLength);
        const std::size_t start = std::min(at + lineLength + lineEnd.size(), file.size());
        at = findMarkedLine(file, start, lineEnd);

        const std::vector<std::string_view> words =
            line.starts_with(header) ? wordsOf(line.substr(header.size())) : std::vector<std::string_view>();
        if (words.empty())
            continue;
        std::string_view text = file.substr(start, at - start);
        if (text.ends_with(lineEnd))
            text.remove_suffix(lineEnd.size());
        const std::size_t qualifiers = std::min<std::size_t>(words.size() - 1, 3);
        sections.push_back({words[0], {words.begin() + 1, words.begin() + 1 + long(qualifiers)}, text});
    }
    return sections;
}

std::string WithLineFeeds(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        result += text[i] == '\r' ? '\n' : text[i];
        i += text[i] == '\r' && text.substr(i, 2) == "\r\n";
    }
    return result;
}
