#include "Platform/Printing/PrintSystem.h"

#include <cstdlib>
#include <dlfcn.h>
#include <gtest/gtest.h>

static std::stop_source givenUp;
static std::string lastCall, calls;

static void printAndGiveUp()
{
    void* const library = dlopen(PRINT_KIT, RTLD_NOW); // found by its name from then on
    ASSERT_TRUE(library) << dlerror();
    *static_cast<void (**)(char const*)>(dlsym(library, "testCalled")) = [](char const* name) {
        calls += name;
        if (name == lastCall)
            givenUp.request_stop();
    };
    constexpr char const* cases[][2] = {
        {"", "create start write write finish "},
        {"create ", "create cancel "},
        {"start ", "create start cancel "},
        {"write ", "create start write cancel "},
        {"finish ", "create start write write finish cancel "},
    };
    const std::string document(100'000, ' ');
    for (auto const& [call, expected] : cases) {
        givenUp = std::stop_source();
        lastCall = call;
        calls.clear();
        const std::string failure = PrintSystem().print("queue", "title", document, {}, givenUp.get_token());
        EXPECT_EQ(calls, expected);
        EXPECT_EQ(failure.empty(), lastCall.empty()) << failure;
    }
}

// The user gives up while the print system is silent in one of its calls. In a process of its own, where no
// dialog has loaded that of the desktop.
TEST(PrintSystem, KeepsNoJobThatWasGivenUp)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT((printAndGiveUp(), std::_Exit(HasFailure())), testing::ExitedWithCode(0), "");
}
