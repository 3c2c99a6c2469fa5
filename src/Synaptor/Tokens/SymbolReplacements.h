// Names that a link writes in place of others: "$CellContext" as "Cell$$12" makes "Cell$$12`x" of
// "$CellContext`x".
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

class SymbolReplacements
{
public:
    void set(std::string_view name, std::string_view text);
    void clear() { replacements.clear(); }
    bool empty() const { return replacements.empty(); }
    // The name to write; `buffer` holds it when it is a new one.
    std::string_view apply(std::string_view name, std::string& buffer) const;

private:
    std::vector<std::pair<std::string, std::string>> replacements;
};
