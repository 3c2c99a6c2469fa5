#include "Files/Opening/FileDialogs.h"

#include "Files/FileTypes.h"
#include "Files/Opening/Documents.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Platform/MacWindow.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr CellStyleCommand LastFolder = CellStyleCommand::NotebookBrowseDirectory;

struct Form
{
    char16_t const* name;
    std::vector<std::string> patterns;
};

std::vector<Form> formsFor(FileUse use)
{
    const Form pictures = {u"Pictures", {"*.png", "*.jpg", "*.jpeg", "*.gif", "*.tif", "*.tiff"}};
    if (use == FileUse::ImportPictures)
        return {pictures};
    return {{u"Documents", {"*.nb", "*.nbl", "*.q", "*.txt", "*.rtf"}},
            {u"Notebooks", {"*.nb", "*.nbl"}},
            {u"Packages", {"*.q"}},
            {u"Texts", {"*.txt", "*.rtf"}},
            pictures};
}

NString textOf(TextResource resource)
{
    return NString(GetTextResourceString(resource));
}

std::string lastFolder()
{
    const std::vector<std::string> folders = ExpandFileNameTokens(DirectoriesOfOption(LastFolder));
    return folders.empty() ? std::string() : folders.front();
}

std::vector<std::string> run(MacNavDialog& dialog)
{
    if (!dialog.run())
        return {};
    SetFileNameOption(LastFolder, SplitPath(dialog.paths.front()).directory);
    return dialog.paths;
}

// What kernels have added, behind the program's own formats. A kernel may add some while the dialog is open.
class AddedFormats
{
public:
    AddedFormats(MacNavDialog& dialog, FileDialog kind)
        : filters(FileFiltersOf(kind)), first(dialog.formats.size())
    {
        for (FileFilter const& filter : filters)
            dialog.formats.push_back({NString(filter.label.c_str()), filter.patterns, filter.extension});
        const auto hasOptions = [](FileFilter const& filter) { return bool(filter.optionsNotebook); };
        if (std::ranges::none_of(filters, hasOptions))
            return;
        dialog.optionsTitle = textOf(TextResource::fileDialogOptionsButton);
        dialog.describe = [this](int format) {
            return optionsOf(format) ? textOf(TextResource::fileFilterDefaultDescription) : NString();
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
        if (!options)
            return;
        options->setModified(false); // what it sets are options of the program
        CloseNotebook(options);
    }
    MacWindow* showOptions(ExprObject const& notebook)
    {
        closeOptions();
        MacWindow* window = nullptr;
        if (!notebook.hasHead("Notebook")) {
            window = OpenFileByName(nullptr, FileNameExprToPath(&notebook));
        } else if (LiveOwner<Notebook> opened = MakeUntitledNotebook();
                   ReadNotebookExpression(*opened, &notebook)) {
            opened->setStyle(SetCellStyleBool(opened->style(), CellStyleCommand::Saveable, false));
            window = ShowNotebook(std::move(opened));
        }
        options = window ? window->notebook() : nullptr;
        return window;
    }

    std::vector<FileFilter> const filters;
    std::size_t const first;
    LiveRef<Notebook> options;
};

// With that ending, in the place of another known one.
std::string proposedName(Notebook const& notebook, std::string const& suffix)
{
    const std::filesystem::path path = notebook.filePath;
    const std::string ending = suffix.empty() ? suffix : "." + suffix;
    if (path.empty() || notebook.needsNewName)
        return notebook.name + ending;
    if (suffix.empty() || path.extension() == ending)
        return path.filename().string();
    const bool hasKnownEnding = path.extension() == ".txt" || FileTypeFromName(path.string()) != "Text";
    return (hasKnownEnding ? path.stem() : path.filename()).string() + ending;
}

}

std::vector<ChosenFile> AskForFiles(FileUse use, MacWindow* window)
{
    constexpr TextResource titles[] = {TextResource::openFileTitle, TextResource::importTitle,
                                       TextResource::importPicturesTitle};
    const auto kind = FileDialog(use);
    MacNavDialog dialog{.purpose = MacNavDialog::OpenSeveral,
                        .title = textOf(titles[int(use)]),
                        .folder = lastFolder(),
                        .parent = use == FileUse::Open ? nullptr : window};
    for (Form const& form : formsFor(use))
        dialog.formats.push_back({NString(form.name), form.patterns});
    dialog.formats.push_back({textOf(TextResource::allFilesLabel), {"*"}});
    const AddedFormats added(dialog, kind);
    std::vector<ChosenFile> files;
    for (std::string const& path : run(dialog)) {
        FileFilter const* const filter = added.find(dialog.format);
        files.push_back({path, filter ? ActionOfFilter(*filter, path) : FindFileAction(kind, path)});
    }
    return files;
}

SaveChoice AskWhereToSave(Notebook& notebook, std::vector<SavedForm> const& forms, FileDialog kind)
{
    const std::filesystem::path folder = std::filesystem::path(notebook.filePath).parent_path();
    const bool hasExtension =
        GetCellStyleBool(notebook.resolvedStyle(), CellStyleCommand::IncludeFileExtension);
    const auto suffixOf = [&](SavedForm const& form) {
        return hasExtension || form.format != ClipboardFormat::Best ? form.suffix : std::string();
    };
    MacNavDialog dialog{.purpose = MacNavDialog::Save,
                        .title = textOf(TextResource::saveFileTitle),
                        .folder = folder.empty() ? lastFolder() : folder.string(),
                        .parent = notebook.window()};
    for (SavedForm const& form : forms)
        dialog.formats.push_back({NString(form.name), {"*." + form.suffix}, suffixOf(form)});
    const AddedFormats added(dialog, kind);
    if (!dialog.formats.empty())
        dialog.name = proposedName(notebook, dialog.formats.front().suffix);
    const std::vector<std::string> paths = run(dialog);
    if (paths.empty())
        return {};
    std::string const& path = paths.front();
    if (FileFilter const* const filter = added.find(dialog.format))
        return {path, ClipboardFormat::Best, ActionOfFilter(*filter, path)};
    const auto named =
        std::ranges::find_if(forms, [&](SavedForm const& form) { return path.ends_with("." + form.suffix); });
    return {path, (named == forms.end() ? forms[std::size_t(dialog.format)] : *named).format, {}};
}

SaveChoice AskForNameOf(Notebook& notebook)
{
    const std::string own(ExtensionOfFileKind(notebook.fileKind).substr(1));
    std::vector<SavedForm> forms = {{ClipboardFormat::Best, NameOfFileKind(notebook.fileKind), own}};
    for (SavedForm& form : SavedForms())
        if (form.suffix != own)
            forms.push_back(std::move(form));
    return AskWhereToSave(notebook, forms, FileDialog::Save);
}
