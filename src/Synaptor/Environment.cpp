#include "Synaptor/Environment.h"

#include "Synaptor/Peers/PeerDevice.h"

#include <algorithm>
#include <csignal>
#include <poll.h>
#include <sys/wait.h>
#include <thread>

namespace {

// An answer that comes soon is met awake: going to sleep takes longer.
constexpr std::chrono::microseconds AwakeTime(50);
constexpr std::chrono::milliseconds YieldInterval(10);
// Now and then somebody must look after listeners and ended programs.
constexpr std::chrono::milliseconds LongestSleep(500);

// The links opened last are mostly the first to go.
std::unique_ptr<SYLink> TakeOut(std::vector<std::unique_ptr<SYLink>>& links, SYLink* link)
{
    const auto found =
        std::find_if(links.rbegin(), links.rend(), [link](auto const& owned) { return owned.get() == link; });
    if (found == links.rend())
        return nullptr;
    std::unique_ptr<SYLink> taken = std::move(*found);
    links.erase(std::next(found).base());
    return taken;
}

bool HasOtherProcessors()
{
    static const bool others = std::thread::hardware_concurrency() > 1;
    return others;
}

bool WantsToGiveUp(std::span<SYLink* const> waiting)
{
    return std::any_of(waiting.begin(), waiting.end(),
                       [](SYLink* link) { return link->yieldFunction && link->yieldFunction(link); });
}

}

SYEnvironment::~SYEnvironment()
{
    lastMoment = farewellEnd();
    for (PeerDevice* peer : peers)
        peer->flush();
    while (!links.empty())
        close(links.back().get());
    collectEnded();
    for (pid_t program : launched)
        kill(program, SIGTERM);
    collectEnded();
}

SYLink* SYEnvironment::open()
{
    links.push_back(std::make_unique<SYLink>(*this));
    return links.back().get();
}

void SYEnvironment::close(SYLink* link)
{
    const bool hasDevice = link->device != nullptr;
    link->close();
    std::unique_ptr<SYLink> taken = TakeOut(links, link);
    if (taken && taken->hasHandlesOut())
        closedLinks.push_back(std::move(taken));
    if (hasDevice)
        collectEnded();
}

void SYEnvironment::forget(SYLink* link)
{
    TakeOut(closedLinks, link);
}

void SYEnvironment::collectEnded()
{
    std::erase_if(launched, [](pid_t program) { return waitpid(program, nullptr, WNOHANG) != 0; });
}

// Handlers may open and close other links meanwhile.
bool SYEnvironment::serveAll(MessageDelivery messages)
{
    bool hasMoved = false;
    for (std::size_t i = 0; i < peers.size(); ++i)
        hasMoved |= peers[i]->serve();
    for (std::size_t i = 0; messages == MessageDelivery::Deliver && i < peers.size(); ++i)
        peers[i]->deliverMessages();
    return hasMoved;
}

void SYEnvironment::sleep(Clock::time_point until)
{
    std::vector<pollfd> sockets;
    for (PeerDevice const* peer : peers)
        peer->addInterests(sockets);
    const auto left = std::clamp(until - Clock::now(), Clock::duration(0), Clock::duration(LongestSleep));
    const timespec time{0, std::chrono::nanoseconds(left).count()};
    ppoll(sockets.data(), sockets.size(), &time, nullptr);
}

WaitEnd SYEnvironment::wait(std::span<SYLink* const> waiting, Clock::time_point deadline,
                            std::function<bool()> const& isOver, MessageDelivery messages)
{
    for (std::size_t i = 0; i < peers.size(); ++i)
        peers[i]->flush();

    const Clock::time_point start = Clock::now();
    Clock::time_point nextYield = start + YieldInterval;
    for (;;) {
        if (isOver())
            return WaitEnd::Done;
        const Clock::time_point now = Clock::now();
        if (now >= deadline)
            return WaitEnd::TimeOver;
        if (now - start < AwakeTime && HasOtherProcessors()) {
            std::this_thread::yield(); // the peer may need this processor
            continue;
        }

        const bool hasMoved = serveAll(messages);
        if (now >= nextYield) {
            if (WantsToGiveUp(waiting))
                return WaitEnd::GivenUp;
            nextYield = Clock::now() + YieldInterval;
        }
        if (hasMoved || isOver())
            continue;
        const bool mayYield =
            std::any_of(waiting.begin(), waiting.end(), [](SYLink* link) { return link->yieldFunction; });
        sleep(mayYield ? std::min(deadline, nextYield) : deadline);
        collectEnded();
    }
}

SYEnvironment* SYInitialize()
{
    return new SYEnvironment;
}

void SYDeinitialize(SYEnvironment* environment)
{
    delete environment;
}

void SYClose(SYLink* link)
{
    if (link)
        link->environment.close(link);
}
