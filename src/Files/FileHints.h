// What the first lines of a notebook's file tell, for menus that offer it without opening it.
#pragma once

#include <string>
#include <string_view>

struct NotebookFileHints
{
    int windowFrame = -1;  // a value of the option; -1 when it is not given
    int menuPosition = -1; // only beside a frame
    bool containsDynamic = false;
};
NotebookFileHints ReadNotebookFileHints(std::string const& path);
NotebookFileHints HintsInText(std::string_view beginning);
