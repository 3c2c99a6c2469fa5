#include "Synaptor/Peers/Meeting.h"

#include "Synaptor/Synaptor.h"

namespace {

constexpr std::chrono::seconds HandshakeTime(2);
constexpr std::size_t MostCandidates = 16;

}

void Meeting::greet(Descriptor connected, Handshake::Role role)
{
    candidates.push_back({Handshake(std::move(connected), role, keys), Clock::now()});
}

void Meeting::acceptCandidates()
{
    while (hasRoom())
        if (Descriptor peer = listener.accept())
            greet(std::move(peer), Handshake::Role::Listener);
        else
            return;
}

void Meeting::dropSlowCandidates()
{
    if (listener.socket)
        std::erase_if(candidates, [oldest = Clock::now() - HandshakeTime](Candidate const& candidate) {
            return candidate.arrival < oldest;
        });
}

// A listener goes on listening, unless its own user comes with another version.
void Meeting::reject(int error)
{
    if (!listener.socket || (error == SYErrorVersion && keys.empty()))
        failure = error;
}

// Further ones wait in the system, so that a crowd cannot throw out who came first.
bool Meeting::hasRoom() const
{
    return listener.socket && candidates.size() < MostCandidates;
}

Descriptor Meeting::advance()
{
    if (Descriptor peer = advanceCandidates())
        return peer;
    acceptCandidates();
    return advanceCandidates();
}

Descriptor Meeting::advanceCandidates()
{
    for (std::size_t i = 0; i < candidates.size();) {
        Handshake& handshake = candidates[i].handshake;
        if (!handshake.advance()) {
            ++i;
            continue;
        }
        if (!handshake.error())
            return handshake.takeSocket();
        reject(handshake.error());
        candidates.erase(candidates.begin() + long(i));
    }
    dropSlowCandidates();
    return {};
}

void Meeting::addInterests(std::vector<pollfd>& sockets) const
{
    if (hasRoom())
        sockets.push_back({listener.socket.get(), POLLIN, 0});
    for (Candidate const& candidate : candidates)
        sockets.push_back(candidate.handshake.interest());
}
