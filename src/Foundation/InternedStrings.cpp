#include "Foundation/InternedStrings.h"

#include "Containers/NMap.h"
#include "Foundation/Everlasting.h"

namespace {

using NameTable = NMap<std::string_view, char const*>;

NameTable& nameTable()
{
    static Everlasting<NameTable> only;
    return *only;
}

char const* copyOf(std::string_view text)
{
    char* const copy = static_cast<char*>(FEAllocN(text.size() + 1));
    text.copy(copy, text.size());
    copy[text.size()] = 0;
    return copy;
}

}

char const* FindInternedCString(std::string_view text)
{
    return nameTable().get(text);
}

char const* InternCString(std::string_view text)
{
    if (char const* const known = FindInternedCString(text))
        return known;
    char const* const copy = copyOf(text);
    nameTable().put({copy, text.size()}, copy, true);
    return copy;
}

char const* InternCString(char const* text)
{
    return text ? InternCString(std::string_view(text)) : nullptr;
}

char const* InternCStringNoCopy(char const* text)
{
    return text ? nameTable().put(text, text, false)->value : nullptr;
}
