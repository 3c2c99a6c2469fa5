#include "Resources/ResourceFiles.h"

#include "Resources/FileNameTokens.h"
#include "Resources/TemporaryDirectory.h"

#include "Foundation/ProgramState.h"

#include <gtest/gtest.h>

namespace {

class ResourceFiles : public testing::Test
{
protected:
    void SetUp() override
    {
        StartupDirectories& directories = GetStartupDirectories();
        directories.top = "/top";
        directories.home = "/home/me";
        directories.base = "/base";
    }

    std::vector<std::string> found(ResourceFileSearch const& search)
    {
        std::vector<std::string> paths =
            FindResourceFiles({root / "one", root / "none", root / "two"}, search);
        for (std::string& path : paths)
            path.erase(0, root.path().size() + 1);
        return paths;
    }

    test::TemporaryDirectory root;
};

}

TEST_F(ResourceFiles, ComeWithTheMostSpecificVariantFirst)
{
    for (char const* name : {"two/French/a.tr", "one/a.tr", "one/MacOSX/a.tr", "one/Macintosh/a.tr",
                             "one/French/a.tr", "one/French/MacOSX/a.tr", "one/French/Macintosh/MacOSX/a.tr",
                             "one/German/a.tr", "one/French/b.tr", "one/b.txt"})
        root.write(name, "");
    const std::vector<std::string> variants = SystemVariants("French");
    EXPECT_EQ(found({.name = "a.tr", .variants = variants}),
              (std::vector<std::string>{"one/French/Macintosh/MacOSX/a.tr", "one/French/MacOSX/a.tr",
                                        "one/French/a.tr", "one/Macintosh/a.tr", "one/MacOSX/a.tr",
                                        "one/a.tr", "two/French/a.tr"}));
    EXPECT_EQ(found({.extension = ".tr", .variants = {"", "German"}}),
              (std::vector<std::string>{"one/German/a.tr", "one/a.tr"}));
    EXPECT_EQ(FindFirstResourceFile({root / "two", root / "one"}, {.name = "a.tr", .variants = variants}),
              root / "two/French/a.tr");
}

TEST_F(ResourceFiles, FallBackToEnglish)
{
    root.write("English/a.nb", "");
    root.write("English/French.nb", "");
    EXPECT_EQ(SystemFileName({root.path()}, "a.nb", "French"), root / "English/a.nb");
    EXPECT_EQ(SystemFileName({root.path()}, "c.nb", "French"), "");
    EXPECT_EQ(SystemFileName({root.path()}, "/x/c.nb", "French"), "/x/c.nb");
}

TEST_F(ResourceFiles, StayBelowTheirDirectories)
{
    root.write("secret.nb", "");
    root.write("sheets/a.nb", "");
    EXPECT_EQ(SystemFileName({root / "sheets"}, "../secret.nb", "English"), "");
}

TEST_F(ResourceFiles, TokensStandForDirectories)
{
    const std::pair<char const*, char const*> cases[] = {
        {"~~top/a", "/top/a"},
        {"/a/my~~topics.nb", "/a/my~~topics.nb"},
        {"~~install/~~machinetype/~~systemid", "/top/Macintosh/MacOSX"},
        {"~~base/~~language", "/base/English"},
        {"~/a", "/home/me/a"},
        {"~", "/home/me"},
        {"a/~/b", "a/~/b"},
        {"~~localappdata/a", "~~localappdata/a"},
        {".~/a", ".~/a"},
    };
    for (auto const& [path, expanded] : cases)
        EXPECT_EQ(ExpandDirectoryToken(path), expanded);

    SetEvaluationDirectory("/now");
    EXPECT_EQ(ExpandDirectoryToken(".~/a"), "/now/a");
    EXPECT_EQ(ExpandDirectoryToken("/x/notes.nb.~1~"), "/x/notes.nb.~1~");
    SetEvaluationDirectory("");
}

TEST_F(ResourceFiles, WildcardsStandForEverySubdirectory)
{
    for (char const* name : {"a/x/Kernel/1", "a/y/Kernel/1", "a/y/Other/1", "b/x/Kernel/1"})
        root.write(name, "");
    EXPECT_EQ(ExpandFileNameTokens({root / "~~wildcard/~~wildcard/Kernel"}),
              (std::vector<std::string>{root / "a/x/Kernel", root / "a/y/Kernel", root / "b/x/Kernel"}));
    EXPECT_TRUE(ExpandFileNameTokens({root / "none/~~wildcard", root / "none"}).empty());
}
