// bench on values
#include "Bench.h"

#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Resources/CharacterSyntax.h"
#include "Resources/CharacterTables.h"
#include "Resources/Preferences.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/ResourceStartup.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"
#include "Support/Folders.h"

#include <cstdlib>
#include <filesystem>
#include <unordered_map>

namespace {

struct Fonts : FontMappingReceiver
{
    void BuildFontMappingFontLists(std::span<FontMappingFont const>) override {}
    void InstallFontMappingRecords(std::span<FontMappingRecord const>) override {}
};

// What this floor does when the program starts.
void startUp()
{
    static Fonts fonts;
    InitStartupDirectories({.top = test::programPath(), .preferences = {}});
    InitCommandTable();
    InitCellStyles();
    LoadPreferences(InitPass::Early);
    InitTextResources();
    LoadSystemInitFiles(InitPass::Early);
    LoadCharacterTables(&fonts);
    for (TextResource resource : {TextResource::MenuSetup, TextResource::ContextMenuSetup,
                                  TextResource::SystemMenuSetup, TextResource::KeyEventTranslations})
        GetResourceExpression(resource);
    LoadSystemInitFiles(InitPass::Full);
    LoadPreferences(InitPass::Full);
}

double startUpInAnotherProcess(char const* program)
{
    const std::string command = std::string(program) + " --start";
    const auto begin = std::chrono::steady_clock::now();
    if (std::system(command.c_str()) != 0)
        std::abort();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

}

int main(int argumentCount, char** arguments)
{
    if (argumentCount > 1) {
        startUp();
        return 0;
    }
    const std::string home = (std::filesystem::temp_directory_path() / "bench-resources").string();
    setenv("QUORVELLINE_USERBASE", home.c_str(), 1);
    std::filesystem::remove_all(home);
    startUpInAnotherProcess(arguments[0]);

    double best = 1;
    for (int i = 0; i < 20; ++i)
        best = std::min(best, startUpInAnotherProcess(arguments[0]));
    bench::limit("start-up with warm caches, process and all", best * 1000, 30, "ms");

    startUp();
    std::unordered_map<Unicode, const LexicalClass*> map;
    for (int character = 0; character < 0x10000; ++character)
        if (const LexicalClass* const info = LexicalClassFor(Unicode(character)))
            map[Unicode(character)] = info;
    constexpr int count = 0x3000;
    bench::compare(
        "class of a character, beside std::unordered_map", 0.5,
        [] {
            for (int character = 0; character < count; ++character)
                bench::keep(LexicalClassFor(Unicode(character)));
        },
        [&map] {
            for (int character = 0; character < count; ++character)
                bench::keep(map.find(Unicode(character)));
        },
        count);
    std::filesystem::remove_all(home);
}
