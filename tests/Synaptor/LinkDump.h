// Expressions on a link as text, for tests to compare: f[1, "a", {2.5, x}].
#pragma once

#include "Synaptor/Handles.h"
#include "Synaptor/LinkText.h"
#include "Synaptor/Tokens/TokenRuns.h"

#include <cstring>
#include <memory>
#include <string>

namespace test {

// The next expression, read token by token; packed arrays stand in angle brackets. Ends where reading fails.
inline std::string readExpression(SYLink* link)
{
    SYToken token;
    if (!SYReadToken(link, &token))
        return "<error " + std::to_string(SYError(link)) + ">";
    switch (token.type) {
    case SYTypeFunction: {
        std::string text;
        if (token.array) {
            for (int i = 0; i < token.array->depth; ++i)
                text += (i ? "x" : "") + std::to_string(token.array->dimensions[i]);
            return "<" + text + ">";
        }
        const int count = token.argumentCount;
        text = readExpression(link) + "[";
        for (int i = 0; i < count; ++i)
            text += (i ? ", " : "") + readExpression(link);
        return text + "]";
    }
    case SYTypeString: {
        std::string text = "\"";
        for (unsigned char character : token.text)
            AppendLinkText(text, character);
        for (char16_t character : token.wideText)
            AppendLinkText(text, character);
        return text + "\"";
    }
    case SYTypeInteger:
        return token.machine ? std::to_string(token.integer) : "big " + std::string(token.text);
    case SYTypeReal:
        return token.machine ? "real " + std::to_string(token.real) : "big " + std::string(token.text);
    default:
        return std::string(token.text);
    }
}

// A list of so many ones as a reader of text puts it: in one run, however long.
inline void putLongRun(SYLink* link, int count)
{
    char head[] = {'F', 0, 0, 0, '#', 4, 'L', 'i', 's', 't'};
    head[1] = char(count | 0x80), head[2] = char(count >> 7 | 0x80), head[3] = char(count >> 14);
    const std::size_t size = sizeof head + 2 * std::size_t(count);
    const std::shared_ptr<char> bytes(new char[size], std::default_delete<char[]>());
    std::memcpy(bytes.get(), head, sizeof head);
    for (int i = 0; i < count; ++i)
        std::memcpy(bytes.get() + sizeof head + 2 * i, "+\x02", 2);
    SYPutTokenRun(link, bytes, size);
    SYEndTokenRuns(link);
}
// Reads such a list, and gives the number of its ones.
inline int readLongRun(SYLink* link)
{
    int count = 0, ones = 0, value = 0;
    if (SYTestHead(link, "List", &count))
        while (ones < count && SYGetInteger(link, &value) && value == 1)
            ++ones;
    return ones;
}

class Links
{
public:
    Links() : environment(SYInitialize()) {}
    ~Links() { SYDeinitialize(environment); }
    Links(Links const&) = delete;
    SYLink* loopback() { return SYLoopbackOpen(environment); }
    SYEnvironment* const environment;
};

}
