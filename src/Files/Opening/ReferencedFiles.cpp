#include "Files/Opening/ReferencedFiles.h"

#include "Cells/Cell.h"
#include "Cells/Layout/CellLayout.h"
#include "Files/FileKinds.h"
#include "Files/FileText.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/FindFile.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileNameTokens.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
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
        file.error == 0 && ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::move(file.text)),
                                            ContentOrigin::ofDocumentation(path))
                               .isRead;
    return isRead ? std::move(notebook) : LiveOwner<Notebook>();
}

std::vector<UnseenFile>& unseenFiles()
{
    static Everlasting<std::vector<UnseenFile>> only;
    return *only;
}

std::unordered_set<LiveRef<Cell>>& referringCells()
{
    static Everlasting<std::unordered_set<LiveRef<Cell>>> only;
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

// Of a file or a folder.
struct Move
{
    std::filesystem::path from, to;
};

// The user has shown where the file is that a notebook would find there.
struct ShownFile
{
    std::string place;
    FileVersion version;
};

// Where a notebook finds what is not beside its file.
struct OtherPlaces
{
    std::vector<std::string> folders; // the newest first
    std::vector<Move> moves;          // the newest first
    std::vector<ShownFile> shown;
    LiveRef<Notebook> notebook; // in which they were shown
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

// Beside the notebook's file, and beside where that lay before. A whole path has its own place only.
std::vector<std::string> pathsBeside(Notebook const& notebook, OtherPlaces const& places,
                                     std::string const& name)
{
    if (IsAbsoluteFileName(name))
        return {ExpandDirectoryToken(name)};
    std::vector<std::string> paths = {AppendPathComponent(folderOf(notebook), name)};
    for (std::string const& folder : places.folders)
        if (!folder.empty()) // where it had no file
            paths.push_back(AppendPathComponent(folder, name));
    return paths;
}

// Empty where the path is not in the folder.
std::filesystem::path movedWith(std::filesystem::path const& from, std::filesystem::path const& to,
                                std::filesystem::path const& path)
{
    const std::filesystem::path inside = path.lexically_relative(from);
    if (inside.empty() || *inside.begin() == "..")
        return {};
    return inside == "." ? to : to / inside;
}

// Where a file may be that is not at this path. The cells of a notebook and its saved text know it by names
// of different times, and people take moves back.
std::vector<std::filesystem::path> otherPaths(std::vector<Move> const& moves, std::string const& path)
{
    constexpr std::size_t most = 100; // a folder that was moved into itself has any number
    std::vector<std::filesystem::path> paths = {std::filesystem::path(path).lexically_normal()};
    const auto add = [&paths](std::filesystem::path const& other) {
        if (!other.empty() && std::ranges::find(paths, other) == paths.end())
            paths.push_back(other);
    };
    for (std::size_t known = 0; known < paths.size() && paths.size() < most; ++known)
        for (auto const& [from, to] : moves) {
            add(movedWith(from, to, paths[known]));
            add(movedWith(to, from, paths[known]));
        }
    paths.erase(paths.begin());
    return paths;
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
    if (!IsFileOrOutOfReach(path) || FileFormatFromName(path) != FileFormat::Notebook)
        return nullptr;
    Notebook* const open = FindNotebookOfFile(path);
    return open ? open : unseenNotebook(path);
}

// Others may look beside themselves.
static bool mayLookFor(Notebook const& from, std::string const& name)
{
    return name.find('/') == std::string::npos || MayReachOut(from);
}

static std::string normal(std::string const& path)
{
    return std::filesystem::path(path).lexically_normal().string();
}

// Another file may be at the old place by now. Empty where the user has shown none.
static std::string shownFile(Notebook const& notebook, std::string const& name,
                             bool (*isThere)(std::string const& path))
{
    const OtherPlaces places = otherPlacesOf(notebook);
    for (std::string const& path : pathsBeside(notebook, places, name)) {
        const auto shown = std::ranges::find(places.shown, normal(path), &ShownFile::place);
        if (shown != places.shown.end() && isThere(shown->version.path))
            return shown->version.path;
    }
    return {};
}

bool IsRememberedFileThere(Notebook const& notebook, std::string const& name)
{
    return !shownFile(notebook, name, IsRegularFile).empty();
}

std::string FindFileBeside(Notebook const& notebook, std::string const& name,
                           bool (*isThere)(std::string const& path))
{
    if (std::string shown = shownFile(notebook, name, isThere); !shown.empty())
        return shown;
    const OtherPlaces places = otherPlacesOf(notebook);
    const std::vector<std::string> paths = pathsBeside(notebook, places, name);
    if (const auto found = std::ranges::find_if(paths, isThere); found != paths.end())
        return *found;
    for (std::string const& path : paths)
        for (std::filesystem::path const& other : otherPaths(places.moves, path))
            if (isThere(other))
                return other;
    return {};
}

void RememberFolder(Notebook const& notebook)
{
    std::vector<std::string>& folders = otherPlaces()[notebook.number].folders;
    const std::string folder = folderOf(notebook);
    std::erase(folders, folder);
    folders.insert(folders.begin(), folder);
}

void RememberFileLocation(Notebook& notebook, std::string const& name, std::string const& path)
{
    OtherPlaces& places = otherPlaces()[notebook.number];
    for (std::string const& lost : pathsBeside(notebook, places, name)) {
        std::filesystem::path from = std::filesystem::path(lost).lexically_normal(), to = path;
        for (auto parts = std::ranges::distance(std::filesystem::path(name));
             parts > 0 && from.filename() == to.filename(); --parts) {
            from = from.parent_path();
            to = to.parent_path();
        }
        places.moves.insert(places.moves.begin(), {std::move(from), std::move(to)});
        std::erase_if(places.shown, [&](ShownFile const& file) { return file.place == normal(lost); });
        places.shown.push_back({normal(lost), {path, StampOfFile(path)}});
    }
    places.notebook = notebook;
    notebook.setModified(true);
    UpdateReferringCells();
}

void ReferToSameFiles(Notebook& copy, Notebook const& original)
{
    copy.filePath = original.filePath;
    if (const auto known = otherPlaces().find(original.number); known != otherPlaces().end())
        otherPlaces().insert_or_assign(copy.number, OtherPlaces(known->second)).first->second.notebook = {};
}

bool NamesFilesAsSeenFrom(Notebook const& notebook, std::string const& folder)
{
    return folder == folderOf(notebook) && !otherPlaces().contains(notebook.number);
}

std::string FileMeantBy(Notebook const& notebook, std::string const& name)
{
    const bool mayLook = !notebook.filePath.empty() && mayLookFor(notebook, name);
    std::string found = mayLook ? FindFileBeside(notebook, name, IsRegularFile) : std::string();
    const bool hasMoved = !found.empty() && found != ExpandDirectoryToken(name);
    if (hasMoved || !IsAbsoluteFileName(name))
        return found;
    return name.starts_with('/') && beganWithoutFile(notebook) ? name : std::string();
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
        path = FindFileInPaths(name, StyleOption::NotebookPath);
    if (path.empty()) {
        missingFiles().insert(beside);
        for (std::string& awaited : pathsBeside(from, otherPlacesOf(from), name))
            awaitedFiles().insert(std::move(awaited));
    }
    return NotebookInFile(path);
}

void RememberReferringCell(Cell& cell)
{
    referringCells().insert(cell);
}

void UpdateReferringCells()
{
    missingFiles().clear();
    awaitedFiles().clear();
    for (LiveRef<Cell> const& cell : std::exchange(referringCells(), {}))
        if (cell)
            FormatCellAnew(*cell);
}

// The notebook's file names them as they were when it was saved.
static void noticeFilesThatMovedAgain()
{
    for (auto& [number, places] : otherPlaces())
        for (auto& [place, version] : places.shown) {
            std::string now =
                places.notebook ? FindFileBeside(*places.notebook, place, IsRegularFile) : std::string();
            if (!now.empty() && now != version.path) {
                version.path = std::move(now);
                places.notebook->setModified(true);
            }
            version.stamp = StampOfFile(version.path);
        }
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
    for (auto const& [number, places] : otherPlaces())
        for (ShownFile const& file : places.shown)
            if (places.notebook)
                known.push_back(file.version);
    FollowFiles(std::move(known), GoneFile::IsChanged, isLooking, [] {
        std::erase_if(unseenFiles(), [](UnseenFile const& file) {
            return IsInReach(file.path) && StampOfFile(file.path) == FileStamp();
        });
        noticeFilesThatMovedAgain();
        UpdateReferringCells();
    });
}
