// Whole files as texts, and back. All of it may run on a thread.
#pragma once

#include "Files/NotebookFile.h"

#include <atomic>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct FileText
{
    int error = 0; // of the system; 0 when all was read
    std::string text = {};
    FileStamp stamp = {};
};
FileText ReadFileText(std::string const& path);
// Nothing when there is none.
FileStamp StampOfFile(std::string const& path);

struct FileVersion
{
    std::string path;
    FileStamp stamp;
};
enum class GoneFile
{
    IsChanged,
    IsAwaited // what was read from it still counts
};
// Looks on a thread of its own whether other programs have written any of them since, and says so on the main
// thread. A folder that never answers is asked once.
void FollowFiles(std::vector<FileVersion> known, GoneFile gone, std::atomic<bool>& isLooking,
                 void (*changed)());

// Programs that pass a notebook on may have put more than a line end between its lines; two lines of its
// first comment show what. Answers whether there was something to mend.
bool RepairLineEnds(std::string& text);

struct FileWriting
{
    int error = 0; // of the system; 0 when the file holds the text
    bool isMade = false;
    FileStamp stamp = {};     // of what it has left there; nothing when the old text stays
    bool isOvertaken = false; // by another program, which has written there meanwhile: its file stays
};
// The file holds the old text or the new one, whatever happens, unless the system lets nobody replace it, or
// only by one without its group: then it is written over. Nothing is replaced once the user gave up, nor what
// is no more the version that was examined: nothing for no matter which.
FileWriting ReplaceFileText(std::string const& path, std::string_view text,
                            std::atomic<bool> const& isGivenUp,
                            std::optional<FileStamp> const& examined = std::nullopt);
// Writes over the old text, for files that cannot be replaced. A full disk harms nothing.
FileWriting OverwriteFileText(std::string const& path, std::string_view text,
                              std::atomic<bool> const& isGivenUp,
                              std::optional<FileStamp> const& examined = std::nullopt);

// What stands at a path before something is saved there.
struct SaveTarget
{
    int error = 0; // of the system: nobody can tell, or write there
    bool exists = false, isWritable = false;
    bool takesNewFiles = false; // in its folder
    // By a new file, which lacks other names of the old one, and its owner if that is somebody else.
    bool isReplaceable = true;
    bool hasFolder = false, isFolderReadable = false;
    bool isOwnFile = false; // the one with that stamp
    FileStamp stamp = {};
};
SaveTarget ExamineSaveTarget(std::string const& path, FileStamp const& known);
