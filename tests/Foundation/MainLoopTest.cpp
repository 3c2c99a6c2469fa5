#include "Foundation/Errors/MessageServices.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/System/Processes.h"
#include "Foundation/System/Signals.h"
#include "Foundation/System/Threads.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/TextResourceNames.h"
#include "Support/PlainMainLoop.h"

#include <algorithm>
#include <climits>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace {

TEST(Timers, FireOnceOrAgainAndAgain)
{
    test::PlainMainLoop loop;
    int once = 0, often = 0;
    const CallbackTimer single(0.01, false, [&once](CallbackTimer&) { ++once; });
    const CallbackTimer repeating(0.01, true, [&often](CallbackTimer&) { ++often; });
    EXPECT_TRUE(loop.runUntil([&] { return often >= 3; }));
    EXPECT_EQ(once, 1);
}

TEST(Timers, ACallbackMayDeleteItsTimer)
{
    test::PlainMainLoop loop;
    std::unique_ptr<CallbackTimer> timer;
    timer = std::make_unique<CallbackTimer>(0.01, true, [&timer](CallbackTimer&) { timer.reset(); });
    EXPECT_TRUE(loop.runUntil([&timer] { return !timer; }));
}

TEST(Threads, WorkReachesTheMainThreadInOrder)
{
    test::PlainMainLoop loop;
    std::string order;
    std::thread([&order] {
        for (char c : {'a', 'b', 'c'})
            CallOnMainThread([&order, c] { order += c; });
    }).join();
    EXPECT_EQ(order, "");
    EXPECT_TRUE(loop.runUntil([&order] { return order == "abc"; }));
}

TEST(ThreadsDeathTest, WorkIsDoneAtOnceWhereTheSystemAllowsNoMore)
{
    const auto run = [] {
        constexpr uid_t nobody = 65534;
        (void)!setuid(nobody); // no limit holds for root
        constexpr rlimit none = {};
        setrlimit(RLIMIT_NPROC, &none);
        bool isDone = false;
        StartThread([&isDone] { isDone = true; });
        std::_Exit(isDone ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(Signals, ReachTheirHandlerOnTheLoop)
{
    static int received;
    received = 0;
    test::PlainMainLoop loop;
    ASSERT_TRUE(SetSignalHandler(SIGUSR1, [](int signal) { received += signal; }));
    std::raise(SIGUSR1);
    std::raise(SIGUSR1);
    EXPECT_EQ(received, 0);
    EXPECT_TRUE(loop.runUntil([] { return received == 2 * SIGUSR1; }));
    SignalHandler previous = nullptr;
    EXPECT_TRUE(SetSignalHandler(SIGUSR1, nullptr, &previous));
    EXPECT_NE(previous, nullptr);
    EXPECT_FALSE(SetSignalHandler(-1, previous));
}

TEST(SignalsDeathTest, AreCaughtBeforeThereIsALoop)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto run = [](int signal) {
        InstallSignalHandlers("The program", [] { std::_Exit(3); });
        std::raise(SIGPIPE);
        std::raise(SIGXFSZ);
        std::raise(signal);
        test::PlainMainLoop loop;
        loop.runFor(5);
    };
    EXPECT_EXIT(run(SIGINT), testing::ExitedWithCode(3), "The program received a SIGINT signal");
    EXPECT_EXIT(run(SIGTERM), testing::ExitedWithCode(3), "The program received a SIGTERM signal");
}

[[gnu::noinline]] int useUpTheStack(int depth)
{
    volatile char room[4096];
    room[depth % 4096] = char(depth);
    return depth < INT_MAX ? useUpTheStack(depth + 1) + room[0] : 0;
}

TEST(SignalsDeathTest, AFaultIsNotedAndEndsTheProcess)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto fail = [](int signal) {
        test::PlainMainLoop loop;
        InstallSignalHandlers("The program", [] {});
        std::raise(signal);
    };
    EXPECT_EXIT(fail(SIGFPE), testing::KilledBySignal(SIGFPE), "The program received a SIGFPE signal");
    EXPECT_EXIT(fail(SIGSEGV), testing::KilledBySignal(SIGSEGV), "The program received a SIGSEGV signal");
    const auto recurse = [] {
        InstallSignalHandlers("The program", [] {});
        std::exit(useUpTheStack(0));
    };
    EXPECT_EXIT(recurse(), testing::KilledBySignal(SIGSEGV), "The program received a SIGSEGV signal");
}

// Keeps what the program reports.
class RecordedMessages : public MessageServices
{
public:
    RecordedMessages() { SetMessageServices(this); }
    ~RecordedMessages() override { SetMessageServices(nullptr); }

    std::optional<std::string> text(MessageNumber number) const override
    {
        return int(number) == int(TextResource::processErrorOutput) ? std::optional<std::string>("%d: %s")
                                                                    : std::nullopt;
    }
    void dispatchConsoleMessage(String const& text, MessageNumber) const override
    {
        texts.push_back(text.toUTF8());
        ReportShellCommandErrors(); // as the idle passes of a dialog do
        std::exchange(whileShown, [] {})();
    }

    mutable std::vector<std::string> texts;
    mutable std::function<void()> whileShown = [] {}; // the next only
};

TEST(Processes, TextGoesInAndOut)
{
    pid_t process = 0;
    std::FILE* const output = OpenShellCommand("echo one; echo two", "r", &process);
    ASSERT_NE(output, nullptr);
    EXPECT_GT(process, 0);
    char text[32] = {};
    EXPECT_EQ(std::fread(text, 1, sizeof text, output), 8u);
    EXPECT_STREQ(text, "one\ntwo\n");
    std::fclose(output);

    // A command started meanwhile must not keep the pipe open, or `cat` would never end.
    std::FILE* const input = OpenShellCommand("cat > /dev/null", "w", &process);
    const int sleeper = RunShellCommand("exec sleep 20");
    std::fputs("text", input);
    std::fclose(input);
    test::PlainMainLoop loop;
    EXPECT_TRUE(loop.runUntil([process] { return !IsProcessAlive(process); }));
    EXPECT_TRUE(IsProcessAlive(sleeper));
    ::kill(sleeper, SIGKILL);
    EXPECT_TRUE(loop.runUntil([sleeper] { return !IsProcessAlive(sleeper); }));

    EXPECT_EQ(OpenShellCommand("", "r", &process), nullptr);
    EXPECT_EQ(process, -1);
    EXPECT_EQ(RunShellCommand(""), ShellCommandNotStarted);
}

TEST(Processes, ErrorsAreReported)
{
    const RecordedMessages messages;
    test::PlainMainLoop loop;
    const std::string longLine(3000, 'x');
    const int process = RunShellCommand("echo 'h\u00e9las' >&2; exec 2>&-; exec sleep 20 # " + longLine);
    EXPECT_TRUE(loop.runUntil([&loop] { return loop.idlePassesRequested > 0; }));
    ReportShellCommandErrors();
    ASSERT_EQ(messages.texts.size(), 1u);
    EXPECT_NE(messages.texts[0].find(std::to_string(process) + ": h\u00e9las"), std::string::npos);

    // Once its standard error is closed nothing asks for idle passes any more.
    EXPECT_TRUE(loop.runUntil([&loop] {
        ReportShellCommandErrors();
        const int before = loop.idlePassesRequested;
        loop.runFor(0.02);
        return loop.idlePassesRequested == before;
    }));
    EXPECT_TRUE(IsProcessAlive(process));
    ::kill(process, SIGKILL);
    EXPECT_EQ(messages.texts.size(), 1u);
}

TEST(Processes, WhoLooksInEachIdlePassSeesTheEndOfASilentCommand)
{
    test::PlainMainLoop loop;
    const int process = RunShellCommand("exec 2>&-; exec sleep 0.2");
    int seen = 0;
    EXPECT_TRUE(loop.runUntil([&] {
        const bool isNewPass = std::exchange(seen, loop.idlePassesRequested) != loop.idlePassesRequested;
        return isNewPass && !IsProcessAlive(process);
    }));
}

TEST(Processes, ErrorsBehindADialogWaitWithoutIdlePasses)
{
    RecordedMessages messages;
    test::PlainMainLoop loop;
    int passes = 0;
    messages.whileShown = [&] {
        loop.runFor(0.1);
        const int before = loop.idlePassesRequested;
        loop.runFor(0.1);
        passes = loop.idlePassesRequested - before;
    };
    RunShellCommand("echo one >&2; sleep 0.05; echo two >&2; exec sleep 0.3");
    EXPECT_TRUE(loop.runUntil([&] {
        ReportShellCommandErrors();
        return messages.texts.size() == 2;
    }));
    EXPECT_LT(passes, 3);
    EXPECT_NE(messages.texts.back().find("two"), std::string::npos);
}

// Who has ended counts until his parent asks for him, which in a container may be somebody who never does.
bool isAnyAlive(int group)
{
    return std::ranges::any_of(std::filesystem::directory_iterator("/proc"), [group](auto const& entry) {
        std::string stat;
        std::getline(std::ifstream(entry.path() / "stat"), stat);
        std::istringstream behindName(stat.substr(stat.rfind(')') + 1));
        char state = 'Z';
        int parent = 0, processGroup = 0;
        behindName >> state >> parent >> processGroup;
        return processGroup == group && state != 'Z';
    });
}

// They and what they have started, also what does not want to.
TEST(Processes, CommandsEndWithTheProgram)
{
    test::PlainMainLoop loop;
    const int process = RunShellCommand(
        "read -r key; echo $key >&2; (trap '' TERM; sleep 20) & trap '' TERM; cat; sleep 20", "key\n");
    EXPECT_TRUE(loop.runUntil([=] { return LastErrorOutput(process) == "key\n"; }));
    EXPECT_TRUE(isAnyAlive(process));
    EndShellCommands();
    EXPECT_TRUE(loop.runUntil([=] {
        ReportShellCommandErrors();
        return !isAnyAlive(process);
    }));
    EXPECT_EQ(LastErrorOutput(process), "key\n");
}

TEST(Processes, WhatACommandLeavesInTheBackgroundLivesOn)
{
    const RecordedMessages messages;
    test::PlainMainLoop loop;
    RunShellCommand("(sleep 0.1; echo late >&2; echo later >&2; exec sleep 0.1) &");
    EXPECT_TRUE(loop.runUntil([&] {
        ReportShellCommandErrors();
        return !messages.texts.empty() && messages.texts.back().find("later") != std::string::npos;
    }));
}

}

TEST(ThreadWork, KeepsNothingOfACallOnceItHasAnswered)
{
    std::weak_ptr<int> held;
    const std::shared_future<int> answer = [&held] {
        const auto pixels = std::make_shared<int>(7);
        held = pixels;
        return WorkOnThread([pixels] { return *pixels; });
    }();
    EXPECT_EQ(answer.get(), 7);
    EXPECT_TRUE(held.expired());
}
