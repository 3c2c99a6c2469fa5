// Sockets that listen under a name or connect to one.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <string>

struct ListeningSocket
{
    ListeningSocket() = default;
    ListeningSocket(ListeningSocket const&) = delete;
    ~ListeningSocket() { stop(); }
    void stop();

    // The next waiting peer that may connect at all; empty when there is none.
    Descriptor accept() const;

    Descriptor socket;
    std::string name; // under which a peer can connect
    std::string path; // of a local socket, removed at the end
};

// Each gives 0, or the link error that tells why not.
int ListenLocally(std::string name, ListeningSocket& listening);
int ListenOverTcp(std::string const& host, std::string const& port, ListeningSocket& listening);
int ConnectLocally(std::string const& name, Descriptor& socket);
int ConnectOverTcp(std::string const& host, std::string const& port, Descriptor& socket);
