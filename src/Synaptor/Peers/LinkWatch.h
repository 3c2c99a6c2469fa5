// One descriptor that an event loop can watch for as long as a link lives, whatever sockets it goes through:
// readable when one of them has something to do, or when packets wait in memory.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <poll.h>
#include <vector>

class LinkWatch
{
public:
    LinkWatch();
    int descriptor() const { return watched.get(); }

    // The sockets to watch from now on, and whether the link is ready without them.
    void update(std::vector<pollfd> const& wanted, bool isReady);
    // A socket is about to be closed, and its number may return.
    void forgetSockets();

private:
    Descriptor watched, readiness;
    std::vector<pollfd> sockets;
    bool showsReady = false;
};
