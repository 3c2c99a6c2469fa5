// The first words on a new connection: both ends say which versions they speak and, where the system does not
// vouch for the peer, prove that they hold the link key.
#pragma once

#include "Synaptor/Peers/Descriptor.h"
#include "Synaptor/Peers/Frames.h"
#include "Synaptor/Peers/Proof.h"

#include <poll.h>
#include <string>
#include <vector>

class Handshake
{
public:
    enum class Role : char
    {
        Listener = 'L',
        Connector = 'C'
    };

    // A listener takes each of the keys, a connector holds one. Without a key nothing is proved.
    Handshake(Descriptor connected, Role ownRole, std::vector<LinkKey> knownKeys);

    // Goes on as far as it can without waiting. True once it is over, well or with an error.
    bool advance();
    int error() const { return failure; }
    // What it waits for.
    pollfd interest() const;
    Descriptor takeSocket() { return std::move(socket); }

private:
    static constexpr std::size_t HelloSize = 40;

    bool fail(int code); // false
    void sendPending();
    void hearPeer();
    // True once the frame expected next is in `received`.
    bool receiveFrame(FrameKind kind, std::size_t length);
    bool checkHello();
    bool checkProof();
    LinkProof proofOf(Role prover, LinkKey const& key) const;
    void sayProof();

    Descriptor socket;
    Role role;
    std::vector<LinkKey> keys;    // the first one is the peer's, once that has proved it
    std::string hello, peerHello; // without their frame heads
    std::string pending;          // still to be sent
    std::string received;
    bool isPeerProven = false;
    int failure = 0;
};
