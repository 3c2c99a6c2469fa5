#include "Kernels/Launch/LaunchTemplates.h"

#include "Foundation/ShellState.h"
#include "Resources/UserDirectories.h"

#include <algorithm>
#include <arpa/inet.h>
#include <ifaddrs.h>
#include <netinet/in.h>
#include <sys/utsname.h>

namespace {

std::string machineName()
{
    utsname machine;
    return uname(&machine) == 0 ? machine.nodename : "Unknown";
}

// Under which others reach this machine.
std::string address()
{
    std::string found = "127.0.0.1";
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0)
        return found;
    for (ifaddrs const* one = interfaces; one; one = one->ifa_next) {
        if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET)
            continue;
        const in_addr own = reinterpret_cast<sockaddr_in const*>(one->ifa_addr)->sin_addr;
        if (ntohl(own.s_addr) >> 24 == IN_LOOPBACKNET)
            continue;
        char text[INET_ADDRSTRLEN];
        found = inet_ntop(AF_INET, &own, text, sizeof text);
        break;
    }
    freeifaddrs(interfaces);
    return found;
}

std::string const& installed()
{
    return GetStartupDirectories().top;
}

constexpr struct
{
    std::string_view name;
    std::string (*value)();
} Places[] = {
    {"machinename", machineName},
    {"username", GetUserName},
    {"installDirectory", [] { return installed(); }},
    {"baseDirectory", [] { return GetStartupDirectories().base; }},
    {"userbaseDirectory", [] { return GetStartupDirectories().userBase; }},
    {"userdocumentsDirectory", [] { return GetStartupDirectories().userDocuments; }},
    {"homeDirectory", [] { return GetStartupDirectories().home; }},
    {"java", [] { return std::string("/usr/bin/java"); }},
    {"javaw", [] { return std::string("/usr/bin/java"); }},
    {"jovexDirectory", [] { return installed() + "/SystemFiles/Links/Jovex"; }},
    {"quorssh", [] { return installed() + "/SystemFiles/Java/KelvardSSH.jar"; }},
    {"jovexjar", [] { return installed() + "/SystemFiles/Links/Jovex/Jovex.jar"; }},
    {"quorkernel", [] { return installed() + "/QuorKernel"; }},
    {"ipaddress", address},
};

// Calls value(name) for each name in backquotes; false leaves it as it stands.
template <class Value>
std::string fill(std::string_view text, Value const& value)
{
    std::string filled;
    while (!text.empty()) {
        const std::size_t start = text.find('`');
        const std::size_t end = start == text.npos ? text.npos : text.find('`', start + 1);
        std::string inserted;
        if (end == text.npos)
            return filled + std::string(text);
        const bool isKnown = value(text.substr(start + 1, end - start - 1), inserted);
        filled += text.substr(0, start);
        filled += isKnown ? inserted : std::string(text.substr(start, end - start));
        text.remove_prefix(isKnown ? end + 1 : end);
    }
    return filled;
}

}

std::string FillLaunchTemplate(std::string_view text, LaunchValues const& values)
{
    return fill(text, [&](std::string_view name, std::string& inserted) {
        auto const found = std::ranges::find(values, name, &LaunchValues::value_type::first);
        if (found != values.end())
            inserted = found->second;
        return found != values.end();
    });
}

std::string FillLaunchTemplate(std::string_view text)
{
    return fill(text, [](std::string_view name, std::string& inserted) {
        for (auto const& place : Places)
            if (place.name == name)
                return inserted = place.value(), true;
        return false;
    });
}
