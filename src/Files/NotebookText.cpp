#include "Files/NotebookText.h"

#include "Files/LineEnds.h"

#include <algorithm>
#include <charconv>

std::string WholeText(ReferringText const& text)
{
    constexpr std::size_t roomBehind = 64; // which stored texts want
    std::size_t length = text.characters.size();
    for (auto const& [place, shared] : text.ranges)
        length += shared.text.size();
    std::string whole;
    whole.reserve(length + roomBehind);
    const std::string_view characters = text.characters;
    std::size_t done = 0;
    for (auto const& [place, shared] : text.ranges) {
        whole += characters.substr(done, place - done);
        whole += shared.text;
        done = place;
    }
    whole += characters.substr(done);
    return whole;
}

void NotebookText::write(long number)
{
    char digits[20];
    write(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
}

void NotebookText::write(FilePosition position)
{
    write(position.characters);
    write(", ");
    write(position.lines);
}

void NotebookText::refer(SharedText text)
{
    lines += long(CountLines(text.text));
    referred += text.text.size();
    written.ranges.push_back({written.characters.size(), std::move(text)});
}

FilePosition NotebookText::position()
{
    lines += long(CountLines(std::string_view(written.characters).substr(counted)));
    counted = written.characters.size();
    return {long(length()), lines};
}

void NotebookText::overwrite(std::size_t start, std::string_view text)
{
    written.characters.replace(start, text.size(), text);
}

bool NotebookText::holds(std::string_view word, std::size_t start) const
{
    return written.characters.find(word, start) != std::string::npos ||
           std::ranges::any_of(written.ranges, [&](ReferringText::Range const& range) {
               return range.shared.text.find(word) != std::string_view::npos;
           });
}

void AppendToLiteral(std::string& literal, char16_t c)
{
    constexpr char digits[] = "0123456789abcdef";
    if (c == '\n')
        literal += "\\n";
    else if (c == '\t')
        literal += "\\t";
    else if (c == '"' || c == '\\')
        literal += {'\\', char(c)};
    else if (c >= ' ' && c <= '~')
        literal += char(c);
    else
        literal += {'\\', ':', digits[c >> 12], digits[c >> 8 & 15], digits[c >> 4 & 15], digits[c & 15]};
}
