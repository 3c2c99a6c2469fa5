#include "Options/CommandTable.h"
#include "Options/BoxOptions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/PacketNumbers.h"

#include <gtest/gtest.h>

namespace {

using enum CommandOrOption;

TEST(CommandTable, findsNumbersByName)
{
    EXPECT_EQ(CommandNumberFromName("FontSize"), FontSize);
    EXPECT_EQ(CommandNumberFromName("System`FontSize"), FontSize);
    EXPECT_EQ(CommandNumberFromName("GridBoxOptionsColumnSpacings"), GridBoxOptionsColumnSpacings);
    EXPECT_EQ(CommandNumberFromName("Nonsense"), None);
    EXPECT_EQ(CommandNumberFromName(""), None);
    // A command and an option of one name.
    EXPECT_EQ(CommandNumberFromName("Magnification"), MagnificationCommand);
    EXPECT_EQ(OptionNumberFromName("Magnification"), Magnification);
    EXPECT_EQ(OptionNumberFromName("Paste"), None);
    EXPECT_EQ(OptionNumberFromName(":iActive"), None);
    EXPECT_EQ(OptionNumberFromName("Underline"), None);
    EXPECT_EQ(OptionNumberFromName("Underline", FontVariations), FontVariationsUnderline);
    EXPECT_STREQ(CommandOwnName(FontVariationsUnderline), "Underline");
}

TEST(CommandTable, keepsRowsTogether)
{
    for (int number = 1; number < CommandOrOptionCount; ++number) {
        const auto command = CommandOrOption(number);
        const StyleOption option = CommandStyleOption(command);
        if (option != StyleOption::None) {
            EXPECT_EQ(PlaceOfStyleOption(option).command, command) << CommandName(command);
        }
        if (CommandGroup(command) != None) {
            EXPECT_EQ(CommandValueClass(CommandGroup(command)), OptionClass::Group) << CommandName(command);
        }
    }
}

TEST(CommandTable, turnsKeywordsIntoCodesAndBack)
{
    struct Case
    {
        CommandOrOption command;
        char const* keyword;
        int code;
    };
    const Case cases[] = {{GridBoxOptionsRowAlignments, "Baseline", 2},
                          {PaneBoxOptionsBaselinePosition, "Baseline", 14},
                          {PaneBoxOptionsImageSize, "Small", -31942},
                          {ButtonBoxOptionsFrameMargins, "Large", -32007},
                          {ShowSpecialCharacters, "Automatic", 4},
                          {CopySpecial, "PDF", 15},
                          {iSelectionUnit, "Cell", 9},
                          {mcAppearanceSizeDummy, "Medium", 4}};
    for (Case const& each : cases) {
        int code = 0;
        EXPECT_TRUE(CommandValueFromKeyword(each.command, each.keyword, code)) << each.keyword;
        EXPECT_EQ(code, each.code) << each.keyword;
        EXPECT_STREQ(CommandKeywordFromValue(each.command, each.code), each.keyword);
    }
    int code = 0;
    EXPECT_TRUE(CommandValueFromKeyword(ShowSpecialCharacters, "FrontEnd`True", code));
    EXPECT_FALSE(CommandValueFromKeyword(PaneBoxOptionsImageSize, "Enormous", code));
    EXPECT_EQ(code, -31946);
    EXPECT_EQ(CommandKeywordFromValue(ShowSpecialCharacters, 2), nullptr);
    EXPECT_EQ(CommandKeywordFromValue(ShowSpecialCharacters, 1 << 30), nullptr);
    EXPECT_EQ(KeywordsOfList(KeywordList::RulerUnits).at(4), "Centimeters");
}

TEST(CommandTable, knowsPackets)
{
    EXPECT_EQ(PacketFromName("FrontEnd`FrontEndExecute"), PacketCommand::FrontEndExecute);
    EXPECT_EQ(PacketFromName("Nonsense"), PacketCommand::None);
    EXPECT_STREQ(PacketName(PacketCommand::TextPacket), "TextPacket");
}

}
