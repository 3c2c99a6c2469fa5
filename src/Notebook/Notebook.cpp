#include "Notebook/Notebook.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/LegibleText.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/NoLoopScope.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/NotebookVariables.h"
#include "Notebook/PageHistory.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/KnownKernels.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/MenuRefresh.h"

#include <algorithm>
#include <map>
#include <random>
#include <utility>

namespace {

int lastNotebookNumber = 0;
constexpr FixCoord WidthWithoutWindow = 540 * FixCoordsPerPoint;

std::map<int, Notebook*>& livingNotebooks()
{
    static Everlasting<std::map<int, Notebook*>> only;
    return *only;
}

bool hasLightPage(Font const* own)
{
    TypedColor const& page = own->background;
    return FontHasOption(own, CommandOrOption::Background) && page.isColor() &&
           !IsDarkGround(TypedColorToRGBColor(page));
}

bool isDark(char const* environment)
{
    return environment && environment == std::string_view("Dark");
}

// The whole size comes about by drawing, and none of it by layout.
Font* enlargedByWindow(Font* font)
{
    constexpr CommandOrOption factor = CommandOrOption::ExactMagnification;
    if (font->exactMagnification == font->magnification)
        return font;
    EvaluationContext context;
    OptionValueRequest request;
    request.option = factor;
    FontDescription description = font->description;
    description.values[std::size_t(FontOptionIndex(factor))] =
        MakeOptionValue(context, MakeRealExpr(font->magnification).get(), request);
    return FontFromDescription(description);
}

bool isKnownKernel(char const* name)
{
    constexpr std::string_view always[] = {"Automatic", "Local", "None"};
    return std::ranges::count(always, name) > 0 || SettingsOfKernel(name);
}

// What the user has set for all notebooks of a kernel, laid over the style; null for nothing. One that he has
// not set up may have a language of its own, so nothing in its inputs shows as wrong.
CellStyle* withOptionsOfKernel(CellStyle* style, char const* kernel)
{
    if (kernel && !isKnownKernel(kernel)) {
        for (const StyleOption option : {StyleOption::AutoStyleOptionsHighlightSyntaxErrors,
                                         StyleOption::AutoStyleOptionsHighlightEmphasizedSyntaxErrors})
            style = SetCellStyleBool(style, option, false);
        return style;
    }
    const ExprRef options = NotebookOptionsOfKernel(kernel);
    std::vector<ExprObject const*> rules;
    for (int i = 1; options && i <= options->length(); ++i)
        rules.push_back(options->part(i));
    return rules.empty() ? nullptr : ReadCellStyleFromExprs(rules, style);
}

// What the style does not set itself is as it is for the whole program.
CellStyle* onGlobalOptions(CellStyle* style)
{
    return CombineCellStyles(nullptr, GetGlobalCellStyle(), style, nullptr, StyleCombination::OverlayValues,
                             false);
}

ExprObject const* standardSheet()
{
    return GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultStyleDefinitions);
}

// Of notebooks that say nothing of their own.
CellStyle* standardStyle(char const* environment)
{
    StyleSheet* const sheet = OpenStyleSheet(NamedStyleSheet(standardSheet()));
    CellStyle* const values = sheet ? sheet->namedValues("Notebook", environment) : nullptr;
    return values ? onGlobalOptions(values) : nullptr;
}

}

Notebook::Notebook()
    : number(++lastNotebookNumber), own(CellStyleWithNothingSet(GetGlobalCellStyle())),
      undoHistory(std::make_unique<UndoHistory>())
{
    livingNotebooks()[number] = this;
}

Notebook::~Notebook()
{
    if (sheet)
        sheet->removeUser(*this);
}

void Notebook::letGo()
{
    changes().clear();
    livingNotebooks().erase(number);
    ForgetNotebookChange(*this);
    ForgetSelectionOverObjects(this);
    GetOptionTriggers().forget(&optionTrigger);
    GetEvaluationServices().notebookClosed(*this);
    selection = {};
    for (CellList const* const list : {&cells, &dockedCells})
        for (Cell& cell : *list)
            cell.dispose();
    if (!isCopy && !filePath.empty())
        UpdateReferringCells();
}

StyleSheet* Notebook::styleSheet()
{
    if (!sheet) {
        const ExprRef own = styleDefinitions ? styleDefinitions : DefinitionsBelow(*this);
        ExprObject const* const definitions = own ? own.get() : standardSheet();
        const SheetPlaces places = {FolderOfNotebook(*this), !own || MayReachOut(*this), isCopy};
        if (definitions->isCallOf("Notebook")) {
            privateSheet = std::make_unique<StyleSheet>();
            sheet = privateSheet.get(); // empty for what asks for it meanwhile, as messages do
            sheet->setDefinitions(ReadStyleDefinitions(definitions, places));
            ++currentStylesStamp;
        } else {
            sheet = OpenStyleSheetOfDocument(NamedStyleSheet(definitions), places);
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
    stylesChanged();
}

// A notebook that brings a light page looks on a dark desktop as it does elsewhere.
char const* Notebook::styleEnvironment()
{
    ExprObject const* const name = GetCellStyleExpr(own, GetCellStyleBool(own, StyleOption::ShowPageBreaks)
                                                             ? StyleOption::PrintingStyleEnvironment
                                                             : StyleOption::ScreenStyleEnvironment);
    char const* const environment = name ? name->text() : nullptr;
    return isDark(environment) && hasLightPage(own->font) ? InternText("Working") : environment;
}

CellStyle* Notebook::style()
{
    if (!allOptions) {
        allOptions = GetGlobalCellStyle(); // what asks for it meanwhile stands on this
        allOptions = NotebookStyleForKernel(*this, nullptr);
        if (char const* const kernel = GetCellStyleString(allOptions, StyleOption::Evaluator))
            allOptions = NotebookStyleForKernel(*this, kernel);
    }
    return allOptions;
}

CellStyle* NotebookStyleForKernel(Notebook& notebook, char const* kernel)
{
    // What a style sheet says about windows is not for its own, which may have no brackets to select its
    // cells.
    CellStyle* const named = ShowsDefinitions(notebook) ? standardStyle(notebook.styleEnvironment())
                                                        : GetNamedCellStyle({notebook, "Notebook"});
    CellStyle* const below = named ? named : GetGlobalCellStyle();
    CellStyle* const ofKernel = withOptionsOfKernel(below, kernel);
    EvaluationContext context(notebook);
    CellStyle* style = CombineCellStyles(&context, ofKernel ? ofKernel : below, notebook.ownStyle(), nullptr,
                                         StyleCombination::OverlayValues, true);
    // Pages have the same lines at every size: the window draws them larger.
    if (GetCellStyleBool(style, StyleOption::ShowPageBreaks))
        style = CellStyleWithFont(style, enlargedByWindow(style->font));
    // On a light page nobody can read what stands on the controls of a dark desktop.
    ExprObject const* const desktop =
        GetCellStyleExpr(GetSessionCellStyle(), StyleOption::ScreenStyleEnvironment);
    if (desktop && isDark(desktop->text()) && !isDark(notebook.styleEnvironment()))
        style = SetCellStyleKeyword(style, StyleOption::ControlsRendering, ControlsRendering::Generic);
    return style;
}

void Notebook::setOwnStyle(CellStyle* style)
{
    style = onGlobalOptions(style);
    if (style == own)
        return;
    own = style;
    stylesChanged();
}

void Notebook::globalOptionsChanged()
{
    own = onGlobalOptions(own);
    stylesChanged();
}

void Notebook::recordWindowOptions(CellStyle* style)
{
    if (std::exchange(own, style) == style)
        return;
    allOptions = nullptr;
    markOptionsChanged();
    InvalidateMenus(MenuRefresh::Checks);
}

void Notebook::raiseGeneration()
{
    allOptions = nullptr;
    ++currentGeneration;
    GetOptionTriggers().fire(&optionTrigger);
    InvalidateMenus(MenuRefresh::Checks);
    if (display)
        display->layoutChanged();
}

// The rules of groups are styles too, and so is what begins between cells, unless somebody has chosen that.
void Notebook::stylesChanged()
{
    if (Cell const* const cell = selection.prospectiveCell.get();
        cell && cell->styleName == InternText(DefaultNewCellStyleName(*this)) &&
        cell->ownStyle() == CellStyleWithNothingSet(cell->ownStyle()))
        selection.prospectiveCell = {};
    ++currentStylesStamp;
    raiseGeneration();
    if (!cells.isEmpty())
        NoLoopScope::afterwards([notebook = LiveRef<Notebook>(*this)] {
            if (notebook)
                ComputeAutomaticCellGroups(*notebook);
        });
}

void Notebook::styleDefinitionsChanged(StyleSheet&)
{
    stylesChanged();
}

FixCoord Notebook::cellAreaWidth() const
{
    return display ? display->width() : WidthWithoutWindow;
}

WindowFrame Notebook::windowFrame()
{
    return GetCellStyleKeyword<WindowFrame>(style(), StyleOption::WindowFrame);
}

void Notebook::invalidate(Cell& cell, Rect const& rect)
{
    if (display)
        display->invalidate(OutermostCell(cell), RectInOutermostCell(cell, rect));
}

void Notebook::setModified(bool isModified)
{
    if (isModified) {
        NoteNotebookChange(*this);
        undoHistory->contentChanged();
    } else {
        ForgetChosenValues(*this);
        undoHistory->contentSaved();
    }
    if (std::exchange(modified, isModified) != isModified && display)
        display->modifiedChanged();
}

void Notebook::markOptionsChanged()
{
    if (isOn(StyleOption::ClosingAutoSave))
        setModified(true);
}

void Notebook::updateCounterReaders()
{
    for (LiveRef<Cell> const& cell : std::exchange(counterReaders, {})) {
        if (cell)
            FormatCellAnew(*cell);
    }
    if (!isCopy)
        UpdateReferringCells();
}

NotebookVariables& Notebook::variables()
{
    if (!ownVariables)
        ownVariables = std::make_unique<NotebookVariables>();
    return *ownVariables;
}

PageHistory& Notebook::history()
{
    if (!pageHistory)
        pageHistory = std::make_unique<PageHistory>(*this);
    return *pageHistory;
}

void Notebook::collectCellIDs()
{
    if (!cellIDs.empty())
        return;
    cellIDs.insert(0); // for none
    for (Cell const& cell : cells)
        cellIDs.insert(cell.cellID);
}

std::int64_t Notebook::allocateCellID(std::int64_t wanted)
{
    if (wanted == 0 && !isOn(StyleOption::CreateCellID))
        return 0;
    collectCellIDs();
    static std::minstd_rand numbers{std::random_device()()};
    while (wanted <= 0 || !cellIDs.insert(wanted).second)
        wanted = std::int64_t(numbers());
    return wanted;
}

void Notebook::markStylesInUse()
{
    MarkCellStyleInUse(own);
    MarkCellStyleInUse(allOptions);
    if (selection.content)
        selection.content->markStylesInUse();
    if (selection.prospectiveCell)
        selection.prospectiveCell->markStylesInUse();
    for (CellList const* const list : {&cells, &dockedCells})
        for (Cell& cell : *list)
            cell.markStylesInUse();
}

void Notebook::forgetStyles()
{
    allOptions = nullptr;
}

int NextNotebookNumber()
{
    return ++lastNotebookNumber;
}

Notebook* NotebookFromNumber(int number)
{
    auto const found = livingNotebooks().find(number);
    return found == livingNotebooks().end() ? nullptr : found->second;
}
