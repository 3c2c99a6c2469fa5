#include "Foundation/Streams/TextStream.h"

#include "Foundation/ByteArray.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Streams/StreamEncoding.h"
#include "Foundation/Text/CharacterTable.h"

#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Support/Patience.h"

#include <gtest/gtest.h>
#include <random>
#include <unistd.h>

namespace {

// What the calls write to a stream in memory.
template <class Write>
std::string written(Write write, Font* font = nullptr)
{
    TextStream* const stream = OpenTextStream(true, nullptr, false, "w", font);
    write(stream);
    return std::string(CloseTextStream(stream)->text());
}

// Reads a string literal by one level, as the lexer does.
std::string unquoted(std::string_view literal)
{
    std::string text;
    for (std::size_t i = 1; i + 1 < literal.size(); ++i) {
        if (literal[i] != '\\') {
            text += literal[i];
            continue;
        }
        switch (literal[++i]) {
        case 'n':
            text += '\n';
            break;
        case 't':
            text += '\t';
            break;
        case '\n':
        case '<':
        case '>':
            break;
        case '"':
        case '\\':
            text += literal[i];
            break;
        default:
            text += {'\\', literal[i]};
        }
    }
    return text;
}

class KnownCharacters
{
public:
    KnownCharacters()
    {
        CharacterNames().set(0xE9, {.name = "EAcute"});
        CharacterNames().set(0x3B1, {.name = "Alpha"});
        CharacterNames().set(0xF7C9, {.name = "BoxOpen"});
    }
    ~KnownCharacters() { CharacterNames().clear(); }
};

class TestEncoding : public StreamEncoding
{
public:
    explicit TestEncoding(CharacterSetKind kind) : setKind(kind) {}
    CharacterSetKind kind() const override { return setKind; }
    int codeOf(Unicode c) const override { return c < 256 ? c : c == 0x30AB ? 0x834A : -1; }
    bool keepsASCII() const override { return true; }

private:
    CharacterSetKind setKind;
};

// Every font writes this encoding.
class TestFonts : public StreamFonts
{
public:
    explicit TestFonts(CharacterSetKind kind) : encoding(kind) { SetStreamFonts(this); }
    ~TestFonts() override { SetStreamFonts(nullptr); }
    const StreamEncoding& encodingOf(Font*) const override { return encoding; }
    Font* font() const { return reinterpret_cast<Font*>(const_cast<TestFonts*>(this)); }

private:
    TestEncoding encoding;
};

class TextStreamFile : public testing::Test
{
protected:
    TextStreamFile()
    {
        char name[] = "/tmp/stream.XXXXXX";
        close(mkstemp(name));
        path = name;
    }
    ~TextStreamFile() override { std::filesystem::remove(path); }

    void put(std::string const& text) const { std::ofstream(path, std::ios::binary) << text; }
    std::string contents() const { return test::readFile(path); }

    std::string path;
};

}

TEST(TextStream, StringsReadBackFromAnyDepth)
{
    const std::string text = "a \"b\" \\ tab\t line\n*end";
    std::string nested = text;
    for (int depth = 1; depth <= 5; ++depth) {
        // A string written into the string around it, level by level, as cells are inside strings.
        const std::string literal = written([&](TextStream* stream) {
            SetTextStreamStringDepth(stream, false, depth - 1);
            WriteQuotedStringToTextStream(stream, text.c_str());
        });
        std::string read = literal;
        for (int level = 1; level < depth; ++level)
            read = unquoted('"' + read + '"');
        EXPECT_EQ(unquoted(read), text) << literal;
    }
    EXPECT_EQ(written([](TextStream* stream) {
                  SetTextStreamStringDepth(stream, true, 2);
                  WriteStringToTextStream(stream, "\"\\\n\t");
              }),
              "\\\\\\\"\\\\\\\\\\\\n\\\\t");
}

TEST(TextStream, CharactersTakeTheirEscapes)
{
    const KnownCharacters known;
    struct Case
    {
        std::u16string text;
        const char* written;
    };
    for (Case const& c : {Case{u"\u03B1\u00E9", "\\[Alpha]\\[EAcute]"},
                          {u"\u03B2\uF7C4", "\\:03b2\\:f7c4"},
                          {u"\u0001\u00EA", "\\.01\\.ea"},
                          {u"a b", "a b"},
                          {u"\uF7C1\uF7C9x y\uF7C6\" z\"\uF7C0 z", "\\!\\(x\\ y\\^\" z\"\\) z"},
                          {u"\uF7C9\"a\\\\\" b\u0001c\uF7C0", "\\(\"a\\\\\"\\ b c\\)"}})
        EXPECT_EQ(written([&](TextStream* stream) { WriteUnicodeToTextStream(stream, c.text); }), c.written);

    EXPECT_EQ(written([](TextStream* stream) {
                  SetTextStreamRawStar(stream, true);
                  WriteStringToTextStream(stream, "*");
                  SetTextStreamStringDepth(stream, false, 2);
                  WriteStringToTextStream(stream, "(*)");
              }),
              "*(\\[RawStar])");
    EXPECT_EQ(written([](TextStream* stream) { WriteLinkTextToTextStream(stream, "a\\:03b1"); }),
              "a\\[Alpha]");
}

TEST(TextStream, LineEndsAreIndented)
{
    EXPECT_EQ(written([](TextStream* stream) {
                  SetTextStreamIndentLevel(stream, 2);
                  WriteStringToTextStream(stream, "a\nb\rc");
              }),
              "a\n  b\n  c");
    EXPECT_EQ(written([](TextStream* stream) {
                  SetTextStreamIndentLevel(stream, 2);
                  WriteQuotedLinesToTextStream(stream, u"a\nb");
              }),
              "\"\\<\\\na\nb\\\n\\>\"");
}

TEST(TextStream, FontsDecideTheBytes)
{
    const KnownCharacters known;
    const std::u16string text = u"a \"\u00E9\u30AB\u03B1\U0001F600\"";
    const auto inEncoding = [&](CharacterSetKind kind) {
        const TestFonts fonts(kind);
        return written([&](TextStream* stream) { WriteUnicodeToTextStream(stream, text); }, fonts.font());
    };
    EXPECT_EQ(inEncoding(CharacterSetKind::UTF8), "a \"\xC3\xA9\xE3\x82\xAB\xCE\xB1\xF0\x9F\x98\x80\"");
    EXPECT_EQ(inEncoding(CharacterSetKind::ShiftJIS), "a \"\xE9\x83\x4A\\[Alpha]\\:d83d\\:de00\"");
    EXPECT_EQ(inEncoding(CharacterSetKind::Unicode),
              std::string("\0a\0 \0\"\0\xE9\x30\xAB\x03\xB1\xD8\x3D\xDE\0\0\"", 18));
}

// Any text under any settings comes out, and in no more lines than it can fill.
TEST(TextStream, WritesAnyTextUnderAnySettings)
{
    const KnownCharacters known;
    std::mt19937 random(5);
    const std::vector<std::string> samples = {
        written([](TextStream* stream) { WriteQuotedStringToTextStream(stream, "f[\"x\", \\n]"); }),
        "\\[Alpha]\\:03b1 {a, b} -> \\", std::string("\xC9\xF7(\0a\0 \0\"\0\xC0\xF7", 12)};
    test::fuzz(samples, 3000, [&random](std::string const& text) {
        const TestFonts fonts(CharacterSetKind(4 + random() % 9));
        TextStream* const stream =
            OpenTextStream(true, nullptr, false, "w", random() % 2 ? fonts.font() : nullptr);
        for (int piece = 0; piece < 8; ++piece) {
            SetTextStreamLineWidth(stream, int(random() % 60) - 5);
            SetTextStreamStringDepth(stream, false, int(random() % 5));
            SetTextStreamIndentLevel(stream, int(random() % 30));
            SetTextStreamRawStar(stream, random() % 2);
            SetTextStreamUnitMode(stream, random() % 2);
            SetTextStreamLineBreakMode(stream, random() % 4);
            WriteStringToTextStream(stream, text);
            WriteQuotedStringToTextStream(stream, text);
            std::u16string wide(text.size() / sizeof(Unicode), u'\0');
            std::memcpy(wide.data(), text.data(), wide.size() * sizeof(Unicode));
            WriteUnicodeToTextStream(stream, wide);
            WriteQuotedUnicodeToTextStream(stream, wide);
            WriteQuotedLinesToTextStream(stream, wide);
        }
        EXPECT_LT(CloseTextStream(stream)->getSize(), 100000);
    });
}

TEST(TextStream, ReadsWhatItHolds)
{
    ByteArray data("one\ntwo");
    TextStream* const stream = OpenTextStreamOnData(&data, "r");
    char line[8];
    EXPECT_EQ(ReadTextStream(line, 1, 7, stream), 7);
    EXPECT_EQ(SeekTextStream(stream, -3, SEEK_END), 0);
    EXPECT_EQ(ReadTextStream(line, 2, 4, stream), 3);
    EXPECT_EQ(SeekTextStream(stream, -8, SEEK_CUR), -1);
    EXPECT_EQ(TellTextStream(stream), 7);
    EXPECT_EQ(CloseTextStream(stream), nullptr); // the data are the caller's
    EXPECT_EQ(data.text(), "one\ntwo");
}

char nextByte(TextStream* stream)
{
    char byte = 0;
    ReadTextStream(&byte, 1, 1, stream);
    return byte;
}

TEST_F(TextStreamFile, OpensAsTheModeSays)
{
    struct Case
    {
        const char* mode;
        bool truncate;
        std::string result; // of writing "new" over "old and longer"
    };
    const Case cases[] = {{"w", false, "new"},
                          {"w", true, "new"},
                          {"rw", false, "new and longer"},
                          {"r+", true, "new"},
                          {"a", true, "old and longernew"},
                          {"r", true, "old and longer"}};
    for (Case const& c : cases) {
        SCOPED_TRACE(c.mode);
        put("old and longer");
        TextStream* const stream = OpenTextStream(false, path.c_str(), false, c.mode);
        WriteStringToTextStream(stream, "new");
        EXPECT_EQ(CloseTextStream(stream, c.truncate), nullptr);
        EXPECT_EQ(contents(), c.result);
    }
    EXPECT_FALSE(OpenTextStream(false, "/nowhere/a", false, "w"));
    EXPECT_FALSE(OpenTextStream(false, "/tmp", false, "r"));
    EXPECT_FALSE(OpenTextStream(false, "/dev/zero", false, "r"));
}

TEST_F(TextStreamFile, ReadingLeavesItWhole)
{
    put("0123456789");
    TextStream* const stream = OpenTextStream(false, path.c_str(), false, "r");
    EXPECT_EQ(GetTextStreamLength(stream), 10);
    char text[4];
    EXPECT_EQ(ReadTextStream(text, 1, 4, stream), 4);
    // Another one on the same file has a place of its own.
    CloseTextStream(OpenTextStream(false, path.c_str(), false, "r"));
    EXPECT_EQ(nextByte(stream), '4');
    CloseTextStream(stream, true);
    EXPECT_EQ(contents(), "0123456789");
}

TEST_F(TextStreamFile, ReadsBetweenWrites)
{
    put("0123456789");
    TextStream* const stream = OpenTextStream(false, path.c_str(), false, "rw");
    WriteStringToTextStream(stream, "ab");
    EXPECT_EQ(nextByte(stream), '2');
    WriteStringToTextStream(stream, "c");
    EXPECT_EQ(TellTextStream(stream), 4);
    SeekTextStream(stream, 0, SEEK_END);
    WriteStringToTextStream(stream, "d");
    RewindTextStream(stream);
    EXPECT_EQ(nextByte(stream), 'a');
    CloseTextStream(stream);
    EXPECT_EQ(contents(), "ab2c456789d");
}

TEST(TextStream, ReportsWhatAFullDiskLost)
{
    const auto flush = [](TextStream* stream) { TellTextStream(stream); };
    const auto rewind = [](TextStream* stream) { RewindTextStream(stream); };
    const auto seekAndRewind = [](TextStream* stream) {
        SeekTextStream(stream, 0, SEEK_SET);
        RewindTextStream(stream);
    };
    // A small text is lost only when the C library writes it.
    for (const std::size_t size : {10, 100000})
        for (void (*const end)(TextStream*) : {+flush, +rewind, +seekAndRewind}) {
            ClearErrorDialogState();
            TextStream* const stream = OpenTextStream(false, "/dev/full", false, "w");
            ASSERT_TRUE(stream);
            SetTextStreamErrorMessage(stream, 699);
            WriteStringToTextStream(stream, std::string(size, 'x'));
            end(stream);
            CloseTextStream(stream, true);
            EXPECT_TRUE(IsErrorDialogPending());
        }
    ClearErrorDialogState();
}

TEST_F(TextStreamFile, CommandsReadWhatIsWritten)
{
    TextStream* const stream = OpenTextStream(false, ("tr a-z A-Z > " + path).c_str(), true, "w");
    ASSERT_TRUE(stream);
    WriteStringToTextStream(stream, "text");
    CloseTextStream(stream);
    EXPECT_TRUE(test::eventually([this] { return contents() == "TEXT"; })) << contents();
}
