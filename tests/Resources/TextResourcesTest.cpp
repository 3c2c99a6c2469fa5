#include "Resources/TextResources.h"

#include "Foundation/TextResourceNames.h"
#include "Resources/Console.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

class TextResources : public testing::Test
{
protected:
    void TearDown() override { DisposeTextResourceIndex(); }

    bool load(std::string const& language = "English")
    {
        return LoadTextResourceIndex({{root / "texts"}, language, root / "ResourceMap.pbf"}, false);
    }

    test::TemporaryDirectory root;
    test::Console console;
};

constexpr char twoSections[] =
    "@@resource cantUndoThat\nNo.\n@|\n@@resource nothingToEvaluate\n\\:03b1\\:00e9\n";

}

TEST_F(TextResources, ComeFromTheFirstFileThatHasThem)
{
    root.write("texts/a.tr", twoSections);
    root.write("texts/French/b.tr", "@@resource cantUndoThat\r\nNon.\r\nNon.\r\n@|\r\n");
    root.write("texts/MenuSetup.old.tr", "Menu[]");
    root.write("texts/c.tr", "@@resource cantUndoThat German\nNein.\n@@resource unknownName\nx\n");
    ASSERT_TRUE(load());
    EXPECT_EQ(GetTextResource(TextResource::cantUndoThat), "No.");
    EXPECT_EQ(GetTextResource(TextResource::MenuSetup), "Menu[]");
    EXPECT_EQ(GetTextResourceFile(TextResource::cantUndoThat)->sectionCount, 2);
    EXPECT_EQ(GetTextResourceString(TextResource::nothingToEvaluate), "\\:03B1\xE9");
    ASSERT_TRUE(load("French"));
    EXPECT_EQ(GetTextResource(TextResource::cantUndoThat), "Non.\nNon.");
    ASSERT_TRUE(load("German"));
    EXPECT_EQ(GetTextResource(TextResource::cantUndoThat), "No.");
    EXPECT_TRUE(console.numbers.empty());
}

TEST_F(TextResources, AreIndexedAnewWhenAFileHasChanged)
{
    const std::string file = root.write("texts/a.tr", twoSections);
    ASSERT_TRUE(load());
    ASSERT_TRUE(load());
    EXPECT_EQ(GetTextResource(TextResource::cantUndoThat), "No.");

    const auto later = std::filesystem::last_write_time(file) + std::chrono::seconds(2);
    root.write("texts/a.tr",
               "@@resource nothingToEvaluate\n12345678901234567890\n@@resource cantUndoThat\nx\n");
    std::filesystem::resize_file(file, sizeof twoSections - 1);
    std::filesystem::last_write_time(file, later);
    ASSERT_TRUE(load());
    EXPECT_EQ(GetTextResource(TextResource::nothingToEvaluate), "12345678901234567890");
}

TEST_F(TextResources, SayWhatIsMissing)
{
    EXPECT_FALSE(load());
    root.write("texts/a.tr", twoSections);
    ASSERT_TRUE(load());
    EXPECT_NE(FindMissingTextResource(), TextResource());
    EXPECT_EQ(GetTextResource(TextResource::MenuSetup), std::nullopt);
    EXPECT_EQ(GetTextResource(TextResource(0)), std::nullopt);
    EXPECT_EQ(console.numbers, (std::vector<int>{int(TextResource::resourceMissing),
                                                 int(TextResource::resourceNumberOutOfRange)}));
}

// A question whose buttons say something else loses work.
TEST_F(TextResources, StayThoseOfTheProgramThatRunsWhileItIsUpdated)
{
    root.write("texts/a.tr", twoSections);
    ASSERT_TRUE(load());
    root.write("texts/a.tr",
               "@@resource nothingToEvaluate\nmuch longer than before\n" + std::string(twoSections));
    EXPECT_EQ(GetTextResource(TextResource::cantUndoThat), "No.");
}

TEST_F(TextResources, SurviveADamagedIndex)
{
    root.write("texts/a.tr", twoSections);
    ASSERT_TRUE(load());
    test::fuzz({test::readFile(root / "ResourceMap.pbf")}, 100, [this](std::string const& index) {
        root.write("ResourceMap.pbf", index);
        ASSERT_TRUE(load());
        EXPECT_EQ(GetTextResource(TextResource::cantUndoThat), "No.");
    });
}

TEST_F(TextResources, OfTheProgramAreComplete)
{
    ASSERT_TRUE(LoadTextResourceIndex({{test::programPath("SystemFiles/FrontEnd/TextResources")}}, true));
    for (int number = 1; number <= TextResourceCount; ++number)
        if (!TextResourceName(number).empty()) {
            EXPECT_NE(GetTextResource(TextResource(number)), std::nullopt) << TextResourceName(number);
        }
    EXPECT_EQ(FindMissingTextResource(), TextResource());
    EXPECT_EQ(GetTextResource(TextResource::noTextResources),
              BuiltInTextResource(TextResource::noTextResources));
}
