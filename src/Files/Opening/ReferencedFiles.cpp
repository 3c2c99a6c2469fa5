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
#include "Foundation/Files/Reach.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <unordered_map>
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
    notebook->filePath = path; // it may refer to others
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

// Looked for in vain since somebody has changed a notebook or come back to one.
std::unordered_set<std::string>& missingFiles()
{
    static Everlasting<std::unordered_set<std::string>> only;
    return *only;
}

// Where a notebook finds what is not beside its file.
struct OtherPlaces
{
    std::vector<std::string> folders;         // the newest first
    std::map<std::string, std::string> files; // by the names that they had
};

// By the numbers of notebooks.
std::unordered_map<int, OtherPlaces>& otherPlaces()
{
    static Everlasting<std::unordered_map<int, OtherPlaces>> only;
    return *only;
}

OtherPlaces otherPlacesOf(Notebook const& notebook)
{
    const auto known = otherPlaces().find(notebook.number);
    return known == otherPlaces().end() ? OtherPlaces() : known->second;
}

std::string folderOf(Notebook const& notebook)
{
    return SplitPath(notebook.filePath).directory;
}

// Until it had a file it named others by their whole paths.
bool beganWithoutFile(Notebook const& notebook)
{
    return notebook.filePath.empty() ||
           std::ranges::count(otherPlacesOf(notebook).folders, std::string()) > 0;
}

// Those asked for last stay, as many as a series of books has, since each reference asks whenever it is laid
// out.
Notebook* unseenNotebook(std::string const& path)
{
    constexpr std::size_t most = 512;
    std::vector<UnseenFile>& files = unseenFiles();
    const FileStamp stamp = StampOfFile(path);
    const auto known = std::ranges::find(files, path, &UnseenFile::path);
    if (known != files.end() && (known->stamp == stamp || !IsInReach(path)))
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
    if (!IsFileOrOutOfReach(path) || FileTypeFromName(path) != FileFormat::Notebook)
        return nullptr;
    Notebook* const open = FindNotebookOfFile(path);
    return open ? open : unseenNotebook(path);
}

// Others may look beside themselves.
static bool mayLookFor(Notebook const& from, std::string const& name)
{
    return name.find('/') == std::string::npos || MayReachOut(from);
}

std::string FindFileBeside(Notebook const& notebook, std::string const& name,
                           bool (*isThere)(std::string const& path))
{
    if (IsAbsoluteFileName(name))
        return {};
    auto [folders, files] = otherPlacesOf(notebook);
    std::erase(folders, std::string()); // where it had no file
    folders.insert(folders.begin(), folderOf(notebook));
    for (std::string const& folder : folders)
        if (std::string path = AppendPathComponent(folder, name); isThere(path))
            return path;
    const auto renamed = files.find(name);
    return renamed != files.end() && isThere(renamed->second) ? renamed->second : std::string();
}

void RememberFolder(Notebook const& notebook)
{
    std::vector<std::string>& folders = otherPlaces()[notebook.number].folders;
    const std::string folder = folderOf(notebook);
    std::erase(folders, folder);
    folders.insert(folders.begin(), folder);
}

void RememberFile(Notebook& notebook, std::string const& name, std::string const& path)
{
    OtherPlaces& places = otherPlaces()[notebook.number];
    std::string folder = path;
    if (StripSuffix(folder, "/" + name))
        places.folders.push_back(folder);
    else
        places.files[name] = path;
    notebook.setModified(true);
    UpdateReferringCells();
}

void PutBeside(Notebook& copy, Notebook const& original)
{
    copy.filePath = original.filePath;
    if (const auto known = otherPlaces().find(original.number); known != otherPlaces().end())
        otherPlaces().insert_or_assign(copy.number, OtherPlaces(known->second));
}

bool NamesFilesAsSeenFrom(Notebook const& notebook, std::string const& folder)
{
    return folder == folderOf(notebook) && !otherPlaces().contains(notebook.number);
}

std::string FileMeantBy(Notebook const& notebook, std::string const& name)
{
    if (name.starts_with('/'))
        return beganWithoutFile(notebook) ? name : std::string();
    const bool mayLook = !notebook.filePath.empty() && mayLookFor(notebook, name);
    return mayLook ? FindFileBeside(notebook, name, IsRegularFile) : std::string();
}

Notebook* FindReferencedNotebook(Notebook const& from, std::string const& name)
{
    if (!mayLookFor(from, name))
        return nullptr;
    // A document may name any number, and each look takes a moment.
    constexpr std::size_t mostMissing = 2000;
    const std::string beside = AppendPathComponent(folderOf(from), name);
    if (missingFiles().contains(beside) || missingFiles().size() >= mostMissing)
        return nullptr;
    std::string path = FindFileBeside(from, name, IsRegularFile);
    if (path.empty())
        path = FindFileInPaths(name, CellStyleCommand::NotebookPath);
    if (path.empty())
        missingFiles().insert(beside);
    return NotebookInFile(path);
}

void RememberReferringCell(cellRecord& cell)
{
    referringCells().insert(cell);
}

void UpdateReferringCells()
{
    missingFiles().clear();
    for (LiveRef<cellRecord> const& cell : std::exchange(referringCells(), {}))
        if (cell)
            FormatCellAnew(*cell);
}

void FollowReferencedFiles()
{
    static std::atomic<bool> isLooking = false;
    missingFiles().clear();
    std::vector<FileVersion> known;
    for (UnseenFile const& file : unseenFiles())
        known.push_back({file.path, file.stamp});
    FollowFiles(std::move(known), isLooking, UpdateReferringCells);
}
