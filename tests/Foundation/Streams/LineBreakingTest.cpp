#include "Foundation/ByteArray.h"
#include "Foundation/Streams/StreamEncoding.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/CharacterTable.h"

#include <gtest/gtest.h>
#include <random>

namespace {

template <class Write>
std::string broken(int width, Write write)
{
    TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
    SetTextStreamLineWidth(stream, width);
    write(stream);
    return std::string(CloseTextStream(stream)->text());
}

// Writes an expression the way cells are written, each argument one level deeper.
void writeCall(TextStream* stream, const char* head, int depth)
{
    WriteStringToTextStream(stream, head);
    WriteStringToTextStream(stream, "[");
    ChangeTextStreamIndentLevel(stream, 1);
    for (int i = 0; i < 3; ++i) {
        if (i > 0)
            WriteStringToTextStream(stream, ", ");
        if (depth > 0)
            writeCall(stream, head, depth - 1);
        else
            WriteQuotedStringToTextStream(stream, "some text");
    }
    ChangeTextStreamIndentLevel(stream, -1);
    WriteStringToTextStream(stream, "]");
}

std::string joined(std::string text)
{
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && text[i + 1] == '\n') {
            ++i;
        } else if (text[i] == '\n') {
            while (text[i + 1] == ' ')
                ++i;
        } else {
            result += text[i];
        }
    }
    return result;
}

std::size_t longestLine(std::string const& text)
{
    std::size_t longest = 0, start = 0;
    for (std::size_t end = 0; end != text.npos; start = end + 1) {
        end = text.find('\n', start);
        longest = std::max(longest, std::min(end, text.size()) - start);
    }
    return longest;
}

}

TEST(LineBreaking, PrefersTheOutermostLevel)
{
    const auto write = [](TextStream* stream) {
        SetTextStreamIndentLevel(stream, 1);
        writeCall(stream, "Call", 1);
    };
    EXPECT_EQ(broken(50, write), R"(Call[Call["some text", "some text", "some text"], 
  Call["some text", "some text", "some text"], 
  Call["some text", "some text", "some text"]])");
}

TEST(LineBreaking, ContinuesStringsBehindABackslash)
{
    EXPECT_EQ(broken(30,
                     [](TextStream* stream) {
                         SetTextStreamIndentLevel(stream, 2);
                         WriteQuotedStringToTextStream(
                             stream, "The quick brown fox jumps over the lazy dog \"Rex\" and runs away.");
                     }),
              R"("The quick brown fox jumps \
over the lazy dog \"Rex\" and \
runs away.")");
}

TEST(LineBreaking, LeavesUnitsWhole)
{
    EXPECT_EQ(broken(20,
                     [](TextStream* stream) {
                         SetTextStreamIndentLevel(stream, 2);
                         SetTextStreamLineBreakMode(stream, false);
                         WriteStringToTextStream(stream, "no break in these words, whatever the width");
                         SetTextStreamLineBreakMode(stream, true);
                         WriteStringToTextStream(stream, ", but one here and there");
                     }),
              "no break in these words, whatever the width,\n   but one here and \n  there");
    // An escape goes to the next line whole, and one that is wider than a line runs over it.
    CharacterNames().set(0x2A7D, {.name = "LessSlantEqual"});
    EXPECT_EQ(broken(14, [](TextStream* stream) { WriteUnicodeToTextStream(stream, u"abcdefg\u2A7Dhij"); }),
              "abcdefg\\\n\\[LessSlantEqual]\\\nhij");
    CharacterNames().clear();
}

TEST(LineBreaking, CountsCharactersOfAnyEncoding)
{
    class Encoding : public StreamEncoding
    {
    public:
        CharacterSetKind kind() const override { return CharacterSetKind::ShiftJIS; }
        int codeOf(Unicode c) const override
        {
            return c < 128 ? c : 0x835C;
        } // the second byte is a backslash
        bool keepsASCII() const override { return true; }
    };
    class Fonts : public StreamFonts
    {
    public:
        const StreamEncoding& encodingOf(Font*) const override { return encoding; }
        const Encoding encoding;
    } fonts;
    SetStreamFonts(&fonts);
    TextStream* const stream = OpenTextStream(true, nullptr, false, "w", reinterpret_cast<Font*>(&fonts));
    SetTextStreamLineWidth(stream, 10);
    WriteUnicodeToTextStream(stream, u"\u30BD\u30BD\u30BD\u30BD\u30BD \u30BD\u30BD\u30BD\u30BD\u30BD\u30BD");
    EXPECT_EQ(
        CloseTextStream(stream)->text(),
        "\x83\x5C\x83\x5C\x83\x5C\x83\x5C\x83\x5C \\\n\x83\x5C\x83\x5C\x83\x5C\x83\x5C\x83\x5C\x83\x5C");
    SetStreamFonts(nullptr);
}

// Whatever is written, the lines are short and read as the same text.
TEST(LineBreaking, KeepsTheTextAndTheWidth)
{
    std::mt19937 random(7);
    const auto below = [&random](unsigned limit) { return int(random() % limit); };
    const std::string_view pieces[] = {"a",          "name$1",    "3.14*^10", ", ",   " ", "[",
                                       "]",          " -> ",      "+",        "{",    "}", "\n",
                                       "\"quoted\"", "\\[Alpha]", "x_",       "(* *)"};
    for (int round = 0; round < 300; ++round) {
        std::string text;
        const int width = 12 + below(100);
        const std::string lines = broken(width, [&](TextStream* stream) {
            for (int i = below(4000); i > 0; --i) {
                const std::string_view piece = pieces[below(std::size(pieces))];
                SetTextStreamIndentLevel(stream, below(9));
                text += piece;
                if (piece[0] == '"')
                    WriteQuotedStringToTextStream(stream, "quoted");
                else
                    WriteStringToTextStream(stream, piece);
            }
        });
        const auto withoutBlanks = [](std::string s) {
            std::erase(s, ' ');
            std::erase(s, '\n');
            return s;
        };
        ASSERT_EQ(withoutBlanks(joined(lines)), withoutBlanks(text));
        ASSERT_LE(longestLine(lines), std::size_t(width + 1));
    }
}
