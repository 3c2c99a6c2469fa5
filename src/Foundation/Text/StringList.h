// Short lists that come as text with commas, such as "Times, Bold, 12". Items count from 1.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct StringList
{
    std::vector<std::string> items;

    int count() const { return int(items.size()); }
};

// Quotes go, and blanks that only separate items.
StringList ParseStringList(std::string_view text);
// Leaves only blanks inside items, one at a time: "Times,  Bold ;size = 12" becomes "Times,Bold;size=12".
std::string NormalizeListText(std::string_view text);

// The index of the item, which is added when it is not there.
int AddStringListItem(StringList& list, std::string_view item);
void AppendStringList(StringList& list, StringList const& source);
bool RemoveStringListItem(StringList& list, int index);
// 0 when there is none.
int FindStringListItem(std::string_view item, StringList const& list);
// Empty for an index that the list does not have.
std::string_view GetStringListItem(StringList const& list, int index);
// The whole number that an item begins with, perhaps behind a letter ("S12"), in sixteenths. -16 when there
// is none.
int GetStringListNumber(StringList const& list, int index, bool* found = nullptr);
