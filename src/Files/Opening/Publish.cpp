#include "Files/Opening/Publish.h"

#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Export/ExportForms.h"
#include "Export/ReferencedPages.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/SaveNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ShellState.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileFormats.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {

// What was published last, until the user has said where it goes.
struct Published
{
    LiveOwner<Notebook> copy;
    std::string name;
};
Published& published()
{
    static Everlasting<Published> only;
    return *only;
}

std::string ending()
{
    return "." + RowOfFormat(FileFormat::ViewerNotebook).ending();
}

void removeHiddenCells(Notebook& notebook)
{
    std::vector<cellRecord*> hidden;
    for (cellRecord& cell : notebook.cells)
        if (IsOutOfSight(cell))
            hidden.push_back(&cell);
    CellListEdit edit(notebook, CellListEdit::Undo::None);
    for (cellRecord* const cell : hidden)
        edit.remove(*cell);
}

ExprRef withNumbersOfOthers(ExprObject const* expression, Place const& reader)
{
    if (!HasArguments(expression) || expression->isPackedArray())
        return ExprRef(expression);
    ExprObject const* const named =
        expression->hasHead("CounterBox") && expression->length() == 2 ? expression->part(2) : nullptr;
    if (!named || !named->isListOf(2) || !named->text(1) || !named->text(2))
        return ExprMapParts(expression,
                            [&](ExprObject const* part) { return withNumbersOfOthers(part, reader); });
    const Place place = GetCellServices().referencedCell(reader, {named->text(1), named->text(2)});
    if (!place.cell || place.notebook == reader.notebook)
        return ExprRef(expression);
    if (char const* const counter = expression->text(1); counter && IsPageCounter(counter))
        CountPagesOf(*place.notebook);
    const ExprRef number =
        GetCellServices().counterValue(EvaluationContext(place), ExprRef(expression->part(1)).get());
    return number && number->isNumber() ? MakeStringExpr(ExprToString(number.get())) : ExprRef(expression);
}

// The dialog is a notebook, whose button comes back here.
bool publish(Notebook& notebook)
{
    const LiveRef<Notebook> original = notebook;
    if (!AgreesToPresentResults(notebook) || !original)
        return false;
    const bool hidesCells = std::ranges::any_of(notebook.cells, IsOutOfSight);
    const NoteDialogButton hidden = hidesCells ? AskAboutHiddenCells(notebook) : NoteDialogButton::Yes;
    if (hidden == NoteDialogButton::Cancel || !original)
        return false;
    const std::string name =
        notebook.filePath.empty() ? notebook.name : std::filesystem::path(notebook.filePath).stem().string();
    LiveOwner<Notebook> copy = CopyNotebook(notebook);
    if (!copy)
        return false;
    KeepNumbersOfOthers(*copy, *original);
    HoldStyleSheets(*copy, FolderOfNotebook(*original));
    if (hidden == NoteDialogButton::No)
        removeHiddenCells(*copy);
    copy->fileKind = Notebook::FileKind::ViewerNotebook;
    copy->setOwnStyle(SetCellStyleBool(copy->ownStyle(), CellStyleCommand::Saveable, false));
    published() = {std::move(copy), name};
    return OpenNotebookFile(GetStartupDirectories().top +
                            "/SystemFiles/FrontEnd/Documents/PublishToDialog.nb");
}

bool saveCopy(Notebook& dialog)
{
    const LiveRef<Notebook> open = dialog;
    const std::string pattern = "*" + ending();
    MacNavDialog where{.purpose = MacNavDialog::Save,
                       .name = published().name + ending(),
                       .formats = {{NString(FromUTF8(RowOfFormat(FileFormat::ViewerNotebook).title)),
                                    {pattern},
                                    RowOfFormat(FileFormat::ViewerNotebook).ending()}},
                       .parent = dialog.window()};
    if (!published().copy || !where.run() || !SaveNotebookCopy(*published().copy, where.paths.front()))
        return false;
    published() = {};
    CloseNotebook(open);
    return true;
}

bool run(Notebook& notebook, MenuCommandRecord const& record)
{
    return record.keyword() == "Save" ? saveCopy(notebook) : publish(notebook);
}

}

void KeepNumbersOfOthers(Notebook& copy, Notebook& original)
{
    if (original.cells.isEmpty())
        return;
    const Place reader(*original.cells.first());
    const PlaceScope place(reader);
    for (cellRecord& cell : copy.cells) {
        const std::string text = cell.textForm ? std::string() : WriteCellText(cell);
        if (text.find("CounterBox") == text.npos)
            continue;
        const ExprRef numbered = withNumbersOfOthers(ParseStringToExpr(text).get(), reader);
        SetTextOfCopy(cell, WriteToText({}, [&](sNoteStream* stream) {
                          FullFormToNoteStream(numbered.get(), stream);
                      }));
    }
}

void InitPublishing()
{
    static constexpr CommandHandler Commands[] = {{NMenuCommand::PublishToLumidex, OnNotebook<run>}};
    AddCommandHandlers(Commands);
}
