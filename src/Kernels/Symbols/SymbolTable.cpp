#include "Kernels/Symbols/SymbolTable.h"

#include "Foundation/InternedStrings.h"
#include "Options/Dynamic/OptionTriggers.h"

#include <algorithm>
#include <limits>

SymbolTable::~SymbolTable()
{
    GetOptionTriggers().fire(&trigger);
    GetOptionTriggers().forget(&trigger);
}

FunctionInfo& SymbolTable::at(char const* context, char const* name)
{
    Entries& named = entries[name];
    auto const known = std::ranges::find(named, context, [](auto const& entry) { return entry->context; });
    if (known != named.end())
        return **known;
    FunctionInfo& added = *named.emplace_back(std::make_unique<FunctionInfo>());
    added.name = name;
    added.context = context;
    return added;
}

void SymbolTable::remove(char const* context, char const* name)
{
    auto const named = entries.find(name);
    if (named == entries.end())
        return;
    std::erase_if(named->second, [&](auto const& entry) { return entry->context == context; });
    if (named->second.empty())
        entries.erase(named);
}

FunctionInfo const* SymbolTable::find(std::string_view name, std::string_view context,
                                      bool* isAmbiguous) const
{
    if (isAmbiguous)
        *isAmbiguous = false;
    const std::size_t mark = name.rfind('`');
    const std::string_view givenContext = mark == name.npos ? std::string_view() : name.substr(0, mark + 1);
    auto const named = entries.find(name.substr(givenContext.size()));
    if (named == entries.end())
        return nullptr;

    const ContextPath contexts =
        givenContext.empty() ? path(context) : ContextPath{std::string(givenContext)};
    FunctionInfo const* found = nullptr;
    std::ptrdiff_t best = std::numeric_limits<std::ptrdiff_t>::max();
    for (auto const& entry : named->second) {
        const bool isOwn = givenContext.empty() && entry->context == context;
        const std::ptrdiff_t rank =
            isOwn ? -1 : std::ranges::find(contexts, entry->context) - contexts.begin();
        if (rank == std::ptrdiff_t(contexts.size()))
            continue;
        if (found && isAmbiguous)
            *isAmbiguous = true;
        if (rank < best) {
            best = rank;
            found = entry.get();
        }
    }
    return found;
}

SymbolTable::ContextPath SymbolTable::path(std::string_view context) const
{
    auto const given = paths.find(std::string(context));
    return given != paths.end() ? given->second : ContextPath{std::string(context), "System`"};
}

bool SymbolTable::setPath(std::string const& context, ContextPath path)
{
    ContextPath& present = paths[context];
    if (present == path)
        return false;
    present = std::move(path);
    return true;
}
