#include "Synaptor/LinkText.h"
#include "Synaptor/Synaptor.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

// Walks a text with the public operations.
std::u16string walked(const char* text, const char* end = nullptr)
{
    std::u16string characters;
    const char* cursor;
    SYStringFirstPosFun(text, &cursor);
    for (int code; (code = SYStringCharacter(cursor, end)) >= 0; SYNextCharacter(&cursor, end))
        characters += char16_t(code);
    return characters;
}

}

TEST(LinkText, EveryCharacterComesBack)
{
    for (int code = 0; code <= 0xFFFF; ++code) {
        char text[16];
        char* cursor = text;
        SYConvertCharacter(code, &cursor);
        ASSERT_TRUE(cursor - text == 1 || cursor - text == 6) << code;
        *cursor = 0;
        ASSERT_EQ(std::strlen(text), std::size_t(cursor - text)) << code;
        ASSERT_EQ(walked(text), std::u16string(1, char16_t(code))) << code;
    }
}

TEST(LinkText, UnfinishedEscapesArePlainText)
{
    EXPECT_EQ(walked("\\:03b1"), u"\u03b1");
    EXPECT_EQ(walked("a\\:03b"), u"a\\:03b");
    EXPECT_EQ(walked("\\"), u"\\");
    EXPECT_EQ(walked("\\[Alpha]"), u"\\[Alpha]");
    EXPECT_EQ(walked(nullptr), u"");
    const char cut[] = "x\\:03B1";
    EXPECT_EQ(walked(cut, cut + 6), u"x\\:03B");
}

TEST(LinkText, NamedCharactersNeedTheirNames)
{
    SYSetCharacterNames([](std::string_view name) { return name == "Alpha" ? 0x3b1 : -1; });
    EXPECT_EQ(walked("\\[Alpha]x"), u"\u03b1x");
    EXPECT_EQ(walked("\\[Beta]"), u"\\[Beta]");
    EXPECT_EQ(walked(("\\[" + std::string(80, 'a') + "]").c_str()).size(), 83u);
    EXPECT_EQ(CanonicalLinkText("\\[Alpha]\\:03b1\\"), "\\:03B1\\:03B1\\:005C");
    SYSetCharacterNames(nullptr);
}

TEST(LinkText, BytesFillWhatRoomThereIs)
{
    const unsigned char bytes[] = {'a', 0, 'b', 0xFF};
    EXPECT_EQ(SYConvertByteString(bytes, 4, nullptr, nullptr), 9);
    char buffer[9];
    char* cursor = buffer;
    EXPECT_EQ(SYConvertByteString(bytes, 4, &cursor, buffer + 6), 9);
    EXPECT_EQ(std::string_view(buffer, cursor), "a");
    cursor = buffer;
    EXPECT_EQ(SYConvertByteString(bytes, 4, &cursor, buffer + 9), 9);
    EXPECT_EQ(std::string_view(buffer, cursor), "a\\:0000b\xFF");
}
