#include "Notebook/StyleDefinitions.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string_view>

namespace {

class SheetFiles final : public StyleSheetLoader
{
public:
    StyleSheet* load(std::string const& path) const override
    {
        // One that refers to itself is being loaded.
        const auto known =
            std::ranges::find_if(sheets, [&](auto const& sheet) { return sheet->name() == path; });
        if (known != sheets.end())
            return known->get();
        std::ostringstream text;
        text << std::ifstream(path, std::ios::binary).rdbuf();
        const ExprRef notebook = ParseStringToExpr(text.str(), TextEncoding::Bytes, UnparsedAsNull);
        if (!notebook)
            return nullptr;
        // Its definitions load the sheets on which it stands.
        StyleSheet& sheet = *sheets.emplace_back(std::make_unique<StyleSheet>(path));
        sheet.setDefinitions(ReadStyleDefinitions(notebook.get()));
        return &sheet;
    }

    // Null for a file that nobody has taken styles from.
    StyleSheet* loadedFrom(std::string const& path) const
    {
        const auto isSame = [&](std::unique_ptr<StyleSheet> const& sheet) {
            std::error_code unknown;
            return std::filesystem::equivalent(sheet->name(), path, unknown);
        };
        const auto found = path.empty() ? sheets.end() : std::ranges::find_if(sheets, isSame);
        return found == sheets.end() ? nullptr : found->get();
    }

private:
    mutable std::vector<std::unique_ptr<StyleSheet>> sheets;
};

SheetFiles& sheetFiles()
{
    static Everlasting<SheetFiles> only;
    return *only;
}

// For that name in every environment.
bool defines(ExprObject const& cell, std::string_view name)
{
    ExprObject const* const data = cell.isCallOf("Cell") ? cell.part(1) : nullptr;
    if (!data || !data->isCallOf("StyleData", 1))
        return false;
    char const* const defined = data->text(1);
    return defined && defined == name;
}

// The cells of the notebook's own definitions. Those of a sheet with a name begin with the reference to it.
std::vector<ExprRef> ownDefinitions(Notebook const& notebook)
{
    std::vector<ExprRef> cells;
    ExprObject const* const definitions = notebook.getStyleDefinitions();
    if (!definitions || definitions->text()) {
        const ExprRef sheet =
            definitions
                ? ExprRef(definitions)
                : ExprRef(GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::DefaultStyleDefinitions));
        const ExprRef reference = MakeRuleExpr(MakeSymbolExpr("StyleDefinitions"), sheet);
        cells.push_back(MakeFunctionExpr("Cell", MakeFunctionExpr("StyleData", reference)));
        return cells;
    }
    ExprObject const* const list = definitions->part(1);
    for (int i = 1; list && i <= list->length(); ++i)
        cells.emplace_back(list->part(i));
    return cells;
}

void setOwnDefinitions(Notebook& notebook, std::vector<ExprRef> cells)
{
    CellListEdit(notebook).setStyleDefinitions(MakeFunctionExpr("Notebook", MakeListExpr(std::span(cells))));
}

// The options that a definition sets.
sCellStyle* optionsIn(Notebook& notebook, ExprObject const* cell)
{
    sCellStyle* const none = CellStyleWithoutValues(GetBaseCellStyle());
    std::vector<ExprObject const*> rules;
    for (int i = 2; cell && i <= cell->length(); ++i)
        rules.push_back(cell->part(i));
    sCellStyle* const style = rules.empty() ? nullptr : ReadCellStyleFromExprs(rules, none, {notebook});
    return style ? style : none;
}

ExprRef definitionCell(char const* name, sCellStyle* style)
{
    return ParseStringToExpr(WriteToText({}, [&](sNoteStream* stream) {
        WriteStringToNoteStream(stream, "Cell[StyleData[");
        WriteQuotedStringToNoteStream(stream, name, false, false, true);
        WriteStringToNoteStream(stream, "]");
        bool needComma = true;
        WriteCellStyleToNoteStream(style, {stream, nullptr}, needComma);
        WriteStringToNoteStream(stream, "]");
    }));
}

}

bool NotebookHasStyleDefinition(Notebook const& notebook, char const* name)
{
    return std::ranges::any_of(ownDefinitions(notebook),
                               [&](ExprRef const& cell) { return defines(*cell, name); });
}

sCellStyle* OwnStyleDefinition(Notebook& notebook, char const* name)
{
    const std::vector<ExprRef> cells = ownDefinitions(notebook);
    const auto own = std::ranges::find_if(cells, [&](ExprRef const& each) { return defines(*each, name); });
    return optionsIn(notebook, own == cells.end() ? nullptr : own->get());
}

void DefineNotebookStyle(Notebook& notebook, char const* name, sCellStyle* style)
{
    ChangeNotebookStyles(notebook, {&name, 1}, [&](char const*, sCellStyle*) { return style; });
}

void ChangeNotebookStyles(Notebook& notebook, std::span<char const* const> names,
                          DefinitionChange const& change)
{
    std::vector<ExprRef> cells = ownDefinitions(notebook);
    for (char const* const name : names) {
        const auto old =
            std::ranges::find_if(cells, [&](ExprRef const& each) { return defines(*each, name); });
        ExprObject const* const present = old == cells.end() ? nullptr : old->get();
        ExprRef cell = definitionCell(name, change(name, optionsIn(notebook, present)));
        if (present)
            *old = std::move(cell);
        else
            cells.push_back(std::move(cell));
    }
    setOwnDefinitions(notebook, std::move(cells));
}

void RemoveNotebookStyleDefinition(Notebook& notebook, char const* name)
{
    std::vector<ExprRef> cells = ownDefinitions(notebook);
    if (std::erase_if(cells, [&](ExprRef const& cell) { return defines(*cell, name); }) > 0)
        setOwnDefinitions(notebook, std::move(cells));
}

void RefreshStyleSheetOf(Notebook& notebook)
{
    StyleSheet* const sheet = sheetFiles().loadedFrom(notebook.filePath);
    if (!sheet)
        return;
    std::vector<ExprRef> cells;
    for (cellRecord& cell : notebook.cells)
        if (cell.type == CellType::StyleData)
            cells.push_back(ParseStringToExpr(WriteCellText(cell)));
    const ExprRef definitions = MakeFunctionExpr("Notebook", MakeListExpr(std::span(cells)));
    sheet->setDefinitions(ReadStyleDefinitions(definitions.get()));
}

void InitStyleSheetFiles()
{
    SetStyleSheetLoader(&sheetFiles());
}
