#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Streams/StreamEncoding.h"
#include "Foundation/Text/CharacterTable.h"

#include <gtest/gtest.h>
#include <random>

namespace {

template <class Write>
std::string broken(int width, Write write)
{
    sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
    SetNoteStreamLineWidth(stream, width);
    write(stream);
    return std::string(CloseNoteStream(stream)->text());
}

// Writes an expression the way cells are written, each argument one level deeper.
void writeCall(sNoteStream* stream, const char* head, int depth)
{
    WriteStringToNoteStream(stream, head);
    WriteStringToNoteStream(stream, "[");
    AdvanceNoteStreamPosition(stream, 1);
    for (int i = 0; i < 3; ++i) {
        if (i > 0)
            WriteStringToNoteStream(stream, ", ");
        if (depth > 0)
            writeCall(stream, head, depth - 1);
        else
            WriteQuotedStringToNoteStream(stream, "some text");
    }
    AdvanceNoteStreamPosition(stream, -1);
    WriteStringToNoteStream(stream, "]");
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
    const auto write = [](sNoteStream* stream) {
        SetNoteStreamPosition(stream, 1);
        writeCall(stream, "Call", 1);
    };
    EXPECT_EQ(broken(50, write), R"(Call[Call["some text", "some text", "some text"], 
  Call["some text", "some text", "some text"], 
  Call["some text", "some text", "some text"]])");
}

TEST(LineBreaking, ContinuesStringsBehindABackslash)
{
    EXPECT_EQ(broken(30,
                     [](sNoteStream* stream) {
                         SetNoteStreamPosition(stream, 2);
                         WriteQuotedStringToNoteStream(
                             stream, "The quick brown fox jumps over the lazy dog \"Rex\" and runs away.");
                     }),
              R"("The quick brown fox jumps \
over the lazy dog \"Rex\" and \
runs away.")");
}

TEST(LineBreaking, LeavesUnitsWhole)
{
    EXPECT_EQ(broken(20,
                     [](sNoteStream* stream) {
                         SetNoteStreamPosition(stream, 2);
                         SetNoteStreamLineBreakMode(stream, false);
                         WriteStringToNoteStream(stream, "no break in these words, whatever the width");
                         SetNoteStreamLineBreakMode(stream, true);
                         WriteStringToNoteStream(stream, ", but one here and there");
                     }),
              "no break in these words, whatever the width,\n   but one here and \n  there");
    // An escape goes to the next line whole, and one that is wider than a line runs over it.
    CharacterNames().set(0x2A7D, {.name = "LessSlantEqual"});
    EXPECT_EQ(broken(14, [](sNoteStream* stream) { WriteUnicodeToNoteStream(stream, u"abcdefg\u2A7Dhij"); }),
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
        const StreamEncoding& encodingOf(sNoteFont*) const override { return encoding; }
        const Encoding encoding;
    } fonts;
    SetStreamFonts(&fonts);
    sNoteStream* const stream =
        OpenNoteStream(true, nullptr, false, "w", reinterpret_cast<sNoteFont*>(&fonts));
    SetNoteStreamLineWidth(stream, 10);
    WriteUnicodeToNoteStream(stream, u"\u30BD\u30BD\u30BD\u30BD\u30BD \u30BD\u30BD\u30BD\u30BD\u30BD\u30BD");
    EXPECT_EQ(
        CloseNoteStream(stream)->text(),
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
        const std::string lines = broken(width, [&](sNoteStream* stream) {
            for (int i = below(4000); i > 0; --i) {
                const std::string_view piece = pieces[below(std::size(pieces))];
                SetNoteStreamPosition(stream, below(9));
                text += piece;
                if (piece[0] == '"')
                    WriteQuotedStringToNoteStream(stream, "quoted");
                else
                    WriteStringToNoteStream(stream, piece);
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
