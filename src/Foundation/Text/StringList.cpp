#include "Foundation/Text/StringList.h"

#include "Foundation/Text/CharacterClasses.h"

#include <algorithm>
#include <charconv>

namespace {

bool isBlank(char c)
{
    return (unsigned char)c <= ' ';
}

bool hasItem(StringList const& list, int index)
{
    return index >= 1 && index <= list.count();
}

}

std::string NormalizeListText(std::string_view text)
{
    std::string result;
    bool isInValue = false; // behind the first "=" since the last ";"
    bool skipsBlanks = true;
    bool hasBlank = false;
    for (const char c : text) {
        if (c == '"')
            continue;
        if (isBlank(c)) {
            hasBlank = true;
            continue;
        }
        const bool isSeparator = c == ',' || c == ';';
        if (hasBlank && !skipsBlanks && !isSeparator && c != '=')
            result += ' ';
        result += c;
        hasBlank = false;
        skipsBlanks = isSeparator || (c == '=' && !isInValue);
        isInValue = c != ';' && (isInValue || c == '=');
    }
    return result;
}

StringList ParseStringList(std::string_view text)
{
    StringList list;
    const std::string normalized = NormalizeListText(text);
    for (std::size_t start = 0; start < normalized.size();) {
        const std::size_t end = std::min(normalized.find(',', start), normalized.size());
        list.items.push_back(normalized.substr(start, end - start));
        start = end + 1;
    }
    return list;
}

int AddStringListItem(StringList& list, std::string_view item)
{
    if (const int index = FindStringListItem(item, list))
        return index;
    list.items.emplace_back(item);
    return list.count();
}

void AppendStringList(StringList& list, StringList const& source)
{
    for (int i = 1; i <= source.count(); ++i)
        AddStringListItem(list, std::string(GetStringListItem(source, i)));
}

bool RemoveStringListItem(StringList& list, int index)
{
    if (!hasItem(list, index))
        return false;
    list.items.erase(list.items.begin() + index - 1);
    return true;
}

int FindStringListItem(std::string_view item, StringList const& list)
{
    const auto found = std::find(list.items.begin(), list.items.end(), item);
    return found == list.items.end() ? 0 : int(found - list.items.begin()) + 1;
}

std::string_view GetStringListItem(StringList const& list, int index)
{
    return hasItem(list, index) ? std::string_view(list.items[std::size_t(index - 1)]) : std::string_view();
}

int GetStringListNumber(StringList const& list, int index, bool* found)
{
    constexpr int most = 0x7FFFFFF; // in sixteenths it still fits
    std::string_view item = GetStringListItem(list, index);
    if (!item.empty() && IsASCIILetter(item[0]))
        item.remove_prefix(1);
    if (item.starts_with('+'))
        item.remove_prefix(1);
    int value = -1;
    const auto [end, error] = std::from_chars(item.data(), item.data() + item.size(), value);
    if (found)
        *found = error != std::errc::invalid_argument;
    if (error == std::errc::result_out_of_range)
        value = item.starts_with('-') ? -most : most;
    return std::clamp(value, -most, most) * 16;
}
