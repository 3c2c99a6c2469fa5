#include "Synaptor/Peers/LinkWatch.h"

#include <algorithm>
#include <cstdint>
#include <sys/epoll.h>
#include <sys/eventfd.h>

namespace {

bool IsSame(pollfd const& one, pollfd const& other)
{
    return one.fd == other.fd && one.events == other.events;
}

void Control(Descriptor const& watched, int operation, int socket, short events = 0)
{
    epoll_event event{};
    event.events = std::uint32_t(events); // the bits of poll and epoll are the same
    epoll_ctl(watched.get(), operation, socket, &event);
}

}

static_assert(EPOLLIN == POLLIN && EPOLLOUT == POLLOUT);

LinkWatch::LinkWatch()
    : watched(epoll_create1(EPOLL_CLOEXEC)), readiness(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))
{
    Control(watched, EPOLL_CTL_ADD, readiness.get(), POLLIN);
}

void LinkWatch::forgetSockets()
{
    for (pollfd const& socket : sockets)
        Control(watched, EPOLL_CTL_DEL, socket.fd);
    sockets.clear();
}

void LinkWatch::update(std::vector<pollfd> const& wanted, bool isReady)
{
    if (!std::equal(wanted.begin(), wanted.end(), sockets.begin(), sockets.end(), IsSame)) {
        forgetSockets();
        for (pollfd const& socket : wanted)
            Control(watched, EPOLL_CTL_ADD, socket.fd, socket.events);
        sockets = wanted;
    }
    if (isReady != showsReady) {
        eventfd_t count;
        if (isReady)
            eventfd_write(readiness.get(), 1);
        else
            eventfd_read(readiness.get(), &count);
        showsReady = isReady;
    }
}
