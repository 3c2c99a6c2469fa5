// Scripts of what people do in the whole program.
#include "Support/ForeignNotebook.h"
#include "Support/RandomUser.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace {

// The real program needs a process of its own.
std::string play(std::string const& arguments)
{
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command =
        test::sourcePath("tools/run-test") + " " + program + " " + arguments + " 2>&1";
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
    test::expectDump(GetParam(), play("--session " + GetParam().string()));
}

INSTANTIATE_TEST_SUITE_P(Scripts, SessionFixture, testing::ValuesIn(test::fixtures("", ".session")),
                         test::fixtureName);

// SEED=7 ROUNDS=100 tries others. "mode" is the argument that starts such a user; the answer is what he saw.
void playRandomUsers(std::string const& mode)
{
    const auto numberOr = [](char const* name, int otherwise) {
        char const* const given = std::getenv(name);
        return given ? std::atoi(given) : otherwise;
    };
    const int first = numberOr("SEED", 1), end = first + numberOr("ROUNDS", 2);
    for (int seed = first; seed < end; ++seed) {
        const std::string shown = play(mode + ' ' + std::to_string(seed));
        ASSERT_NE(shown.find("the program ends with status 0"), shown.npos) << "seed " << seed << '\n'
                                                                            << shown;
        ASSERT_EQ(shown.find("code has run"), shown.npos) << "seed " << seed << '\n' << shown;
    }
}

TEST(RandomUser, FindsTheProgramRunningAfterAnything)
{
    playRandomUsers("--random");
}

TEST(RandomUser, RunsNoForeignCodeAfterRefusingIt)
{
    playRandomUsers("--foreign");
}

namespace {

// A notebook that is full of code, whose reader wants none of it.
int playWithForeignNotebook(unsigned seed)
{
    const std::string path =
        std::filesystem::temp_directory_path() / ("foreign-" + std::to_string(getpid()) + ".nb");
    std::ofstream(path) << test::ForeignNotebook(seed).text();
    const std::string open = "!Open:\"" + path + "\"";
    test::Session session(open);
    constexpr int steps = 80;
    session.continueWith(
        [&, user = test::RandomUser(seed, steps, {"Enable Dynamic", "Yes"}), elsewhere = 0]() mutable {
            const std::string traces = test::ForeignNotebook::tracesOfCode();
            if (!traces.empty()) {
                std::printf("code has run: %s\n", traces.c_str());
                return std::string();
            }
            MacWindow* const front = GetFrontDocumentWindow();
            const bool isElsewhere = front && front->notebook() && front->notebook()->filePath != path;
            elsewhere = isElsewhere && !test::openDialog() ? elsewhere + 1 : 0;
            constexpr int longest = 3;
            return elsewhere > longest ? open : user();
        });
    const int status = test::playSession(session);
    std::filesystem::remove(path);
    return status;
}

}

int main(int argumentCount, char** arguments)
{
    const std::string_view mode = argumentCount == 3 ? arguments[1] : "";
    if (mode == "--session") {
        test::Session session(test::readFile(arguments[2]));
        return test::playSession(session);
    }
    if (mode == "--random") {
        constexpr int steps = 150;
        test::Session session(R"(: Cell["One", "Section"], Cell["Words of a text.", "Text"], )"
                              R"(Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "2"]}]], "Input"], )"
                              R"(Cell[BoxData[RowBox[{SliderBox[Dynamic[x]], DynamicBox[x]}]], "Output"])");
        session.continueWith(test::RandomUser(unsigned(std::atoi(arguments[2])), steps));
        return test::playSession(session);
    }
    if (mode == "--foreign")
        return playWithForeignNotebook(unsigned(std::atoi(arguments[2])));
    testing::InitGoogleTest(&argumentCount, arguments);
    return RUN_ALL_TESTS();
}
