#include "Synaptor/LinkArguments.h"

#include "Synaptor/Synaptor.h"

#include <charconv>
#include <string_view>
#include <strings.h>

namespace {

template <class Value>
struct Choice
{
    const char* word;
    Value value;
};

constexpr Choice<LinkMode> Modes[] = {
    {"loopback", LinkMode::Loopback},
    {"launch", LinkMode::Launch},
    {"connect", LinkMode::Connect},
    {"listen", LinkMode::Listen},
    {"parentconnect", LinkMode::ParentConnect},
};

enum class Protocol
{
    Automatic,
    Local,
    Tcp
};
constexpr Choice<Protocol> Protocols[] = {
    {"automatic", Protocol::Automatic},
    {"local", Protocol::Local},
    {"tcp", Protocol::Tcp},
    {"tcpip", Protocol::Tcp},
};

bool IsWord(const char* word, const char* wanted)
{
    return strcasecmp(word, wanted) == 0;
}

template <class Value, std::size_t count>
bool Choose(const char* word, const Choice<Value> (&choices)[count], Value& value)
{
    for (Choice<Value> const& choice : choices)
        if (IsWord(word, choice.word)) {
            value = choice.value;
            return true;
        }
    return false;
}

bool IsPort(std::string_view text, int lowest)
{
    int port = -1;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), port);
    return result.ptr == text.data() + text.size() && port >= lowest && port <= 65'535;
}

// "port@host", or a bare port with the host beside it.
bool SplitTcpName(LinkArguments& arguments)
{
    const std::size_t at = arguments.name.find('@');
    arguments.port = arguments.name.substr(0, at);
    if (at != std::string::npos)
        arguments.host = arguments.name.substr(at + 1);
    if (arguments.host.empty())
        arguments.host = "127.0.0.1";
    const bool isListening = arguments.mode == LinkMode::Listen;
    if (isListening && arguments.port.empty())
        arguments.port = "0";
    return IsPort(arguments.port, isListening ? 0 : 1);
}

}

bool ReadLinkArguments(int wordCount, const char* const* words, LinkArguments& arguments)
{
    Protocol protocol = Protocol::Automatic;
    for (int i = 0; i < wordCount; ++i) {
        if (IsWord(words[i], "-linklaunch")) {
            arguments.mode = LinkMode::Launch;
            continue;
        }
        if (IsWord(words[i], "-linkconnect")) {
            arguments.mode = LinkMode::Connect;
            continue;
        }
        const bool isMode = IsWord(words[i], "-linkmode"), isProtocol = IsWord(words[i], "-linkprotocol");
        const bool isName = IsWord(words[i], "-linkname"), isHost = IsWord(words[i], "-linkhost");
        const bool isKey = IsWord(words[i], "-linkkey");
        if (!isMode && !isProtocol && !isName && !isHost && !isKey)
            continue;
        if (++i == wordCount)
            return false;
        if (isName)
            arguments.name = words[i];
        else if (isHost)
            arguments.host = words[i];
        else if (isKey)
            arguments.hasKeyInInput = IsWord(words[i], "input");
        else if (isMode ? !Choose(words[i], Modes, arguments.mode) : !Choose(words[i], Protocols, protocol))
            return false;
    }
    const bool isPortAtHost = arguments.name.find('@') != std::string::npos;
    arguments.overTcp = protocol == Protocol::Tcp || (protocol == Protocol::Automatic && isPortAtHost);
    const bool usesName = arguments.mode == LinkMode::Connect || arguments.mode == LinkMode::Listen;
    return !usesName || !arguments.overTcp || SplitTcpName(arguments);
}

int SYStringToArgv(const char* text, char* buffer, char** words, int mostWords)
{
    constexpr std::string_view blanks = " \t";
    int count = 0;
    const char* at = text ? text : "";
    while (count < mostWords) {
        while (*at && blanks.find(*at) != std::string_view::npos)
            ++at;
        if (!*at)
            break;
        words[count++] = buffer;
        char quote = 0;
        for (; *at && (quote || blanks.find(*at) == std::string_view::npos); ++at) {
            if (quote ? *at == quote : *at == '"' || *at == '\'')
                quote = quote ? 0 : *at;
            else
                *buffer++ = *at;
        }
        *buffer++ = 0;
    }
    return count;
}
