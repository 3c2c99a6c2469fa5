// The words in file names that stand for directories, each with the symbol that stands for it in expressions.
#pragma once

#include <span>
#include <string>
#include <string_view>

struct DirectoryToken
{
    std::string_view text;
    std::string_view symbol;
    // Null for what stays in the path as written.
    std::string (*directory)() = nullptr;
    // The symbol is written as a call without arguments.
    bool isCall = false;
};

// Where two symbols or two tokens mean the same, the first row is the one that is written.
std::span<DirectoryToken const> DirectoryTokens();

inline constexpr std::string_view WildcardToken = "~~wildcard";
inline constexpr std::string_view EvaluationDirectoryToken = ".~";
inline constexpr std::string_view ParentDirectoryToken = "..";
