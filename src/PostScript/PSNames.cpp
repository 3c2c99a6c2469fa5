#include "PostScript/PSNames.h"

#include "PostScript/Operators/OperatorTable.h"

PSNames::PSNames(PSMemory& memory) : memory(memory), fonts(newDictionary())
{
    for (PSOperatorRows const& rows : PostScriptOperators())
        for (PSOperatorRow const& row : rows)
            names.put(row.name, PSName{row.name, row.operation}, false);
    open[0] = newDictionary();
}

PSName const* PSNames::intern(std::string_view text)
{
    if (auto const* const known = names.findNode(text))
        return &known->value;
    memory.count(2 * sizeof(PSName));
    const std::string_view copy = memory.copy(text);
    return &names.put(copy, PSName{copy}, false)->value;
}

PSDictionary* PSNames::newDictionary()
{
    memory.count(sizeof(PSDictionary));
    return &dictionaries.emplace_back();
}

void PSNames::define(PSDictionary& dictionary, PSName const* name, PSObject const& value)
{
    if (name->operation || &dictionary == &language)
        return;
    // With the buckets, which the first entry brings.
    constexpr std::size_t entrySize = 128;
    memory.count(entrySize);
    dictionary.entries.putOrReplace(name, value);
}

PSObject const* PSNames::find(PSName const* name) const
{
    for (int i = top; i >= 0; --i)
        if (PSObject const* const value = open[std::size_t(i)]->get(name))
            return value;
    return nullptr;
}

PSDictionary* PSNames::where(PSName const* name)
{
    if (name->operation)
        return &language;
    for (int i = top; i >= 0; --i)
        if (open[std::size_t(i)]->get(name))
            return open[std::size_t(i)];
    return nullptr;
}

void PSNames::begin(PSDictionary* dictionary)
{
    if (top + 1 == MostOpen)
        pserror("begin", PSError::DictionaryStackFull);
    open[std::size_t(++top)] = dictionary;
}

PSDictionary* PSNames::end(std::string_view operation)
{
    if (top == 0)
        pserror(operation, PSError::DictionaryStackEmpty);
    return open[std::size_t(top--)];
}
