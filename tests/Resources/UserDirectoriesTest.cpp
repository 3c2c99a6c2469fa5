#include "Resources/UserDirectories.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"

#include <gtest/gtest.h>

namespace {

class UserDirectories : public testing::Test
{
protected:
    void SetUp() override
    {
        for (char const* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) {
            before.emplace_back(name, std::getenv(name) ? std::getenv(name) : "");
            unsetenv(name);
        }
        setenv("HOME", home.path().c_str(), 1);
    }
    void TearDown() override
    {
        for (char const* name : {"QUORVELLINE_USERBASE", "QUORVELLINE_ADDONS", "TMPDIR"})
            unsetenv(name);
        for (auto const& [name, value] : before)
            setenv(name, value.c_str(), 1);
        InitStartupDirectories({});
    }

    test::TemporaryDirectory home;
    std::vector<std::pair<char const*, std::string>> before;
    StartupDirectories const& directories = GetStartupDirectories();
};

}

TEST_F(UserDirectories, StandWhereTheDesktopHasThem)
{
    setenv("XDG_CACHE_HOME", "relative", 1);
    setenv("TMPDIR", home.path().c_str(), 1); // where mail programs leave what is opened from there
    home.write(".config/user-dirs.dirs",
               "# comment\nXDG_DOCUMENTS_DIR=\"$HOME/Papers\"\nXDG_DESKTOP_DIR=\"\"\n");
    ASSERT_TRUE(InitStartupDirectories({}));
    EXPECT_EQ(directories.home, home.path());
    EXPECT_EQ(directories.settings, home / ".config/Quorvelline");
    EXPECT_EQ(directories.userBase, home / ".local/share/Quorvelline");
    EXPECT_EQ(directories.caches, home / ".cache/Quorvelline");
    EXPECT_EQ(directories.userDocuments, home / "Papers");
    EXPECT_EQ(directories.desktop, home / "Desktop");
    EXPECT_EQ(directories.temporary, home.path());
    EXPECT_EQ(directories.base, "/usr/local/share/Quorvelline");
    EXPECT_TRUE(std::filesystem::is_directory(directories.settings + "/FrontEnd"));
    EXPECT_TRUE(std::filesystem::is_directory(directories.userBase + "/SystemFiles/FrontEnd/StyleSheets"));
    EXPECT_EQ(test::readFile(directories.userBase + "/Kernel/init.q").size(), 46u);
}

TEST_F(UserDirectories, AreChosenByTheEnvironmentAndByTheCommandLine)
{
    setenv("QUORVELLINE_ADDONS", "/addons", 1);
    setenv("QUORVELLINE_USERBASE", (home / "one").c_str(), 1);
    ASSERT_TRUE(InitStartupDirectories({}));
    EXPECT_EQ(directories.base, "/addons");
    for (std::string const* directory : {&directories.userBase, &directories.settings, &directories.caches})
        EXPECT_EQ(*directory, home / "one");
    ASSERT_TRUE(InitStartupDirectories({.top = "/top", .preferences = home / "two"}));
    EXPECT_EQ(directories.userBase, home / "two");
    EXPECT_EQ(directories.top, "/top");

    // The program soon works in another directory.
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(home.path());
    setenv("QUORVELLINE_USERBASE", "three", 1);
    ASSERT_TRUE(InitStartupDirectories({}));
    std::filesystem::current_path(before);
    EXPECT_EQ(directories.settings, std::filesystem::canonical(home.path()).string() + "/three");
}

// What is kept of changed notebooks is looked for by the next start.
TEST_F(UserDirectories, StayWhereTheyBelongWhenOthersCannotBeMade)
{
    const struct
    {
        char const* file; // stands where a directory should be made
        std::string StartupDirectories::*directory;
        bool isMissed;
    } cases[] = {{".cache", &StartupDirectories::caches, false},
                 {".config", &StartupDirectories::settings, true},
                 {".local/share", &StartupDirectories::userBase, true}};
    for (auto const& blocked : cases) {
        SCOPED_TRACE(blocked.file);
        const test::TemporaryDirectory own;
        setenv("HOME", own.path().c_str(), 1);
        own.write(blocked.file, "");
        ASSERT_TRUE(InitStartupDirectories({}));
        EXPECT_EQ(directories.state, own / ".local/state/Quorvelline");
        for (auto const& other : cases) {
            const std::string& directory = directories.*other.directory;
            EXPECT_EQ(directory.starts_with(own.path()), &other != &blocked) << directory;
            EXPECT_TRUE(std::filesystem::is_directory(directory));
        }
        EXPECT_EQ(UnwritableSettings(),
                  blocked.isMissed ? own / blocked.file + "/Quorvelline" : std::string());
        const std::string temporary = directories.*blocked.directory;
        RemoveTemporaryDirectories();
        EXPECT_FALSE(std::filesystem::exists(temporary));
    }
}

TEST_F(UserDirectories, ThatCannotBeMadeAreReported)
{
    const std::string file = home.write("file", "");
    EXPECT_FALSE(InitStartupDirectories({.preferences = file + "/below"}));
    EXPECT_EQ(GetLastError().number, int(TextResource::cannotCreateDefaultsDirectory));
    ClearErrorDialogState();
}
