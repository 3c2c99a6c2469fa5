#include "Synaptor/Peers/Handshake.h"

#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cerrno>
#include <sys/random.h>
#include <sys/socket.h>

namespace {

constexpr std::uint16_t LowestVersion = 1, HighestVersion = 1;
constexpr std::string_view Magic = "SYLK";
constexpr std::size_t VersionsSize = 4, RandomSize = 32;

std::string MakeHello()
{
    const std::uint16_t versions[] = {LowestVersion, HighestVersion};
    char random[RandomSize];
    if (getentropy(random, sizeof random) != 0)
        return {};
    return std::string(Magic)
        .append(reinterpret_cast<const char*>(versions), sizeof versions)
        .append(random, sizeof random);
}

void AppendFrame(std::string& to, FrameKind kind, std::string_view contents)
{
    const FrameHead head = MakeFrameHead(kind, contents.size());
    to.append(head.data(), head.size()).append(contents);
}

std::string_view BytesOf(LinkProof const& proof)
{
    return {reinterpret_cast<const char*>(proof.data()), proof.size()};
}

bool WouldWait()
{
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR;
}

}

Handshake::Handshake(Descriptor connected, Role ownRole, std::vector<LinkKey> knownKeys)
    : socket(std::move(connected)), role(ownRole), keys(std::move(knownKeys)), hello(MakeHello())
{
    if (hello.empty())
        fail(SYErrorRefused);
    AppendFrame(pending, FrameKind::Hello, hello);
}

bool Handshake::fail(int code)
{
    failure = code;
    return false;
}

pollfd Handshake::interest() const
{
    return {socket.get(), short(pending.empty() ? POLLIN : POLLIN | POLLOUT), 0};
}

void Handshake::sendPending()
{
    if (failure || pending.empty())
        return;
    const ssize_t sent = send(socket.get(), pending.data(), pending.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    if (sent > 0)
        pending.erase(0, std::size_t(sent));
    else if (sent < 0 && !WouldWait())
        fail(errno == ECONNREFUSED ? SYErrorName : SYErrorDead);
}

// Takes not a byte beyond the frame: what follows is for others to read. What begins otherwise is refused at
// once: the rest may never come from a script that writes words there.
bool Handshake::receiveFrame(FrameKind kind, std::size_t length)
{
    char buffer[FrameHeadSize + HelloSize];
    const FrameHead head = MakeFrameHead(kind, length);
    while (received.size() < FrameHeadSize + length) {
        const std::size_t missing = FrameHeadSize + length - received.size();
        const ssize_t size = recv(socket.get(), buffer, missing, MSG_DONTWAIT);
        if (size < 0 && WouldWait())
            return false;
        if (size <= 0) {
            // Whoever hangs up after our proof did not like it.
            return fail(peerHello.empty() ? SYErrorDead : SYErrorRefused);
        }
        received.append(buffer, std::size_t(size));
        if (!std::string_view(head.data(), head.size()).starts_with(received.substr(0, FrameHeadSize)))
            return fail(SYErrorDamaged);
    }
    return true;
}

bool Handshake::checkHello()
{
    std::uint16_t versions[2];
    if (received.compare(FrameHeadSize, Magic.size(), Magic) != 0)
        return fail(SYErrorDamaged);
    peerHello = received.substr(FrameHeadSize);
    received.clear();
    std::memcpy(versions, peerHello.data() + Magic.size(), VersionsSize);
    const std::uint16_t common = std::min(versions[1], HighestVersion);
    return common >= std::max(versions[0], LowestVersion) || fail(SYErrorVersion);
}

LinkProof Handshake::proofOf(Role prover, LinkKey const& key) const
{
    const char who = char(prover);
    const bool isOwn = prover == role;
    return MakeProof(key, {{&who, 1}, isOwn ? hello : peerHello, isOwn ? peerHello : hello});
}

void Handshake::sayProof()
{
    AppendFrame(pending, FrameKind::Proof, BytesOf(proofOf(role, keys.front())));
}

bool Handshake::checkProof()
{
    LinkProof proof;
    std::copy_n(received.data() + FrameHeadSize, proof.size(), reinterpret_cast<char*>(proof.data()));
    const Role peer = role == Role::Listener ? Role::Connector : Role::Listener;
    for (LinkKey& key : keys)
        if (IsSameProof(proof, proofOf(peer, key))) {
            isPeerProven = true;
            std::swap(keys.front(), key);
            break;
        }
    return isPeerProven || fail(SYErrorRefused);
}

void Handshake::hearPeer()
{
    if (peerHello.empty()) {
        if (!receiveFrame(FrameKind::Hello, HelloSize) || !checkHello())
            return;
        if (role == Role::Connector && !keys.empty())
            sayProof();
    }
    const bool isProofDue = !keys.empty() && !isPeerProven;
    if (!isProofDue || !receiveFrame(FrameKind::Proof, std::tuple_size_v<LinkProof>) || !checkProof())
        return;
    if (role == Role::Listener)
        sayProof(); // with the key that the peer has
}

bool Handshake::advance()
{
    sendPending();
    if (!failure)
        hearPeer();
    sendPending();
    const bool isHeard = !peerHello.empty() && (keys.empty() || isPeerProven);
    return failure || (isHeard && pending.empty());
}
