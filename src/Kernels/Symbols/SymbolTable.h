// What a kernel has told of its symbols, so that input is styled and completed while it is typed.
#pragma once

#include "Boxes/FunctionInfo.h"

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class SymbolTable
{
public:
    SymbolTable() = default;
    ~SymbolTable(); // updates whatever was shown by it
    SymbolTable(SymbolTable const&) = delete;
    SymbolTable& operator=(SymbolTable const&) = delete;

    // Made when there is none. Both names are interned, the context with its backquote.
    FunctionInfo& at(char const* context, char const* name);
    void remove(char const* context, char const* name);

    // By its full name, or by a short one as seen from the context. It is ambiguous when another context on
    // the path has the name too.
    FunctionInfo const* find(std::string_view name, std::string_view context,
                             bool* isAmbiguous = nullptr) const;

    using ContextPath = std::vector<std::string>;
    // The context itself and System`, unless the kernel has given another one.
    ContextPath path(std::string_view context) const;
    // True when it was another one.
    bool setPath(std::string const& context, ContextPath path);

    // Waits for whatever a kernel tells next.
    mutable int trigger = 0;

private:
    using Entries = std::vector<std::unique_ptr<FunctionInfo>>; // of one short name
    std::unordered_map<std::string_view, Entries> entries;
    std::unordered_map<std::string, ContextPath> paths;
};
