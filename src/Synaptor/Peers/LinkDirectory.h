// The user's own directory for links: the sockets of local names, and the key for links over TCP.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <string>
#include <string_view>

// 1 to 64 letters, digits, "-", "_", "." or "$", not beginning with a dot, and not the name of the key.
bool IsLocalLinkName(std::string_view name);

// Neither others' nor open to them.
bool IsOwnAlone(struct stat const& status);

class LinkDirectory
{
public:
    // Makes it on first need. One that is not the user's alone is not used: `error` says so.
    explicit LinkDirectory(int& error);

    std::string pathOf(std::string_view name) const { return path + "/" + std::string(name); }
    std::string pathOfKey() const;
    // Keeps other programs from cleaning up or taking names until the answer goes away.
    Descriptor lock() const;

private:
    std::string path;
};
