#include "Foundation/System/AlgebraProgram.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <unistd.h>

std::string AlgebraProgram()
{
    char const* const chosen = std::getenv("QUORKERNEL_ALGEBRA");
    return chosen ? chosen : "maxima";
}

bool IsAlgebraInstalled()
{
    const std::string name = AlgebraProgram();
    if (name.empty() || name.find('/') != name.npos)
        return !name.empty() && ::access(name.c_str(), X_OK) == 0;
    char const* const path = std::getenv("PATH");
    std::string_view folders = path ? path : "/usr/bin";
    while (!folders.empty()) {
        const std::size_t end = std::min(folders.find(':'), folders.size());
        if (::access((std::string(folders.substr(0, end)) + '/' + name).c_str(), X_OK) == 0)
            return true;
        folders.remove_prefix(std::min(end + 1, folders.size()));
    }
    return false;
}
