#include "Files/Version2/ReadVersion2.h"

#include "Drawing/Fonts/CharacterEncodings.h"
#include "Files/NotebookText.h"
#include "Files/Packages/FormulasInCode.h"
#include "Files/TextEncodings.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Options/Font.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>
#include <vector>

namespace {

constexpr std::string_view Blanks = " \t\n";

std::string_view trimmed(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(Blanks), text.size()));
    return text.substr(0, text.find_last_not_of(Blanks) + 1);
}

// Lines end in LF, CR or both. Of a pair the second character goes.
std::string withLineFeeds(std::string_view file, bool& hasPairs)
{
    const char fourth = file.size() > 4 ? file[3] : '\0', fifth = file.size() > 4 ? file[4] : '\0';
    hasPairs = (fifth == '\n' || fifth == '\r') && (fourth == '\n' || fourth == '\r') && fifth != fourth;
    std::string text(file);
    if (hasPairs)
        std::erase(text, fifth);
    std::ranges::replace(text, '\r', '\n');
    return text;
}

struct Record
{
    std::string_view header, content;
    bool isNotebook = false;
};

class Records
{
public:
    explicit Records(std::string_view text) : text(text), next(findMarker(0)) {}

    std::optional<Record> take()
    {
        if (next == text.npos)
            return std::nullopt;
        Record record{.header = {}, .content = {}, .isNotebook = text[next + 1] == ':'};
        const std::size_t start = next + (record.isNotebook ? 3 : 2);
        const std::size_t end = endOfHeader(start);
        record.header = text.substr(start, end - start);
        record.header = record.header.substr(0, record.header.find_last_not_of(Blanks));
        next = findMarker(end);
        record.content = text.substr(end, std::min(next, text.size()) - end);
        if (next != text.npos && record.content.ends_with('\n'))
            record.content.remove_suffix(1);
        return record;
    }

private:
    // ":[" or "::[" at the beginning of a line.
    std::size_t findMarker(std::size_t from) const
    {
        for (std::size_t at = from; (at = text.find(':', at)) != text.npos; ++at)
            if ((at == 0 || text[at - 1] == '\n') &&
                (text.substr(at).starts_with(":[") || text.substr(at).starts_with("::[")))
                return at;
        return text.npos;
    }
    // Behind the first line that ends in "]".
    std::size_t endOfHeader(std::size_t from) const
    {
        while (from < text.size()) {
            const std::size_t end = std::min(text.find('\n', from), text.size());
            const bool isLast = trimmed(text.substr(from, end - from)).ends_with(']');
            from = std::min(end + 1, text.size());
            if (isLast)
                break;
        }
        return from;
    }

    std::string_view const text;
    std::size_t next;
};

// Of all that a header can say, the names of these alone have come down.
struct Header
{
    std::string style = "Input";
    int groupsBegun = 0, groupsEnded = 0;
    bool isPostScript = false;
    int left = 0, top = 0, width = 0, height = 0; // of a picture, in points
};

// A letter may stand before it, and all behind it counts for nothing.
int wholeNumber(std::string_view item)
{
    constexpr int most = 16374;
    if (!item.empty() && (item.front() | 0x20) >= 'a' && (item.front() | 0x20) <= 'z')
        item.remove_prefix(1);
    int number = 0;
    std::from_chars(item.data(), item.data() + item.size(), number);
    return std::clamp(number, -most, most);
}

Header readHeader(std::string text)
{
    Header header;
    std::erase(text, '"');
    for (std::string_view rest = text; !rest.empty();) {
        const std::string_view field = rest.substr(0, rest.find(';'));
        rest.remove_prefix(std::min(field.size() + 1, rest.size()));
        const std::string_view name = trimmed(field.substr(0, field.find('=')));
        std::string_view value = field.substr(std::min(field.find('=') + 1, field.size()));
        value =
            field.find('=') == field.npos ? std::string_view() : trimmed(value.substr(0, value.find(',')));
        if (name == "font" && !value.empty())
            header.style = Version2StyleNameToCurrent(value);
        header.groupsBegun += name == "startGroup";
        header.groupsEnded += name == "endGroup";
        header.isPostScript |= name == "PostScript";
        constexpr std::pair<std::string_view, int Header::*> numbers[] = {{"pictureLeft", &Header::left},
                                                                          {"pictureTop", &Header::top},
                                                                          {"pictureWidth", &Header::width},
                                                                          {"pictureHeight", &Header::height}};
        for (auto const& [known, member] : numbers)
            if (name == known)
                header.*member = wholeNumber(value);
    }
    return header;
}

// Lines such as ";[s]" divide a content into the text, what a formula showed, and the styles.
struct Sections
{
    std::string_view input;
    std::optional<std::string_view> output, styles;
};

std::string_view withoutComment(std::string_view content)
{
    const std::string_view end = content.ends_with('\n') ? content.substr(0, content.size() - 1) : content;
    if (end == "^*)")
        return {};
    for (const std::string_view closing : {"\n^*)", "\n+*)"})
        if (end.ends_with(closing))
            content = end.substr(0, end.size() - closing.size());
    for (const std::string_view opening : {"(*^\n", "(*+\n"})
        if (content.starts_with(opening))
            content.remove_prefix(opening.size());
    return content;
}

Sections readSections(std::string_view content)
{
    constexpr std::size_t markLength = 4;
    const auto findMark = [&](std::size_t from) {
        for (std::size_t at = from; (at = content.find(";[", at)) != content.npos; ++at) {
            const std::string_view mark = content.substr(at, markLength);
            if ((at == 0 || content[at - 1] == '\n') && mark.size() == markLength && mark.back() == ']' &&
                std::string_view("iobs").find(mark[2]) != std::string_view::npos)
                return at;
        }
        return content.npos;
    };
    std::size_t mark = findMark(0);
    const auto partBefore = [&](std::size_t start) {
        const std::string_view part = content.substr(start, std::min(mark, content.size()) - start);
        return mark != content.npos && part.ends_with('\n') ? part.substr(0, part.size() - 1) : part;
    };
    Sections sections{.input = partBefore(0), .output = {}, .styles = {}};
    while (mark != content.npos) {
        const char kind = content[mark + 2];
        const std::size_t start =
            std::min(std::min(content.find('\n', mark + markLength), content.size()) + 1, content.size());
        mark = findMark(start);
        (kind == 'o'   ? sections.output.emplace()
         : kind == 's' ? sections.styles.emplace()
                       : sections.input) = partBefore(start);
    }
    if (sections.input.starts_with("*)\n") && sections.input.ends_with("\n(*") && sections.input.size() >= 6)
        sections.input = sections.input.substr(3, sections.input.size() - 6);
    return sections;
}

// Numbers and names between marks; what does not read makes all of it unreadable.
class Fields
{
public:
    explicit Fields(std::string_view text) : rest(text) {}

    bool isSound() const { return !isDamaged; }
    std::string_view take(char end)
    {
        const std::size_t length = rest.find(end);
        isDamaged |= length == rest.npos;
        const std::string_view field = rest.substr(0, length);
        rest.remove_prefix(std::min(field.size() + 1, rest.size()));
        return trimmed(field);
    }
    double number(char end)
    {
        const std::string_view field = take(end);
        double value = 0;
        isDamaged |= std::from_chars(field.data(), field.data() + field.size(), value).ec != std::errc();
        return value;
    }
    int integer(char end) { return int(std::clamp(number(end), -1e9, 1e9)); }

private:
    std::string_view rest;
    bool isDamaged = false;
};

struct StyledRun
{
    std::size_t start = 0;
    int style = -1;
};

// What a style record says beyond the look that its cell has anyway.
std::string readStyle(Fields& fields, Font const* font)
{
    constexpr struct
    {
        int bit;
        char const* name;
        bool (*isOn)(Font const*);
    } variations[] = {{2, "Underline", GetFontUnderline},
                      {3, "Outline", GetFontOutline},
                      {4, "Shadow", GetFontShadow},
                      {7, "StrikeThrough", GetFontStrikeThrough}};
    fields.integer(',');
    fields.number(',');
    fields.take(',');
    const std::string_view family = fields.take(',');
    const int face = fields.integer(',');
    const double size = fields.number(',');
    const int red = fields.integer(','), green = fields.integer(','), blue = fields.integer(';');
    std::string options;
    const auto isName = [](char c) { return (c >= ' ' && c <= '~' && c != '"' && c != '\\'); };
    if (!family.empty() && family.front() > '9' && std::ranges::all_of(family, isName) &&
        family != "Symbol" && family != GetFontFamily(font))
        options += ", FontFamily->\"" + std::string(family) + '"';
    if (size > 0 && size < 1000 && size != FixCoordToPoints(GetFontSize(font)))
        options += ", FontSize->" + std::to_string(int(size));
    if (const bool isBold = face & 1; isBold != (GetFontWeight(font) >= MediumFontWeight))
        options += isBold ? ", FontWeight->\"Bold\"" : ", FontWeight->\"Plain\"";
    if (const bool isItalic = face & 2; isItalic != (GetFontSlant(font) != PlainFontSlant))
        options += isItalic ? ", FontSlant->\"Italic\"" : ", FontSlant->\"Plain\"";
    const auto component = [](int value) { return std::uint16_t(std::clamp(value, 0, 65535)); };
    const RGBColor color = {component(red), component(green), component(blue)};
    if (color != GetFontColor(font)) {
        const auto share = [](std::uint16_t value) { return std::to_string(value / 65535.0); };
        options += ", FontColor->RGBColor[" + share(color.red) + ", " + share(color.green) + ", " +
                   share(color.blue) + "]";
    }
    std::string varied;
    const auto vary = [&](std::string const& rule) { varied += (varied.empty() ? "" : ", ") + rule; };
    for (auto const& [bit, name, isOn] : variations)
        if (const bool isWanted = face >> bit & 1; isWanted != isOn(font))
            vary('"' + std::string(name) + (isWanted ? "\"->True" : "\"->False"));
    if (face >> 5 & 3)
        vary(face >> 5 & 1 ? "\"CompatibilityType\"->\"Superscript\""
                           : "\"CompatibilityType\"->\"Subscript\"");
    return options + (varied.empty() ? "" : ", FontVariations->{" + varied + "}");
}

class Converter
{
public:
    explicit Converter(std::string_view file) : text(withLineFeeds(file, hasPairs))
    {
        // Their authors worked on a Macintosh, wherever the lines were ended later.
        DecodeFileText(text, LineEnd::CR, encoding);
        if (!*encoding)
            encoding = "MacintoshRoman";
    }

    std::string convert()
    {
        Records records(text);
        for (std::optional<Record> record; (record = records.take());)
            if (!record->isNotebook)
                addCell(*record);
        if (isFirst)
            return {};
        for (; openGroups > 0; --openGroups)
            cells += "}, Open]]";
        return "Notebook[{\n" + cells +
               "\n},\nShowCellLabel->True,\nShowCellTags->False,\nCellGrouping->Manual,\nWindowToolbars->{}"
               "\n]\n";
    }

private:
    void addCell(Record const& record)
    {
        const Header header = readHeader(std::string(record.header));
        const Sections sections = readSections(withoutComment(record.content));
        cells += std::exchange(isFirst, false) ? "" : ",\n\n";
        for (int group = 0; group < header.groupsBegun; ++group)
            cells += "Cell[CellGroupData[{";
        openGroups += header.groupsBegun;
        if (header.isPostScript)
            cells += "Cell[GraphicsData[\"PostScript\", " + quoted(bytesOf(sections.input)) + "]";
        else if (sections.output)
            cells += "Cell[OutputFormData[" + quoted(charactersOf(sections.input)) + ", " +
                     quoted(charactersOf(*sections.output)) + "]";
        else
            cells += "Cell[" + styledText(sections, header.style);
        cells += ", " + quoted(FromUTF8(header.style)) + pictureOptions(header) + "]";
        for (int group = 0; group < header.groupsEnded && openGroups > 0; ++group, --openGroups)
            cells += "}, Open]]";
    }

    static std::string pictureOptions(Header const& header)
    {
        const auto pair = [](int first, int second) {
            return "{" + std::to_string(first) + ", " + std::to_string(second) + "}";
        };
        std::string options;
        if (header.left || header.top)
            options += ", ImageMargins->{" + pair(header.left, 0) + ", " + pair(0, header.top) + "}";
        if (header.width > 0 && header.height > 0)
            options += ", ImageSize->" + pair(header.width, header.height);
        return options;
    }

    std::string styledText(Sections const& sections, std::string const& styleOfCell) const
    {
        std::string plain = quoted(charactersOf(sections.input));
        if (!sections.styles)
            return plain;
        Fields fields(*sections.styles);
        std::vector<StyledRun> runs;
        std::size_t place = 0;
        int offset = 0; // of the place, in which a line end counts for as many characters as in the file
        for (int left = fields.integer(':'), before = 0; left >= 0 && fields.isSound(); --left) {
            const int start = fields.integer(',');
            if (start < std::exchange(before, start))
                return plain;
            for (; offset < start && place < sections.input.size(); ++place)
                offset += hasPairs && sections.input[place] == '\n' ? 2 : 1;
            runs.push_back({place, fields.integer(';')});
        }
        std::vector<std::string> styles;
        const CellOwner model = CellOwner::make(*room, InternText(styleOfCell.c_str()), CellType::Text);
        for (int left = fields.integer(':'); left > 0 && fields.isSound(); --left)
            styles.push_back(readStyle(fields, model->style()->font));
        if (!fields.isSound() || runs.size() < 2)
            return plain;
        runs.front().start = 0;
        runs.back().start = sections.input.size();
        std::string parts;
        for (std::size_t i = 0; i + 1 < runs.size(); ++i) {
            if (runs[i].style >= int(styles.size()))
                return plain;
            const std::string_view run =
                sections.input.substr(runs[i].start, runs[i + 1].start - runs[i].start);
            const std::string options = runs[i].style < 0 ? "" : styles[std::size_t(runs[i].style)];
            for (TextPart const& part : DivideAtFormulas(charactersOf(run))) {
                const std::string text = quoted(part.text);
                parts += parts.empty() ? "" : ", ";
                parts += part.isFormula    ? "Cell[BoxData[" + text + "]]"
                         : options.empty() ? text
                                           : "StyleBox[" + text + options + "]";
            }
        }
        return "TextData[{" + parts + "}]";
    }

    std::u16string charactersOf(std::string_view part) const
    {
        return WithResolvedCharacterEscapes(FontEncoding::named(encoding).decodeText(part));
    }
    static std::u16string bytesOf(std::string_view part) { return CharactersInEncoding(part, ""); }
    static std::string quoted(std::u16string_view characters)
    {
        std::string literal = "\"";
        for (const char16_t c : characters)
            AppendToLiteral(literal, c);
        return literal + '"';
    }

    bool hasPairs = false;
    std::string const text;
    char const* encoding = "";
    LiveOwner<Notebook> const room = LiveOwner<Notebook>::make(); // with the styles that the cells will have
    std::string cells;
    int openGroups = 0;
    bool isFirst = true;
};

struct StyleName
{
    std::string_view old, current;
};
constexpr StyleName StyleNames[] = {{"smalltext", "SmallText"},
                                    {"postscript", "Graphics"},
                                    {"leftheader", "LeftHeader"},
                                    {"leftfooter", "LeftFooter"}};

}

std::string NotebookTextOfVersion2(std::string_view file)
{
    return file.starts_with(Version2Start) ? Converter(file).convert() : std::string();
}

std::string Version2StyleNameToCurrent(std::string_view name)
{
    auto const row = std::ranges::find(StyleNames, name, &StyleName::old);
    std::string current(row == std::end(StyleNames) ? name : row->current);
    if (!current.empty() && current.front() >= 'a' && current.front() <= 'z')
        current.front() = char(current.front() - 'a' + 'A');
    return current;
}

std::string CurrentStyleNameToVersion2(std::string_view name)
{
    auto const row = std::ranges::find(StyleNames, name, &StyleName::current);
    std::string old(row == std::end(StyleNames) ? name : row->old);
    if (!old.empty() && old.front() >= 'A' && old.front() <= 'Z')
        old.front() = char(old.front() - 'A' + 'a');
    return old;
}
