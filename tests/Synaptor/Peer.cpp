// The test program as its own peer: launched over a link, it does what its first argument says instead of
// running tests.
#include "Synaptor/Handles.h"

#include <cstdlib>
#include <filesystem>
#include <poll.h>
#include <string_view>
#include <unistd.h>

namespace {

// Sends back every packet and, as Message[code], every message.
void echo(SYEnvironment* environment, SYLink* link)
{
    SYSetMessageHandler(link, [](SYLink* from, int code, int) {
        SYPutFunction(from, "Message", 1);
        SYPutInteger(from, code);
        SYEndPacket(from);
        SYFlush(from);
    });
    while (SYReadyParallel(environment, &link, 1, 20, 0) == 0 && SYGetType(link)) {
        SYTransferExpression(link, link);
        SYEndPacket(link);
        SYFlush(link);
    }
}

void reportDescriptors(SYLink* link)
{
    std::string names;
    for (auto const& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        std::error_code gone;
        names += std::filesystem::read_symlink(entry, gone).string().substr(0, 7) + " ";
    }
    SYPutString(link, names.c_str());
}

[[gnu::constructor]] void serveIfLaunched(int argumentCount, char** arguments)
{
    if (!std::getenv("SYNAPTOR_LINK") || argumentCount < 2)
        return;
    const std::string_view task = arguments[1];
    if (task == "die")
        _exit(3);
    if (task == "sleep") {
        sleep(60);
        _exit(0);
    }
    const pid_t first = getpid();
    if (task == "echo-by-another") {
        if (fork() > 0)
            _exit(0);
        while (getppid() == first)
            usleep(1000);
    }
    int error;
    SYEnvironment* const environment = SYInitialize();
    SYLink* const link = SYOpenInEnv(environment, argumentCount, arguments, &error);
    if (!link)
        _exit(4);
    SYConnect(link);
    if (task == "echo" || task == "echo-by-another")
        echo(environment, link);
    else if (task == "descriptors")
        reportDescriptors(link);
    else if (task == "die-later") {
        SYPutString(link, "last words");
        SYPutFunction(link, "unfinished", 2);
        SYFlush(link);
        _exit(3);
    } else if (task == "leave-another") {
        SYPutString(link, "last words");
        SYFlush(link);
        SYGetType(link); // who ends before anybody has met him has only started another one
        constexpr int linkDescriptor = 3, longest = 20'000;
        pollfd held{linkDescriptor, 0, 0};
        if (fork() == 0)
            poll(&held, 1, longest); // until the link is closed
        _exit(3);
    } else if (task == "deaf")
        sleep(60);
    SYDeinitialize(environment);
    _exit(0);
}

}
