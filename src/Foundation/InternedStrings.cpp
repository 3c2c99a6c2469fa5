#include "Foundation/InternedStrings.h"

#include "Containers/Map.h"
#include "Foundation/Everlasting.h"

namespace {

using NameTable = Map<std::string_view, char const*>;

NameTable& nameTable()
{
    static Everlasting<NameTable> only;
    return *only;
}

char const* copyOf(std::string_view text)
{
    char* const copy = static_cast<char*>(AllocateBlock(text.size() + 1));
    text.copy(copy, text.size());
    copy[text.size()] = 0;
    return copy;
}

}

char const* FindInternedText(std::string_view text)
{
    return nameTable().get(text);
}

char const* InternText(std::string_view text)
{
    if (char const* const known = FindInternedText(text))
        return known;
    char const* const copy = copyOf(text);
    nameTable().put({copy, text.size()}, copy, true);
    return copy;
}

char const* InternText(char const* text)
{
    return text ? InternText(std::string_view(text)) : nullptr;
}

char const* InternTextNoCopy(char const* text)
{
    return text ? nameTable().put(text, text, false)->value : nullptr;
}
