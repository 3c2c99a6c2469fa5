#include "Files/Version2/ConvertVersion2.h"

#include "Boxes/EvaluationServices.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/Opening/FileDialogs.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Files/Version2/ReadVersion2.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <cerrno>
#include <filesystem>
#include <vector>

namespace {

std::string targetBeside(std::string const& path)
{
    std::string target = ReplaceFileExtension(path, ".nb");
    if (target == path || IsSameFile(target, path))
        target =
            ReplaceFileExtension(path, "") + GetTextResourceString(TextResource::convertedNameSuffix) + ".nb";
    return target;
}

// False when the user stops it.
bool convertFormulas(LiveRef<Notebook> const& notebook, OldNotebookSettings const& settings)
{
    std::vector<LiveRef<cellRecord>> cells;
    for (cellRecord& cell : notebook->cells) {
        const std::string_view style = cell.styleName ? cell.styleName : "";
        if ((style == "Input" && settings.inputToStandardForm) ||
            (style == "Output" && settings.outputToStandardForm))
            cells.emplace_back(cell);
    }
    for (LiveRef<cellRecord> const& cell : cells)
        if (cell && !GetEvaluationServices().awaitConversion(*cell, "StandardForm"))
            return notebook && !GetEvaluationServices().kernelForCell(*cell);
    return bool(notebook);
}

}

OldNotebookSettings OldNotebookSettings::ofUser()
{
    const auto isSet = [](CellStyleCommand option) { return GetCellStyleBool(GetGlobalCellStyle(), option); };
    return {.inputToStandardForm = isSet(CellStyleCommand::NotebookConvertSettingsInputToStandardForm),
            .outputToStandardForm = isSet(CellStyleCommand::NotebookConvertSettingsOutputToStandardForm),
            .existing = NoDialogMode ? Existing::Keep : Existing::Ask};
}

std::string ConvertVersion2Notebook(std::string const& path, std::string target,
                                    OldNotebookSettings const& settings)
{
    using Existing = OldNotebookSettings::Existing;
    if (target.empty() || IsSameFile(target, path))
        target = targetBeside(path);
    const bool exists = FileAccess(target, AccessMode::Exists);
    if (exists && settings.existing == Existing::Keep)
        return target;
    const std::optional<FileText> file =
        CallOnFileThread(TextResource::readingFileProgress, [path] { return ReadFileText(path); });
    std::string text = file ? NotebookTextOfVersion2(file->text) : std::string();
    if (text.empty()) {
        if (file)
            ReportError(TextResource::cannotOpenFile, std::filesystem::path(path).filename().string(),
                        file->error ? file->error : EINVAL);
        return {};
    }
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, FERef<StoredText>::make(std::move(text)));
    notebook->origin = {.file = path};
    notebook->name = std::filesystem::path(target).stem().string();
    if (!convertFormulas(*notebook, settings))
        return {};
    if (exists && settings.existing == Existing::Ask) {
        const SaveChoice choice = AskForNameOf(*notebook);
        if (choice.path.empty() || IsSameFile(choice.path, path))
            return {};
        target = choice.path;
    }
    return SaveNotebookToPath(*notebook, target) ? target : std::string();
}
