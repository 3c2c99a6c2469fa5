// Disks that fall silent, as those of a network do. Whoever asks such a disk waits as long as it does. So on
// the main thread all that looks at files goes through here.
#pragma once

#include <cerrno>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <sys/stat.h>
#include <utility>

// Whether the disk answers soon, be there a file of that name or not. One that has not answered yet is out of
// reach at once, with all that lies on it, until it does.
bool IsInReach(std::string const& path);

// The same for any work that only looks. It then ends by itself, so it holds all that it uses.
bool EndsSoon(std::function<void()> look);
// Work on the file of that path. Start-up waits for its files, since without them it would begin with other
// settings.
bool EndsSoon(std::string const& path, std::function<void()> look);

// What the call says about the file of that path: nothing, with ETIMEDOUT, where the disk is silent.
template <class Call>
auto AskDisk(std::string const& path, Call call) -> decltype(call())
{
    const auto answer = std::make_shared<std::pair<decltype(call()), int>>();
    const bool isAnswered = EndsSoon(path, [answer, call = std::move(call)] {
        answer->first = call();
        answer->second = errno;
    });
    errno = isAnswered ? answer->second : ETIMEDOUT;
    return isAnswered ? std::move(answer->first) : decltype(call())();
}

std::optional<struct stat> StatusOfFile(std::string const& path);

// Tests have disks of their own: what each question waits for, on a thread.
std::function<void()>& DiskOfTests();
