#include "Files/TextFiles.h"

#include "Cells/CellScope.h"
#include "Cells/Styled/TextContent.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Expressions/ExprObject.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/TextEncodings.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr std::string_view TextStyle = "Text";
constexpr char TextNotebook[] = "Notebook[{}, StyleDefinitions->\"Notepad.nb\"]";

// Of line ends in a row that part two cells; 0 for all text in one.
int distanceOfCells()
{
    constexpr std::string_view readingTypes[] = {"AllInOneCell", "NewCellAtEveryLine",
                                                 "NewCellAtEveryBlankLine", "NewCellAtEveryTwoBlankLines"};
    ExprObject const* const type = ImportSetting("Text", "ReadingType");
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

CellOwner makeCell(Notebook& notebook, std::u16string text)
{
    CellOwner cell = CellOwner::make(notebook, nullptr, CellType::Text);
    ReadCellOptions(*cell, '"' + std::string(TextStyle) + '"');
    const TextFormat plain = {nullptr, CellStyleWithNothingSet(GetBaseCellStyle())};
    cell->content = std::make_unique<TextContent>(*cell, StyledText(std::move(text), plain));
    return cell;
}

// The content, also while the cell shows as its expression.
std::u16string textOf(Cell& cell)
{
    const CellScope scope(cell);
    CellContent const* const content = scope.native();
    return (content ? *content : scope.shown()).asText(TextUse::Reading);
}

void makeCells(Notebook& notebook, std::u16string_view text, int distance, CellDistances& distances)
{
    distances.between = distance;
    for (Paragraph const& paragraph : splitText(text, distance, distances.behind)) {
        Cell& cell = notebook.cells.insertBehind(makeCell(notebook, std::u16string(paragraph.text)));
        (cell.node().previous ? distances.known[cell.number] : distances.before) = paragraph.distance;
    }
}

}

void ReadTextIntoNotebook(Notebook& notebook, std::string_view text, FileFacts& facts)
{
    ReadNotebookText(notebook, CountedRef<StoredText>::make(TextNotebook), notebook.origin);
    std::u16string characters = DecodeFileText(text, facts.lineEnds.first(), facts.encoding);
    facts.distances = {};
    if (const int distance = distanceOfCells())
        makeCells(notebook, characters, distance, facts.distances);
    else
        notebook.cells.insertBehind(makeCell(notebook, std::move(characters)));
    ComputeAutomaticCellGroups(notebook);
    notebook.setModified(false);
}

std::string TextOfNotebook(Notebook& notebook, FileFacts& facts)
{
    CellDistances const& distances = facts.distances;
    std::u16string text(std::size_t(distances.before), u'\n');
    bool isFirst = true;
    for (Cell& cell : notebook.cells) {
        if (!std::exchange(isFirst, false)) {
            const auto known = distances.known.find(cell.number);
            const int distance = known == distances.known.end() ? distances.between : known->second;
            text.append(std::size_t(std::max(distance, 1)), u'\n');
        }
        text += textOf(cell);
    }
    text.append(std::size_t(distances.behind), u'\n');
    return EncodeFileText(text, facts.encoding);
}

bool IsAllText(Notebook& notebook)
{
    return std::ranges::all_of(notebook.cells, [](Cell& cell) {
        return cell.styleName && cell.styleName == TextStyle && !FontHasOptions(cell.ownStyle()->font) &&
               CellScope(cell).shown().isPlainText();
    });
}
