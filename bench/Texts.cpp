// bench on ground
// Text: paragraphs written through the stream, with escapes, names and line breaks, beside the same strings
// as JSON; numbers as text.
#include "Bench.h"

#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Text/NumberText.h"

#include <charconv>
#include <cmath>
#include <random>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <vector>

namespace {

constexpr int CellCount = 200;

const std::u16string paragraph = u"The quick brown fox said \"hello\" to the lazy dog,\nand the dog went on "
                                 u"sleeping. Neither of them knew that "
                                 u"C:\\fox was a path. Such text fills most notebooks, so most of what is "
                                 u"written has nothing to escape at all, "
                                 u"line after line after line.";

using JSONWriter = rapidjson::Writer<rapidjson::StringBuffer, rapidjson::UTF16<char16_t>, rapidjson::UTF8<>>;

void writeString(JSONWriter& writer, std::u16string const& text)
{
    writer.String(text.data(), rapidjson::SizeType(text.size()));
}

// Text in a cell, which at depth 1 stands in a string itself.
void compareStreams(const char* what, int depth)
{
    const std::u16string style = u"Text";
    std::u16string literal;
    for (const char16_t c : u'"' + paragraph + u'"') {
        const bool isEscaped = !literal.empty() && (c == '"' || c == '\\' || c == '\n');
        literal += isEscaped ? std::u16string{u'\\', c == '\n' ? u'n' : c} : std::u16string{c};
    }
    const std::u16string text = depth == 0 ? paragraph : literal;
    bench::compare(
        what, 1.0,
        [&] {
            sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
            SetNoteStreamLineWidth(stream, 78);
            SetNoteStreamPosition(stream, 2);
            SetNoteStreamIndent(stream, false, depth);
            for (int cell = 0; cell < CellCount; ++cell) {
                WriteStringToNoteStream(stream, "Cell[");
                WriteQuotedUnicodeToNoteStream(stream, paragraph);
                WriteStringToNoteStream(stream, ", ");
                WriteQuotedUnicodeToNoteStream(stream, style);
                WriteStringToNoteStream(stream, "], ");
            }
            bench::keep(CloseNoteStream(stream)->getSize());
        },
        [&] {
            rapidjson::StringBuffer buffer;
            JSONWriter writer(buffer);
            writer.StartArray();
            for (int cell = 0; cell < CellCount; ++cell) {
                writer.StartArray();
                writeString(writer, text);
                writeString(writer, style);
                writer.EndArray();
            }
            writer.EndArray();
            bench::keep(buffer.GetSize());
        },
        CellCount);
}

void compareNumbers()
{
    constexpr int count = 1000;
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> exponent(-20, 20);
    std::vector<double> values;
    std::vector<std::string> ours, reference;
    char text[64];
    for (int i = 0; i < count; ++i) {
        values.push_back(std::pow(10, exponent(random)));
        ours.push_back(MRealToString(values.back()));
        reference.emplace_back(text, std::to_chars(text, std::end(text), values.back()).ptr);
    }
    bench::compare(
        "number to text, against std::to_chars", 1.3,
        [&] {
            for (const double value : values)
                bench::keep(MRealToString(text, value, PrecisionMark::BeyondSixteenDigits));
        },
        [&] {
            for (const double value : values)
                bench::keep(std::to_chars(text, std::end(text), value).ptr);
        },
        count);
    double read = 0;
    bench::compare(
        "text to number, against std::from_chars", 1.3,
        [&] {
            for (std::string const& number : ours)
                bench::keep(StringToMReal(&read, number));
        },
        [&] {
            for (std::string const& number : reference)
                bench::keep(std::from_chars(number.data(), number.data() + number.size(), read).ptr);
        },
        count);
}

}

int main()
{
    compareStreams("text with escapes, lines broken, against RapidJSON", 0);
    compareStreams("the same in a string in a string, against RapidJSON", 1);
    compareNumbers();
}
