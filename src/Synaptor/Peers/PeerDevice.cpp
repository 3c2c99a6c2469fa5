#include "Synaptor/Peers/PeerDevice.h"

#include "Synaptor/Environment.h"
#include "Synaptor/Link.h"

#include <cerrno>
#include <new>
#include <sys/socket.h>
#include <sys/syscall.h>

namespace {

constexpr std::uint64_t SendBeyond = 1 << 20;  // what was put goes out without a flush
constexpr std::uint64_t MostUnsent = 64 << 20; // a put waits
constexpr std::uint64_t MostUnread = 64 << 20; // the peer waits
constexpr int MostReceives = 16;               // in one go, so that others get their turn
constexpr std::chrono::seconds ConnectTime(30);
constexpr std::chrono::milliseconds LookInterval(1), ProgramInterval(10);

}

PeerDevice::PeerDevice(SYLink& ownLink, PeerKind deviceKind, std::string name,
                       std::unique_ptr<Meeting> firstMeeting)
    : link(ownLink), kind(deviceKind), linkName(std::move(name)), input(arrived), output(link.store),
      meeting(std::move(firstMeeting))
{
    link.reader = TokenReader(arrived.lastBlock());
    link.environment.peers.push_back(this);
}

PeerDevice::~PeerDevice()
{
    std::erase(link.environment.peers, this);
}

bool PeerDevice::serve()
{
    if (endError || (meeting && !meet()))
        return false;
    // What a full socket has cut short goes on even without a flush.
    if (isFlushing || output.isBlocked())
        sendOutput();
    const bool hasMoved = receive();
    updateWatch();
    return hasMoved;
}

// True once the peer is there.
bool PeerDevice::meet()
{
    socket = meeting->advance();
    if (socket) {
        if (watch)
            watch->forgetSockets();
        meeting = nullptr;
        if (hasProgramEnded())
            program = {}; // it has only started the peer
        return true;
    }
    if (const int error = meeting->error())
        end(error == SYErrorDead && kind != PeerKind::Launched ? int(SYErrorName) : error);
    updateWatch();
    return false;
}

bool PeerDevice::receive()
{
    int received = 0;
    const auto isQuiet = [&] { return received == 0 && !isFull() && !input.end(); };
    const auto take = [&] {
        while (received < MostReceives && !isFull() && input.receive(socket.get()))
            ++received;
    };
    try {
        take();
        if (isQuiet() && hasProgramEnded()) {
            take(); // its last words
            if (isQuiet())
                end(SYErrorDead);
        }
    } catch (std::bad_alloc const&) {
        end(SYErrorTooLarge);
    }
    if (input.end())
        end(input.end());
    return received > 0;
}

bool PeerDevice::sendOutput(bool unfinishedToo)
{
    if (!canSend())
        return false;
    isOutputDead = !output.send(socket.get(), unfinishedToo);
    isFlushing = isFlushing && output.isBlocked();
    if (isOutputDead)
        link.writer.close();
    return !isOutputDead;
}

void PeerDevice::end(int code)
{
    if (endError)
        return;
    endError = code;
    if (watch)
        watch->forgetSockets();
    meeting = nullptr;
    socket = {};
    program = {};
    link.writer.close();
    updateWatch();
}

void PeerDevice::endWith(pid_t launched)
{
    program = Descriptor(int(syscall(SYS_pidfd_open, launched, 0)));
}

bool PeerDevice::hasProgramEnded()
{
    const Clock::time_point now = program ? Clock::now() : Clock::time_point();
    if (!program || now < nextProgramLook)
        return false;
    nextProgramLook = now + ProgramInterval;
    pollfd end{program.get(), POLLIN, 0};
    return poll(&end, 1, 0) > 0;
}

bool PeerDevice::isFull() const
{
    return arrived.completeSize() > MostUnread + link.reader.offset();
}

void PeerDevice::addInterests(std::vector<pollfd>& sockets) const
{
    if (meeting)
        meeting->addInterests(sockets);
    const short events = short((isFull() ? 0 : POLLIN) | (canSend() && output.isBlocked() ? POLLOUT : 0));
    if (socket && events)
        sockets.push_back({socket.get(), events, 0});
    if (socket && program && !isFull())
        sockets.push_back({program.get(), POLLIN, 0});
}

void PeerDevice::updateWatch()
{
    if (!watch)
        return;
    std::vector<pollfd> sockets;
    addInterests(sockets);
    watch->update(sockets, isReadyNow() || !input.messages.empty());
}

void PeerDevice::deliverMessages()
{
    if (input.messages.empty())
        return;
    while (!input.messages.empty()) {
        const FrameReader::Message message = input.messages.front();
        input.messages.pop_front();
        if (link.messageHandler)
            link.messageHandler(&link, message.code, message.argument);
    }
    updateWatch();
}

bool PeerDevice::isReadyNow()
{
    // That the peer has come is news until something was read.
    const bool isNew = socket && !isAcknowledged && link.reader.offset() == 0;
    return endError || link.reader.hasMore() || isNew;
}

bool PeerDevice::fetchArrived()
{
    if (!link.reader.hasMore())
        serve();
    return link.reader.hasMore();
}

bool PeerDevice::isReady()
{
    const Clock::time_point now = Clock::now();
    if (!link.reader.hasMore() || now - lastLook >= LookInterval) {
        lastLook = now;
        serve();
        deliverMessages();
    }
    return isReadyNow();
}

// Waits on behalf of this link, and reports when its yield function gave up.
bool PeerDevice::waitUntil(Clock::time_point deadline, std::function<bool()> const& isOver,
                           MessageDelivery messages)
{
    SYLink* const waiting = &link;
    const WaitEnd end = link.environment.wait({&waiting, 1}, deadline, isOver, messages);
    if (end == WaitEnd::GivenUp)
        link.failRead(SYErrorAborted);
    return end == WaitEnd::Done;
}

bool PeerDevice::connect()
{
    if (meeting)
        waitUntil(
            Clock::now() + ConnectTime,
            [this] {
                serve();
                return !meeting;
            },
            MessageDelivery::Deliver);
    isAcknowledged = !meeting;
    return socket || link.reader.hasMore();
}

bool PeerDevice::fetch()
{
    const auto isOver = [this] {
        serve();
        return endError || link.reader.hasMore();
    };
    if (!connect() || !waitUntil(Clock::time_point::max(), isOver, MessageDelivery::Deliver))
        return false;
    deliverMessages(); // What has come with the data was sent ahead of them.
    return link.reader.hasMore();
}

bool PeerDevice::flush()
{
    isFlushing = true;
    if (meeting)
        serve();
    else
        sendOutput();
    updateWatch();
    return !endError && !isOutputDead;
}

bool PeerDevice::putMessage(int code)
{
    output.addMessage(code);
    return flush();
}

bool PeerDevice::mayGrow(std::uint64_t size)
{
    if (endError || !TokenArrival::mayGrow(link.store, size))
        return false;
    if (meeting || output.pendingSize() <= SendBeyond)
        return true;
    const auto isOver = [this] {
        sendOutput(link.store.unfinishedSize() > SendBeyond);
        return !canSend() || output.pendingSize() <= MostUnsent;
    };
    return (isOver() || waitUntil(Clock::time_point::max(), isOver, MessageDelivery::Keep)) && canSend();
}

int PeerDevice::error() const
{
    if (endError)
        return link.reader.hasMore() ? 0 : endError;
    return meeting ? SYErrorConnecting : 0;
}

bool PeerDevice::isSent()
{
    serve();
    return !meeting && (!canSend() || !output.hasPending());
}

// What still comes is thrown away.
bool PeerDevice::isLeftByPeer()
{
    char rest[4096];
    ssize_t size = 1;
    while (socket && size > 0)
        size = recv(socket.get(), rest, sizeof rest, MSG_DONTWAIT);
    return !socket || size == 0 || errno != EAGAIN;
}

void PeerDevice::close()
{
    const Clock::time_point deadline = link.environment.farewellEnd();
    const auto isAllSent = [this] { return isSent(); };
    const bool isWorthWaiting = !meeting || meeting->hasCandidates();
    isFlushing = true;
    if (isWorthWaiting && output.hasPending())
        waitUntil(deadline, isAllSent, MessageDelivery::Keep);
    if (canSend() && !output.hasPending()) {
        output.addClose();
        waitUntil(deadline, isAllSent, MessageDelivery::Keep);
    }
    // Closed before the peer has closed, the connection would take back what is on its way.
    if (kind == PeerKind::Tcp && canSend() && shutdown(socket.get(), SHUT_WR) == 0)
        waitUntil(
            deadline, [this] { return isLeftByPeer(); }, MessageDelivery::Keep);
    end(SYErrorClosed);
}

bool PeerDevice::describe(unsigned long selector, int* answer)
{
    if (selector == SYDeviceType) {
        *answer = int(kind);
        return true;
    }
    if (selector != (kind == PeerKind::Launched ? SYPipeDescriptor : SYSocketDescriptor))
        return false;
    if (!watch)
        watch = std::make_unique<LinkWatch>();
    updateWatch();
    *answer = watch->descriptor();
    return true;
}
