// bench on ground
// Text: paragraphs and formulas written through the stream, with escapes, names and line breaks, beside the
// same strings as JSON; numbers as text.
#include "Bench.h"

#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/ParseNumbers.h"

#include <algorithm>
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

template <class Char>
using Encoding = std::conditional_t<sizeof(Char) == 1, rapidjson::UTF8<>, rapidjson::UTF16<char16_t>>;
template <class Char>
using JSONWriter = rapidjson::Writer<rapidjson::StringBuffer, Encoding<Char>, rapidjson::UTF8<>>;

template <class Char>
void writeString(JSONWriter<Char>& writer, std::basic_string<Char> const& text)
{
    writer.String(text.data(), rapidjson::SizeType(text.size()));
}

void writeString(TextStream* stream, std::u16string const& text)
{
    WriteQuotedUnicodeToTextStream(stream, text);
}
void writeString(TextStream* stream, std::string const& text)
{
    WriteQuotedStringToTextStream(stream, text);
}

template <class Char>
std::basic_string<Char> textOf(std::u16string_view text)
{
    return {text.begin(), text.end()};
}

// Text in a cell, which at depth 1 stands in a string itself. Half of our time goes into lines, which JSON
// has none of; it makes up for that where the text has to be converted, which 8-bit text has not.
template <class Char>
void compareParagraphs(const char* what, int depth)
{
    const double bound = (sizeof(Char) == 1 ? 1.5 : 1.0) + 0.3 * depth;
    const auto style = textOf<Char>(u"Text"), content = textOf<Char>(paragraph);
    std::u16string literal;
    for (const char16_t c : u'"' + paragraph + u'"') {
        const bool isEscaped = !literal.empty() && (c == '"' || c == '\\' || c == '\n');
        literal += isEscaped ? std::u16string{u'\\', c == '\n' ? u'n' : c} : std::u16string{c};
    }
    const auto text = textOf<Char>(depth == 0 ? paragraph : literal);
    bench::compare(
        what, bound,
        [&] {
            TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
            SetTextStreamLineWidth(stream, 78);
            SetTextStreamIndentLevel(stream, 2);
            SetTextStreamStringDepth(stream, false, depth);
            for (int cell = 0; cell < CellCount; ++cell) {
                WriteStringToTextStream(stream, "Cell[");
                writeString(stream, content);
                WriteStringToTextStream(stream, ", ");
                writeString(stream, style);
                WriteStringToTextStream(stream, "], ");
            }
            bench::keep(CloseTextStream(stream)->getSize());
        },
        [&] {
            rapidjson::StringBuffer buffer;
            JSONWriter<Char> writer(buffer);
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

// Typeset formulas as a writer meets them: boxes with heads, lists without, and tokens.
enum class Piece
{
    Opening,
    Token,
    Closing
};

template <class Char>
class Formulas
{
public:
    explicit Formulas(int count)
    {
        while (count-- > 0)
            row(4);
    }

    void write(TextStream* stream) const
    {
        bool isFirst = true;
        std::vector<char> brackets;
        for (auto const& [piece, text, head] : pieces) {
            if (piece == Piece::Closing) {
                const char bracket = brackets.back();
                brackets.pop_back();
                if (bracket == ']') {
                    WriteMarkToTextStream(stream, "]");
                    ChangeTextStreamIndentLevel(stream, -1);
                } else {
                    WriteMarkToTextStream(stream, "}");
                }
                isFirst = false;
                continue;
            }
            if (!isFirst)
                WriteMarkToTextStream(stream, ", ");
            isFirst = piece == Piece::Opening;
            if (piece == Piece::Token) {
                writeString(stream, text);
                continue;
            }
            brackets.push_back(head.empty() ? '}' : ']');
            if (head.empty()) {
                WriteMarkToTextStream(stream, "{");
                continue;
            }
            ChangeTextStreamIndentLevel(stream, 1);
            WriteStringToTextStream(stream, head);
            WriteMarkToTextStream(stream, "[");
        }
    }

    void write(JSONWriter<Char>& writer) const
    {
        writer.StartArray();
        for (auto const& [piece, text, head] : pieces) {
            if (piece == Piece::Closing) {
                writer.EndArray();
                continue;
            }
            if (piece == Piece::Opening)
                writer.StartArray();
            if (!text.empty())
                writeString(writer, text);
        }
        writer.EndArray();
    }

    int tokenCount() const { return int(std::ranges::count(pieces, Piece::Token, &Entry::piece)); }

private:
    struct Entry
    {
        Piece piece;
        std::basic_string<Char> text;
        std::string_view head; // as the stream is given it
    };

    void open(std::string_view head) { pieces.push_back({Piece::Opening, {head.begin(), head.end()}, head}); }
    void close() { pieces.push_back({Piece::Closing, {}, {}}); }
    void token(std::initializer_list<std::u16string_view> choices)
    {
        pieces.push_back({Piece::Token, textOf<Char>(choices.begin()[random() % choices.size()]), {}});
    }

    void row(int depth)
    {
        open("RowBox");
        open("");
        operand(depth);
        for (int more = 1 + int(random() % 3); more > 0; --more) {
            token({u"+", u"-", u"=", u"*"});
            operand(depth);
        }
        close();
        close();
    }
    void operand(int depth)
    {
        switch (depth == 0 ? 0 : random() % 8) {
        case 4:
            open("SuperscriptBox");
            token({u"x", u"y"});
            token({u"2", u"3", u"n"});
            return close();
        case 5:
            open("FractionBox");
            row(depth - 1);
            token({u"2", u"12", u"pi"});
            return close();
        case 6:
            open("SqrtBox");
            row(depth - 1);
            return close();
        case 7:
            open("RowBox");
            open("");
            token({u"sin", u"f"});
            token({u"("});
            row(depth - 1);
            token({u")"});
            close();
            return close();
        default:
            return token({u"x", u"y", u"alpha", u"3", u"128"});
        }
    }

    std::vector<Entry> pieces;
    std::mt19937 random{1};
};

template <class Char>
void compareFormulas(const char* what, int lineWidth)
{
    // Every box adds its name and two kinds of brackets to what JSON writes, and lines are measured and cut.
    // JSON needs half the time for 8-bit text, which it copies as it is; we need the same for both.
    const double bound = sizeof(Char) > 1 ? 2.5 : lineWidth > 0 ? 5 : 3;
    const Formulas<Char> formulas(300);
    bench::compare(
        what, bound,
        [&] {
            TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
            SetTextStreamLineWidth(stream, lineWidth);
            formulas.write(stream);
            bench::keep(CloseTextStream(stream)->getSize());
        },
        [&] {
            rapidjson::StringBuffer buffer;
            JSONWriter<Char> writer(buffer);
            formulas.write(writer);
            bench::keep(buffer.GetSize());
        },
        formulas.tokenCount());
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
        ours.emplace_back(text, WriteRealText(values.back(), PrecisionMark::BeyondSixteenDigits, text));
        reference.emplace_back(text, std::to_chars(text, std::end(text), values.back()).ptr);
    }
    bench::compare(
        "number to text, against std::to_chars", 1.3,
        [&] {
            for (const double value : values)
                bench::keep(WriteRealText(value, PrecisionMark::BeyondSixteenDigits, text));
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
                bench::keep(ReadRealText(number, read));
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
    compareParagraphs<char16_t>("text with escapes, lines broken, against RapidJSON", 0);
    compareParagraphs<char16_t>("the same in a string in a string, against RapidJSON", 1);
    compareParagraphs<char>("8-bit text with escapes, against RapidJSON", 0);
    compareParagraphs<char>("the same in a string in a string, against RapidJSON", 1);
    compareFormulas<char16_t>("a token of a formula, lines broken, against RapidJSON", 78);
    compareFormulas<char>("the same from 8-bit text, against RapidJSON", 78);
    compareFormulas<char>("the same in one line, against RapidJSON", -1);
    compareNumbers();
}
