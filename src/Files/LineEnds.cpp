#include "Files/LineEnds.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr std::string_view Written[] = {"\n", "\r\n", "\r"};

// Whole lines at the beginning and at the end that two texts share; none is counted twice.
struct SharedLines
{
    std::size_t first, last;
};
SharedLines findSharedLines(std::string_view text, std::string_view before)
{
    const auto [end, endBefore] = std::ranges::mismatch(text, before);
    const std::size_t start = std::size_t(end - text.begin());
    const std::string_view rest = text.substr(start), restBefore = before.substr(start);
    std::size_t length = 0;
    while (length < std::min(rest.size(), restBefore.size()) &&
           rest[rest.size() - length - 1] == restBefore[restBefore.size() - length - 1])
        ++length;
    return {CountLines(text.substr(0, start)), CountLines(rest.substr(rest.size() - length))};
}

}

std::size_t CountLines(std::string_view text)
{
    // Sixteen characters at once, each of which counts in a byte of its own until that is full.
    using Sixteen [[gnu::vector_size(16)]] = unsigned char;
    std::size_t count = 0;
    while (text.size() >= sizeof(Sixteen)) {
        const std::size_t steps = std::min<std::size_t>(text.size() / sizeof(Sixteen), 255);
        Sixteen counts = {};
        for (std::size_t step = 0; step < steps; ++step) {
            Sixteen characters;
            std::memcpy(&characters, text.data() + step * sizeof(Sixteen), sizeof(Sixteen));
            counts -= Sixteen(characters == std::uint8_t('\n'));
        }
        for (std::size_t i = 0; i < sizeof(Sixteen); ++i)
            count += counts[i];
        text.remove_prefix(steps * sizeof(Sixteen));
    }
    return count + std::size_t(std::ranges::count(text, '\n'));
}

LineEnds LineEnds::normalize(std::string& text)
{
    LineEnds ends;
    const std::size_t first = text.find('\r');
    if (first == text.npos)
        return ends;
    // Only the lines before are known to end in LF.
    std::vector<LineEnd> each(CountLines(std::string_view(text).substr(0, first)), LineEnd::LF);
    std::size_t written = first;
    for (std::size_t at = first; at < text.size(); ++at) {
        if (text[at] != '\r' && text[at] != '\n') {
            text[written++] = text[at];
            continue;
        }
        const bool isPair = text[at] == '\r' && text.compare(at + 1, 1, "\n") == 0;
        each.push_back(isPair ? LineEnd::CRLF : text[at] == '\r' ? LineEnd::CR : LineEnd::LF);
        at += isPair;
        text[written++] = '\n';
    }
    text.resize(written);
    ends.usual = each.front();
    if (std::ranges::any_of(each, [&](LineEnd end) { return end != ends.usual; }))
        ends.each = std::move(each);
    return ends;
}

std::string LineEnds::write(std::string_view text, std::string_view before) const
{
    const std::size_t lines = CountLines(text);
    const SharedLines shared = each.empty() ? SharedLines{} : findSharedLines(text, before);
    std::string result;
    result.reserve(text.size() + lines);
    std::size_t start = 0;
    for (std::size_t line = 0; line < lines; ++line) {
        const std::size_t end = text.find('\n', start);
        LineEnd kind = usual;
        if (line < shared.first)
            kind = each[line];
        else if (lines - line <= shared.last)
            kind = each[each.size() - (lines - line)];
        result.append(text, start, end - start).append(Written[std::size_t(kind)]);
        start = end + 1;
    }
    return result.append(text, start);
}
