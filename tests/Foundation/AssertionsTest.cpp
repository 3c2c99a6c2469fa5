#include "Foundation/Assertions.h"

#include <gtest/gtest.h>
#include <string>

namespace {

std::string reported;

TEST(Assertions, AFailedCheckReportsAndGoesOn)
{
    SetAssertionReporter([](AssertionFailure const& failure) {
        reported = std::string(failure.expression) + " in " + failure.file;
    });
    testing::internal::CaptureStderr();
    const int apples = 1;
    EXPECT_TRUE(CheckThat(apples == 1));
    EXPECT_EQ(reported, "");
    EXPECT_FALSE(CheckThat(apples == 2));
    SetAssertionReporter(nullptr);
    EXPECT_EQ(reported, "apples == 2 in AssertionsTest.cpp");
    EXPECT_NE(testing::internal::GetCapturedStderr().find(
                  "\"Assertion 'apples == 2' failed at AssertionsTest.cpp:"),
              std::string::npos);
}

}
