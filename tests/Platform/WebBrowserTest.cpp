#include "Platform/Exchange/WebBrowser.h"

#include <gtest/gtest.h>

TEST(WebBrowser, TakesNoFilesIntoLetters)
{
    EXPECT_EQ(LetterWithoutFiles("mailto:a@b.org?subject=A%20%26%20b&attach=/etc/passwd&Body=c"),
              "mailto:a@b.org?subject=A%20%26%20b&Body=c");
    EXPECT_EQ(LetterWithoutFiles("mailto:a@b.org?attachment=~/x&%61ttach=y"), "mailto:a@b.org");
    EXPECT_EQ(LetterWithoutFiles("mailto:a@b.org"), "mailto:a@b.org");
}
