#include "Synaptor/Peers/Sockets.h"

#include "Synaptor/Peers/LinkDirectory.h"
#include "Synaptor/Peers/LinkKeys.h"
#include "Synaptor/Synaptor.h"

#include <cerrno>
#include <cstring>
#include <memory>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/random.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

namespace {

constexpr int SocketFlags = SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK;
constexpr int Backlog = 16;

std::string RandomName()
{
    unsigned char bytes[16];
    if (getentropy(bytes, sizeof bytes) != 0)
        return {};
    return HexText(bytes);
}

class LocalAddress
{
public:
    explicit LocalAddress(std::string const& path) : fits(path.size() < sizeof address.sun_path)
    {
        address.sun_family = AF_UNIX;
        if (fits)
            std::memcpy(address.sun_path, path.data(), path.size());
    }
    bool bind(int socket) const { return fits && ::bind(socket, generic(), sizeof address) == 0; }
    bool connect(int socket) const { return fits && ::connect(socket, generic(), sizeof address) == 0; }

private:
    const sockaddr* generic() const { return reinterpret_cast<const sockaddr*>(&address); }

    sockaddr_un address{};
    bool fits;
};

bool AnswersAt(LocalAddress const& address)
{
    const Descriptor probe(socket(AF_UNIX, SocketFlags, 0));
    return address.connect(probe.get()) || errno == EAGAIN;
}

bool IsSocket(std::string const& path)
{
    struct stat status;
    return lstat(path.c_str(), &status) == 0 && S_ISSOCK(status.st_mode);
}

bool IsSameUser(int socket)
{
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

void SendAtOnce(int socket)
{
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

struct FreeAddresses
{
    void operator()(addrinfo* list) const { freeaddrinfo(list); }
};
using Addresses = std::unique_ptr<addrinfo, FreeAddresses>;

Addresses FindAddresses(std::string const& host, std::string const& port)
{
    addrinfo hints{}, *found = nullptr;
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_flags = AI_NUMERICSERV;
    return Addresses(getaddrinfo(host.c_str(), port.c_str(), &hints, &found) == 0 ? found : nullptr);
}

std::string PortOf(int socket)
{
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    char port[NI_MAXSERV] = "";
    if (getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size) == 0)
        getnameinfo(reinterpret_cast<sockaddr*>(&address), size, nullptr, 0, port, sizeof port,
                    NI_NUMERICSERV);
    return port;
}

}

void ListeningSocket::stop()
{
    // While it still listens, nobody else takes the name.
    if (!path.empty())
        unlink(std::exchange(path, {}).c_str());
    socket = {};
}

Descriptor ListeningSocket::accept() const
{
    while (socket) {
        Descriptor peer(accept4(socket.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
        if (!peer)
            break;
        if (path.empty())
            SendAtOnce(peer.get());
        else if (!IsSameUser(peer.get()))
            continue;
        return peer;
    }
    return {};
}

int ListenLocally(std::string name, ListeningSocket& listening)
{
    if (name.empty())
        name = RandomName();
    if (!IsLocalLinkName(name))
        return SYErrorName;
    int error;
    const LinkDirectory directory(error);
    if (error)
        return error;

    const Descriptor locked = directory.lock();
    const std::string path = directory.pathOf(name);
    const LocalAddress address(path);
    Descriptor socket(::socket(AF_UNIX, SocketFlags, 0));
    if (!address.bind(socket.get())) {
        if (errno != EADDRINUSE)
            return SYErrorName;
        if (!IsSocket(path) || AnswersAt(address))
            return SYErrorNameInUse;
        unlink(path.c_str());
        if (!address.bind(socket.get()))
            return SYErrorNameInUse;
    }
    listening.path = path;
    if (listen(socket.get(), Backlog) != 0)
        return SYErrorName;
    listening.socket = std::move(socket);
    listening.name = name;
    return SYErrorNone;
}

int ListenOverTcp(std::string const& host, std::string const& port, ListeningSocket& listening)
{
    const Addresses addresses = FindAddresses(host, port);
    int error = SYErrorName;
    for (const addrinfo* at = addresses.get(); at; at = at->ai_next) {
        Descriptor socket(::socket(at->ai_family, SocketFlags, 0));
        const int on = 1;
        setsockopt(socket.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        if (bind(socket.get(), at->ai_addr, at->ai_addrlen) == 0 && listen(socket.get(), Backlog) == 0) {
            listening.name = PortOf(socket.get()) + "@" + host;
            listening.socket = std::move(socket);
            return SYErrorNone;
        }
        if (errno == EADDRINUSE)
            error = SYErrorNameInUse;
    }
    return error;
}

int ConnectLocally(std::string const& name, Descriptor& socket)
{
    int error;
    const LinkDirectory directory(error);
    if (error || !IsLocalLinkName(name))
        return error ? error : int(SYErrorName);
    socket = Descriptor(::socket(AF_UNIX, SocketFlags, 0));
    return LocalAddress(directory.pathOf(name)).connect(socket.get()) ? SYErrorNone : SYErrorName;
}

int ConnectOverTcp(std::string const& host, std::string const& port, Descriptor& socket)
{
    const Addresses addresses = FindAddresses(host, port);
    for (const addrinfo* at = addresses.get(); at; at = at->ai_next) {
        socket = Descriptor(::socket(at->ai_family, SocketFlags, 0));
        SendAtOnce(socket.get());
        if (connect(socket.get(), at->ai_addr, at->ai_addrlen) != 0 && errno != EINPROGRESS)
            continue;
        // Nobody at an address of this machine shows at once; the next one may answer.
        pollfd entry{socket.get(), POLLOUT, 0};
        if (poll(&entry, 1, 0) <= 0 || !(entry.revents & POLLERR))
            return SYErrorNone;
    }
    return SYErrorName;
}
