#include "Files/Packages/ReadPackage.h"

#include "Boxes/HarmlessContent.h"
#include "Cells/CellOperations.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/NotebookText.h"
#include "Files/Packages/FormulasInCode.h"
#include "Files/ReadNotebook.h"
#include "Files/TextEncodings.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

constexpr std::array<bool, 256> PlainCharacters = [] {
    std::array<bool, 256> plain{};
    for (char c = ' '; c <= '~'; ++c)
        plain[std::uint8_t(c)] = c != '"' && c != '\\';
    return plain;
}();

bool isPlain(char c)
{
    return PlainCharacters[std::uint8_t(c)];
}

bool isHigh(char c)
{
    return std::uint8_t(c) >= 0x80;
}

// "RGBColor[1, 0, 0]", and nothing that would have to be worked out.
bool isColor(std::string_view option)
{
    const std::size_t bracket = std::min(option.find('['), option.size());
    const std::string_view head = option.substr(0, bracket);
    return (head == "RGBColor" || head == "GrayLevel") &&
           option.find_first_not_of("0123456789., ", bracket + 1) == option.size() - 1 &&
           option.ends_with(']');
}

// The program as cells in the text of a notebook, which are read when they are first needed.
class PackageReader
{
public:
    PackageReader(std::string_view text, FileFacts& facts) : text(text), facts(facts)
    {
        char bits = 0;
        for (const char c : text) // without a way out it takes many at once
            bits |= c;
        hasLetters = isHigh(bits);
        facts.encoding = "ASCII";
        if (hasLetters)
            DecodeFileText(text, facts.lineEnds.first(), facts.encoding);
    }

    CountedRef<StoredText> write(std::vector<PackagePart> const& parts)
    {
        written.reserve(text.size() + text.size() / 4 + 64 * parts.size());
        cells.reserve(parts.size());
        for (PackagePart const& part : parts)
            appendCell(part);
        ExprObject const* const sheet =
            GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultPackageStyleDefinitions);
        const std::size_t start = written.size();
        written += "StyleDefinitions->";
        written += WriteToText({}, [&](TextStream* stream) { WriteExprToTextStream(sheet, stream); });
        appendWindow();
        options = rangeFrom(start);
        return CountedRef<StoredText>::make(std::move(written));
    }

    std::vector<ScannedCell> cells;
    ScannedRange options;

private:
    void appendCell(PackagePart const& part)
    {
        const std::string_view whole = text.substr(part.start, part.length);
        const PackageSection section = ReadPackageSection(whole.substr(0, part.sectionLength));
        const std::string_view lines = whole.substr(part.sectionLength);
        const std::string_view style = part.isCode ? "Code" : section.style;
        const bool hasBoxes = part.isCode || style == "Input";
        ScannedCell cell;
        const std::size_t start = written.size();
        written += "Cell[";
        const std::size_t content = written.size();
        if (lines.find(FormulaStart) != lines.npos) {
            appendFormulas(part.isCode ? decoded(lines) : wordsOf(lines), style, hasBoxes);
        } else {
            written += hasBoxes ? "BoxData[\"" : "\"";
            if (part.isCode)
                appendText(lines);
            else
                appendComments(lines, !hasBoxes);
            written += hasBoxes ? "\"]" : "\"";
        }
        cell.content = rangeFrom(content);
        written += ", ";
        const std::size_t rest = written.size();
        written += '"';
        appendText(style);
        written += '"';
        for (const std::string_view option : section.options)
            appendOption(option);
        if (!part.isCode && style == "Graphics") // results are not written, so somebody has put it there
            written += ", GeneratedCell->False";
        cell.rest = rangeFrom(rest);
        written += ']';
        cell.whole = rangeFrom(start);
        cells.push_back(cell);
        written += '\n';
    }
    ScannedRange rangeFrom(std::size_t start) const { return {start, written.size() - start}; }

    // In code they are part of it, among words they are cells.
    void appendFormulas(std::u16string_view text, std::string_view style, bool isCode)
    {
        if (isCode)
            return appendBoxes(CodeWithFormulas(text));
        const std::vector<TextPart> parts = DivideAtFormulas(text);
        if (parts.size() == 1 && parts.front().isFormula && isForFormulas(style))
            return appendBoxes(parts.front().text);
        written += "TextData[{";
        char const* separator = "";
        for (TextPart const& part : parts) {
            written += std::exchange(separator, ", ");
            if (!part.isFormula) {
                appendLiteral(WithResolvedCharacterEscapes(part.text));
                continue;
            }
            written += "Cell[";
            appendBoxes(part.text);
            written += ']';
        }
        written += "}]";
    }
    // Whether the cells of that style are formulas, not texts.
    bool isForFormulas(std::string_view style)
    {
        if (!room)
            room = LiveOwner<Notebook>::make();
        return NewCellInNotebook(*room, std::string(style).c_str())->type == CellType::Typeset;
    }
    void appendBoxes(std::u16string_view text)
    {
        written += "BoxData[";
        appendLiteral(text);
        written += ']';
    }
    void appendLiteral(std::u16string_view text)
    {
        written += '"';
        for (const char16_t c : text)
            AppendToLiteral(written, c);
        written += '"';
    }
    std::u16string wordsOf(std::string_view comments) const
    {
        std::string words;
        for (; !comments.empty(); words += comments.empty() ? "" : "\n") {
            const std::string_view line = comments.substr(0, comments.find('\n'));
            words += TextOfPackageComment(line);
            comments.remove_prefix(std::min(line.size() + 1, comments.size()));
        }
        return decoded(words);
    }

    void appendComments(std::string_view lines, bool hasNames)
    {
        while (!lines.empty()) {
            const std::string_view line = lines.substr(0, lines.find('\n'));
            const std::string_view content = TextOfPackageComment(line);
            if (hasNames && content.find('\\') != content.npos)
                for (const char16_t c : WithResolvedCharacterEscapes(decoded(content)))
                    AppendToLiteral(written, c);
            else
                appendText(content);
            lines.remove_prefix(std::min(line.size() + 1, lines.size()));
            if (!lines.empty())
                written += "\\n";
        }
    }

    void appendText(std::string_view part)
    {
        if (hasLetters && std::ranges::any_of(part, isHigh)) {
            for (const char16_t c : decoded(part))
                AppendToLiteral(written, c);
            return;
        }
        while (!part.empty()) {
            const auto plain = std::size_t(std::ranges::find_if_not(part, isPlain) - part.begin());
            written += part.substr(0, plain);
            if (plain < part.size())
                AppendToLiteral(written, char16_t(part[plain]));
            part.remove_prefix(std::min(plain + 1, part.size()));
        }
    }

    std::u16string decoded(std::string_view part) const { return CharactersInEncoding(part, facts.encoding); }

    void appendOption(std::string_view option)
    {
        if (option == "Italic") {
            written += ", FontSlant->\"Italic\"";
        } else if (option == "Plain" || option == "Bold") {
            written += ", FontWeight->\"" + std::string(option) + '"';
        } else if (isColor(option)) {
            written += ", FontColor->" + std::string(option);
        }
    }

    // {{760, 820}} is how high the window is, {{…, …}, {…, …}} where it stands.
    void appendWindow()
    {
        std::string_view header = PackageHeader(text);
        while (!header.empty()) {
            const std::string_view piece = header.substr(0, header.find("::"));
            header.remove_prefix(std::min(piece.size() + 2, header.size()));
            const auto closing = std::ranges::count(piece, '}');
            const bool isPlace =
                piece.starts_with('{') && piece.find_first_not_of("{}-0123456789., Automatic") == piece.npos;
            if (isPlace && (closing == 1 || closing == 3) &&
                ParseStringToExpr(piece, TextEncoding::Bytes, UnparsedAsNull))
                written += (closing == 1 ? ",\nWindowSize->" : ",\nWindowMargins->") + std::string(piece);
        }
    }

    std::string_view const text;
    FileFacts& facts;
    bool hasLetters = false;
    std::string written;
    LiveOwner<Notebook> room; // with the usual styles
};

// Programs of other makers do not say whose formulas they hold. Where these do more than show, the reader is
// asked.
ContentOriginRef originOf(Notebook const& notebook, std::string_view text)
{
    // The sign of a box, the character that stands for it, and the ways to spell that.
    constexpr std::string_view signs[] = {"\\*", "\uF7C8", "f7c8", "F7C8", "F7c8", "f7C8"};
    const auto isInText = [&](std::string_view sign) { return text.find(sign) != text.npos; };
    const auto holdsLiveFormulas = [&] {
        return std::ranges::any_of(signs, isInText) &&
               !IsHarmless(*MakeStringExprFromUnicode(FromUTF8(text)));
    };
    const bool isAsked =
        notebook.origin->kind == ContentOrigin::File && (IsMarkedAsForeign(text) || holdsLiveFormulas());
    return isAsked ? ContentOrigin::ofOthers(notebook.origin->file) : notebook.origin;
}

}

int BlankLinesBetweenCells(ExprObject const* setting)
{
    constexpr int usual = 2;
    return setting && setting->isMachineInteger() && setting->integerValue() > 0
               ? int(setting->integerValue())
               : usual;
}

void ReadPackageFile(Notebook& notebook, std::string_view text, FileFacts& facts)
{
    const std::vector<PackagePart> parts =
        DividePackage(text, BlankLinesBetweenCells(ImportSetting("Package", "BlankLinesBetweenCells")));
    PackageReader reader(text, facts);
    const CountedRef<StoredText> written = reader.write(parts);
    ReadScannedNotebook(notebook, written, reader.cells, reader.options, originOf(notebook, text));
    facts.package.clear();
    bool hasClosed = false;
    auto part = parts.begin();
    for (Cell& cell : notebook.cells) {
        if (part == parts.end())
            break;
        if (IsClosedPackageSection(text.substr(part->start, part->sectionLength))) {
            cell.group = std::make_unique<GroupState>();
            cell.group->kind = GroupState::Closed;
            hasClosed = true;
        }
        facts.package.push_back({cell.number, *part++});
    }
    if (hasClosed)
        ComputeAutomaticCellGroups(notebook); // hides what is in them
    notebook.setModified(false);
}
