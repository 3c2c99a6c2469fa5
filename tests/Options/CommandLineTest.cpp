#include "Options/CommandLine.h"

#include "Foundation/ProgramState.h"

#include <gtest/gtest.h>

namespace {

using Words = std::vector<std::string>;

TEST(CommandLine, splitsWords)
{
    EXPECT_EQ(SplitCommandWords("  -server\t\"a b\"c d\\ e \"\\\"\" \"\""),
              (Words{"-server", "a bc", "d e", "\"", ""}));
    EXPECT_EQ(SplitCommandWords(""), Words());
    EXPECT_EQ(SplitCommandWords("end\\"), Words{"end\\"});
    std::string many;
    for (int i = 0; i < 600; ++i)
        many += "w ";
    EXPECT_EQ(SplitCommandWords(many).size(), 512u);
}

class CommandLineTest : public testing::Test
{
protected:
    CommandLineTest() { GetCommandLineChoices() = {}; }
    ~CommandLineTest() override { CleanStartFlag = NoDialogMode = ServerMode = false; }

    bool parse(Words const& words, CommandLinePhase phase = CommandLinePhase::BeforeSetUp)
    {
        return ParseCommandLine(words, phase);
    }
    CommandLineChoices const& choices = GetCommandLineChoices();
};

TEST_F(CommandLineTest, takesOptionsNotebooksAndTheLinksWords)
{
    const Words words = {"-s",      "one.nb",      "--topDirectory", "/usr", "-linkmode",
                         "connect", "-linklaunch", "-activate",      "--",   "-odd.nb"};
    EXPECT_TRUE(parse(words));
    EXPECT_TRUE(ServerMode && NoDialogMode);
    EXPECT_FALSE(CleanStartFlag || choices.bringToFront);
    EXPECT_EQ(choices.topDirectory, "/usr");
    EXPECT_EQ(choices.notebooks, (Words{"one.nb", "-odd.nb"}));
    EXPECT_EQ(choices.linkWords, (Words{"-linkmode", "connect", "-linklaunch"}));

    EXPECT_TRUE(parse(words, CommandLinePhase::Running));
    EXPECT_TRUE(choices.bringToFront);
    EXPECT_EQ(choices.notebooks.size(), 2u);
}

TEST_F(CommandLineTest, refusesMissingArguments)
{
    for (Words const& words :
         {Words{"-topDirectory"}, Words{"-preferencesDirectory", "/no/such/directory"}}) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(parse(words));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error:  '" + words[0] + "' requires 1 argument\n");
        EXPECT_EQ(choices.exitStatus, 1);
    }
}

TEST_F(CommandLineTest, namesWhatIsNoOption)
{
    testing::internal::CaptureStderr();
    EXPECT_FALSE(parse({"one.nb", "--cleenStart"}));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("'--cleenStart'"), std::string::npos);
    EXPECT_EQ(choices.exitStatus, 2);
}

TEST_F(CommandLineTest, answersAndEnds)
{
    for (auto const& [word, answer] : {std::pair("-help", "-server, -s"), {"--version", "Quorvelline 6."}}) {
        testing::internal::CaptureStdout();
        EXPECT_FALSE(parse({word, "-topDirectory"}));
        EXPECT_NE(testing::internal::GetCapturedStdout().find(answer), std::string::npos);
        EXPECT_EQ(choices.exitStatus, 0);
    }
}

}
