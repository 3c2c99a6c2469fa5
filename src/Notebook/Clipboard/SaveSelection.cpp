#include "Notebook/Clipboard/SaveSelection.h"

#include "Cells/Layout/PageGeometry.h"
#include "Export/ExportForms.h"
#include "Export/PrintNotebook.h"
#include "Export/ReferencedPages.h"
#include "Expressions/BuiltinSymbols.h"
#include "Files/Opening/FileDialogs.h"
#include "Files/Packages/WritePackage.h"
#include "Files/PictureConverters.h"
#include "Files/SaveNotebook.h"
#include "Files/TextEncodings.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/MovedReferences.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/UserInterrupt.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <utility>

namespace {

struct SaveRequest
{
    std::string path;
    std::optional<ClipboardFormat> format;
    std::string convertedFormat = {}; // by a program that kernels have registered
};

std::optional<ClipboardFormat> formatNamed(char const* name)
{
    if (name && name == std::string_view("Notebook"))
        return ClipboardFormat::CompleteNotebook;
    return name ? KeywordFromName<ClipboardFormat>(name) : std::nullopt;
}

SaveRequest requestOf(ExprObject const* argument)
{
    if (!argument || (argument->isList() && argument->length() == 0))
        return {};
    if (!argument->isList())
        return {{}, formatNamed(argument->text())};
    SaveRequest request = {ExpandDirectoryToken(FileNameExprToPath(argument->part(1))),
                           ClipboardFormat::Text};
    if (char const* const name = argument->length() > 1 ? argument->text(2) : nullptr) {
        request.format = formatNamed(name);
        if (GetPictureConverters().canExport(name))
            request.convertedFormat = name;
    }
    return request;
}

// Expressions say in ASCII what they mean.
bool isPlainTextForm(ClipboardFormat format)
{
    return format == ClipboardFormat::Text || format == ClipboardFormat::PlainText ||
           format == ClipboardFormat::InputText;
}

// In which other programs want their texts.
char const* externalEncoding()
{
    char const* const name =
        GetCellStyleString(GetGlobalCellStyle(), StyleOption::ExternalDataCharacterEncoding);
    return name && *name ? name : "UTF8";
}

// Programs are read by people and kernels, so they have titles and text, unless the user wants only code.
std::string programOf(Clipboard const& copied)
{
    PackageWriter writer(copied.notebook(), nullptr);
    ExprObject const* const onlyCode = ExportSetting("Package", "WriteOnlyCodeCells");
    if (onlyCode && onlyCode == BuiltinSymbol(Symbol::True))
        writer.leaveOutText();
    return writer.write();
}

// What is saved, of which notebook.
struct SavedCells
{
    enum Part
    {
        Selection,
        All
    };
    SavedCells(Notebook& notebook, Part part) : notebook(notebook), isWhole(part == All)
    {
        CountPagesFor(notebook);
        std::vector<Cell*> cells;
        for (Cell& cell : notebook.cells)
            cells.push_back(&cell);
        if (isWhole)
            copied.setCells(cells);
        else
            CopySelection(notebook, copied);
    }

    LiveRef<Notebook> const notebook;
    bool const isWhole;
    Clipboard copied;

    // One cell is a picture for a place in another document, however large.
    bool isLongerThanPage() const
    {
        return copied.cells().size() > 1 &&
               DrawnCells(copied.notebook(), {.look = DocumentLook::Paper}).area().height() >
                   PrintableSize(notebook->style()).y;
    }

    std::string render(Clipboard const& written, ClipboardFormat format) const
    {
        if (format == ClipboardFormat::PDF && (isWhole || isLongerThanPage()))
            return DrawPrintedPages(*notebook, isWhole ? PrintedPart::All : PrintedPart::Selection,
                                    FileFormat::PDF);
        if (format == ClipboardFormat::Package)
            return programOf(written);
        std::optional<RenderedForm> form = RenderForm(written, format, ExportUse::File);
        if (form && isPlainTextForm(format))
            return SpelledInEncoding(FromUTF8(form->data), externalEncoding());
        return form ? std::move(form->data) : std::string();
    }
};

bool convert(SavedCells const& cells, SaveRequest const& request)
{
    const CountedRef<Bitmap> bitmap =
        DrawnCells(cells.copied.notebook(), {.look = DocumentLook::Document}).bitmap();
    if (bitmap && GetPictureConverters().exportFile(request.path, request.convertedFormat, *bitmap))
        return true;
    ReportError(TextResource::nothingToSaveAs);
    return false;
}

// The window goes on with its own file.
void tellOfCopy(Notebook const& notebook, std::string const& path)
{
    const std::string name = SplitPath(path).name;
    const MessageArgument arguments[] = {name};
    ShowStatusForMoment(notebook, FormatAlertText(TextResource::copySavedStatus, arguments));
}

bool save(SavedCells const& cells, std::string const& path, ClipboardFormat format)
{
    Clipboard shown;
    const bool asks = IsForReaders(format) && CopyShownCells(cells.copied, shown);
    const AlertButton answer = asks ? AskAboutHiddenCells(*cells.notebook) : AlertButton::Yes;
    if (answer == AlertButton::Cancel)
        return false;
    const int interrupts = UserInterruptCount();
    Clipboard const& written = answer == AlertButton::No ? shown : cells.copied;
    Clipboard moved;
    const bool isMoved = format == ClipboardFormat::CompleteNotebook &&
                         TakeWithFilesSeenFrom(SplitPath(path).directory, written, moved);
    std::string data = cells.render(isMoved ? moved : written, format);
    if (!data.empty()) {
        if (!SaveForOthers(path, std::move(data)))
            return false;
        if (cells.notebook)
            tellOfCopy(*cells.notebook, path);
        if (format == ClipboardFormat::Package && HasCommentsForCode(written.notebook()))
            ReportError(TextResource::programWithoutCode, SplitPath(path).name);
        return true;
    }
    if (interrupts == UserInterruptCount())
        ReportError(TextResource::nothingToSaveAs);
    return false;
}

// What the argument leaves open the user chooses.
bool save(SavedCells const& cells, CommandRecord const& record)
{
    const SaveRequest request = requestOf(record.argument.get());
    if (!request.convertedFormat.empty())
        return convert(cells, request);
    if (!request.path.empty() && request.format)
        return save(cells, request.path, *request.format);
    const std::optional<SavedForm> named = request.format ? SavedFormOf(*request.format) : std::nullopt;
    if (!request.path.empty() || (request.format && !named)) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    std::vector<SavedForm> forms = named ? std::vector{*named} : SavedForms();
    // The first is what the dialog proposes.
    if (cells.copied.cells().size() == 1 && IsGraphicAlone(*cells.copied.cells().first()))
        std::ranges::stable_partition(forms,
                                      [](SavedForm const& form) { return form.file == FileFormat::PNG; });
    const SaveChoice choice = AskWhereToSave(*cells.notebook, forms, FileDialog::SaveSelection);
    if (choice.path.empty() || !cells.notebook)
        return false;
    if (!choice.action)
        return save(cells, choice.path, choice.form);
    RunFileAction(choice.action, choice.path, cells.notebook->window());
    return true;
}

}

AlertButton AskAboutHiddenCells(Notebook const& notebook)
{
    if (NoDialogMode)
        return AlertButton::Yes;
    const DesktopAlert question{.message = FormatAlertText(TextResource::writeHiddenCellsText, {}),
                                .defaultButton = AlertButton::No,
                                .cancelButton = AlertButton::Cancel,
                                .otherButton = AlertButton::Yes,
                                .parent = notebook.window()};
    return question.run();
}

bool SaveSelectionSpecial(Notebook& notebook, CommandRecord const& record)
{
    const SavedCells selected(notebook, SavedCells::Selection);
    return !selected.copied.isEmpty() && save(selected, record);
}

bool SaveNotebookSpecial(Notebook& notebook, CommandRecord const& record)
{
    return save(SavedCells(notebook, SavedCells::All), record);
}

bool SaveNotebookInForm(Notebook& notebook, std::string const& path, ClipboardFormat form)
{
    return save(SavedCells(notebook, SavedCells::All), path, form);
}
