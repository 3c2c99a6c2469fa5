// Opens links as their arguments say.
#include "Synaptor/Environment.h"
#include "Synaptor/LinkArguments.h"
#include "Synaptor/Peers/Launcher.h"
#include "Synaptor/Peers/LinkKeys.h"
#include "Synaptor/Peers/PeerDevice.h"
#include "Synaptor/Programs.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <thread>

namespace {

struct Opening
{
    PeerKind kind;
    std::string name;
    std::unique_ptr<Meeting> meeting;
    std::string ownKey = {};
};

int Launch(SYEnvironment& environment, LinkArguments const& arguments, Opening& opening)
{
    Descriptor socket;
    pid_t process;
    if (const int error = LaunchProgram(arguments.name.c_str(), environment.programErrors, socket, process))
        return error;
    environment.launched.push_back(process);
    opening = {PeerKind::Launched, arguments.name, std::make_unique<Meeting>()};
    opening.meeting->greet(std::move(socket), Handshake::Role::Listener);
    return SYErrorNone;
}

int ConnectToParent(Opening& opening)
{
    Descriptor socket;
    if (const int error = TakeParentSocket(socket))
        return error;
    opening = {PeerKind::Launched, {}, std::make_unique<Meeting>()};
    opening.meeting->greet(std::move(socket), Handshake::Role::Connector);
    return SYErrorNone;
}

int ConnectByName(LinkArguments const& arguments, Opening& opening)
{
    Descriptor socket;
    const int error = arguments.overTcp ? ConnectOverTcp(arguments.host, arguments.port, socket)
                                        : ConnectLocally(arguments.name, socket);
    if (error)
        return error;
    opening.name = arguments.overTcp ? arguments.port + "@" + arguments.host : arguments.name;
    opening.meeting->greet(std::move(socket), Handshake::Role::Connector);
    return SYErrorNone;
}

int Listen(LinkArguments const& arguments, Opening& opening)
{
    if (const auto own = arguments.overTcp ? MakeLinkKey() : std::nullopt) {
        opening.meeting->keys.push_back(*own);
        opening.ownKey = HexText(*own);
    }
    ListeningSocket& listener = opening.meeting->listener;
    const int error = arguments.overTcp ? ListenOverTcp(arguments.host, arguments.port, listener)
                                        : ListenLocally(arguments.name, listener);
    opening.name = listener.name;
    return error;
}

int MeetByName(LinkArguments const& arguments, Opening& opening)
{
    std::vector<LinkKey> keys;
    if (arguments.overTcp) {
        const auto key = arguments.hasKeyInInput ? ReadLinkKeyFromInput() : ReadLinkKey();
        if (!key)
            return SYErrorRefused;
        keys.push_back(*key);
    }
    opening = {arguments.overTcp ? PeerKind::Tcp : PeerKind::Local, {}, std::make_unique<Meeting>(keys)};
    return arguments.mode == LinkMode::Listen ? Listen(arguments, opening)
                                              : ConnectByName(arguments, opening);
}

int Open(SYEnvironment& environment, LinkArguments const& arguments, Opening& opening)
{
    switch (arguments.mode) {
    case LinkMode::Launch:
        return Launch(environment, arguments, opening);
    case LinkMode::ParentConnect:
        return ConnectToParent(opening);
    case LinkMode::Connect:
    case LinkMode::Listen:
        return MeetByName(arguments, opening);
    default:
        return SYErrorArguments;
    }
}

}

SYLink* SYLoopbackOpen(SYEnvironment* environment, int* error)
{
    if (error)
        *error = SYErrorNone;
    return environment->open();
}

SYLink* SYOpenInEnv(SYEnvironment* environment, int wordCount, const char* const* words, int* error)
{
    LinkArguments arguments;
    if (!ReadLinkArguments(wordCount, words, arguments)) {
        *error = SYErrorArguments;
        return nullptr;
    }
    if (arguments.mode == LinkMode::Loopback)
        return SYLoopbackOpen(environment, error);
    if (arguments.mode == LinkMode::None && HasParentSocket())
        arguments.mode = LinkMode::ParentConnect;

    Opening opening;
    *error = Open(*environment, arguments, opening);
    if (*error)
        return nullptr;
    SYLink* const link = environment->open();
    auto device = std::make_unique<PeerDevice>(*link, opening.kind, std::move(opening.name),
                                               std::move(opening.meeting));
    if (arguments.mode == LinkMode::Launch) {
        link->program = environment->launched.back();
        device->endWith(link->program);
    }
    device->serve(); // says hello, so that the peer need not wait for us
    link->setDevice(std::move(device));
    link->ownKey = std::move(opening.ownKey);
    return link;
}

void SYWatchPrograms(SYEnvironment* environment, int errors)
{
    environment->programErrors = errors;
}

void SYEndProgram(SYLink* link)
{
    // Numbers of programs that have ended, and were collected, may belong to others by now.
    std::vector<pid_t> const& launched = link->environment.launched;
    if (std::find(launched.begin(), launched.end(), link->program) != launched.end())
        kill(link->program, SIGKILL);
    SYClose(link);
}

const char* SYLinkKey(SYLink const* link)
{
    return link->ownKey.empty() ? nullptr : link->ownKey.c_str();
}

int SYLinkProgram(SYLink const* link)
{
    return link ? link->program : 0;
}

bool SYSignalProgram(SYEnvironment* environment, int program, int signal)
{
    environment->collectEnded();
    std::vector<pid_t> const& launched = environment->launched;
    return std::find(launched.begin(), launched.end(), program) != launched.end() &&
           kill(program, signal) == 0;
}

void SYEndPrograms(SYEnvironment* environment)
{
    using namespace std::chrono_literals;
    for (pid_t program : std::vector<pid_t>(environment->launched))
        SYSignalProgram(environment, program, SIGTERM);
    const auto end = std::chrono::steady_clock::now() + 1s;
    while (environment->collectEnded(),
           !environment->launched.empty() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(5ms);
    for (pid_t program : environment->launched)
        kill(program, SIGKILL);
}

SYLink* SYOpenArgcArgv(SYEnvironment* environment, int wordCount, const char* const* words, int* error)
{
    return SYOpenInEnv(environment, wordCount, words, error);
}
