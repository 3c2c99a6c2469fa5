#include "Files/Opening/FileDialogs.h"

#include "Files/FileKinds.h"
#include "Files/Opening/Documents.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/WebFiles.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr StyleOption LastFolder = StyleOption::NotebookBrowseDirectory;

std::vector<std::string> patternsOf(std::initializer_list<FileFamily> families)
{
    std::vector<std::string> patterns;
    for (FileFormatRow const& row : FileFormats())
        if (std::ranges::count(families, row.family) > 0 && CanOpenFormat(row.format))
            for (const std::string_view ending : row.endings)
                if (!ending.empty())
                    patterns.push_back("*." + std::string(ending));
    return patterns;
}

std::vector<ChooserDialog::Format> formatsFor(FileUse use)
{
    using enum FileFamily;
    const auto format = [](char16_t const* name, std::initializer_list<FileFamily> families) {
        return ChooserDialog::Format{String(name), patternsOf(families)};
    };
    if (use == FileUse::ImportPictures)
        return {format(u"Pictures", {Pictures})};
    return {format(u"Documents", {Notebooks, Packages, Texts}),
            format(u"Notebooks", {Notebooks}),
            format(u"Packages", {Packages}),
            format(u"Texts", {Texts}),
            format(u"Pictures", {Pictures}),
            format(u"Movies and Sounds", {Films, Sounds})};
}

String textOf(TextResource resource)
{
    return String(GetTextResourceString(resource));
}

std::string lastFolder()
{
    const std::vector<std::string> folders = ExpandFileNameTokens(DirectoriesOfOption(LastFolder));
    return folders.empty() ? std::string() : folders.front();
}

// Style sheets and palettes have their places, where nobody looks for documents.
bool isForDocuments(std::string const& folder)
{
    return !IsPartOfProgram(folder) && !(folder + '/').starts_with(ExpandDirectoryToken("~~userbase") + '/');
}

std::vector<std::string> run(ChooserDialog& dialog)
{
    if (!dialog.run())
        return {};
    if (const std::string folder = SplitPath(dialog.paths.front()).directory; isForDocuments(folder))
        SetFileNameOption(LastFolder, folder);
    return dialog.paths;
}

// Pictures lie elsewhere than the documents that they are put into.
std::vector<std::string> runForPictures(ChooserDialog& dialog)
{
    static Everlasting<std::string> folder;
    if (!folder->empty())
        dialog.folder = *folder;
    if (!dialog.run())
        return {};
    *folder = SplitPath(dialog.paths.front()).directory;
    return dialog.paths;
}

// What kernels have added, behind the program's own formats. A kernel may add some while the dialog is open.
class AddedFormats
{
public:
    AddedFormats(ChooserDialog& dialog, FileDialog kind)
        : filters(FileFiltersOf(kind)), first(dialog.formats.size())
    {
        for (FileFilter const& filter : filters)
            dialog.formats.push_back({String(filter.label.c_str()), filter.patterns, filter.extension});
        const auto hasOptions = [](FileFilter const& filter) { return bool(filter.optionsNotebook); };
        if (std::ranges::none_of(filters, hasOptions))
            return;
        dialog.optionsTitle = textOf(TextResource::fileDialogOptionsButton);
        dialog.describe = [this](int format) {
            return optionsOf(format) ? textOf(TextResource::fileFilterDefaultDescription) : String();
        };
        dialog.showOptions = [this](int format) { return showOptions(*optionsOf(format)); };
    }
    ~AddedFormats() { closeOptions(); }
    AddedFormats(AddedFormats const&) = delete;
    AddedFormats& operator=(AddedFormats const&) = delete;

    // Null for the program's own.
    FileFilter const* find(int format) const
    {
        return std::size_t(format) < first ? nullptr : &filters[std::size_t(format) - first];
    }

private:
    ExprObject const* optionsOf(int format) const
    {
        return find(format) ? find(format)->optionsNotebook.get() : nullptr;
    }
    void closeOptions()
    {
        if (options)
            CloseNotebookUnsaved(options); // what it sets are options of the program
    }
    DesktopWindow* showOptions(ExprObject const& notebook)
    {
        closeOptions();
        DesktopWindow* window = nullptr;
        if (!notebook.hasHead("Notebook")) {
            window = OpenFileByName(nullptr, FileNameExprToPath(&notebook));
        } else if (LiveOwner<Notebook> opened = MakeUntitledNotebook();
                   TellOfReading(ReadNotebookExpression(*opened, &notebook, ContentOrigin::ofUser()))) {
            opened->setOwnStyle(SetCellStyleBool(opened->ownStyle(), StyleOption::Saveable, false));
            window = ShowNotebook(std::move(opened));
        }
        options = window ? window->notebook() : nullptr;
        return window;
    }

    std::vector<FileFilter> const filters;
    std::size_t const first;
    LiveRef<Notebook> options;
};

std::string endingOf(SavedForm const& form)
{
    return RowOfFormat(form.file).ending();
}

std::string folderOf(Notebook const& notebook)
{
    // Copies of web pages come and go. The disk of any other notebook may answer no more.
    if (notebook.needsNewName && IsInWebCache(notebook.filePath))
        return {};
    std::string folder = std::filesystem::path(notebook.filePath).parent_path().string();
    // What comes with the program has a place among the user's files, too.
    const std::string ofProgram = ExpandDirectoryToken("~~top");
    if (notebook.needsNewName && folder.starts_with(ofProgram + "/")) {
        folder.replace(0, ofProgram.size(), ExpandDirectoryToken("~~userbase"));
        MakeDirectories(folder);
    }
    return folder;
}

// With that ending, in the place of another known one.
std::string proposedName(Notebook const& notebook, std::string const& suffix)
{
    const std::filesystem::path path = notebook.filePath;
    const std::string ending = suffix.empty() ? suffix : "." + suffix;
    if (path.empty() || (notebook.needsNewName && !notebook.name.empty()))
        return notebook.name + ending;
    if (suffix.empty() || path.extension() == ending)
        return path.filename().string();
    const bool hasKnownEnding =
        path.extension() == ".txt" || FileFormatFromName(path.string()) != FileFormat::Text;
    return (hasKnownEnding ? path.stem() : path.filename()).string() + ending;
}

}

std::vector<ChosenFile> AskForFiles(FileUse use, DesktopWindow* window)
{
    constexpr TextResource titles[] = {TextResource::openFileTitle, TextResource::importTitle,
                                       TextResource::importPicturesTitle};
    const auto kind = FileDialog(use);
    ChooserDialog dialog{.purpose = ChooserDialog::OpenSeveral,
                         .title = textOf(titles[int(use)]),
                         .folder = lastFolder(),
                         .formats = formatsFor(use),
                         .parent = use == FileUse::Open ? nullptr : window};
    dialog.formats.push_back({textOf(TextResource::allFilesLabel), {"*"}});
    const AddedFormats added(dialog, kind);
    std::vector<ChosenFile> files;
    for (std::string const& path : use == FileUse::ImportPictures ? runForPictures(dialog) : run(dialog)) {
        FileFilter const* const filter = added.find(dialog.format);
        files.push_back({path, filter ? ActionOfFilter(*filter, path) : FindFileAction(kind, path)});
    }
    return files;
}

// The Palettes menu shows what lies there.
static std::string folderOfPalettes()
{
    const std::string folder = FirstDirectoryOfOption(StyleOption::PalettePath);
    return !folder.empty() && MakeDirectories(folder) ? folder : lastFolder();
}

// Saved among downloads it would be the work of others when it is opened again.
static std::string folderForOwnWork()
{
    const std::string last = lastFolder();
    return IsInTrustedPlace(last) ? last : ExpandDirectoryToken("~~userdocuments");
}

SaveChoice AskWhereToSave(Notebook& notebook, std::vector<SavedForm> const& forms, FileDialog kind)
{
    const std::string folder = folderOf(notebook);
    const bool hasExtension = notebook.isOn(StyleOption::IncludeFileExtension);
    const auto suffixOf = [&](SavedForm const& form) {
        return hasExtension || form.format != BestClipboardFormat ? endingOf(form) : std::string();
    };
    ChooserDialog dialog{.purpose = ChooserDialog::Save,
                         .title = textOf(TextResource::saveFileTitle),
                         .folder = !folder.empty() ? folder
                                   : notebook.window() && IsPaletteWindow(*notebook.window())
                                       ? folderOfPalettes()
                                       : folderForOwnWork(),
                         .parent = notebook.window()};
    for (SavedForm const& form : forms)
        dialog.formats.push_back(
            {String(RowOfFormat(form.file).title), {"*." + endingOf(form)}, suffixOf(form)});
    const AddedFormats added(dialog, kind);
    if (!dialog.formats.empty())
        dialog.name = proposedName(notebook, dialog.formats.front().suffix);
    const std::vector<std::string> paths = run(dialog);
    if (paths.empty())
        return {};
    std::string const& path = paths.front();
    if (FileFilter const* const filter = added.find(dialog.format))
        return {path, BestClipboardFormat, ActionOfFilter(*filter, path)};
    const auto named = std::ranges::find_if(
        forms, [&](SavedForm const& form) { return path.ends_with("." + endingOf(form)); });
    const ClipboardFormat form = (named == forms.end() ? forms[std::size_t(dialog.format)] : *named).format;
    if (form != BestClipboardFormat && !AgreesToPresentResults(notebook))
        return {};
    return {path, form, {}};
}

SaveChoice AskForNameOf(Notebook& notebook)
{
    const FileFormat own = FormatOfFileKind(notebook.fileKind);
    std::vector<SavedForm> forms = {{BestClipboardFormat, own}};
    for (SavedForm const& form : SavedForms())
        if (form.file != own)
            forms.push_back(form);
    return AskWhereToSave(notebook, forms, FileDialog::Save);
}
