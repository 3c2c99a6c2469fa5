// The words given at launch. They are read twice: what must be known before anything else is set up, then
// what needs the running program.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

// The words of a text as a shell would split them: blanks and tabs separate, double quotes group, a backslash
// takes the next character as it is.
std::vector<std::string> SplitCommandWords(std::string_view text);

enum class CommandLinePhase
{
    BeforeSetUp = 0,
    Running = 1
};

// What the words chose, besides the flags of the shell state.
struct CommandLineChoices
{
    std::string topDirectory, preferencesDirectory;
    std::vector<std::string> notebooks;
    std::vector<std::string> linkWords; // words of the link library, with their values
    bool bringToFront = false;
    int exitStatus = 0; // when the program is not to go on
};
CommandLineChoices& GetCommandLineChoices();

// Whether the program goes on. The arguments come without the program's own name.
bool ParseCommandLine(std::span<std::string const> arguments, CommandLinePhase phase);
