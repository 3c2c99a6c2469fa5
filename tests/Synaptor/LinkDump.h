// Expressions on a link as text, for tests to compare: f[1, "a", {2.5, x}].
#pragma once

#include "Synaptor/Handles.h"
#include "Synaptor/LinkText.h"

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
