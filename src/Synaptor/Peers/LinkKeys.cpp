#include "Synaptor/Peers/LinkKeys.h"

#include "Synaptor/Peers/LinkDirectory.h"

#include <charconv>
#include <cstdlib>
#include <fcntl.h>
#include <sys/random.h>
#include <sys/stat.h>

namespace {

// A key appears whole or not at all, and the first one made stays.
void MakeKeyFile(std::string const& path)
{
    const std::optional<LinkKey> key = MakeLinkKey();
    if (!key)
        return;
    std::string temporary = path + ".XXXXXX";
    const Descriptor file(mkostemp(temporary.data(), O_CLOEXEC));
    if (!file)
        return;
    if (write(file.get(), key->data(), key->size()) == ssize_t(key->size()))
        static_cast<void>(link(temporary.c_str(), path.c_str()) == 0);
    unlink(temporary.c_str());
}

}

std::string HexText(std::span<const unsigned char> bytes)
{
    std::string text;
    for (const unsigned char byte : bytes)
        text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return text;
}

std::optional<LinkKey> MakeLinkKey()
{
    LinkKey key;
    return getentropy(key.data(), key.size()) == 0 ? std::optional(key) : std::nullopt;
}

std::optional<LinkKey> ReadLinkKey()
{
    std::string path;
    if (const char* const named = std::getenv("SYNAPTOR_KEY_FILE")) {
        path = named;
    } else {
        int error;
        const LinkDirectory directory(error);
        if (error)
            return std::nullopt;
        path = directory.pathOfKey();
    }
    if (access(path.c_str(), F_OK) != 0)
        MakeKeyFile(path);

    LinkKey key;
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    const bool isSound = file && fstat(file.get(), &status) == 0 && S_ISREG(status.st_mode) &&
                         IsOwnAlone(status) && status.st_size == off_t(key.size()) &&
                         read(file.get(), key.data(), key.size()) == ssize_t(key.size());
    return isSound ? std::optional(key) : std::nullopt;
}

std::optional<LinkKey> ReadLinkKeyFromInput()
{
    LinkKey key;
    char digits[2];
    for (unsigned char& byte : key) {
        for (char& digit : digits)
            if (read(STDIN_FILENO, &digit, 1) != 1)
                return std::nullopt;
        if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2)
            return std::nullopt;
    }
    char end;
    return read(STDIN_FILENO, &end, 1) == 1 && end == '\n' ? std::optional(key) : std::nullopt;
}
