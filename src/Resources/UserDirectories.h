// The directories of the user and of the installation, as the environment names them.
#pragma once

#include <string>
#include <string_view>

std::string GetHomeDirectory();
std::string GetHomeDirectory(std::string const& userName);
std::string GetBaseDirectory(std::string_view productName);
std::string GetUserBaseDirectory(std::string_view productName);
std::string GetSettingsDirectory(std::string_view productName);
std::string GetCachesDirectory(std::string_view productName);
std::string GetUserDocumentsDirectory();
std::string GetUserName();

// The directories that the program expects below a base directory; true when all of them stand.
bool EnsureUserBaseTree(std::string const& base);

// Fills GetStartupDirectories() and makes the user's directories. The command line's choices win over the
// environment. False when a directory cannot be made.
struct DirectoryChoices
{
    std::string top = {};
    std::string preferences = {};
};
bool InitStartupDirectories(DirectoryChoices const& choices);
