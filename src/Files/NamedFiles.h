// Links, numbers and values of other cells, which are named by their tags, and where they are in other
// notebooks, by the files as seen from the folder of the notebook.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

// The whole path of what a name means; empty for one that stays as it is.
using NamedFile = std::function<std::string(std::string const& name)>;

// The text of a cell, with these files as seen from the folder, or by their whole paths where that is empty.
// Empty when no name changes.
std::string NameFilesFrom(std::string const& folder, std::string_view cellText, NamedFile const& fileOf);

// Of cells of its own notebook.
std::set<std::string> TagsReferredTo(std::string_view cellText);
// The same text with new tags for old ones. Empty when it refers to none of these.
std::string ReferToNewTags(std::string_view cellText, std::map<std::string, std::string> const& newTags);
