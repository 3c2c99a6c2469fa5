#include "Files/Version2/WriteVersion2.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Styled/TextObjects.h"
#include "Files/Packages/StandardForms.h"
#include "Files/TextEncodings.h"
#include "Files/TrustedPlaces.h"
#include "Files/Version2/ReadVersion2.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellList.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

namespace {

constexpr char Beginning[] =
    "(*^\n::[\n\tfrontEndVersion = \"Macintosh Quorvelline Notebook Front End Version 2.2\";]\n";

bool isOfStyle(Cell const& cell, std::string_view name)
{
    return cell.styleName && cell.styleName == name;
}

// Without the magnification of the window. Old programs find that of a plot themselves.
Point sizeOfPicture(Cell& cell)
{
    const CellScope scope(cell);
    auto* const content = dynamic_cast<PictureContent*>(&scope.shown());
    Picture const* const picture = content ? content->getPicture() : nullptr;
    return picture ? SizeOfPicture(picture->size(), cell, {.style = GetGlobalCellStyle()}) : Point{};
}

std::string placeOfPicture(Cell& cell)
{
    const Rect margins = ScaledSides(cell.style(), StyleOption::ImageMargins);
    const Point size = sizeOfPicture(cell);
    std::string fields;
    for (auto const& [name, length] : {std::pair("pictureLeft", margins.left),
                                       {"pictureTop", margins.top},
                                       {"pictureWidth", size.x},
                                       {"pictureHeight", size.y}}) {
        constexpr int most = 16374;
        const int points = std::clamp(length / FixCoordsPerPoint, 0, most);
        fields += "; " + std::string(name) + " = " + std::to_string(points);
    }
    return fields;
}

std::string headerOf(Cell& cell, bool isPostScript)
{
    std::string header = ":[font = " + CurrentStyleNameToVersion2(cell.styleName ? cell.styleName : "Text");
    if (isPostScript)
        header += "; PostScript";
    if (isOfStyle(cell, "Graphics"))
        header += placeOfPicture(cell);
    return header;
}

// Of every group whose last cell it is.
std::string groupsEndedBy(Cell const& cell)
{
    std::string fields;
    for (Cell* head = CellIsGroupHead(cell) ? nullptr : cell.parentCell;
         head && &LastCellOfGroup(*head) == &cell; head = head->parentCell)
        fields += "; endGroup";
    return fields;
}

// The looks of a text, and from which character on it has them.
struct Looks
{
    std::vector<std::string> known;
    std::vector<std::pair<std::size_t, std::size_t>> changes;

    void change(std::size_t place, std::string look)
    {
        const auto same = std::ranges::find(known, look);
        changes.emplace_back(place, same - known.begin());
        if (same == known.end())
            known.push_back(std::move(look));
    }
    std::string section(std::size_t end) const
    {
        std::string text = "\n;[s]\n" + std::to_string(changes.size()) + ":";
        for (auto const& [place, look] : changes)
            text += std::to_string(place) + "," + std::to_string(look) + ";";
        text += std::to_string(end) + ",-1;\n" + std::to_string(known.size()) + ":";
        for (std::string const& look : known)
            text += look;
        return text + "\n";
    }
};

std::string lookOf(Font const* font)
{
    const CompatibilityType shift = GetFontCompatibilityType(font);
    const bool marks[] = {GetFontWeight(font) >= MediumFontWeight,
                          GetFontSlant(font) != PlainFontSlant,
                          GetFontUnderline(font),
                          GetFontOutline(font),
                          GetFontShadow(font),
                          shift == CompatibilityType::Superscript,
                          shift == CompatibilityType::Subscript,
                          GetFontStrikeThrough(font)};
    int face = 0;
    for (std::size_t bit = 0; bit < std::size(marks); ++bit)
        face |= int(marks[bit]) << bit;
    const std::string_view family = GetFontFamily(font);
    const bool isName = family.find_first_of(",;\n") == family.npos;
    const RGBColor color = GetFontColor(font);
    char numbers[100];
    std::snprintf(numbers, sizeof numbers, ",%d,%g,%d,%d,%d;", face, FixCoordToPoints(GetFontSize(font)),
                  color.red, color.green, color.blue);
    return "0,0,0," + std::string(isName ? family : "0") + numbers;
}

// Old programs know formulas as the text that a kernel reads.
std::u16string inputOf(Cell& cell)
{
    const auto wants = [&](char const* style, StyleOption option) {
        return isOfStyle(cell, style) && GetCellStyleBool(GetGlobalCellStyle(), option);
    };
    char const* const form =
        wants("Input", StyleOption::NotebookConvertSettingsInputToInputForm)      ? "InputForm"
        : wants("Output", StyleOption::NotebookConvertSettingsOutputToOutputForm) ? "OutputForm"
                                                                                  : nullptr;
    std::optional<std::u16string> converted;
    if (form && cell.type == CellType::Typeset && !CellScope(cell).shown().isPlainText())
        converted = TextInForm(cell, form, TextUse::Input);
    return converted ? std::move(*converted) : TextOfCell(cell, TextUse::Input);
}

std::string contentOf(Cell& cell, std::string const& postScript)
{
    std::string text = "\n" + postScript;
    Looks looks;
    LayoutCell(cell); // the styles of its text are known then
    StyledText const* const styled = postScript.empty() ? CellScope(cell).shown().styledText() : nullptr;
    if (styled && styled->hasStyledRuns())
        for (int i = 0; i < styled->runs().count(); ++i) {
            TextRun const& run = styled->runs()[i];
            looks.change(text.size() - 1, lookOf((run.style ? run.style : cell.style())->font));
            const TextUse use = run.object && run.object->cell() ? TextUse::Input : TextUse::Reading;
            text += SpelledInEncoding(run.object ? TextOfObject({*styled, run}, use)
                                                 : styled->text(run.start, styled->runs().endOf(i)),
                                      "ASCII");
        }
    else if (postScript.empty())
        text += SpelledInEncoding(inputOf(cell), "ASCII");
    // A line that looks like the header of a cell, or like an end of the file, begins with a blank. That
    // takes the place of the line's beginning in PostScript, where lengths of data may be written.
    for (const std::string_view mark : {"\n:[", "\n::[", "\n;[", "\n^*)", "\n+*)", "\n(*^", "\n(*+"})
        for (std::size_t at = 0; (at = text.find(mark, at)) != text.npos;) {
            if (!postScript.empty()) {
                text[at] = ' ';
                continue;
            }
            text.insert(at + 1, " ");
            for (std::size_t& place : looks.changes | std::views::keys)
                place += place > at;
        }
    text.erase(0, 1);
    return looks.changes.empty() ? text + "\n" : text + looks.section(text.size());
}

}

std::string WriteVersion2(CellList const& cells, std::function<std::string(Cell&)> const& postScriptOf)
{
    std::string text = Beginning;
    for (Cell& cell : cells) {
        const std::string postScript = postScriptOf(cell);
        std::string header =
                        headerOf(cell, !postScript.empty()) + (CellIsGroupHead(cell) ? "; startGroup" : ""),
                    content = contentOf(cell, postScript);
        // Texts had no room for pictures: they follow.
        if (postScript.empty())
            for (Cell* const inside : CellScope(cell).shown().inlineCells())
                if (std::string picture = postScriptOf(*inside); !picture.empty()) {
                    text += header + "]\n" + content;
                    header = ":[font = postscript; PostScript" + placeOfPicture(*inside);
                    content = contentOf(*inside, picture);
                }
        text += header + groupsEndedBy(cell) + "]\n" + content;
    }
    text += "^*)\n";
    const bool isForeign = !cells.isEmpty() && IsFromElsewhere(cells.first()->notebook());
    return isForeign ? text + "(* " + std::string(WrittenMarkOfOthers) + " *)\n" : text;
}
