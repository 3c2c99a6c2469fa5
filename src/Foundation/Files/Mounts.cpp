#include "Foundation/Files/Mounts.h"

#include "Foundation/Everlasting.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <climits>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <set>
#include <sstream>
#include <string_view>
#include <unistd.h>
#include <unordered_set>

namespace {

constexpr std::string_view ownKinds[] = {"bcachefs", "btrfs",    "devtmpfs", "erofs",   "ext2", "ext3",
                                         "ext4",     "f2fs",     "jfs",      "overlay", "proc", "ramfs",
                                         "reiserfs", "squashfs", "sysfs",    "tmpfs",   "xfs",  "zfs"};

// As the system writes a blank: \040.
std::string withoutEscapes(std::string_view written)
{
    std::string text;
    for (std::size_t i = 0; i < written.size(); ++i)
        if (written[i] == '\\' && i + 3 < written.size()) {
            text += char((written[i + 1] - '0') * 64 + (written[i + 2] - '0') * 8 + (written[i + 3] - '0'));
            i += 3;
        } else {
            text += written[i];
        }
    return text;
}

class MountTable
{
public:
    bool isOfOthers(std::string const& folder) const { return ofOthers.contains(folder); }

    // Where the link leads; empty when it is none. Hundreds of questions in a row are about the same folders,
    // so what was no link a moment ago is taken for none.
    std::string targetOfLink(std::string const& path)
    {
        if (noLinks.contains(path))
            return {};
        std::array<char, PATH_MAX> target;
        if (const ssize_t length = readlink(path.c_str(), target.data(), target.size()); length > 0)
            return {target.data(), std::size_t(length)};
        noLinks.insert(path);
        return {};
    }

    void update()
    {
        constexpr std::chrono::seconds moment(1);
        if (const auto now = std::chrono::steady_clock::now(); now - noLinksSince > moment) {
            noLinks.clear();
            noLinksSince = now;
        }
        // The system tells of changes as of an error.
        pollfd changes{.fd = descriptor, .events = POLLPRI, .revents = 0};
        if (isRead && poll(&changes, 1, 0) == 0)
            return;
        isRead = true;
        ofOthers.clear();
        std::istringstream lines(text());
        for (std::string line; std::getline(lines, line);)
            read(line);
    }

private:
    std::string text() const
    {
        std::string all;
        std::array<char, 4096> block;
        lseek(descriptor, 0, SEEK_SET);
        for (ssize_t length; (length = ::read(descriptor, block.data(), block.size())) > 0;)
            all.append(block.data(), std::size_t(length));
        return all;
    }

    // "36 35 98:0 /root /folder rw,noatime master:1 - ext3 /dev/sda1 rw"
    void read(std::string const& line)
    {
        std::istringstream words(line);
        std::string folder, word;
        for (int i = 0; i < 5; ++i)
            words >> folder;
        while (words >> word && word != "-") {
        }
        words >> word;
        folder = withoutEscapes(folder);
        if (std::ranges::find(ownKinds, word) == std::end(ownKinds))
            ofOthers.insert(folder);
        else
            ofOthers.erase(folder); // The later one hides the earlier.
    }

    int const descriptor = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
    bool isRead = false;
    std::set<std::string> ofOthers;
    std::unordered_set<std::string> noLinks;
    std::chrono::steady_clock::time_point noLinksSince;
};

}

std::string MountOfOthers(std::string const& path)
{
    static Everlasting<MountTable> mounts;
    mounts->update();
    constexpr int mostLinks = 40;
    std::error_code none;
    std::string walked, rest = std::filesystem::absolute(path, none);
    for (int links = 0; !rest.empty();) {
        const std::size_t slash = rest.find('/');
        const std::string part = rest.substr(0, slash);
        rest.erase(0, slash == std::string::npos ? slash : slash + 1);
        if (part.empty() || part == ".")
            continue;
        if (part == "..") {
            walked.resize(std::min(walked.rfind('/'), walked.size()));
            continue;
        }
        const std::string next = walked + '/' + part;
        if (mounts->isOfOthers(next))
            return next;
        const std::string target = mounts->targetOfLink(next);
        if (target.empty() || ++links > mostLinks) {
            walked = next;
            continue;
        }
        rest.insert(0, target + '/');
        if (target.front() == '/')
            walked.clear();
    }
    return {};
}
