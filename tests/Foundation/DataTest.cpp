#include "Foundation/ByteArray.h"
#include "Foundation/InternedStrings.h"

#include <gtest/gtest.h>
#include <string>

namespace {

TEST(Data, BytesComeAndGo)
{
    ByteArray data("abc");
    data.append("abc");
    data.setData("XY", 2, 5);
    EXPECT_EQ(data.text(), "abcabXY");
    EXPECT_THROW(data.setData("", 1, INT_MAX), std::bad_alloc);
    EXPECT_EQ(data.text(), "abcabXY");
}

TEST(InternedStrings, EqualTextsAreOne)
{
    const std::string text = "InternedStringsTest";
    char const* const name = InternText(text.c_str());
    EXPECT_NE(name, text.c_str());
    EXPECT_EQ(name, InternText(std::string_view("InternedStringsTest, and more").substr(0, text.size())));
    EXPECT_EQ(name, InternTextNoCopy(text.c_str()));

    static constexpr char literal[] = "a literal of InternedStringsTest";
    EXPECT_EQ(InternTextNoCopy(literal), literal);
    EXPECT_EQ(InternText(std::string(literal)), literal);
    EXPECT_STREQ(InternText(""), "");
    EXPECT_EQ(InternText(static_cast<char const*>(nullptr)), nullptr);
}

}
