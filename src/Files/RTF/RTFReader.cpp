#include "Files/RTF/RTFReader.h"

#include "Cells/Pictures/PictureContent.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/NData.h"
#include "Foundation/Text/UTF8.h"
#include "Images/ImageFiles.h"
#include "Text/TextCharacters.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>
#include <vector>

namespace {

struct Color
{
    int red = 0, green = 0, blue = 0;
};

struct CharacterFormat
{
    int font = 0, halfPoints = 24, color = 0;
    bool isBold = false, isItalic = false, isUnderlined = false, isStruckThrough = false;
    int shift = 0; // 1 for superscripts, -1 for subscripts

    friend bool operator==(CharacterFormat const&, CharacterFormat const&) = default;
};

enum class Destination
{
    Text,
    Fonts,
    Colors,
    Picture,
    Skipped
};

struct Group
{
    Destination destination = Destination::Text;
    CharacterFormat format;
    int substitutes = 1; // characters behind \u for readers that don't know it
    bool isOptional = false;
};

struct Run
{
    CharacterFormat format;
    std::u16string text;
    ExprRef picture;
};

constexpr struct
{
    std::string_view word;
    Destination destination;
} Destinations[] = {
    {"fonttbl", Destination::Fonts},      {"colortbl", Destination::Colors},
    {"pict", Destination::Picture},       {"shppict", Destination::Text},
    {"nonshppict", Destination::Skipped}, {"stylesheet", Destination::Skipped},
    {"info", Destination::Skipped},       {"header", Destination::Skipped},
    {"headerl", Destination::Skipped},    {"headerr", Destination::Skipped},
    {"headerf", Destination::Skipped},    {"footer", Destination::Skipped},
    {"footerl", Destination::Skipped},    {"footerr", Destination::Skipped},
    {"footerf", Destination::Skipped},    {"footnote", Destination::Skipped},
    {"fldinst", Destination::Skipped},    {"objdata", Destination::Skipped},
    {"listtable", Destination::Skipped},  {"listoverridetable", Destination::Skipped},
    {"bkmkstart", Destination::Skipped},  {"bkmkend", Destination::Skipped},
    {"revtbl", Destination::Skipped},     {"xe", Destination::Skipped},
};

constexpr struct
{
    std::string_view word;
    char16_t character;
} Characters[] = {
    {"par", u'\n'},          {"sect", u'\n'},     {"page", u'\n'},       {"row", u'\n'},
    {"line", LineSeparator}, {"tab", u'\t'},      {"cell", u'\t'},       {"emdash", 0x2014},
    {"endash", 0x2013},      {"emspace", 0x2003}, {"enspace", 0x2002},   {"bullet", 0x2022},
    {"lquote", 0x2018},      {"rquote", 0x2019},  {"ldblquote", 0x201C}, {"rdblquote", 0x201D},
};

// The character sets of fonts that go with the code pages of whole texts.
constexpr struct
{
    int codePage, charset;
} CodePages[] = {{874, 222},  {932, 128},  {936, 134},  {949, 129},  {950, 136},
                 {1250, 238}, {1251, 204}, {1253, 161}, {1254, 162}, {1257, 186}};

int hexDigit(char c)
{
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                  : -1;
}

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

class RTFReader
{
public:
    explicit RTFReader(std::string_view text) : rest(text) {}

    ExprRef read();

private:
    void readControl();
    void readSymbol(char symbol);
    void doWord(std::string_view word, std::optional<int> parameter);
    bool setFormat(std::string_view word, std::optional<int> parameter);
    void setTableEntry(std::string_view word, int parameter);
    void takeCharacter(char16_t character);
    void takeByte(unsigned char byte);
    FontEncoding const& encoding() const;
    void endGroup();
    void endPicture();
    void append(Run run);
    ExprRef expressionOf(Run const& run, CharacterFormat const& usual) const;

    std::string_view rest;
    std::vector<Group> outer;
    Group group;
    int skipped = 0; // substitutes still to come
    std::map<int, std::string> fonts;
    int fontInTable = 0;
    std::vector<Color> colors = {{}};
    std::string pictureDigits, pictureBytes;
    std::map<int, int> charsets; // of fonts
    int charsetOfText = 0;
    std::optional<char> leadByte;
    std::vector<Run> runs;
};

void RTFReader::append(Run run)
{
    if (!runs.empty() && !run.picture && !runs.back().picture && runs.back().format == run.format)
        runs.back().text += run.text;
    else
        runs.push_back(std::move(run));
}

void RTFReader::takeCharacter(char16_t character)
{
    if (skipped > 0) {
        --skipped;
        return;
    }
    switch (group.destination) {
    case Destination::Text:
        return append({group.format, std::u16string(1, character), nullptr});
    case Destination::Fonts:
        if (character != u';')
            fonts[fontInTable] += ToUTF8(std::u16string_view(&character, 1));
        return;
    case Destination::Colors:
        if (character == u';')
            colors.emplace_back();
        return;
    case Destination::Picture:
        if (character < 0x80 && hexDigit(char(character)) >= 0)
            pictureDigits += char(character);
        return;
    case Destination::Skipped:
        return;
    }
}

FontEncoding const& RTFReader::encoding() const
{
    constexpr int ofDocument = 1, ofSymbols = 2;
    const auto known = charsets.find(group.format.font);
    const int charset =
        known == charsets.end() || known->second == ofDocument ? charsetOfText : known->second;
    return FontEncoding::named(charset == ofSymbols ? "WindowsANSI" : CharsetToEncoding(charset));
}

// In some encodings two make a character.
void RTFReader::takeByte(unsigned char byte)
{
    if (skipped > 0) {
        --skipped;
        return;
    }
    FontEncoding const& bytesOfFont = encoding();
    const bool isFirst = !leadByte;
    const std::string bytes = isFirst ? std::string(1, char(byte)) : std::string{*leadByte, char(byte)};
    leadByte.reset();
    char32_t character = 0;
    const int used = bytesOfFont.decode(bytes, character);
    if (isFirst && character == 0 && byte != 0 && bytesOfFont.kind() != CharacterSetKind::SingleByte) {
        leadByte = char(byte);
        return;
    }
    takeCharacter(character ? char16_t(character) : u'\uFFFD');
    if (used < int(bytes.size()))
        takeByte(byte);
}

void RTFReader::readSymbol(char symbol)
{
    if (symbol == '\'' && rest.size() >= 2) {
        const int high = hexDigit(rest[0]), low = hexDigit(rest[1]);
        rest.remove_prefix(2);
        if (high >= 0 && low >= 0)
            takeByte(static_cast<unsigned char>(16 * high + low));
    } else if (symbol == '*') {
        group.isOptional = true;
    } else if (symbol == '~') {
        takeCharacter(0x00A0);
    } else if (symbol == '_') {
        takeCharacter(0x2011);
    } else if (symbol == '\n' || symbol == '\r') {
        takeCharacter(u'\n');
    } else if (symbol == '\\' || symbol == '{' || symbol == '}') {
        takeByte(static_cast<unsigned char>(symbol));
    }
}

// Behind the backslash.
void RTFReader::readControl()
{
    if (rest.empty())
        return;
    if (!isLetter(rest.front())) {
        const char symbol = rest.front();
        rest.remove_prefix(1);
        return readSymbol(symbol);
    }
    const auto end = std::size_t(std::ranges::find_if_not(rest, isLetter) - rest.begin());
    const std::string_view word = rest.substr(0, end);
    rest.remove_prefix(end);
    int value = 0;
    const auto [behind, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
    const bool hasParameter = error == std::errc();
    rest.remove_prefix(std::size_t(behind - rest.data()));
    if (rest.starts_with(' '))
        rest.remove_prefix(1);
    doWord(word, hasParameter ? std::optional(value) : std::nullopt);
}

void RTFReader::doWord(std::string_view word, std::optional<int> parameter)
{
    if (word == "bin") {
        const std::string_view bytes = rest.substr(0, std::size_t(std::max(parameter.value_or(0), 0)));
        if (group.destination == Destination::Picture)
            pictureBytes += bytes;
        rest.remove_prefix(bytes.size());
        return;
    }
    if (group.destination == Destination::Skipped)
        return;
    for (auto const& [name, destination] : Destinations)
        if (word == name) {
            group.destination = destination;
            group.isOptional = false;
            return;
        }
    if (std::exchange(group.isOptional, false)) {
        group.destination = Destination::Skipped;
        return;
    }
    if (word == "uc") {
        group.substitutes = std::clamp(parameter.value_or(1), 0, 100);
    } else if (word == "u") {
        takeCharacter(char16_t(parameter.value_or(0)));
        skipped = group.substitutes;
    } else if (word == "ansicpg") {
        auto const page =
            std::ranges::find(CodePages, parameter.value_or(0), [](auto row) { return row.codePage; });
        charsetOfText = page == std::end(CodePages) ? 0 : page->charset;
    } else if (group.destination != Destination::Text) {
        setTableEntry(word, parameter.value_or(0));
    } else if (!setFormat(word, parameter)) {
        for (auto const& [name, character] : Characters)
            if (word == name)
                takeCharacter(character);
    }
}

void RTFReader::setTableEntry(std::string_view word, int parameter)
{
    if (word == "f")
        fontInTable = parameter;
    else if (word == "fcharset")
        charsets[fontInTable] = parameter;
    else if (word == "red")
        colors.back().red = parameter;
    else if (word == "green")
        colors.back().green = parameter;
    else if (word == "blue")
        colors.back().blue = parameter;
}

bool RTFReader::setFormat(std::string_view word, std::optional<int> parameter)
{
    constexpr struct
    {
        std::string_view word;
        bool CharacterFormat::*flag;
    } flags[] = {{"b", &CharacterFormat::isBold},
                 {"i", &CharacterFormat::isItalic},
                 {"ul", &CharacterFormat::isUnderlined},
                 {"strike", &CharacterFormat::isStruckThrough}};
    constexpr struct
    {
        std::string_view word;
        int CharacterFormat::*field;
    } numbers[] = {
        {"f", &CharacterFormat::font}, {"fs", &CharacterFormat::halfPoints}, {"cf", &CharacterFormat::color}};
    CharacterFormat& format = group.format;
    for (auto const& [name, flag] : flags)
        if (word == name)
            return format.*flag = parameter != 0, true;
    for (auto const& [name, field] : numbers)
        if (word == name)
            return format.*field = parameter.value_or(0), true;
    if (word == "plain")
        format = {};
    else if (word == "ulnone")
        format.isUnderlined = false;
    else if (word == "super" || word == "up")
        format.shift = parameter != 0;
    else if (word == "sub" || word == "dn")
        format.shift = -(parameter != 0);
    else if (word == "nosupersub")
        format.shift = 0;
    else
        return false;
    return true;
}

void RTFReader::endPicture()
{
    std::string bytes = std::exchange(pictureBytes, {});
    for (std::size_t i = 0; i + 1 < pictureDigits.size(); i += 2)
        bytes += char(16 * hexDigit(pictureDigits[i]) + hexDigit(pictureDigits[i + 1]));
    pictureDigits.clear();
    const NData data(bytes);
    for (const FileFormat format : {FileFormat::PNG, FileFormat::JPEG})
        if (ExprRef picture = PictureCellExpression(ImportBitmapFromData(&data, format)))
            return append({group.format, {}, std::move(picture)});
}

void RTFReader::endGroup()
{
    const bool endsPicture = group.destination == Destination::Picture &&
                             (outer.empty() || outer.back().destination != Destination::Picture);
    if (endsPicture)
        endPicture();
    if (outer.empty())
        return;
    group = outer.back();
    outer.pop_back();
}

// The first run tells what the text usually looks like.
ExprRef RTFReader::expressionOf(Run const& run, CharacterFormat const& usual) const
{
    if (run.picture)
        return run.picture;
    std::vector<ExprRef> parts = {MakeStringExprFromUnicode(run.text)};
    const auto add = [&](char const* option, ExprRef value) {
        parts.push_back(MakeRuleExpr(MakeSymbolExpr(option), std::move(value)));
    };
    CharacterFormat const& format = run.format;
    const auto font = fonts.find(format.font);
    if (format.font != usual.font && font != fonts.end() && !font->second.empty())
        add("FontFamily", MakeStringExpr(font->second));
    if (format.halfPoints != usual.halfPoints && format.halfPoints > 0)
        add("FontSize", MakeCoordinateExpr(format.halfPoints / 2.0, true));
    if (format.color != usual.color && format.color >= 0 && format.color < int(colors.size())) {
        Color const& color = colors[std::size_t(format.color)];
        add("FontColor", MakeRGBColorExpr(color.red / 255.0, color.green / 255.0, color.blue / 255.0));
    }
    if (format.isBold)
        add("FontWeight", MakeStringExpr("Bold"));
    if (format.isItalic)
        add("FontSlant", MakeStringExpr("Italic"));
    std::vector<ExprRef> variations;
    const auto vary = [&](char const* name, ExprRef value) {
        variations.push_back(MakeRuleExpr(MakeStringExpr(name), std::move(value)));
    };
    if (format.isUnderlined)
        vary("Underline", MakeSymbolExpr("True"));
    if (format.isStruckThrough)
        vary("StrikeThrough", MakeSymbolExpr("True"));
    if (format.shift)
        vary("CompatibilityType", MakeStringExpr(format.shift > 0 ? "Superscript" : "Subscript"));
    if (!variations.empty())
        add("FontVariations", MakeListExpr(std::span(variations)));
    return parts.size() == 1 ? parts.front() : MakeFunctionExpr(MakeSymbolExpr("StyleBox"), std::span(parts));
}

ExprRef RTFReader::read()
{
    if (!rest.starts_with("{\\rtf"))
        return nullptr;
    while (!rest.empty()) {
        const char next = rest.front();
        rest.remove_prefix(1);
        if (next == '{')
            outer.push_back(group);
        else if (next == '}')
            endGroup();
        else if (next == '\\')
            readControl();
        else if (next != '\n' && next != '\r' && next != '\0')
            takeByte(static_cast<unsigned char>(next));
    }
    // Programs end a text with a paragraph's end, also where only a word was copied.
    if (!runs.empty() && runs.back().text.ends_with(u'\n'))
        runs.back().text.pop_back();
    std::erase_if(runs, [](Run const& run) { return run.text.empty() && !run.picture; });
    if (runs.empty())
        return nullptr;
    std::vector<ExprRef> parts;
    for (Run const& run : runs)
        parts.push_back(expressionOf(run, runs.front().format));
    return MakeFunctionExpr("TextData", MakeListExpr(std::span(parts)));
}

}

ExprRef ReadRTF(std::string_view text)
{
    return RTFReader(text).read();
}
