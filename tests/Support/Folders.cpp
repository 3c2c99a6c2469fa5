#include "Support/Folders.h"

namespace test {

std::string sourcePath(std::string const& name)
{
    return SOURCE_FOLDER "/" + name;
}

std::string programPath(std::string const& name)
{
    return PROGRAM_FOLDER "/" + name;
}

std::string forShell(std::string const& path)
{
    std::string word = "'";
    for (const char c : path)
        word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}

}
