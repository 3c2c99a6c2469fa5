// Scripts of what people do in the whole program.
#include "Support/Session.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace {

// The real program needs a process of its own.
std::string play(std::filesystem::path const& script)
{
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command =
        test::sourcePath("tools/run-test") + " " + program + " --session " + script.string() + " 2>&1";
    std::string shown;
    FILE* const output = popen(command.c_str(), "r");
    for (int c = output ? std::getc(output) : EOF; c != EOF; c = std::getc(output))
        shown += char(c);
    EXPECT_TRUE(output && pclose(output) == 0) << "the program ended by a fault";
    return shown;
}

}

class SessionFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(SessionFixture, GoesAsBefore)
{
    test::expectDump(GetParam(), play(GetParam()));
}

INSTANTIATE_TEST_SUITE_P(Scripts, SessionFixture, testing::ValuesIn(test::fixtures("", ".session")),
                         test::fixtureName);

int main(int argumentCount, char** arguments)
{
    if (argumentCount == 3 && std::string_view(arguments[1]) == "--session")
        return test::playSession(arguments[2]);
    testing::InitGoogleTest(&argumentCount, arguments);
    return RUN_ALL_TESTS();
}
