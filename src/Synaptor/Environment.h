// Owns the links of a program and the programs it launched, and serves all of them while one waits.
#pragma once

#include "Synaptor/Link.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <memory>
#include <span>
#include <sys/types.h>
#include <vector>

class PeerDevice;

enum class WaitEnd
{
    Done,
    TimeOver,
    GivenUp
};

enum class MessageDelivery
{
    Deliver,
    Keep
};

class SYEnvironment
{
public:
    using Clock = std::chrono::steady_clock;

    SYEnvironment() = default;
    ~SYEnvironment();
    SYEnvironment(SYEnvironment const&) = delete;

    SYLink* open();
    void close(SYLink* link);
    // A closed link whose last handle came back.
    void forget(SYLink* link);

    // Flushes all links, then waits on behalf of some until `isOver` says so, which serves what it asks
    // about. Their yield functions may give up. In the middle of putting an expression messages have to wait:
    // their handlers may write to any link.
    WaitEnd wait(std::span<SYLink* const> waiting, Clock::time_point deadline,
                 std::function<bool()> const& isOver, MessageDelivery messages = MessageDelivery::Deliver);

    // When a link that is closed now stops waiting for its peer.
    Clock::time_point farewellEnd() const
    {
        return std::min(lastMoment, Clock::now() + std::chrono::seconds(1));
    }

    // Forgets the programs that have ended.
    void collectEnded();

    std::vector<PeerDevice*> peers;
    std::vector<pid_t> launched;
    int programErrors = -1; // of those that are watched

private:
    bool serveAll(MessageDelivery messages);
    void sleep(Clock::time_point until);

    Clock::time_point lastMoment = Clock::time_point::max(); // for all links together, at the end
    std::vector<std::unique_ptr<SYLink>> links;
    std::vector<std::unique_ptr<SYLink>> closedLinks;
};
