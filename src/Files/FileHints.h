// What the first lines of a notebook's file tell, for menus that offer it without opening it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

enum class WindowFrame;

struct NotebookFileHints
{
    std::optional<WindowFrame> windowFrame;
    int menuPosition = -1; // only beside a frame
    bool containsDynamic = false;
};
NotebookFileHints ReadNotebookFileHints(std::string const& path);
NotebookFileHints HintsInText(std::string_view beginning);
