#include "Notebook/Notebook.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Options/Values/OptionStyles.h"

#include <utility>

namespace {

int lastNotebookNumber = 0;
constexpr FixCoord WidthWithoutWindow = 540 * FixCoordsPerPoint;

}

Notebook::Notebook() : number(++lastNotebookNumber), ownStyle(CellStyleWithoutValues(GetGlobalCellStyle()))
{}

Notebook::~Notebook()
{
    if (sheet)
        sheet->removeUser(*this);
}

void Notebook::letGo()
{
    GetEvaluationServices().retargetTasks(*this);
    selection = {};
}

StyleSheet* Notebook::styleSheet()
{
    if (!sheet) {
        ExprObject const* const standard =
            GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::DefaultStyleDefinitions);
        if (styleDefinitions && !styleDefinitions->text()) {
            privateSheet = std::make_unique<StyleSheet>();
            privateSheet->setDefinitions(ReadStyleDefinitions(styleDefinitions.get()));
            sheet = privateSheet.get();
        } else {
            char const* const name = (styleDefinitions ? styleDefinitions.get() : standard)->text();
            sheet = OpenStyleSheet(name ? name : "");
        }
        if (!sheet)
            sheet = &BuiltInStyleSheet();
        sheet->addUser(*this);
    }
    return sheet;
}

void Notebook::setStyleDefinitions(ExprObject const* definitions)
{
    if (sheet)
        std::exchange(sheet, nullptr)->removeUser(*this);
    privateSheet.reset();
    styleDefinitions = ExprRef(definitions);
    raiseGeneration();
}

char const* Notebook::styleEnvironment()
{
    return GetCellStyleString(ownStyle, GetCellStyleBool(ownStyle, CellStyleCommand::ShowPageBreaks)
                                            ? CellStyleCommand::PrintingStyleEnvironment
                                            : CellStyleCommand::ScreenStyleEnvironment);
}

sCellStyle* Notebook::resolvedStyle()
{
    if (!allOptions) {
        allOptions = GetGlobalCellStyle(); // what asks for it meanwhile stands on this
        NamedStyleRequest request;
        request.notebook = this;
        request.name = "Notebook";
        sCellStyle* const below = GetNamedCellStyle(request);
        EvaluationContext context(window(), this, nullptr);
        allOptions = CombineCellStyles(&context, below ? below : GetGlobalCellStyle(), ownStyle, nullptr,
                                       StyleCombination::OverlayValues, true);
    }
    return allOptions;
}

void Notebook::setStyle(sCellStyle* style)
{
    if (style == ownStyle)
        return;
    ownStyle = style;
    raiseGeneration();
}

void Notebook::raiseGeneration()
{
    allOptions = nullptr;
    ++currentGeneration;
    if (display)
        display->layoutChanged();
}

void Notebook::styleDefinitionsChanged(StyleSheet&)
{
    raiseGeneration();
}

FixCoord Notebook::cellAreaWidth() const
{
    return display ? display->width() : WidthWithoutWindow;
}

void Notebook::invalidate(cellRecord& cell, NRect const& rect)
{
    if (display)
        display->invalidate(cell, rect);
}

void Notebook::setModified(bool isModified)
{
    modified = isModified;
}

void Notebook::markStylesInUse()
{
    MarkCellStyleInUse(ownStyle);
    MarkCellStyleInUse(allOptions);
    for (CellList const* const list : {&cells, &dockedCells})
        for (cellRecord& cell : *list)
            cell.markStylesInUse();
}

void Notebook::forgetStyles()
{
    allOptions = nullptr;
}
