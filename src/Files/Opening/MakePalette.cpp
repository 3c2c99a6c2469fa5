#include "Files/Opening/MakePalette.h"

#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/InternedStrings.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/DesktopWindow.h"

namespace {

CellStyle* withRules(CellStyle* style, std::string_view rules, Notebook& notebook)
{
    const ExprRef list = ParseStringToExpr(rules);
    std::vector<ExprObject const*> given;
    for (int i = 1; i <= list->length(); ++i)
        given.push_back(list->part(i));
    return ReadCellStyleFromExprs(given, style, {notebook});
}

// All that its named style says becomes the cell's own; only what the palette decides for all cells does not.
void standAlone(CellListEdit& edit, Cell& cell)
{
    constexpr CommandOrOption ofPalette[] = {CommandOrOption::ShowCellLabel,
                                             CommandOrOption::ShowCellTags,
                                             CommandOrOption::WindowToolbars,
                                             CommandOrOption::ShowCellBracket,
                                             CommandOrOption::Active,
                                             CommandOrOption::Deployed,
                                             CommandOrOption::CellMargins,
                                             CommandOrOption::PageWidth,
                                             CommandOrOption::ImageMargins,
                                             CommandOrOption::CellOpen,
                                             CommandOrOption::MenuCommandKey,
                                             CommandOrOption::MenuPosition,
                                             CommandOrOption::ScrollingOptionsPagewiseScrolling};
    CellStyle* const named =
        GetNamedCellStyle({.place = cell, .name = cell.styleName, .withFurtherNames = true});
    CellStyle* style = named ? MergeCellStyleValues(named, cell.ownStyle()) : cell.ownStyle();
    for (const CommandOrOption option : ofPalette)
        style = MarkCellStyleOption(style, option, false);
    edit.setStyle(cell, InternText("NotebookDefault"), style);
}

// From now on it is no copy that is only looked at.
DesktopWindow* show(LiveOwner<Notebook> made)
{
    made->isCopy = false;
    made->setModified(true);
    DesktopWindow* const window = ShowNotebook(std::move(made));
    window->select();
    return window;
}

bool makePalette(Notebook& notebook)
{
    return GeneratePaletteFromNotebook(notebook);
}

bool makeNotebook(CommandCall&)
{
    const std::vector<DesktopWindow*> windows = MatchingWindows(NotebookWindows | PaletteWindows);
    return !windows.empty() && GenerateNotebookFromPalette(*windows.front()->notebook());
}

}

DesktopWindow* GeneratePaletteFromNotebook(Notebook& notebook)
{
    LiveOwner<Notebook> palette = CopyNotebook(notebook);
    if (!palette)
        return nullptr;
    palette->filePath.clear();
    palette->name = NextUntitledName();
    palette->fileKind = Notebook::FileKind::Notebook;
    {
        CellListEdit edit(*palette, CellListEdit::Undo::None);
        for (Cell& cell : palette->cells)
            standAlone(edit, cell);
    }
    CellStyle* const style = MarkCellStyleOption(palette->ownStyle(), CommandOrOption::WindowMargins, false);
    palette->setOwnStyle(withRules(
        style,
        "{WindowFrame -> \"Palette\", WindowFrameElements -> {\"CloseBox\", \"MinimizeBox\"}, "
        "ShowCellLabel -> False, ShowCellTags -> False, WindowToolbars -> {}, ShowCellBracket -> False, "
        "Active -> True, Deployed -> True, WindowClickSelect -> False, Editable -> False, "
        "ScrollingOptions -> {\"PagewiseScrolling\" -> True, \"VerticalScrollRange\" -> Fit}, "
        "WindowSize -> {Fit, Fit}, CellMargins -> 0, ImageMargins -> 0, CellOpen -> True, "
        "ClosingAutoSave -> True}",
        *palette));
    palette->setOwnStyle(withRules(palette->ownStyle(),
                                   palette->cells.size() > 1 ? "{WindowElements -> {\"VerticalScrollBar\"}}"
                                                             : "{WindowElements -> {}}",
                                   *palette));
    return show(std::move(palette));
}

DesktopWindow* GenerateNotebookFromPalette(Notebook& palette)
{
    LiveOwner<Notebook> made = MakeUntitledNotebook();
    FollowDefaultNotebook(*made);
    CellStyle* const style = made->ownStyle();
    const ExprRef sheet = made->getStyleDefinitions();
    std::vector<Cell*> cells;
    for (Cell& cell : palette.cells)
        cells.push_back(&cell);
    CopyCells(cells, *made); // which brings the options of the palette
    made->setStyleDefinitions(sheet.get());
    made->setOwnStyle(style);
    return show(std::move(made));
}

void InitPaletteMaking()
{
    static constexpr CommandHandler Commands[] = {{CommandOrOption::GeneratePalette, OnNotebook<makePalette>},
                                                  {CommandOrOption::GenerateNotebook, makeNotebook}};
    AddCommandHandlers(Commands);
}
