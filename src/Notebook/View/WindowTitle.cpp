#include "Notebook/View/WindowTitle.h"

#include "Boxes/EvaluationServices.h"
#include "Editing/Undo.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/Text/WritingDirection.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CellStyle.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/KnownKernels.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

#include <filesystem>
#include <string_view>

namespace {

String textOf(TextResource resource)
{
    return String(GetTextResourceString(resource));
}

String nameOf(Notebook const& notebook, std::string_view kind)
{
    const bool isWhole =
        kind == "PathName" || kind == "Pathname" || kind == "FullFilename" || kind == "FullFileName";
    return String(InWrittenOrder(
        FromUTF8(isWhole && !notebook.filePath.empty() ? notebook.filePath : NameOfNotebook(notebook))));
}

// Titles that follow the file; any other text is the title itself.
bool followsFile(std::string_view title)
{
    constexpr std::string_view names[] = {"Automatic",     "Filename",      "FileName",
                                          "ShortFilename", "ShortFileName", "PathName",
                                          "Pathname",      "FullFilename",  "FullFileName"};
    return std::ranges::find(names, title) != std::end(names);
}

// Any other name that a stranger gives could speak for his notebook.
bool isKernelOfUser(std::string_view name)
{
    return SettingsOfKernel(std::string(name).c_str()) != nullptr;
}

}

std::string NameOfNotebook(Notebook const& notebook)
{
    return notebook.filePath.empty() ? notebook.name
                                     : std::filesystem::path(notebook.filePath).filename().string();
}

String NotebookTitle(Notebook& notebook, TitleUse use)
{
    CellStyle const* const style = notebook.style();
    char const* const asked = GetCellStyleString(style, StyleOption::WindowTitle);
    // Another name than the file's could make a foreign one look like the user's own, or like a question. A
    // palette looks like one already: it says where it lies.
    const bool isPalette = notebook.windowFrame() == WindowFrame::Palette && use == TitleUse::Window;
    const std::string_view title = MayReachOut(notebook) ? asked ? asked : "None"
                                   : isPalette           ? "FullFileName"
                                                         : "Automatic";
    if (title == "None" && use == TitleUse::Window)
        return {};

    const bool isText = title != "None" && !followsFile(title);
    String text = isText ? String(title) : nameOf(notebook, title);
    if (use == TitleUse::Name)
        return text;
    if (GetEvaluationServices().hasRunningEvaluation(notebook))
        text.append(textOf(TextResource::titleEvaluatingMark));
    if (notebook.isTemplate)
        text.append(textOf(TextResource::titleTemplateMark));
    if (isText)
        return text;
    if (CellStyleSetsOption(notebook.ownStyle(), StyleOption::Evaluator))
        if (char const* const evaluator = GetCellStyleString(style, StyleOption::Evaluator);
            evaluator && (MayReachOut(notebook) || isKernelOfUser(evaluator)))
            text.append(u" (").append(String(evaluator)).append(u")");
    if (GetCellStyleBool(style, StyleOption::DebuggerSettingsDebuggerEnabled))
        text.append(textOf(TextResource::titleDebuggerMark));
    if (DebugFlag && use == TitleUse::Window)
        text.append(u"  <mode: debug>");
    return text;
}

// A file cannot decide that what its reader has typed into it is lost. Undo leaves what a control has used
// meanwhile. In the help nobody types; there are only results of the examples.
static bool holdsTypedWords(Notebook& notebook)
{
    const bool isTyped = notebook.changes().canUndo() || HoldsChosenValues(notebook);
    return !IsHelpBrowser(notebook) && !notebook.origin->file.empty() && isTyped && notebook.window() &&
           !IsPaletteWindow(*notebook.window());
}

bool ShowsModifiedMark(Notebook& notebook)
{
    const bool isAskedAbout =
        notebook.isOn(StyleOption::Saveable) && notebook.isOn(StyleOption::ClosingSaveDialog);
    return notebook.isModified() && (isAskedAbout || holdsTypedWords(notebook));
}
