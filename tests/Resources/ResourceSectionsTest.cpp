#include "Resources/ResourceSections.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

std::string textOf(std::string_view file, std::string_view name)
{
    for (ResourceSection const& section : ReadResourceSections(file))
        if (section.name == name)
            return WithLineFeeds(section.text);
    return "(none)";
}

}

TEST(ResourceSections, EndBeforeTheLineBreakOfTheNextMarkedLine)
{
    constexpr std::string_view file = "ignored\n"
                                      "@@resource one\nfirst\nsecond\n@| a comment\nignored\n"
                                      "@@resource empty\n@|\n"
                                      "@@resource spaced\n  two \n\n@|\n"
                                      "@@resource last French Macintosh\nno line end";
    EXPECT_EQ(textOf(file, "one"), "first\nsecond");
    EXPECT_EQ(textOf(file, "empty"), "");
    EXPECT_EQ(textOf(file, "spaced"), "  two \n");
    EXPECT_EQ(textOf(file, "last"), "no line end");
    EXPECT_EQ(ReadResourceSections(file).back().qualifiers,
              (std::vector<std::string_view>{"French", "Macintosh"}));
    EXPECT_TRUE(ReadResourceSections("{1, 2}").empty());
}

TEST(ResourceSections, AnyLineEndGivesTheSameTexts)
{
    const std::string lines = "@@resource a\none\n\ntwo\n@|\n@@resource b\nthree\n";
    for (std::string_view lineEnd : {"\n", "\r", "\r\n"}) {
        std::string file;
        for (char character : lines)
            if (character == '\n')
                file += lineEnd;
            else
                file += character;
        EXPECT_EQ(textOf(file, "a"), "one\n\ntwo");
        EXPECT_EQ(textOf(file, "b"), "three");
    }
}

TEST(ResourceSections, StayInsideDamagedFiles)
{
    test::fuzz({"@@resource a French\r\none\r\n@|\r\n@@resource \n@", "@@resource a\n@@resource b\n"}, 4000,
               [](std::string const& file) {
                   for (ResourceSection const& section : ReadResourceSections(file)) {
                       EXPECT_GE(section.text.data(), file.data());
                       EXPECT_LE(section.text.data() + section.text.size(), file.data() + file.size());
                   }
               });
}
