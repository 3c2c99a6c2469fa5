#include "Files/BackgroundSaves.h"

#include "Files/FileThread.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"

#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <memory>
#include <unordered_map>

namespace {

constexpr std::chrono::milliseconds Moment(50);

struct Signals
{
    std::atomic<bool> isGivenUp = false;
    // By whoever comes first: the thread at its end, or the user who leaves it alone.
    std::atomic<bool> isLeft = false;
};

struct Writing
{
    std::string path;
    std::shared_ptr<Signals> signals;
    std::shared_future<FileWriting> answer;
};

std::unordered_map<int, Writing>& backgroundSaves()
{
    static Everlasting<std::unordered_map<int, Writing>> only;
    return *only;
}

Writing const* backgroundSaveOf(Notebook const& notebook)
{
    const auto found = backgroundSaves().find(notebook.number);
    return found == backgroundSaves().end() ? nullptr : &found->second;
}

}

void ReportFailedSave(std::string const& path, FileWriting const& writing)
{
    if (writing.isOvertaken)
        ReportError(TextResource::fileChangedWhileSaved, path);
    else if (writing.error == ENOSPC || writing.error == EDQUOT)
        ReportError(TextResource::diskFull, path);
    else if (!writing.isMade && writing.error == ENOTDIR)
        ReportError(TextResource::directoryIsFile, std::filesystem::path(path).parent_path().string(), path);
    else if (!writing.isMade && writing.error == ENOENT)
        ReportError(TextResource::folderIsMissing, std::filesystem::path(path).parent_path().string());
    else
        ReportError(TextResource::saveFailed, path, std::strerror(writing.error));
}

std::optional<FileStamp> SaveInBackground(Notebook* notebook, std::string const& path, WriteFile write)
{
    constexpr std::chrono::seconds patience(1);
    const auto start = std::chrono::steady_clock::now();
    const auto signals = std::make_shared<Signals>();
    const auto answer = CallOnThread([=, write = std::move(write)] {
        const FileWriting written = write(signals->isGivenUp);
        if (signals->isLeft.exchange(true) && written.error && !signals->isGivenUp)
            CallOnMainThread([=] { ReportFailedSave(path, written); });
        return written;
    });
    bool goesOn = false;
    const auto hasEnded = [&] {
        if (IsReady(answer, Moment))
            return true;
        const bool isLong = std::chrono::steady_clock::now() - start >= patience;
        goesOn = notebook && isLong && IsUserTyping() && IsInReach(path) && !signals->isLeft.exchange(true);
        return goesOn;
    };
    signals->isGivenUp = !WaitForFileThread(TextResource::writingFileProgress, hasEnded, path);
    if (goesOn || signals->isGivenUp) {
        if (notebook)
            backgroundSaves()[notebook->number] = {path, signals, answer};
        return std::nullopt;
    }
    const FileWriting written = answer.get();
    if (written.error) {
        if (notebook && written.stamp != FileStamp()) {
            backgroundSaves()[notebook->number] = {path, signals, answer};
            notebook->setModified(true); // also when the user takes back what he has changed
        }
        ReportFailedSave(path, written);
        return std::nullopt;
    }
    if (notebook)
        backgroundSaves().erase(notebook->number);
    return written.stamp;
}

bool AwaitBackgroundSave(Notebook const& notebook)
{
    Writing const* const late = backgroundSaveOf(notebook);
    if (!late || late->signals->isGivenUp)
        return true;
    const bool hasEnded = WaitForFileThread(
        TextResource::writingFileProgress, [&] { return IsReady(late->answer, Moment); }, late->path);
    late->signals->isGivenUp = !hasEnded;
    return hasEnded;
}

void EndBackgroundSave(Notebook const& notebook)
{
    AwaitBackgroundSave(notebook);
    backgroundSaves().erase(notebook.number);
}

std::optional<FileStamp> VersionOfBackgroundSave(Notebook const& notebook)
{
    Writing const* const late = backgroundSaveOf(notebook);
    if (!late)
        return FileStamp();
    return IsReady(late->answer) ? std::optional(late->answer.get().stamp) : std::nullopt;
}
