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
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ChooserDialog.h"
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
    std::string folder; // of the original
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

// Counts as before, though others before the cell have gone.
void keepCounters(CellListEdit& edit, Cell& cell, std::vector<CounterChange> const& before)
{
    std::vector<ExprRef> assignments;
    const std::vector<CounterChange> now = CountersBefore(cell);
    for (CounterChange const& counter : before) {
        auto const left = std::ranges::find(now, counter.name, &CounterChange::name);
        if ((left == now.end() ? 0 : left->value) != counter.value)
            assignments.push_back(MakeListExpr(MakeStringExpr(counter.name), MakeIntegerExpr(counter.value)));
    }
    if (assignments.empty())
        return;
    // What its style says comes after these.
    if (ExprObject const* const own = GetCellStyleExpr(cell.style(), StyleOption::CounterAssignments);
        own->isList())
        std::ranges::copy(ArgumentsOf(own), std::back_inserter(assignments));
    edit.setStyle(cell, cell.styleName,
                  SetCellStyleExpr(cell.ownStyle(), StyleOption::CounterAssignments,
                                   MakeListExpr(std::span<ExprRef const>(assignments)).get()));
}

void removeHiddenCells(Notebook& notebook)
{
    std::vector<Cell*> hidden;
    std::vector<std::pair<Cell*, std::vector<CounterChange>>> behindHidden;
    for (Cell& cell : notebook.cells)
        if (IsOutOfSight(cell))
            hidden.push_back(&cell);
        else if (!hidden.empty() && hidden.back() == cell.node().previous)
            behindHidden.emplace_back(&cell, CountersBefore(cell));
    CellListEdit edit(notebook, CellListEdit::Undo::None);
    for (Cell* const cell : hidden)
        edit.remove(*cell);
    for (auto const& [cell, counters] : behindHidden)
        keepCounters(edit, *cell, counters);
}

ExprRef withNumbersOfOthers(ExprObject const* expression, Place const& reader, HiddenCells hidden)
{
    if (!HasArguments(expression) || expression->isPackedArray())
        return ExprRef(expression);
    ExprObject const* const named =
        expression->hasHead("CounterBox") && expression->length() == 2 ? expression->part(2) : nullptr;
    CellReference reference;
    if (named && named->isString())
        reference = {nullptr, named->text()};
    else if (named && named->isListOf(2))
        reference = {named->text(1), named->text(2)};
    if (!reference.tag)
        return ExprMapParts(
            expression, [&](ExprObject const* part) { return withNumbersOfOthers(part, reader, hidden); });
    const Place place = GetCellServices().referencedCell(reader, reference);
    const bool isForReaders = place.cell && place.notebook == reader.notebook &&
                              (hidden == HiddenCells::Stay || !IsOutOfSight(*place.cell));
    if (!place.cell || isForReaders)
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
    const AlertButton hidden = hidesCells ? AskAboutHiddenCells(notebook) : AlertButton::Yes;
    if (hidden == AlertButton::Cancel || !original)
        return false;
    const std::string name =
        notebook.filePath.empty() ? notebook.name : std::filesystem::path(notebook.filePath).stem().string();
    LiveOwner<Notebook> copy = CopyNotebook(notebook);
    if (!copy)
        return false;
    PreparePublishedCopy(*copy, *original, hidden == AlertButton::No ? HiddenCells::Go : HiddenCells::Stay);
    HoldStyleSheets(*copy, FolderOfNotebook(*original));
    copy->fileKind = Notebook::FileKind::ViewerNotebook;
    copy->setOwnStyle(SetCellStyleBool(copy->ownStyle(), StyleOption::Saveable, false));
    published() = {std::move(copy), name, FolderOfNotebook(*original)};
    return OpenNotebookFile(GetStartupDirectories().top +
                            "/SystemFiles/FrontEnd/Documents/PublishToDialog.nb");
}

bool saveCopy(Notebook& dialog)
{
    const LiveRef<Notebook> open = dialog;
    const std::string pattern = "*" + ending();
    ChooserDialog where{.purpose = ChooserDialog::Save,
                        .folder = published().folder,
                        .name = published().name + ending(),
                        .formats = {{String(FromUTF8(RowOfFormat(FileFormat::ViewerNotebook).title)),
                                     {pattern},
                                     RowOfFormat(FileFormat::ViewerNotebook).ending()}},
                        .parent = dialog.window()};
    if (!published().copy || !where.run() || !SaveNotebookCopy(*published().copy, where.paths.front()))
        return false;
    published() = {};
    CloseNotebook(open);
    return true;
}

bool run(Notebook& notebook, CommandRecord const& record)
{
    return record.keyword() == "Save" ? saveCopy(notebook) : publish(notebook);
}

}

void PreparePublishedCopy(Notebook& copy, Notebook& original, HiddenCells hidden)
{
    if (original.cells.isEmpty())
        return;
    const Place reader(*original.cells.first());
    const PlaceScope place(reader);
    for (Cell& cell : copy.cells) {
        const std::string text = cell.textForm ? std::string() : WriteCellText(cell);
        if (text.find("CounterBox") == text.npos)
            continue;
        const ExprRef numbered = withNumbersOfOthers(ParseStringToExpr(text).get(), reader, hidden);
        SetTextOfCopy(cell, WriteToText({}, [&](TextStream* stream) {
                          WriteExprToTextStream(numbered.get(), stream);
                      }));
    }
    if (hidden == HiddenCells::Go)
        removeHiddenCells(copy);
}

void InitPublishing()
{
    static constexpr CommandHandler Commands[] = {{CommandOrOption::PublishToLumidex, OnNotebook<run>}};
    AddCommandHandlers(Commands);
}
