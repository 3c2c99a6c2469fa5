// What surrounds the data of a link: packets, messages, errors.
#include "Synaptor/Environment.h"

#include <algorithm>
#include <cstring>

namespace {

const char* ErrorText(int error)
{
    switch (error) {
    case SYErrorDead:
        return "The program at the other end of the link has ended unexpectedly.";
    case SYErrorDamaged:
        return "The data on the link is damaged.";
    case SYErrorUnexpected:
        return "The next item on the link is of another kind.";
    case SYErrorPutOrder:
        return "An item was put on the link out of order.";
    case SYErrorRange:
        return "A number does not fit.";
    case SYErrorTooLarge:
        return "An expression on the link is too large.";
    case SYErrorTooDeep:
        return "An expression on the link is nested too deeply.";
    case SYErrorLaunch:
        return "The program could not be started.";
    case SYErrorArguments:
        return "The link arguments are not valid.";
    case SYErrorConnecting:
        return "The connection is not complete yet.";
    case SYErrorClosed:
        return "The link was closed by the other program.";
    case SYErrorName:
        return "No program is listening under this link name.";
    case SYErrorRefused:
        return "The other program could not prove that it may use this link.";
    case SYErrorVersion:
        return "The other program speaks another version of the link protocol.";
    case SYErrorNameInUse:
        return "Another program already uses this link name.";
    case SYErrorAborted:
        return "There is nothing more to read, or the operation was aborted.";
    default:
        return "";
    }
}

}

bool SYReady(SYLink* link)
{
    return link->device ? link->device->isReady() : link->reader.hasMore();
}

int SYReadyParallel(SYEnvironment* environment, SYLink* const* links, int count, int seconds,
                    int microseconds)
{
    const std::span<SYLink* const> waiting(links, std::size_t(std::max(count, 0)));
    int ready = -1;
    const auto isOver = [&] {
        const auto found = std::find_if(waiting.begin(), waiting.end(), SYReady);
        ready = found == waiting.end() ? -1 : int(found - waiting.begin());
        return ready >= 0;
    };
    const bool hasPeers = std::any_of(waiting.begin(), waiting.end(),
                                      [](SYLink* link) { return link->device && link->device->hasPeer(); });
    if (!hasPeers)
        return isOver() ? ready : -2;
    const auto time = std::chrono::seconds(seconds) + std::chrono::microseconds(microseconds);
    environment->wait(waiting, SYEnvironment::Clock::now() + time, isOver);
    return ready;
}

bool SYFlush(SYLink* link)
{
    return !link->device || link->device->flush();
}

bool SYEndPacket(SYLink* link)
{
    return link->writer.endPacket();
}

bool SYNewPacket(SYLink* link)
{
    return link->skipPacket();
}

bool SYPutMessage(SYLink* link, int code)
{
    return link->device && link->device->putMessage(code);
}

void SYSetMessageHandler(SYLink* link, SYMessageHandler handler)
{
    link->messageHandler = handler;
}

void SYSetYieldFunction(SYLink* link, SYYieldFunction function)
{
    link->yieldFunction = function;
}

int SYError(SYLink* link)
{
    return link->error();
}

const char* SYErrorMessage(SYLink* link)
{
    return ErrorText(link->error());
}

bool SYClearError(SYLink* link)
{
    return link->clearError();
}

bool SYSetError(SYLink* link, int code)
{
    return link->setError(code);
}

bool SYConnect(SYLink* link)
{
    return !link->device || link->device->connect();
}

const char* SYLinkName(SYLink* link)
{
    return link->device ? link->device->name() : nullptr;
}

bool SYDeviceInformation(SYLink* link, unsigned long selector, void* buffer, int* size)
{
    int answer;
    if (!link->device || *size < int(sizeof answer) || !link->device->describe(selector, &answer))
        return false;
    std::memcpy(buffer, &answer, sizeof answer);
    *size = sizeof answer;
    return true;
}
