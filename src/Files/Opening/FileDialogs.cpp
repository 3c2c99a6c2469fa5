#include "Files/Opening/FileDialogs.h"

#include "Files/FileTypes.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
#include "Resources/TextResources.h"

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
    return {{u"Documents", {"*.nb", "*.nbl", "*.q", "*.txt"}},
            {u"Notebooks", {"*.nb", "*.nbl"}},
            {u"Packages", {"*.q"}},
            {u"Texts", {"*.txt"}},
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

char16_t const* nameOfKind(Notebook::FileKind kind)
{
    return kind == Notebook::FileKind::Package ? u"Package"
           : kind == Notebook::FileKind::Text  ? u"Text"
                                               : u"Notebook";
}

}

std::vector<std::string> AskForFiles(FileUse use, MacWindow* window)
{
    constexpr TextResource titles[] = {TextResource::openFileTitle, TextResource::importTitle,
                                       TextResource::importPicturesTitle};
    MacNavDialog dialog{.purpose = MacNavDialog::OpenSeveral,
                        .title = textOf(titles[int(use)]),
                        .folder = lastFolder(),
                        .parent = use == FileUse::Open ? nullptr : window};
    for (Form const& form : formsFor(use))
        dialog.formats.push_back({NString(form.name), form.patterns});
    dialog.formats.push_back({textOf(TextResource::allFilesLabel), {"*"}});
    return run(dialog);
}

std::string AskForNameOf(Notebook& notebook)
{
    const std::filesystem::path path = notebook.filePath;
    const std::string extension(ExtensionOfFileKind(notebook.fileKind));
    MacNavDialog dialog{.purpose = MacNavDialog::Save,
                        .title = textOf(TextResource::saveFileTitle),
                        .folder = path.has_parent_path() ? path.parent_path().string() : lastFolder(),
                        .name =
                            path.empty() || notebook.needsNewName ? notebook.name : path.filename().string(),
                        .parent = notebook.window()};
    const bool hasExtension =
        GetCellStyleBool(notebook.resolvedStyle(), CellStyleCommand::IncludeFileExtension);
    if (hasExtension && std::filesystem::path(dialog.name).extension() != extension)
        dialog.name += extension;
    dialog.formats = {{NString(nameOfKind(notebook.fileKind)),
                       {"*" + extension},
                       hasExtension ? extension.substr(1) : std::string()}};
    const std::vector<std::string> paths = run(dialog);
    return paths.empty() ? std::string() : paths.front();
}
