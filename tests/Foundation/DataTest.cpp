#include "Foundation/InternedStrings.h"
#include "Foundation/NData.h"

#include <gtest/gtest.h>
#include <string>

namespace {

TEST(Data, BytesComeAndGo)
{
    NData data("abc");
    data.append("abc");
    data.setData("XY", 2, 5);
    EXPECT_EQ(data.text(), "abcabXY");
    EXPECT_THROW(data.setData("", 1, INT_MAX), std::bad_alloc);
    EXPECT_EQ(data.text(), "abcabXY");
}

TEST(InternedStrings, EqualTextsAreOne)
{
    const std::string text = "InternedStringsTest";
    char const* const name = InternCString(text.c_str());
    EXPECT_NE(name, text.c_str());
    EXPECT_EQ(name, InternCString(std::string_view("InternedStringsTest, and more").substr(0, text.size())));
    EXPECT_EQ(name, InternCStringNoCopy(text.c_str()));

    static constexpr char literal[] = "a literal of InternedStringsTest";
    EXPECT_EQ(InternCStringNoCopy(literal), literal);
    EXPECT_EQ(InternCString(std::string(literal)), literal);
    EXPECT_STREQ(InternCString(""), "");
    EXPECT_EQ(InternCString(static_cast<char const*>(nullptr)), nullptr);
}

}
