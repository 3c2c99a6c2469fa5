#include "Files/Opening/FindFile.h"

#include "Expressions/ExprObject.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
#include "Resources/TextResources.h"

#include <filesystem>

namespace {

NString titleText(TextResource resource)
{
    return NString(GetTextResourceString(resource));
}

MacNavDialog::Format allFiles()
{
    return {titleText(TextResource::allFilesLabel), {"*"}};
}

MacNavDialog::Format formatOf(ExprObject const& rule)
{
    if (!rule.isRule() || !rule.text(1) || rule.text(1) == std::string_view("*"))
        return allFiles();
    MacNavDialog::Format format{NString(FromUTF8(rule.text(1))), {}};
    ExprObject const* const patterns = rule.part(2);
    if (patterns->text())
        format.patterns.emplace_back(patterns->text());
    for (int i = 1; patterns->isList() && i <= patterns->length(); ++i)
        if (char const* const pattern = patterns->text(i))
            format.patterns.emplace_back(pattern);
    if (format.patterns.empty())
        return allFiles();
    const std::string extension = std::filesystem::path(format.patterns.front()).extension().string();
    if (extension.size() > 1 && extension.find('*') == extension.npos)
        format.suffix = extension.substr(1);
    return format;
}

}

std::string FindFileInPaths(std::string const& name, CellStyleCommand paths)
{
    const std::string expanded = ExpandDirectoryToken(name);
    if (IsAbsoluteFileName(name))
        return FileExistsAndReadable(expanded) ? expanded : std::string();
    for (std::string const& directory : ExpandFileNameTokens(DirectoriesOfOption(paths))) {
        std::string path = AppendPathComponent(directory, expanded);
        if (!name.empty() && FileExistsAndReadable(path))
            return path;
    }
    return {};
}

std::string LocateFile(TextResource title, std::string const& name, CellStyleCommand paths)
{
    if (std::string found = FindFileInPaths(name, paths); !found.empty())
        return found;
    MacNavDialog dialog{.title = titleText(title), .formats = {allFiles()}};
    if (!dialog.run())
        return {};
    if (!name.empty())
        SetFileNameOption(paths, SplitPath(dialog.paths.front()).directory);
    return dialog.paths.front();
}

std::vector<std::string> ChooseFiles(FileChoice const& choice)
{
    constexpr struct
    {
        MacNavDialog::Purpose purpose;
        TextResource title;
    } kinds[] = {
        {MacNavDialog::Open, TextResource::openFileTitle},
        {MacNavDialog::Save, TextResource::saveFileTitle},
        {MacNavDialog::ChooseFolder, TextResource::chooseDirectoryTitle},
    };
    auto const& [purpose, title] = kinds[choice.kind];
    MacNavDialog dialog{.purpose = purpose,
                        .title = choice.title.empty() ? titleText(title) : NString(FromUTF8(choice.title)),
                        .folder = ExpandDirectoryToken(choice.folder),
                        .name = choice.name};
    for (int i = 1; choice.filters && choice.filters->isList() && i <= choice.filters->length(); ++i)
        dialog.formats.push_back(formatOf(*choice.filters->part(i)));
    if (dialog.formats.empty())
        dialog.formats.push_back(allFiles());
    return dialog.run() ? dialog.paths : std::vector<std::string>();
}
