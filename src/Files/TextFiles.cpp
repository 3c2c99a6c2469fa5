#include "Files/TextFiles.h"

#include "Cells/CellScope.h"
#include "Cells/Styled/TextContent.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Expressions/ExprObject.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr char TextNotebook[] = "Notebook[{}, StyleDefinitions->\"Notepad.nb\"]",
               PackageNotebook[] = "Notebook[{}, StyleDefinitions->\"Package.nb\"]";

ExprObject const* valueOfRule(ExprObject const* rules, std::string_view name)
{
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i)
        if (ExprObject const* const rule = rules->part(i);
            rule->isRule() && rule->text(1) && rule->text(1) == name)
            return rule->part(2);
    return nullptr;
}

// Of the user's settings for texts; null where there is none.
ExprObject const* importSetting(std::string_view name)
{
    ExprObject const* const settings =
        GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::ConversionOptionsImportOptions);
    return valueOfRule(valueOfRule(settings, "Text"), name);
}

// Western languages have few letters beyond ASCII, and these stand alone.
bool looksWestern(std::string_view text)
{
    std::size_t high = 0, inRow = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isHigh = std::uint8_t(text[i]) >= 0x80;
        high += isHigh;
        inRow += isHigh && i > 0 && std::uint8_t(text[i - 1]) >= 0x80;
    }
    return inRow <= high / 4;
}

// Where no encoding explains the text, each byte shows as a character.
std::u16string decoded(std::string_view text, char const*& encoding)
{
    ExprObject const* const chosen = importSetting("CharacterEncoding");
    char const* const candidates[] = {"UTF8", InternCString(chosen && chosen->text() ? chosen->text() : ""),
                                      looksWestern(text) ? "WindowsANSI" : ""};
    for (char const* const name : candidates) {
        if (!*name)
            continue;
        FontEncoding const& candidate = FontEncoding::named(name);
        std::u16string characters = candidate.decodeText(text);
        if (candidate.encode(characters) == text) {
            encoding = name;
            return characters;
        }
    }
    encoding = "";
    std::u16string characters;
    for (const char c : text)
        characters += char16_t(std::uint8_t(c));
    return characters;
}

// Characters that the encoding lacks turn the text into UTF-8, but never bytes that nobody could read.
std::string encoded(std::u16string_view text, char const*& encoding)
{
    if (!*encoding) {
        std::string bytes;
        for (std::size_t i = 0; i < text.size();) {
            std::size_t end = i;
            while (end < text.size() && text[end] > 0xFF)
                ++end;
            bytes += ToUTF8(text.substr(i, end - i));
            for (i = end; i < text.size() && text[i] <= 0xFF; ++i)
                bytes += char(text[i]);
        }
        return bytes;
    }
    FontEncoding const& known = FontEncoding::named(encoding);
    if (std::ranges::any_of(text, [&](char16_t c) { return known.codeOf(c) < 0; }))
        encoding = "UTF8";
    return FontEncoding::named(encoding).encode(text);
}

// Of line ends in a row that part two cells; 0 for all text in one.
int distanceOfCells()
{
    constexpr std::string_view readingTypes[] = {"AllInOneCell", "NewCellAtEveryLine",
                                                 "NewCellAtEveryBlankLine", "NewCellAtEveryTwoBlankLines"};
    ExprObject const* const type = importSetting("ReadingType");
    auto const row =
        std::ranges::find(readingTypes, std::string_view(type && type->text() ? type->text() : ""));
    return row == std::end(readingTypes) ? 0 : int(row - std::begin(readingTypes));
}

struct Paragraph
{
    std::u16string_view text;
    int distance; // from the one before
};

// Where so many line ends follow each other. What is left behind the last paragraph is counted.
std::vector<Paragraph> splitText(std::u16string_view text, int distance, int& behind)
{
    std::vector<Paragraph> paragraphs;
    const std::u16string parting(std::size_t(distance), u'\n');
    behind = 0;
    while (!text.empty()) {
        const std::size_t start = std::min(text.find_first_not_of(u'\n'), text.size());
        behind += int(start);
        text.remove_prefix(start);
        if (text.empty())
            break;
        std::u16string_view paragraph = text.substr(0, text.find(parting));
        const std::size_t last = paragraph.find_last_not_of(u'\n');
        paragraph = paragraph.substr(0, last + 1);
        paragraphs.push_back({paragraph, std::exchange(behind, 0)});
        text.remove_prefix(paragraph.size());
    }
    return paragraphs;
}

CellHandle makeCell(Notebook& notebook, std::u16string text, bool isProgram)
{
    CellHandle cell = CellHandle::make(notebook, nullptr, CellType::Text);
    ReadCellOptions(*cell, isProgram ? "\"Program\", ShowSpecialCharacters->False" : "\"Text\"");
    const TextFormat plain = {nullptr, CellStyleWithoutValues(GetBaseCellStyle())};
    cell->content = std::make_unique<TextContent>(*cell, VXRec(std::move(text), plain));
    return cell;
}

// Results of kernels are no part of a program.
bool belongsToText(cellRecord& cell, TextUse use)
{
    return use != TextUse::Package || !cell.isOn(CellStyleCommand::GeneratedCell) ||
           cell.isOn(CellStyleCommand::Evaluatable);
}

// The content, also while the cell shows as its expression.
std::u16string textOf(cellRecord& cell, TextUse use)
{
    const CellScope scope(cell);
    CellContent const* const content = scope.native();
    return (content ? *content : scope.shown()).asText(use);
}

void makeCells(Notebook& notebook, std::u16string_view text, int distance, CellDistances& distances)
{
    distances.between = distance;
    for (Paragraph const& paragraph : splitText(text, distance, distances.behind)) {
        cellRecord& cell =
            notebook.cells.insertBehind(makeCell(notebook, std::u16string(paragraph.text), false));
        (cell.node.previous ? distances.known[cell.number] : distances.before) = paragraph.distance;
    }
}

}

void ReadTextIntoNotebook(Notebook& notebook, std::string_view text, Notebook::FileKind kind,
                          FileFacts& facts)
{
    const bool isPackage = kind == Notebook::FileKind::Package;
    ReadNotebookText(notebook, FERef<StoredText>::make(isPackage ? PackageNotebook : TextNotebook));
    std::u16string characters = decoded(text, facts.encoding);
    facts.distances = {};
    if (const int distance = isPackage ? 0 : distanceOfCells())
        makeCells(notebook, characters, distance, facts.distances);
    else
        notebook.cells.insertBehind(makeCell(notebook, std::move(characters), isPackage));
    ComputeAutomaticCellGroups(notebook);
    notebook.setModified(false);
}

std::string TextOfNotebook(Notebook& notebook, FileFacts& facts)
{
    const TextUse use =
        notebook.fileKind == Notebook::FileKind::Package ? TextUse::Package : TextUse::Reading;
    CellDistances const& distances = facts.distances;
    std::u16string text(std::size_t(distances.before), u'\n');
    bool isFirst = true;
    for (cellRecord& cell : notebook.cells) {
        if (!belongsToText(cell, use))
            continue;
        if (!std::exchange(isFirst, false)) {
            const auto known = distances.known.find(cell.number);
            const int distance = known == distances.known.end() ? distances.between : known->second;
            text.append(std::size_t(std::max(distance, 1)), u'\n');
        }
        text += textOf(cell, use);
    }
    text.append(std::size_t(distances.behind), u'\n');
    return encoded(text, facts.encoding);
}
