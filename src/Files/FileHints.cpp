#include "Files/FileHints.h"

#include "Foundation/Files/FileCalls.h"
#include "Options/CommandTable.h"
#include "Options/KeywordTypes.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace {

constexpr std::size_t SearchedLength = 2048;

// Behind "key->", as far as the next blank or the end of the comment.
std::optional<std::string_view> wordBehind(std::string_view text, std::string_view key)
{
    const std::size_t start = text.find(key);
    if (start == text.npos || !text.substr(start + key.size()).starts_with("->"))
        return std::nullopt;
    text.remove_prefix(start + key.size() + 2);
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    text = text.substr(0, text.find_first_of(" \t\r\n"));
    return text.substr(0, text.find("*)"));
}

}

NotebookFileHints HintsInText(std::string_view text)
{
    text = text.substr(0, SearchedLength);
    text = text.substr(0, text.find("Notebook[{"));
    NotebookFileHints hints;
    hints.containsDynamic = wordBehind(text, "ContainsDynamic") == "True";
    const std::optional<std::string_view> frame = wordBehind(text, "WindowFrame");
    if (!frame)
        return hints;
    hints.windowFrame = KeywordFromName<WindowFrame>(*frame);
    if (const std::optional<std::string_view> position = wordBehind(text, "MenuPosition")) {
        int value = -1;
        std::from_chars(position->data(), position->data() + position->size(), value);
        hints.menuPosition = std::max(value, -1);
    }
    return hints;
}

NotebookFileHints ReadNotebookFileHints(std::string const& path)
{
    FILE* const file = OpenFileStream(path.c_str(), "rb");
    if (!file)
        return {};
    char beginning[SearchedLength];
    const std::size_t length = std::fread(beginning, 1, sizeof beginning, file);
    std::fclose(file);
    return HintsInText({beginning, length});
}
