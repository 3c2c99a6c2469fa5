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
#include <filesystem>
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

// Where cells would find what they lack.
std::unordered_set<std::string>& awaitedFiles()
{
    static Everlasting<std::unordered_set<std::string>> only;
    return *only;
}

// Files and folders by the paths that they had: a notebook that was saved elsewhere has two names for a file.
using MovedFiles = std::map<std::filesystem::path, std::filesystem::path>;

// Where a notebook finds what is not beside its file.
struct OtherPlaces
{
    std::vector<std::string> folders; // the newest first
    MovedFiles moved;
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

// Beside the notebook's file, and beside where that lay before.
std::vector<std::string> pathsBeside(Notebook const& notebook, OtherPlaces const& places,
                                     std::string const& name)
{
    std::vector<std::string> paths = {AppendPathComponent(folderOf(notebook), name)};
    for (std::string const& folder : places.folders)
        if (!folder.empty()) // where it had no file
            paths.push_back(AppendPathComponent(folder, name));
    return paths;
}

// Empty where neither the file nor a folder around it is known to have moved.
std::string newPath(MovedFiles const& files, std::string const& path)
{
    std::filesystem::path old = std::filesystem::path(path).lexically_normal(), inside;
    for (;;) {
        if (const auto moved = files.find(old); moved != files.end())
            return inside.empty() ? moved->second : moved->second / inside;
        if (old == old.parent_path())
            return {};
        inside = inside.empty() ? old.filename() : old.filename() / inside;
        old = old.parent_path();
    }
}

// Those asked for last stay, as many as a series of books has, since each reference asks whenever it is laid
// out.
Notebook* unseenNotebook(std::string const& path)
{
    constexpr std::size_t most = 512;
    std::vector<UnseenFile>& files = unseenFiles();
    const FileStamp stamp = StampOfFile(path);
    auto known = std::ranges::find(files, path, &UnseenFile::path);
    if (known == files.end() && stamp != FileStamp())
        known = std::ranges::find_if(files, [&](UnseenFile const& file) { // by another path
            return file.stamp == stamp && StampOfFile(file.path) == stamp;
        });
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
    const OtherPlaces places = otherPlacesOf(notebook);
    const std::vector<std::string> paths = pathsBeside(notebook, places, name);
    if (const auto found = std::ranges::find_if(paths, isThere); found != paths.end())
        return *found;
    for (std::string const& path : paths)
        if (std::string moved = newPath(places.moved, path); !moved.empty() && isThere(moved))
            return moved;
    return {};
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
    for (std::string const& lost : pathsBeside(notebook, places, name)) {
        std::filesystem::path from = std::filesystem::path(lost).lexically_normal(), to = path;
        for (auto parts = std::ranges::distance(std::filesystem::path(name));
             parts > 0 && from.filename() == to.filename(); --parts) {
            from = from.parent_path();
            to = to.parent_path();
        }
        for (auto& [old, known] : places.moved)
            if (std::string now = newPath({{from, to}}, known); !now.empty())
                known = std::move(now);
        places.moved[from] = to;
    }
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
    if (path.empty()) {
        missingFiles().insert(beside);
        for (std::string& awaited : pathsBeside(from, otherPlacesOf(from), name))
            awaitedFiles().insert(std::move(awaited));
    }
    return NotebookInFile(path);
}

void RememberReferringCell(cellRecord& cell)
{
    referringCells().insert(cell);
}

void UpdateReferringCells()
{
    missingFiles().clear();
    awaitedFiles().clear();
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
    for (std::string const& path : awaitedFiles())
        known.push_back({path, {}});
    FollowFiles(std::move(known), GoneFile::IsChanged, isLooking, [] {
        std::erase_if(unseenFiles(), [](UnseenFile const& file) {
            return IsInReach(file.path) && StampOfFile(file.path) == FileStamp();
        });
        UpdateReferringCells();
    });
}
