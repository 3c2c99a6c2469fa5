#include "Resources/SystemQueries.h"

#include <algorithm>
#include <arpa/inet.h>
#include <chrono>
#include <future>
#include <ifaddrs.h>
#include <memory>
#include <net/if.h>
#include <netdb.h>
#include <pwd.h>
#include <sys/utsname.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr std::string_view unknown = "Unknown";

utsname const& systemNames()
{
    static const utsname names = [] {
        utsname found = {};
        uname(&found);
        return found;
    }();
    return names;
}

std::string officialHostName(std::string const& host)
{
    addrinfo hints = {};
    hints.ai_flags = AI_CANONNAME;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0)
        return {};
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(found, freeaddrinfo);
    return found->ai_canonname ? found->ai_canonname : "";
}

// A name server may be out of reach: the thread then outlives the wait and its answer is dropped.
std::string domainName()
{
    std::packaged_task<std::string()> lookUp([host = FEGetMachineName()] { return officialHostName(host); });
    std::future<std::string> answer = lookUp.get_future();
    std::thread(std::move(lookUp)).detach();
    if (answer.wait_for(std::chrono::seconds(1)) != std::future_status::ready)
        return {};
    const std::string name = answer.get();
    const std::size_t dot = name.find('.');
    return dot == std::string::npos ? std::string() : name.substr(dot + 1);
}

std::string machineAddress()
{
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0)
        return "127.0.0.1";
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(interfaces, freeifaddrs);
    for (const ifaddrs* each = interfaces; each; each = each->ifa_next) {
        const bool isUsable = (each->ifa_flags & IFF_UP) && !(each->ifa_flags & IFF_LOOPBACK);
        if (!isUsable || !each->ifa_addr || each->ifa_addr->sa_family != AF_INET)
            continue;
        char text[INET_ADDRSTRLEN];
        if (inet_ntop(AF_INET, &reinterpret_cast<sockaddr_in const*>(each->ifa_addr)->sin_addr, text,
                      sizeof text))
            return text;
    }
    return "127.0.0.1";
}

// The first entry of the comment field, in which "&" stands for the login name.
std::string userFullName()
{
    const passwd* const user = getpwuid(geteuid());
    if (!user || !user->pw_gecos)
        return std::string(unknown);
    const std::string_view field = user->pw_gecos;
    std::string login = user->pw_name;
    if (!login.empty() && login[0] >= 'a' && login[0] <= 'z')
        login[0] = char(login[0] - 'a' + 'A');
    std::string name;
    for (char character : field.substr(0, field.find_first_of(";,")))
        character == '&' ? name += login : name += character;
    return name.empty() ? std::string(unknown) : name;
}

}

std::string const& FEGetSystemID()
{
    static const std::string id =
        std::string("Linux ") + systemNames().machine + (sizeof(void*) == 8 ? " (64-bit)" : " (32-bit)");
    return id;
}

std::string const& FEGetProcessorType()
{
    static const std::string type = systemNames().machine;
    return type;
}

std::string const& FEGetMachineName()
{
    static const std::string name = *systemNames().nodename ? systemNames().nodename : std::string(unknown);
    return name;
}

std::string const& FEGetDomainName()
{
    static const std::string name = domainName();
    return name;
}

std::string const& FEGetMachineAddress()
{
    static const std::string address = machineAddress();
    return address;
}

std::string const& FEGetUserFullName()
{
    static const std::string name = userFullName();
    return name;
}
