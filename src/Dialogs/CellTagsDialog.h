// The dialog that gives cells their tags and takes them away, which stays open while the user works.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class Notebook;

bool OpenCellTagsDialog(Notebook& notebook);

// Tags stand in its field with commas between them, and in quotes where they hold any themselves.
std::vector<std::string> TagsFromText(std::u16string_view text);
std::u16string TagsToText(std::vector<std::string> const& tags);
