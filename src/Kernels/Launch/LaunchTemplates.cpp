#include "Kernels/Launch/LaunchTemplates.h"

#include "Foundation/ProgramState.h"
#include "Resources/UserDirectories.h"
#include "Synaptor/Synaptor.h"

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

bool findValue(std::string_view name, LaunchValues const& values, std::string& value)
{
    if (auto const found = std::ranges::find(values, name, &LaunchValues::value_type::first);
        found != values.end()) {
        value = found->second;
        return true;
    }
    for (auto const& place : Places)
        if (place.name == name) {
            value = place.value();
            return true;
        }
    return false;
}

// What is inserted is quoted(value, the text in front of it).
template <class Quoted>
std::string fill(std::string_view text, LaunchValues const& values, Quoted const& quoted)
{
    std::string filled;
    for (std::size_t done = 0;;) {
        const std::size_t start = text.find('`', done);
        const std::size_t end = start == text.npos ? text.npos : text.find('`', start + 1);
        if (end == text.npos)
            return filled += text.substr(done);
        filled += text.substr(done, start - done);
        std::string value;
        const bool isKnown = findValue(text.substr(start + 1, end - start - 1), values, value);
        filled +=
            isKnown ? quoted(value, text.substr(0, start)) : std::string(text.substr(start, end - start));
        done = isKnown ? end + 1 : end;
    }
}

// The quote that is open at the end of a piece of shell code; 0 for none.
char openQuote(std::string_view code)
{
    char quote = 0;
    for (std::size_t i = 0; i < code.size(); ++i) {
        if (code[i] == '\\' && quote != '\'')
            ++i;
        else if (quote ? code[i] == quote : code[i] == '\'' || code[i] == '"')
            quote = quote ? 0 : code[i];
    }
    return quote;
}

std::string quotedForShell(std::string const& value, std::string_view before)
{
    constexpr std::string_view plain =
        "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-+=./:@%,";
    const char quote = openQuote(before);
    if (!quote && !value.empty() && value.find_first_not_of(plain) == value.npos)
        return value;
    std::string quoted;
    for (const char c : value) {
        if (quote == '"' && std::string_view("\"\\$`").find(c) != std::string_view::npos)
            quoted += '\\';
        if (quote != '"' && c == '\'')
            quoted += "'\\'";
        quoted += c;
    }
    return quote ? quoted : '\'' + quoted + '\'';
}

// The name of a link may be a program and its arguments, each in quotes; nothing there is escaped.
std::string quotedForLink(std::string const& value, std::string_view before)
{
    const char quote = openQuote(before);
    const std::string other(1, quote == '"' ? '\'' : '"');
    std::string quoted;
    for (const char c : value)
        quoted += quote && c == quote ? quote + other + quote + other + quote : std::string(1, c);
    return quoted;
}

}

std::vector<std::string> FillLinkArguments(std::string_view text, LaunchValues const& values)
{
    const std::string source(text);
    std::string buffer(source.size() + 1, '\0');
    std::vector<char*> words(source.size() + 1);
    const int count = SYStringToArgv(source.c_str(), buffer.data(), words.data(), int(words.size()));
    std::vector<std::string> filled;
    for (int i = 0; i < count; ++i)
        filled.push_back(fill(words[std::size_t(i)], values, quotedForLink));
    return filled;
}

std::string WordForShellThere(std::string const& value)
{
    const std::string home = value.starts_with("~/") ? "~/" : "";
    return value.size() == home.size() ? home : home + quotedForShell(value.substr(home.size()), "");
}

std::string FillShellCommand(std::string_view text, LaunchValues const& values)
{
    return fill(text, values, quotedForShell);
}
