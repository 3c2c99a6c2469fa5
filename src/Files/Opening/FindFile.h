// Files that are known by a name only: looked for along the directories of an option, and asked for when they
// are nowhere.
#pragma once

#include "Options/CommandNumbers.h"

#include <optional>
#include <string>
#include <vector>

class ExprObject;
class MacWindow;
enum class TextResource : int;

// An absolute name stays itself. Tokens stand for their directories. Empty when there is no such file.
std::string FindFileInPaths(std::string const& name, CellStyleCommand paths);
// Asks the user when it is nowhere. The folder of the answer joins the option, so the next search finds it.
std::string LocateFile(TextResource title, std::string const& name, CellStyleCommand paths);

// Dialogs that kernels ask for.
struct FileChoice
{
    enum Kind
    {
        Open,
        Save,
        Directory
    };
    Kind kind = Open;
    std::string title{}; // empty for that of the kind
    std::string folder{}, name{};
    ExprObject const* filters = nullptr; // {"label" -> {"*.ext", …}, …}; null for all files
};
// None when the user has cancelled.
std::vector<std::string> ChooseFiles(FileChoice const& choice);
