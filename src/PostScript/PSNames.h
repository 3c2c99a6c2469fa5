// The names of a program and what they are bound to.
#pragma once

#include "Containers/Map.h"
#include "PostScript/PSObjects.h"

#include <array>
#include <deque>

class PSDictionary
{
public:
    // Null when it does not hold the name.
    PSObject const* get(PSName const* name) const
    {
        auto const* const entry = entries.findNode(name);
        return entry ? &entry->value : nullptr;
    }

    Map<PSName const*, PSObject> entries;
};

class PSNames
{
public:
    explicit PSNames(PSMemory& memory);

    PSName const* intern(std::string_view text);

    PSDictionary* newDictionary();
    // Without effect for the names of the language.
    void define(PSDictionary& dictionary, PSName const* name, PSObject const& value);
    void define(PSName const* name, PSObject const& value) { define(*open[top], name, value); }

    // From the dictionary opened last to the first; null when none holds the name.
    PSObject const* find(PSName const* name) const;
    // The dictionary that holds it; that of the language is empty, and stays so.
    PSDictionary* where(PSName const* name);

    void begin(PSDictionary* dictionary);
    PSDictionary* end(std::string_view operation);

    // What `definefont` defines.
    PSDictionary* getFonts() const { return fonts; }

private:
    static constexpr int MostOpen = 11;

    PSMemory& memory;
    Map<std::string_view, PSName> names;
    std::deque<PSDictionary> dictionaries;
    PSDictionary language;
    PSDictionary* fonts;
    std::array<PSDictionary*, MostOpen> open{};
    int top = 0;
};
