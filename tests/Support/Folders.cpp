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

}
