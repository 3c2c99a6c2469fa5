// The directories of the user and of the installation. The command line's choice wins over the environment's,
// that over the desktop's customs.
#pragma once

#include <string>
#include <string_view>

std::string GetHomeDirectory();

// For all users of this machine.
std::string GetBaseDirectory();

std::string GetUserDocumentsDirectory();

// The login name, or the user's number when it has none.
std::string GetUserName();

// The directories that the program expects below a base directory; true when all of them stand.
bool EnsureUserBaseTree(std::string const& base);

struct DirectoryChoices
{
    std::string top = {};         // holds SystemFiles; else it is found beside the program
    std::string preferences = {}; // one directory for all that is the user's
};

// Fills GetStartupDirectories() and makes the user's directories, each that can't be made in a temporary one.
// False, with a start-up message, when that fails too or another directory was asked for.
bool InitStartupDirectories(DirectoryChoices const& choices);
// Where settings or other things of the user belong and can't be written: they are not kept then. Else empty.
std::string const& UnwritableSettings();
// At the end: nobody would find again what stands in a temporary directory.
void RemoveTemporaryDirectories();
