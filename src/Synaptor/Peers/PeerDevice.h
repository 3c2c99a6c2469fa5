// A link to another process: once its peer is found, frames go both ways.
#pragma once

#include "Synaptor/LinkDevice.h"
#include "Synaptor/Peers/FrameReader.h"
#include "Synaptor/Peers/FrameWriter.h"
#include "Synaptor/Peers/LinkWatch.h"
#include "Synaptor/Peers/Meeting.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <sys/types.h>
#include <vector>

class SYLink;
enum class MessageDelivery;

// What SYDeviceInformation calls them.
enum class PeerKind
{
    Launched = 1,
    Local = 2,
    Tcp = 12
};

class PeerDevice : public LinkDevice
{
public:
    using Clock = std::chrono::steady_clock;

    PeerDevice(SYLink& ownLink, PeerKind deviceKind, std::string linkName,
               std::unique_ptr<Meeting> firstMeeting);
    ~PeerDevice() override;

    bool fetch() override;
    bool fetchArrived() override;
    bool isReady() override;
    bool hasPeer() const override { return true; }
    bool flush() override;
    void close() override;
    int error() const override;
    bool connect() override;
    bool putMessage(int code) override;
    const char* name() const override { return linkName.empty() ? nullptr : linkName.c_str(); }
    bool describe(unsigned long selector, int* answer) override;
    bool mayGrow(std::uint64_t size) override;
    void expressionDropped() override { output.expressionDropped(); }

    // The link ends with the process that was launched for it, even when one that it has started in turn
    // still holds the other end.
    void endWith(pid_t launched);

    // Sends and receives what it can without waiting. True when something moved.
    bool serve();
    void deliverMessages();
    void addInterests(std::vector<pollfd>& sockets) const;

private:
    bool meet();
    bool receive();
    bool sendOutput(bool unfinishedToo = false);
    void end(int code);
    void updateWatch();
    bool waitUntil(Clock::time_point deadline, std::function<bool()> const& isOver, MessageDelivery messages);
    bool isSent();
    bool isLeftByPeer();
    bool isFull() const;
    bool hasProgramEnded();
    bool isReadyNow();
    bool canSend() const { return socket && !isOutputDead; }

    SYLink& link;
    PeerKind kind;
    std::string linkName;
    TokenStore arrived;
    FrameReader input;
    FrameWriter output;
    std::unique_ptr<Meeting> meeting; // until the peer is found
    Descriptor socket;
    Descriptor program;               // readable once it has ended
    std::unique_ptr<LinkWatch> watch; // made when first asked for
    bool isAcknowledged = false;      // the caller has asked for the peer
    bool isFlushing = false;
    bool isOutputDead = false;
    int endError = 0;
    Clock::time_point lastLook{}, nextProgramLook{};
};
