#include "Files/Opening/ReferencedFiles.h"

#include "Cells/CellRecord.h"
#include "Cells/Layout/CellLayout.h"
#include "Files/FileText.h"
#include "Files/FileTypes.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/FindFile.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Everlasting.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <atomic>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

struct UnseenFile
{
    std::string path;
    FileStamp stamp;
    LiveOwner<Notebook> notebook; // null when it could not be read
};

LiveOwner<Notebook> readUnseen(std::string const& path)
{
    FileText file = ReadFileText(path);
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->isCopy = true;
    const bool isRead =
        file.error == 0 && ReadNotebookText(*notebook, FERef<StoredText>::make(std::move(file.text)),
                                            ContentOrigin::ofDocumentation(path));
    return isRead ? std::move(notebook) : LiveOwner<Notebook>();
}

std::vector<UnseenFile>& unseenFiles()
{
    static Everlasting<std::vector<UnseenFile>> only;
    return *only;
}

std::unordered_set<LiveRef<cellRecord>>& referringCells()
{
    static Everlasting<std::unordered_set<LiveRef<cellRecord>>> only;
    return *only;
}

// Those asked for last stay, as many as a series of books has, since each reference asks whenever it is laid
// out.
Notebook* unseenNotebook(std::string const& path)
{
    constexpr std::size_t most = 512;
    std::vector<UnseenFile>& files = unseenFiles();
    const FileStamp stamp = StampOfFile(path);
    const auto known = std::ranges::find(files, path, &UnseenFile::path);
    if (known != files.end() && known->stamp == stamp)
        return known->notebook.get();
    if (known != files.end())
        files.erase(known);
    if (files.size() == most)
        files.erase(files.begin());
    files.push_back({path, stamp, {}}); // it may refer to itself
    LiveOwner<Notebook> notebook = readUnseen(path);
    const auto file = std::ranges::find(files, path, &UnseenFile::path);
    if (file == files.end())
        return nullptr;
    file->notebook = std::move(notebook);
    return file->notebook.get();
}

}

Notebook* NotebookInFile(std::string const& path)
{
    if (!IsRegularFile(path) || FileTypeFromName(path) != FileFormat::Notebook)
        return nullptr;
    Notebook* const open = FindNotebookOfFile(path);
    return open ? open : unseenNotebook(path);
}

Notebook* FindReferencedNotebook(Notebook const& from, std::string const& name)
{
    // Others may look beside themselves.
    if (!MayReachOut(from) && name.find('/') != std::string::npos)
        return nullptr;
    const std::string beside = AppendPathComponent(SplitPath(from.filePath).directory, name);
    const std::string path = !IsAbsoluteFileName(name) && IsRegularFile(beside)
                                 ? beside
                                 : FindFileInPaths(name, CellStyleCommand::NotebookPath);
    return NotebookInFile(path);
}

void RememberReferringCell(cellRecord& cell)
{
    referringCells().insert(cell);
}

void UpdateReferringCells()
{
    for (LiveRef<cellRecord> const& cell : std::exchange(referringCells(), {}))
        if (cell)
            FormatCellAnew(*cell);
}

void FollowReferencedFiles()
{
    static std::atomic<bool> isLooking = false;
    std::vector<FileVersion> known;
    for (UnseenFile const& file : unseenFiles())
        known.push_back({file.path, file.stamp});
    FollowFiles(std::move(known), isLooking, UpdateReferringCells);
}
