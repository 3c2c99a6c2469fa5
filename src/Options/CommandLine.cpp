#include "Options/CommandLine.h"

#include "Foundation/ProgramState.h"
#include "Foundation/VersionInformation.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr std::size_t MostWords = 512;

using Values = std::span<std::string const>;

struct CommandLineOption
{
    char const* name;
    char const* shortName; // null for none
    int argumentCount;
    CommandLinePhase phase;
    char const* description;
    // Whether the program goes on, and whether the arguments will do.
    enum Outcome
    {
        GoOn,
        Leave,
        Refuse
    };
    Outcome (*apply)(Values);
};

CommandLineOption::Outcome printHelp(Values);

CommandLineOption::Outcome useDirectory(std::string const& directory, std::string& choice)
{
    if (!IsDirectoryPath(directory))
        return CommandLineOption::Refuse;
    choice = directory;
    return CommandLineOption::GoOn;
}

constexpr auto Early = CommandLinePhase::BeforeSetUp, Late = CommandLinePhase::Running;

constexpr CommandLineOption CommandLineOptionTable[] = {
    {"help", "h", 0, Early, "lists these options", printHelp},
    {"version", nullptr, 0, Early, "tells the version",
     [](Values) {
         std::printf("Quorvelline %s\n", GetLongVersionString());
         return CommandLineOption::Leave;
     }},
    {"cleanStart", "c", 0, Early, "starts without caches and without the user's preferences",
     [](Values) {
         CleanStartFlag = true;
         return CommandLineOption::GoOn;
     }},
    {"clean", nullptr, 0, Early, "the same",
     [](Values) {
         CleanStartFlag = true;
         return CommandLineOption::GoOn;
     }},
    {"nogui", nullptr, 0, Early, "starts without an interface",
     [](Values) {
         NoDialogMode = true;
         return CommandLineOption::GoOn;
     }},
    {"server", "s", 0, Early, "starts in a mode which disables user interaction",
     [](Values) {
         ServerMode = NoDialogMode = true;
         return CommandLineOption::GoOn;
     }},
    {"topDirectory", nullptr, 1, Early, "the directory of the installation",
     [](Values values) { return useDirectory(values[0], GetCommandLineChoices().topDirectory); }},
    {"preferencesDirectory", nullptr, 1, Early, "the directory of the preferences",
     [](Values values) { return useDirectory(values[0], GetCommandLineChoices().preferencesDirectory); }},
    {"activate", "a", 0, Late, "brings the program to the front", [](Values) {
         GetCommandLineChoices().bringToFront = true;
         return CommandLineOption::GoOn;
     }}};

CommandLineOption::Outcome printHelp(Values)
{
    for (CommandLineOption const& option : CommandLineOptionTable) {
        std::string names = std::string("-") + option.name;
        if (option.shortName)
            names += std::string(", -") + option.shortName;
        std::printf("  %-24s %s\n", names.c_str(), option.description);
    }
    return CommandLineOption::Leave;
}

// The option's name without its one or two dashes.
std::string_view optionName(std::string_view word)
{
    word.remove_prefix(1);
    return word.starts_with('-') ? word.substr(1) : word;
}

CommandLineOption const* findOption(std::string_view name)
{
    const auto found = std::ranges::find_if(CommandLineOptionTable, [name](CommandLineOption const& option) {
        return name == option.name || (option.shortName && name == option.shortName);
    });
    return found == std::end(CommandLineOptionTable) ? nullptr : found;
}

bool takesLinkValue(std::string_view name)
{
    return name != "linklaunch" && name != "linkconnect";
}

bool refuse(std::string const& word, int argumentCount)
{
    std::fprintf(stderr, "Error:  '%s' requires %d argument%s\n", word.c_str(), argumentCount,
                 argumentCount == 1 ? "" : "s");
    GetCommandLineChoices().exitStatus = 1;
    return false;
}

}

std::vector<std::string> SplitCommandWords(std::string_view text)
{
    std::vector<std::string> words;
    bool isInWord = false, isQuoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (!isQuoted && (c == ' ' || c == '\t')) {
            isInWord = false;
            continue;
        }
        if (!isInWord) {
            if (words.size() == MostWords) {
                std::fprintf(stderr, "Only the first %zu words are read\n", MostWords);
                break;
            }
            words.emplace_back();
            isInWord = true;
        }
        if (c == '"')
            isQuoted = !isQuoted;
        else if (c == '\\' && i + 1 < text.size())
            words.back() += text[++i];
        else
            words.back() += c;
    }
    return words;
}

CommandLineChoices& GetCommandLineChoices()
{
    static CommandLineChoices choices;
    return choices;
}

bool ParseCommandLine(std::span<std::string const> arguments, CommandLinePhase phase)
{
    CommandLineChoices& choices = GetCommandLineChoices();
    // Notebooks and the link's words are taken once.
    const bool isFirstTime = phase == CommandLinePhase::BeforeSetUp;
    const auto keep = [isFirstTime](std::vector<std::string>& list, std::string const& word) {
        if (isFirstTime)
            list.push_back(word);
    };
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        std::string const& word = arguments[i];
        if (word == "--") {
            for (std::string const& rest : arguments.subspan(i + 1))
                keep(choices.notebooks, rest);
            break;
        }
        if (word.size() < 2 || word[0] != '-') {
            keep(choices.notebooks, word);
            continue;
        }
        const std::string_view name = optionName(word);
        if (name.starts_with("link")) {
            keep(choices.linkWords, word);
            if (takesLinkValue(name) && i + 1 < arguments.size())
                keep(choices.linkWords, arguments[++i]);
            continue;
        }
        CommandLineOption const* const option = findOption(name);
        if (!option) {
            std::fprintf(stderr, "Error:  There is no option '%s'; -help lists them\n", word.c_str());
            choices.exitStatus = 2;
            return false;
        }
        const auto count = std::size_t(option->argumentCount);
        if (arguments.size() - i - 1 < count)
            return refuse(word, option->argumentCount);
        const Values values = arguments.subspan(i + 1, count);
        i += count;
        if (option->phase != phase)
            continue;
        switch (option->apply(values)) {
        case CommandLineOption::GoOn:
            break;
        case CommandLineOption::Leave:
            return false;
        case CommandLineOption::Refuse:
            return refuse(word, option->argumentCount);
        }
    }
    return true;
}
