#include "Resources/SystemQueries.h"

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
        if (character == '&')
            name += login;
        else
            name += character;
    return name.empty() ? std::string(unknown) : name;
}

}

std::string const& GetSystemID()
{
    static const std::string id =
        std::string("Linux ") + systemNames().machine + (sizeof(void*) == 8 ? " (64-bit)" : " (32-bit)");
    return id;
}

std::string const& GetMachineName()
{
    static const std::string name = *systemNames().nodename ? systemNames().nodename : std::string(unknown);
    return name;
}

std::string const& GetUserFullName()
{
    static const std::string name = userFullName();
    return name;
}
