// Finds the peer of a link: a listener lets in whoever passes the handshake first.
#pragma once

#include "Synaptor/Peers/Handshake.h"
#include "Synaptor/Peers/Sockets.h"

#include <chrono>
#include <poll.h>
#include <vector>

class Meeting
{
public:
    explicit Meeting(std::vector<LinkKey> knownKeys = {}) : keys(std::move(knownKeys)) {}

    ListeningSocket listener;
    std::vector<LinkKey> keys; // of which the peer must have one
    void greet(Descriptor connected, Handshake::Role role);

    // Goes on as far as it can without waiting; gives the socket once a peer is there.
    Descriptor advance();
    int error() const { return failure; }
    // Whether somebody is there who might become the peer.
    bool hasCandidates() const { return !candidates.empty(); }
    void addInterests(std::vector<pollfd>& sockets) const;

private:
    using Clock = std::chrono::steady_clock;
    struct Candidate
    {
        Handshake handshake;
        Clock::time_point arrival;
    };

    bool hasRoom() const;
    void acceptCandidates();
    Descriptor advanceCandidates();
    void dropSlowCandidates();
    void reject(int error);

    std::vector<Candidate> candidates;
    int failure = 0;
};
