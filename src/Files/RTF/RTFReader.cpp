#include "Files/RTF/RTFReader.h"

#include "Cells/Pictures/PictureContent.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/LegibleText.h"
#include "Drawing/Pictures/PictureFormats.h"
#include "Expressions/MakeExpr.h"
#include "Files/RTF/RTFWords.h"
#include "Files/WebFiles.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Images/ImageFiles.h"
#include "Layout/Grids/GridSpans.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Options/Styles/StyleSheet.h"
#include "Resources/FileFormats.h"
#include "Text/Spelling/Languages.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdlib>
#include <iomanip>
#include <map>
#include <optional>
#include <ranges>
#include <sstream>
#include <utility>

namespace {

using rtf::Act;
using rtf::Destination;

constexpr char const* Alignments[] = {"Left", "Center", "Right"};
constexpr int HalfPointsOfText = 24, MostHalfPoints = 3276, LevelsOfHeadings = 9;

struct CharacterFormat
{
    int font = -1; // that of the document
    int halfPoints = HalfPointsOfText, color = 0, background = 0;
    std::uint16_t marks = 0;
    std::int8_t shift = 0;     // 1 for superscripts, -1 for subscripts
    std::int8_t heading = 0;   // 1 in those of sections, 2 in those below; none in other paragraphs
    std::int8_t alignment = 0; // of the paragraph, as in its words
    bool isInTable = false;    // the paragraph
    int row = 0;               // of a row's end: the number of its shape
    int link = 0;              // 0 for none, else the number of an address
    int cellStyle = 0;         // of the paragraph: the number of one of this program's own
    enum Part : std::uint8_t
    {
        Words,
        Label, // beside a cell
        Form   // of code or a formula
    } part = Words;

    friend bool operator==(CharacterFormat const&, CharacterFormat const&) = default;
};

struct Group
{
    Destination destination = Destination::Text;
    CharacterFormat format;
    int substitutes = 1; // characters behind \u for readers that don't know it
    int language = 0;    // as rich text numbers them
    bool isOptional = false, isNote = false, isField = false;
    std::u16string_view closing = {}; // what stands behind a part of a formula
};

struct Run
{
    CharacterFormat format;
    std::u16string text;
    ExprRef picture;
};

void add(std::vector<Run>& runs, Run run)
{
    if (!runs.empty() && !run.picture && !runs.back().picture && runs.back().format == run.format)
        runs.back().text += run.text;
    else
        runs.push_back(std::move(run));
}

// Words that go into a text have no style of their own.
void addPlain(std::vector<Run>& runs, Run run)
{
    run.format.cellStyle = 0;
    run.format.part = CharacterFormat::Words;
    add(runs, std::move(run));
}

// The cells of a row have an alignment each, and words that go into a text have that of the text.
void addUnaligned(std::vector<Run>& runs, Run run)
{
    run.format.alignment = 0;
    addPlain(runs, std::move(run));
}

// With the line end behind each.
std::vector<std::vector<Run>> paragraphsOf(std::span<Run const> runs)
{
    std::vector<std::vector<Run>> paragraphs(1);
    for (Run const& run : runs) {
        std::u16string_view text = run.text;
        for (std::size_t end; (end = text.find(u'\n')) != text.npos; text.remove_prefix(end + 1)) {
            add(paragraphs.back(), {run.format, std::u16string(text.substr(0, end + 1)), nullptr});
            paragraphs.emplace_back();
        }
        if (!text.empty() || run.picture)
            add(paragraphs.back(), {run.format, std::u16string(text), run.picture});
    }
    return paragraphs;
}

void removeLineEnd(std::vector<Run>& runs)
{
    if (!runs.empty() && runs.back().text.ends_with(u'\n'))
        runs.back().text.pop_back();
    if (!runs.empty() && runs.back().text.empty() && !runs.back().picture)
        runs.pop_back();
}

// Where a cell of a row ends, and what covers it.
struct CellShape
{
    int edge = 0; // in twentieths of a point
    std::uint8_t cover = 0;

    friend bool operator==(CellShape const&, CellShape const&) = default;
};
using RowShape = std::vector<CellShape>;

struct Table
{
    struct Item
    {
        ExprRef content;
        int alignment = 0;
        std::size_t length = 0; // of its text
        bool isEmpty = false;
        int columns = 1;
        std::uint8_t cover = 0;
    };
    struct Column
    {
        int alignment = 0;       // in the last row, since in the first all may stand in the middle
        std::size_t longest = 0; // text

        double width() const { return double(longest) / 2 + 1; }
    };

    std::vector<std::vector<Item>> rows = std::vector<std::vector<Item>>(1);
    std::vector<std::span<CellShape const>> shapes; // of the rows that have ended

    std::vector<Column> columns() const
    {
        std::vector<Column> columns;
        for (std::vector<Item> const& row : rows) {
            std::size_t number = 0;
            for (Item const& item : row) {
                columns.resize(std::max(columns.size(), number + std::size_t(item.columns)));
                if (item.columns == 1 && !item.cover) {
                    columns[number].alignment = item.alignment;
                    columns[number].longest = std::max(columns[number].longest, item.length);
                }
                number += std::size_t(item.columns);
            }
        }
        return columns;
    }

    // Rows say where their cells end, and a cell may be as wide as several of another row. False for a table
    // that grows too large by that.
    bool alignRows()
    {
        struct Edge
        {
            int place;
            std::size_t row, item;

            auto operator<=>(Edge const&) const = default;
        };
        std::vector<Edge> edges;
        for (std::size_t row = 0; row < rows.size(); ++row) {
            if (shapes[row].size() != rows[row].size())
                return true;
            for (std::size_t item = 0; item < rows[row].size(); ++item)
                edges.push_back({shapes[row][item].edge, row, item});
        }
        std::ranges::sort(edges);
        // Edges one below the other are rarely exactly so.
        constexpr int nearby = 60;
        std::vector<int> columnsBefore(rows.size(), 0);
        int columns = 0, first = 0;
        for (Edge const& edge : edges) {
            if (columns == 0 || edge.place > first + nearby || columnsBefore[edge.row] == columns) {
                ++columns;
                first = edge.place;
            }
            Item& item = rows[edge.row][edge.item];
            const int around = (edge.row > 0 ? rtf::FromAbove : 0) | (edge.item > 0 ? rtf::FromLeft : 0);
            if (item.isEmpty)
                item.cover = std::uint8_t(shapes[edge.row][edge.item].cover & around);
            item.columns = columns - std::exchange(columnsBefore[edge.row], columns);
        }
        constexpr std::size_t mostPlaces = 4000;
        return std::size_t(columns) * rows.size() <= mostPlaces;
    }

    // In a table that is too wide for a page, long texts share the room that the others leave. None in
    // others.
    static std::vector<ExprRef> widths(std::span<Column const> columns)
    {
        constexpr double page = 34; // in widths of an m
        const double share = page / double(columns.size());
        double room = page, wanted = 0;
        int longTexts = 0;
        for (Column const& column : columns) {
            wanted += column.width();
            longTexts += column.width() > share;
            room -= column.width() > share ? 0 : column.width();
        }
        std::vector<ExprRef> widths;
        for (Column const& column : columns)
            if (wanted > page)
                widths.push_back(column.width() > share ? MakeIntegerExpr(int(room / longTexts))
                                                        : MakeSymbolExpr("Automatic"));
        return widths;
    }
};

struct FontEntry
{
    std::string name;
    char const* encoding = nullptr; // null for that of the document
    bool hasSigns = false;
};

// Word processors format these apart from European letters.
bool isOtherWriting(char16_t c)
{
    return (c >= 0x0590 && c < 0x0900) || (c >= 0x2E80 && c < 0xFB00) || (c >= 0xFB1D && c < 0xFE00) ||
           (c >= 0xFE70 && c < 0xFEFF);
}

struct ColorEntry
{
    int red = 0, green = 0, blue = 0;

    friend bool operator==(ColorEntry const&, ColorEntry const&) = default;
    ExprRef expression() const
    {
        const auto share = [](int part) { return part / 255.0; };
        return MakeRGBColorExpr(share(red), share(green), share(blue));
    }
    // Another one where nobody could read it.
    ColorEntry onGround(ColorEntry const& ground) const
    {
        const RGBColor own = exact(), behind = ground.exact();
        if (IsSeenOn(own, behind))
            return *this;
        const RGBColor seen = LegibleColor(own, behind);
        return {seen.red >> 8, seen.green >> 8, seen.blue >> 8};
    }

private:
    RGBColor exact() const
    {
        const auto part = [](int value) { return std::uint16_t(value * 0x101); };
        return {part(red), part(green), part(blue)};
    }
};

struct StyledWord
{
    rtf::Word const* word;
    std::optional<int> parameter;
};

struct PictureFacts
{
    FileFormat format = FileFormat::Text; // none that is known
    double width = 0, height = 0;         // in points; 0 for its own
    double scaleX = 1, scaleY = 1;
    std::string bytes;
    std::optional<int> digit; // the first of two
};

int hexDigit(char c)
{
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                  : -1;
}

// The second alignment is that of its style.
ExprRef cellWith(ExprRef text, ExprRef style, int alignment, int usual)
{
    if (alignment == usual)
        return MakeFunctionExpr("Cell", std::move(text), std::move(style));
    return MakeFunctionExpr(
        "Cell", std::move(text), std::move(style),
        MakeRuleExpr(MakeSymbolExpr("TextAlignment"), MakeSymbolExpr(Alignments[alignment])));
}

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// What ends a stretch of plain text.
constexpr std::array<bool, 256> Marks = [] {
    std::array<bool, 256> marks{};
    for (const char c : {'\\', '{', '}', '\n', '\r', '\0'})
        marks[std::uint8_t(c)] = true;
    return marks;
}();

class RTFReader
{
public:
    explicit RTFReader(std::string_view text) : rest(text) {}

    // The language is that of most characters, empty for one that nobody knows.
    bool read(std::string* language);
    // False where no lines are the rows of a table.
    bool readTabbed(std::u16string_view text);
    // One expression for all, or one for each cell.
    ExprRef text() const;
    std::vector<ExprRef> cells() const;

private:
    bool holdsWords() const
    {
        constexpr Destination texts[] = {Destination::Text, Destination::Fonts, Destination::Styles,
                                         Destination::Instruction, Destination::ObjectClass};
        return std::ranges::find(texts, group.destination) != std::end(texts);
    }
    void takeBytes();
    void readControl();
    void readSymbol(char symbol);
    void doWord(rtf::Word const& word, std::optional<int> parameter);
    void doTextWord(rtf::Word const& word, std::optional<int> parameter);
    void beginGroup();
    void endGroup();

    void flush();
    void takeCharacter(char16_t character);
    void takeDigits();
    void append(Run run);
    void appendWords(std::u16string text, std::uint16_t marks = 0, std::int8_t shift = 0);
    void appendBytes(std::string_view bytes);
    char16_t signOf(std::uint8_t code) const;
    void endNote();
    void endField();
    int linkOfField();
    int numberOfShape();
    void placeNotes();
    void endPicture();
    void endStyle();
    void noteOwnStyle();

    char const* encoding(int font) const;
    int fontOf(CharacterFormat const& format) const { return format.font < 0 ? usualFont : format.font; }
    void findUsualFormat();
    void makeTables();
    bool complete();
    std::optional<Table> readTable(std::span<Run const> part) const;
    ExprRef cellOf(Table const& table) const;
    ExprRef itemOf(std::vector<Run> words) const;
    ExprRef textOf(std::span<Run const> part) const { return textOf(part, usualLook()); }
    // What the format around it says is not said again.
    ExprRef textOf(std::span<Run const> part, CharacterFormat const& around) const;
    ExprRef expressionOf(Run const& run, CharacterFormat const& around) const;
    CharacterFormat usualLook() const { return {.font = usual.font, .halfPoints = usual.halfPoints}; }
    ExprRef marksOf(CharacterFormat const& format) const;
    void addCells(std::vector<Run> const& part, std::vector<ExprRef>& cells) const;
    bool hasOwnStyle(std::span<Run const> paragraph) const;
    ExprRef ownCellOf(std::vector<Run> paragraph) const;
    ExprRef headingOf(std::vector<Run> paragraph) const;
    ExprRef textCellOf(std::span<Run const> part) const;

    std::string_view rest;
    std::vector<Group> outer;
    Group group;
    std::string pending; // bytes of the text that are no characters yet
    int skipped = 0;     // substitutes still to come

    std::map<int, FontEntry> fonts;
    int fontInTable = 0, usualFont = 0;
    char const* usualEncoding = "WindowsANSI";
    std::vector<ColorEntry> colors = {{}};
    std::map<int, std::vector<StyledWord>> styles;
    int styleInTable = 0;
    std::vector<StyledWord> wordsOfStyle;
    std::u16string nameOfStyle;
    struct OwnStyle
    {
        std::string name; // of cells
        CharacterFormat look;
        CharacterFormat::Part part = CharacterFormat::Words;
    };
    std::map<int, OwnStyle> ownStyles;
    PictureFacts picture;
    std::string objectClass, instruction; // of the last object, and of the last field
    std::size_t written = 0, writtenBeforeField = 0;
    std::map<int, std::size_t> writtenInLanguages;
    std::vector<Run> runs, notes;       // notes wait for the end of their paragraph
    std::vector<std::string> addresses; // of links
    int lastNote = 0;
    CharacterFormat usual;  // of most characters
    RowShape shape;         // of the rows to come
    std::uint8_t cover = 0; // of its next cell
    std::vector<RowShape> shapes;
};

void RTFReader::append(Run run)
{
    std::uint16_t& marks = run.format.marks;
    if (marks & rtf::Hidden)
        return;
    if (std::ranges::any_of(run.text, isOtherWriting))
        marks |= std::uint16_t((marks & rtf::OtherBold ? rtf::Bold : 0) |
                               (marks & rtf::OtherItalic ? rtf::Italic : 0));
    marks &= std::uint16_t(~(rtf::OtherBold | rtf::OtherItalic));
    written += run.text.size() + bool(run.picture);
    writtenInLanguages[group.language] += run.text.size();
    add(group.isNote ? notes : runs, std::move(run));
}

// Of the reader's own, in the format around.
void RTFReader::appendWords(std::u16string text, std::uint16_t marks, std::int8_t shift)
{
    CharacterFormat format = group.format;
    format.marks |= marks;
    format.shift = shift ? shift : format.shift;
    append({format, std::move(text), nullptr});
}

char16_t RTFReader::signOf(std::uint8_t code) const
{
    const auto font = fonts.find(fontOf(group.format));
    return font != fonts.end() && font->second.hasSigns ? rtf::SignOfFont(font->second.name, code) : u'\0';
}

// Signs are characters of their own, which every font may have.
void RTFReader::appendBytes(std::string_view bytes)
{
    while (!bytes.empty()) {
        const auto isSign = [this](char byte) { return signOf(std::uint8_t(byte)) != 0; };
        const auto end = std::size_t(std::ranges::find_if(bytes, isSign) - bytes.begin());
        if (end > 0)
            append({group.format,
                    FontEncoding::named(encoding(group.format.font)).decodeText(bytes.substr(0, end)),
                    nullptr});
        if (end < bytes.size()) {
            CharacterFormat format = group.format;
            format.font = -1;
            append({format, std::u16string(1, signOf(std::uint8_t(bytes[end]))), nullptr});
        }
        bytes.remove_prefix(std::min(end + 1, bytes.size()));
    }
}

void RTFReader::endNote()
{
    while (!notes.empty() && !notes.back().picture && notes.back().text.ends_with(u'\n'))
        notes.back().text.pop_back();
    if (!notes.empty())
        appendWords(u"\n");
}

void RTFReader::placeNotes()
{
    for (Run& note : std::exchange(notes, {})) {
        note.format.isInTable = group.format.isInTable;
        append(std::move(note));
    }
}

// The number of the web address that the instruction holds.
int RTFReader::linkOfField()
{
    std::istringstream words(instruction);
    std::string name, address;
    words >> name >> std::quoted(address);
    if (name != "HYPERLINK" || !IsURL(address))
        return 0;
    addresses.push_back(std::move(address));
    return int(addresses.size());
}

// A sign may stand in the instruction alone, and a formula of old programs.
void RTFReader::endField()
{
    const std::string field = std::exchange(instruction, {});
    if (field.empty() || written > writtenBeforeField)
        return;
    std::istringstream words(field);
    std::string name, code, option, font;
    words >> name >> code;
    while (words >> option && option != "\\f")
        ;
    words >> std::quoted(font);
    if (name == "EQ")
        appendWords(FromUTF8(field));
    if (name != "SYMBOL")
        return;
    const int number = int(std::strtol(code.c_str(), nullptr, 0));
    const char16_t sign = number > 0 && number < 256 ? rtf::SignOfFont(font, std::uint8_t(number)) : u'\0';
    appendWords(std::u16string(1, sign ? sign : char16_t(number)));
}

char const* RTFReader::encoding(int font) const
{
    const auto known = fonts.find(font < 0 ? usualFont : font);
    return known == fonts.end() || !known->second.encoding ? usualEncoding : known->second.encoding;
}

// In some encodings two bytes make a character, so they are read together.
void RTFReader::flush()
{
    if (pending.empty())
        return;
    if (group.destination == Destination::Text) {
        appendBytes(pending);
    } else if (group.destination == Destination::Instruction) {
        instruction += pending;
    } else if (group.destination == Destination::ObjectClass) {
        objectClass += pending;
    } else if (group.destination == Destination::Fonts) {
        std::erase(pending, ';');
        fonts[fontInTable].name += ToUTF8(FontEncoding::named(encoding(fontInTable)).decodeText(pending));
    } else if (group.destination == Destination::Styles) {
        nameOfStyle += FontEncoding::named(usualEncoding).decodeText(pending);
    } else if (group.destination == Destination::Colors) {
        colors.resize(colors.size() + std::size_t(std::ranges::count(pending, ';')));
    } else if (group.destination == Destination::Picture) {
        takeDigits();
    }
    pending.clear();
}

void RTFReader::takeDigits()
{
    for (const char c : pending) {
        const int digit = hexDigit(c);
        if (digit < 0)
            continue;
        if (picture.digit)
            picture.bytes += char(16 * *std::exchange(picture.digit, std::nullopt) + digit);
        else
            picture.digit = digit;
    }
}

void RTFReader::takeCharacter(char16_t character)
{
    if (skipped > 0) {
        --skipped;
        return;
    }
    flush();
    if (group.destination == Destination::Styles)
        nameOfStyle += character;
    if (group.destination != Destination::Text)
        return;
    constexpr char16_t firstSign = 0xF000;
    if (character > firstSign && character < firstSign + 256 && signOf(std::uint8_t(character & 255)))
        return appendBytes(std::string(1, char(character & 255)));
    append({group.format, std::u16string(1, character), nullptr});
    if (character == u'\n' && !group.isNote)
        placeNotes();
}

void RTFReader::takeBytes()
{
    const auto end = std::ranges::find_if(rest, [](char c) { return Marks[std::uint8_t(c)]; });
    auto length = std::size_t(end - rest.begin());
    std::string_view bytes = rest.substr(0, length);
    rest.remove_prefix(length);
    const std::size_t substitutes = std::min(std::size_t(skipped), bytes.size());
    skipped -= int(substitutes);
    bytes.remove_prefix(substitutes);
    if (holdsWords() || group.destination == Destination::Colors || group.destination == Destination::Picture)
        pending += bytes;
}

void RTFReader::readSymbol(char symbol)
{
    const auto takeByte = [this](char byte) {
        if (skipped > 0)
            --skipped;
        else if (holdsWords())
            pending += byte;
    };
    if (symbol == '\'' && rest.size() >= 2) {
        const int high = hexDigit(rest[0]), low = hexDigit(rest[1]);
        rest.remove_prefix(2);
        if (high >= 0 && low >= 0)
            takeByte(char(16 * high + low));
    } else if (symbol == '*') {
        group.isOptional = true;
    } else if (symbol == '~') {
        takeCharacter(0x00A0);
    } else if (symbol == '_') {
        takeCharacter(0x2011);
    } else if (symbol == '\n' || symbol == '\r') {
        takeCharacter(u'\n');
    } else if (symbol == '\\' || symbol == '{' || symbol == '}') {
        takeByte(symbol);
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
    rtf::Word const* const word = rtf::FindWord(rest.substr(0, end));
    rest.remove_prefix(end);
    std::optional<int> parameter;
    if (!rest.empty() && (rest.front() == '-' || (rest.front() >= '0' && rest.front() <= '9'))) {
        int value = 0;
        const auto [behind, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
        if (error == std::errc())
            parameter = value;
        rest.remove_prefix(std::size_t(behind - rest.data()));
    }
    if (rest.starts_with(' '))
        rest.remove_prefix(1);
    if (word && word->act == Act::Bytes) {
        const std::string_view bytes = rest.substr(0, std::size_t(std::max(parameter.value_or(0), 0)));
        if (group.destination == Destination::Picture)
            picture.bytes += bytes;
        rest.remove_prefix(bytes.size());
        return;
    }
    const bool isOptional = std::exchange(group.isOptional, false);
    if (group.destination == Destination::Skipped)
        return;
    flush();
    if (word)
        doWord(*word, parameter);
    else if (isOptional)
        group.destination = Destination::Skipped;
}

void RTFReader::doWord(rtf::Word const& word, std::optional<int> parameter)
{
    const int value = parameter.value_or(0);
    switch (word.act) {
    case Act::Destination:
        group.destination = Destination(word.value);
        if (group.destination == Destination::Text && !outer.empty() && outer.back().isField)
            group.format.link = linkOfField();
        if (group.destination == Destination::Picture)
            picture = {};
        if (group.destination == Destination::ObjectClass)
            objectClass.clear();
        if (group.destination == Destination::Field) {
            group.destination = Destination::Text;
            group.isField = true;
            writtenBeforeField = written;
        }
        if (group.destination == Destination::Note) {
            group.destination = Destination::Text;
            group.isNote = true;
        }
        break;
    case Act::SubstituteCount:
        group.substitutes = std::clamp(parameter.value_or(1), 0, 100);
        break;
    case Act::Unicode:
        takeCharacter(char16_t(value));
        skipped = group.substitutes;
        break;
    case Act::DefaultFont:
        usualFont = value;
        break;
    case Act::CodePage:
        if (char const* const known = rtf::EncodingOfCodePage(word.value ? word.value : value))
            usualEncoding = known;
        break;
    case Act::Charset: {
        constexpr int ofDocument = 1, ofSymbols = 2;
        fonts[fontInTable].encoding = value == ofDocument  ? nullptr
                                      : value == ofSymbols ? "WindowsANSI"
                                                           : CharsetToEncoding(value);
        fonts[fontInTable].hasSigns = value == ofSymbols;
        break;
    }
    case Act::Red:
        colors.back().red = std::clamp(value, 0, 255);
        break;
    case Act::Green:
        colors.back().green = std::clamp(value, 0, 255);
        break;
    case Act::Blue:
        colors.back().blue = std::clamp(value, 0, 255);
        break;
    case Act::PictureFormat:
        picture.format = FileFormat(word.value);
        break;
    case Act::PictureWidth:
        picture.width = value / 20.0;
        break;
    case Act::PictureHeight:
        picture.height = value / 20.0;
        break;
    case Act::PictureScaleX:
        picture.scaleX = value / 100.0;
        break;
    case Act::PictureScaleY:
        picture.scaleY = value / 100.0;
        break;
    default:
        if (group.destination == Destination::Fonts && word.act == Act::Font)
            fontInTable = value;
        else if (group.destination == Destination::Styles && word.act == Act::Style)
            styleInTable = value;
        else if (group.destination == Destination::Styles)
            wordsOfStyle.push_back({&word, parameter});
        else if (group.destination == Destination::Text)
            doTextWord(word, parameter);
    }
}

void RTFReader::doTextWord(rtf::Word const& word, std::optional<int> parameter)
{
    CharacterFormat& format = group.format;
    const int value = parameter.value_or(0);
    switch (word.act) {
    case Act::Character:
        format.row = word.value == rtf::RowEnd ? numberOfShape() : 0;
        takeCharacter(char16_t(word.value));
        format.row = 0;
        break;
    case Act::NoteNumber:
        lastNote += !group.isNote;
        appendWords(FromUTF8(std::to_string(lastNote)), 0, 1);
        break;
    case Act::Formula: {
        const auto [before, behind] = rtf::SignsOfPart(word.value);
        appendWords(std::u16string(before));
        group.closing = behind;
        break;
    }
    case Act::Mark:
        format.marks = std::uint16_t(parameter == 0 ? format.marks & ~word.value : format.marks | word.value);
        break;
    case Act::NoMark:
        format.marks = std::uint16_t(format.marks & ~word.value);
        break;
    case Act::Font:
        format.font = value;
        break;
    case Act::Size:
        if (const int size = parameter.value_or(HalfPointsOfText); size >= 1 && size <= MostHalfPoints)
            format.halfPoints = size;
        break;
    case Act::Color:
        format.color = value;
        break;
    case Act::Background:
        format.background = value;
        break;
    case Act::Shift:
        format.shift = std::int8_t(parameter == 0 ? 0 : word.value);
        break;
    case Act::Plain:
        format = {.heading = format.heading,
                  .alignment = format.alignment,
                  .isInTable = format.isInTable,
                  .link = format.link,
                  .cellStyle = format.cellStyle};
        break;
    case Act::Heading:
        format.heading = std::int8_t(value >= 0 && value < LevelsOfHeadings ? value + 1 : 0);
        break;
    case Act::Alignment:
        format.alignment = std::int8_t(word.value);
        break;
    case Act::Paragraph:
        format.heading = format.alignment = 0;
        format.isInTable = false;
        format.cellStyle = 0;
        break;
    case Act::InTable:
        format.isInTable = true;
        break;
    case Act::Row:
        shape.clear();
        cover = 0;
        break;
    case Act::Covered:
        cover |= std::uint8_t(word.value);
        break;
    case Act::CellEdge: {
        constexpr std::size_t mostCells = 64;
        constexpr int farthest = 1'000'000;
        if (shape.size() <= mostCells)
            shape.push_back({std::clamp(value, -farthest, farthest), std::exchange(cover, std::uint8_t(0))});
        break;
    }
    case Act::Language:
        group.language = value;
        break;
    case Act::Style:
        if (const auto style = styles.find(value); style != styles.end())
            for (StyledWord const& each : style->second)
                doTextWord(*each.word, each.parameter);
        if (const auto own = ownStyles.find(value); own != ownStyles.end()) {
            format.cellStyle = own->second.name.empty() ? format.cellStyle : value;
            format.part = own->second.part;
        }
        break;
    default:
        break;
    }
}

// Most rows of a table have the same.
int RTFReader::numberOfShape()
{
    if (shapes.empty() || shapes.back() != shape)
        shapes.push_back(shape);
    return int(shapes.size());
}

void RTFReader::beginGroup()
{
    flush();
    skipped = 0;
    outer.push_back(group);
    group.isOptional = false;
    group.isField = false;
    group.closing = {};
    if (group.destination == Destination::Picture)
        group.destination = Destination::Skipped; // what is said about it
    if (group.destination == Destination::Styles) {
        wordsOfStyle.clear();
        nameOfStyle.clear();
        styleInTable = 0;
    }
}

void RTFReader::endGroup()
{
    flush();
    skipped = 0;
    const Destination inside = group.destination,
                      around = outer.empty() ? Destination::Text : outer.back().destination;
    if (!group.closing.empty())
        appendWords(std::u16string(group.closing));
    if (group.isField)
        endField();
    if (group.isNote && !outer.empty() && !outer.back().isNote)
        endNote();
    if (inside == Destination::Picture)
        endPicture();
    if (inside == Destination::Styles && around == Destination::Styles)
        endStyle();
    if (outer.empty())
        return;
    group = outer.back();
    outer.pop_back();
}

// Rich text is to be read: its writer makes no inputs of what it holds.
bool isOfInputs(char const* cellStyle)
{
    CellStyle const* const style = BuiltInStyleSheet().namedValues(cellStyle, nullptr);
    return style && GetCellStyleBool(style, StyleOption::Evaluatable);
}

// What a style is based on stands before it.
void RTFReader::endStyle()
{
    constexpr std::size_t mostWords = 64;
    std::vector<StyledWord> words;
    for (StyledWord const& each : wordsOfStyle)
        if (each.word->act == Act::BasedOn)
            if (const auto base = styles.find(each.parameter.value_or(0)); base != styles.end())
                words = base->second;
    for (StyledWord const& each : wordsOfStyle)
        if (each.word->act != Act::BasedOn && each.word->act != Act::Character && words.size() < mostWords)
            words.push_back(each);
    styles[styleInTable] = std::move(words);
    noteOwnStyle();
}

void RTFReader::noteOwnStyle()
{
    const std::string name = ToUTF8(nameOfStyle.substr(0, nameOfStyle.find(u';')));
    if (name.starts_with(rtf::LabelStyleMark)) {
        ownStyles[styleInTable].part = CharacterFormat::Label;
    } else if (name.starts_with(rtf::FormStyleMark)) {
        ownStyles[styleInTable].part = CharacterFormat::Form;
    } else if (name.starts_with(rtf::CellStyleMark) && name.size() > rtf::CellStyleMark.size() &&
               !isOfInputs(name.c_str() + rtf::CellStyleMark.size())) {
        const CharacterFormat around = std::exchange(group.format, {});
        doTextWord({{}, Act::Style}, styleInTable);
        const CharacterFormat look = std::exchange(group.format, around);
        ownStyles[styleInTable] = {name.substr(rtf::CellStyleMark.size()), look};
    }
}

void RTFReader::endPicture()
{
    ExprRef cell;
    if (picture.format == FileFormat::PNG || picture.format == FileFormat::JPEG) {
        cell = PictureCellExpression(picture.bytes);
    } else if (PictureFormat const* const format = FindPictureFormat(picture.format);
               OpenPicture(format, picture.bytes)) {
        cell = MakeFunctionExpr("Cell", PictureDataExpression(format->dataName, picture.bytes),
                                MakeStringExpr("Graphics"));
    }
    // What nothing here can draw leaves its name.
    if (!cell) {
        const bool isKnown = picture.format != FileFormat::Text;
        const std::string format(isKnown ? RowOfFormat(picture.format).title : "?");
        appendWords(FromUTF8("[" + (objectClass.empty() ? format : objectClass) + "]"));
    }
    objectClass.clear();
    const double width = picture.width * picture.scaleX, height = picture.height * picture.scaleY;
    constexpr double largest = 16374;
    const auto isSize = [](double length) { return length >= 1 && length <= largest; };
    if (cell && isSize(width) && isSize(height))
        cell = MakeFunctionExpr(
            "Cell", cell->part(1), MakeStringExpr("Graphics"),
            MakeRuleExpr(MakeSymbolExpr("ImageSize"), MakeListExpr({int(width + 0.5), int(height + 0.5)})));
    picture = {};
    if (cell)
        append({group.format, {}, std::move(cell)});
}

void RTFReader::findUsualFormat()
{
    std::map<std::pair<int, int>, std::size_t> lengths;
    std::size_t longest = 0;
    for (Run const& run : runs) {
        std::size_t& length = lengths[{fontOf(run.format), run.format.halfPoints}];
        length += run.text.size();
        if (length > longest) {
            longest = length;
            usual = run.format;
        }
    }
}

ExprRef RTFReader::marksOf(CharacterFormat const& format) const
{
    constexpr std::pair<int, char const*> names[] = {{rtf::Underline, "Underline"},
                                                     {rtf::StrikeThrough, "StrikeThrough"},
                                                     {rtf::Outline, "Outline"},
                                                     {rtf::Shadow, "Shadow"}};
    std::vector<ExprRef> variations;
    for (auto const& [mark, name] : names)
        if (format.marks & mark)
            variations.push_back(MakeRuleExpr(MakeStringExpr(name), MakeSymbolExpr("True")));
    if (format.shift)
        variations.push_back(MakeRuleExpr(MakeStringExpr("CompatibilityType"),
                                          MakeStringExpr(format.shift > 0 ? "Superscript" : "Subscript")));
    return variations.empty() ? nullptr : MakeListExpr(std::span(variations));
}

ExprRef RTFReader::expressionOf(Run const& run, CharacterFormat const& around) const
{
    if (run.picture)
        return run.picture;
    const auto rule = [](char const* option, ExprRef value) {
        return MakeRuleExpr(MakeSymbolExpr(option), std::move(value));
    };
    const ExprRef words = MakeStringExprFromUnicode(WithSpelledOperators(run.text));
    if (run.format.link > 0) {
        ExprRef address =
            MakeFunctionExpr("URL", MakeStringExpr(addresses[std::size_t(run.format.link) - 1]));
        return MakeFunctionExpr("ButtonBox", words, rule("BaseStyle", MakeStringExpr("Hyperlink")),
                                rule("ButtonData", MakeListExpr(std::move(address), MakeSymbolExpr("None"))));
    }
    std::vector<ExprRef> parts = {words};
    const auto add = [&](char const* option, ExprRef value) {
        if (value)
            parts.push_back(rule(option, std::move(value)));
    };
    const auto colorOf = [this](int number) {
        return number > 0 && number < int(colors.size()) ? colors[std::size_t(number)] : ColorEntry();
    };
    CharacterFormat const& format = run.format;
    const auto font = fonts.find(fontOf(format));
    if (font != fonts.end() && font->first != fontOf(around) && !font->second.name.empty())
        add("FontFamily", MakeStringExpr(font->second.name));
    if (format.halfPoints != around.halfPoints)
        add("FontSize", MakeCoordinateExpr(std::max(format.halfPoints / 2.0, SmallestLegibleSize), true));
    // Black and white are what texts have without a colour.
    const auto groundOf = [&](CharacterFormat const& of) {
        return of.background > 0 ? colorOf(of.background) : ColorEntry{255, 255, 255};
    };
    if (colorOf(format.color) != colorOf(around.color))
        add("FontColor", colorOf(format.color).onGround(groundOf(format)).expression());
    if (groundOf(format) != groundOf(around))
        add("Background", groundOf(format).expression());
    const int changed = format.marks ^ around.marks;
    if (changed & rtf::Bold)
        add("FontWeight", MakeStringExpr(format.marks & rtf::Bold ? "Bold" : "Plain"));
    if (changed & rtf::Italic)
        add("FontSlant", MakeStringExpr(format.marks & rtf::Italic ? "Italic" : "Plain"));
    if (marksOf(format) != marksOf(around))
        add("FontVariations", marksOf(format));
    return parts.size() == 1 ? parts.front() : MakeFunctionExpr(MakeSymbolExpr("StyleBox"), std::span(parts));
}

ExprRef RTFReader::itemOf(std::vector<Run> words) const
{
    removeLineEnd(words);
    return MakeFunctionExpr("Cell", words.empty() ? MakeStringExpr("") : textOf(words),
                            MakeStringExpr("Text"),
                            MakeRuleExpr(MakeSymbolExpr("TextJustification"), MakeIntegerExpr(0)));
}

// None for what is no whole table, or has more than anybody reads as one.
std::optional<Table> RTFReader::readTable(std::span<Run const> part) const
{
    constexpr std::size_t mostItems = 1000;
    constexpr char16_t ends[] = {rtf::CellEnd, rtf::RowEnd, 0};
    Table table;
    std::vector<Run> words;
    std::size_t length = 0, items = 0;
    for (Run const& run : part) {
        if (run.picture)
            words.push_back(run);
        for (std::u16string_view text = run.text; !text.empty();) {
            const std::size_t end = std::min(text.find_first_of(ends), text.size());
            if (end > 0)
                addUnaligned(words, {run.format, std::u16string(text.substr(0, end)), nullptr});
            length += end;
            if (end < text.size() && text[end] == rtf::RowEnd) {
                table.rows.emplace_back();
                table.shapes.push_back(run.format.row > 0 ? shapes[std::size_t(run.format.row) - 1]
                                                          : std::span<CellShape const>());
            } else if (end < text.size() && ++items <= mostItems) {
                const bool isEmpty = words.empty();
                table.rows.back().push_back({itemOf(std::exchange(words, {})), run.format.alignment,
                                             std::exchange(length, 0), isEmpty});
            }
            text.remove_prefix(std::min(end + 1, text.size()));
        }
    }
    if (!words.empty() || !table.rows.back().empty() || items < 2 || items > mostItems)
        return std::nullopt;
    table.rows.pop_back();
    return table.alignRows() ? std::optional(std::move(table)) : std::nullopt;
}

ExprRef RTFReader::cellOf(Table const& table) const
{
    constexpr SpanMarker markers[] = {SpanMarker::None, SpanMarker::Left, SpanMarker::Above,
                                      SpanMarker::Both};
    const std::vector<Table::Column> columns = table.columns();
    std::vector<ExprRef> rows, alignments;
    for (std::vector<Table::Item> const& row : table.rows) {
        std::vector<ExprRef> items;
        for (Table::Item const& item : row)
            for (int column = 0; column < item.columns; ++column) {
                const int cover = item.cover | (column > 0 ? rtf::FromLeft : 0);
                const auto marker = char16_t(markers[cover]);
                items.push_back(marker ? MakeStringExprFromUnicode({&marker, 1}) : item.content);
            }
        items.resize(columns.size(), itemOf({}));
        rows.push_back(MakeListExpr(std::span(items)));
    }
    for (Table::Column const& column : columns)
        alignments.push_back(MakeSymbolExpr(Alignments[column.alignment]));
    const auto option = [](char const* name, ExprRef ofColumns, ExprRef ofRows) {
        std::vector<ExprRef> rules = {MakeRuleExpr(MakeStringExpr("Columns"), std::move(ofColumns))};
        if (ofRows)
            rules.push_back(MakeRuleExpr(MakeStringExpr("Rows"), std::move(ofRows)));
        return MakeRuleExpr(MakeSymbolExpr(name), MakeListExpr(std::span(rules)));
    };
    const ExprRef all = MakeListExpr(MakeListExpr(MakeSymbolExpr("True")));
    std::vector<ExprRef> parts = {MakeListExpr(std::span(rows)),
                                  option("GridBoxAlignment", MakeListExpr(std::span(alignments)), nullptr),
                                  option("GridBoxDividers", all, all),
                                  MakeRuleExpr(MakeSymbolExpr("GridDefaultElement"), itemOf({}))};
    if (const std::vector<ExprRef> widths = Table::widths(columns); !widths.empty())
        parts.push_back(option("GridBoxItemSize", MakeListExpr(std::span(widths)), nullptr));
    return MakeFunctionExpr(
        "Cell", MakeFunctionExpr("BoxData", MakeFunctionExpr(MakeSymbolExpr("GridBox"), std::span(parts))),
        MakeStringExpr("Text"));
}

// Each stands in a line of its own. What is none has tabs between its cells.
void RTFReader::makeTables()
{
    std::vector<Run> all = std::exchange(runs, {});
    // The end of a paragraph says where it is. Bullets before it may say something else.
    bool isInTable = !all.empty() && all.back().format.isInTable;
    for (Run& run : std::views::reverse(all)) {
        constexpr char16_t ends[] = {rtf::CellEnd, rtf::RowEnd, u'\n', 0};
        if (run.text.find_first_of(ends) != run.text.npos)
            isInTable = run.format.isInTable;
        run.format.isInTable = isInTable;
    }
    for (auto run = all.cbegin(); run != all.cend();) {
        const auto end =
            std::find_if_not(run, all.cend(), [](Run const& each) { return each.format.isInTable; });
        if (std::optional<Table> table = readTable({run, end})) {
            runs.push_back({{}, {}, cellOf(*table)});
            runs.push_back({{.font = usual.font, .halfPoints = usual.halfPoints}, u"\n", nullptr});
            run = end;
            continue;
        }
        const auto behind = std::max(end, run + 1);
        for (; run != behind; ++run) {
            Run words = *run;
            words.format.isInTable = false;
            words.format.row = 0;
            std::ranges::replace(words.text, rtf::CellEnd, u'\t');
            std::ranges::replace(words.text, rtf::RowEnd, u'\n');
            add(runs, std::move(words));
        }
    }
}

bool RTFReader::read(std::string* language)
{
    if (!rest.starts_with("{\\rtf"))
        return false;
    while (!rest.empty()) {
        const char next = rest.front();
        if (!Marks[std::uint8_t(next)]) {
            takeBytes();
            continue;
        }
        rest.remove_prefix(1);
        if (next == '{')
            beginGroup();
        else if (next == '}')
            endGroup();
        else if (next == '\\')
            readControl();
    }
    flush();
    placeNotes();
    findUsualFormat();
    const auto most =
        std::ranges::max_element(writtenInLanguages, {}, [](auto const& entry) { return entry.second; });
    if (language && most != writtenInLanguages.end())
        *language = LanguageInRichText(most->first);
    return complete();
}

bool RTFReader::complete()
{
    makeTables();
    // Programs end a text with a paragraph's end, also where only a word was copied.
    if (!runs.empty() && runs.back().text.ends_with(u'\n'))
        runs.back().text.pop_back();
    std::erase_if(runs, [](Run const& run) { return run.text.empty() && !run.picture; });
    return !runs.empty();
}

// Rows have as many tabs each. Lines that all begin with one are indented.
bool RTFReader::readTabbed(std::u16string_view text)
{
    std::vector<std::u16string_view> lines;
    for (std::size_t end = 0; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
        end = std::min(text.find(u'\n'), text.size());
        lines.push_back(text.substr(0, end));
    }
    const auto tabsIn = [](std::u16string_view line) { return std::ranges::count(line, u'\t'); };
    const auto isIndented = [](std::u16string_view line) { return line.starts_with(u'\t'); };
    bool hasTable = false;
    for (auto line = lines.begin(); line != lines.end();) {
        const auto end = std::find_if(
            line, lines.end(), [&](std::u16string_view next) { return tabsIn(next) != tabsIn(*line); });
        const bool isTable = tabsIn(*line) > 0 && end - line > 1 && !std::all_of(line, end, isIndented);
        hasTable = hasTable || isTable;
        for (; line != end; ++line) {
            std::u16string words(*line);
            if (isTable)
                std::ranges::replace(words, u'\t', rtf::CellEnd);
            words += isTable ? std::u16string{rtf::CellEnd, rtf::RowEnd} : u"\n";
            add(runs, {{.isInTable = isTable}, std::move(words), nullptr});
        }
    }
    return hasTable && complete();
}

ExprRef RTFReader::textOf(std::span<Run const> part, CharacterFormat const& around) const
{
    std::vector<ExprRef> parts;
    for (Run const& run : part)
        parts.push_back(expressionOf(run, around));
    return MakeFunctionExpr("TextData", MakeListExpr(std::span(parts)));
}

bool RTFReader::hasOwnStyle(std::span<Run const> paragraph) const
{
    const auto isOfWords = [](Run const& run) { return run.format.part == CharacterFormat::Words; };
    const auto isForm = [](Run const& run) { return run.format.part == CharacterFormat::Form; };
    return paragraph.back().format.cellStyle && std::ranges::any_of(paragraph, isOfWords) &&
           std::ranges::none_of(paragraph, isForm);
}

// Without the label, which the style makes anew.
ExprRef RTFReader::ownCellOf(std::vector<Run> paragraph) const
{
    const int alignment = paragraph.back().format.alignment;
    OwnStyle const& style = ownStyles.at(paragraph.back().format.cellStyle);
    removeLineEnd(paragraph);
    std::vector<Run> words;
    for (Run& run : paragraph)
        if (run.format.part != CharacterFormat::Label)
            addUnaligned(words, std::move(run));
    return cellWith(textOf(words, style.look), MakeStringExprFromUnicode(FromUTF8(style.name)), alignment,
                    style.look.alignment);
}

// It looks as the notebook's headings do. Its number, or the place for one, may stand before it.
ExprRef RTFReader::headingOf(std::vector<Run> paragraph) const
{
    constexpr char const* styles[] = {"Section", "Subsection", "Subsubsection"};
    const int level = paragraph.back().format.heading;
    removeLineEnd(paragraph);
    for (Run& run : paragraph) {
        constexpr auto kept = std::uint16_t(~rtf::Bold);
        run.format = {.font = usual.font,
                      .halfPoints = usual.halfPoints,
                      .marks = std::uint16_t(run.format.marks & kept),
                      .shift = run.format.shift,
                      .link = run.format.link};
        std::ranges::replace(run.text, u'\t', u' ');
    }
    std::u16string& first = paragraph.front().text;
    first.erase(0, std::min(first.find_first_not_of(u' '), first.size()));
    std::vector<Run> joined;
    for (Run& run : paragraph)
        if (!run.text.empty() || run.picture)
            add(joined, std::move(run));
    return MakeFunctionExpr("Cell", textOf(joined), MakeStringExpr(styles[std::min(level, 3) - 1]));
}

ExprRef RTFReader::textCellOf(std::span<Run const> part) const
{
    return cellWith(textOf(part), MakeStringExpr("Text"), part.front().format.alignment, 0);
}

ExprRef RTFReader::text() const
{
    std::vector<Run> joined;
    for (Run const& run : runs)
        addUnaligned(joined, run);
    return textOf(joined);
}

// Each paragraph is one, and so are the rows of a table or list together.
std::vector<ExprRef> RTFReader::cells() const
{
    std::vector<ExprRef> cells;
    std::vector<Run> rows;
    const auto endRows = [&] {
        removeLineEnd(rows);
        addCells(rows, cells);
        rows.clear();
    };
    const auto has = [](std::vector<Run> const& paragraph, auto const& isMeant) {
        return std::ranges::any_of(paragraph, isMeant);
    };
    for (std::vector<Run>& paragraph : paragraphsOf(runs)) {
        const bool isRow =
            has(paragraph, [](Run const& run) { return run.text.find(u'\t') != run.text.npos; });
        const bool hasWords = has(
            paragraph, [](Run const& run) { return run.text.find_first_not_of(u" \t\n") != run.text.npos; });
        const bool isOwn = hasWords && hasOwnStyle(paragraph),
                   isHeading = hasWords && paragraph.back().format.heading;
        if (!isRow || isHeading || isOwn)
            endRows();
        if (isOwn)
            cells.push_back(ownCellOf(std::move(paragraph)));
        else if (isHeading)
            cells.push_back(headingOf(std::move(paragraph)));
        else if (isRow || hasWords || has(paragraph, [](Run const& run) { return bool(run.picture); }))
            for (Run& run : paragraph)
                (isRow ? addUnaligned : addPlain)(rows, std::move(run));
        if (!isRow)
            endRows();
    }
    endRows();
    return cells;
}

// Pictures that stand alone are cells of their own.
void RTFReader::addCells(std::vector<Run> const& part, std::vector<ExprRef>& cells) const
{
    std::vector<Run> text;
    const auto endText = [&] {
        if (!text.empty())
            cells.push_back(textCellOf(text));
        text.clear();
    };
    for (std::size_t i = 0; i < part.size(); ++i) {
        const bool isFirst = i == 0 || part[i - 1].text.ends_with(u'\n') || part[i - 1].picture,
                   isLast =
                       i + 1 == part.size() || part[i + 1].text.starts_with(u'\n') || part[i + 1].picture;
        if (!part[i].picture || !isFirst || !isLast) {
            text.push_back(part[i]);
            if (i > 0 && part[i - 1].picture && text.size() == 1 && text.back().text.starts_with(u'\n'))
                text.back().text.erase(0, 1);
            continue;
        }
        // The line ends around it go with the paragraph.
        if (!text.empty() && text.back().text.ends_with(u'\n'))
            text.back().text.pop_back();
        endText();
        cells.push_back(part[i].picture);
    }
    endText();
}

}

ExprRef ReadRTF(std::string_view text, std::string* language)
{
    RTFReader reader(text);
    return reader.read(language) ? reader.text() : nullptr;
}

std::vector<ExprRef> ReadRTFCells(std::string_view text, std::string* language)
{
    RTFReader reader(text);
    return reader.read(language) ? reader.cells() : std::vector<ExprRef>();
}

ExprRef ReadTabbedText(std::u16string_view text)
{
    RTFReader reader({});
    return reader.readTabbed(text) ? reader.text() : nullptr;
}
