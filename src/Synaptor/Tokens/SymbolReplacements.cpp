#include "Synaptor/Tokens/SymbolReplacements.h"

void SymbolReplacements::set(std::string_view name, std::string_view text)
{
    for (auto& [known, replacement] : replacements)
        if (known == name) {
            replacement = text;
            return;
        }
    replacements.emplace_back(name, text);
}

std::string_view SymbolReplacements::apply(std::string_view name, std::string& buffer) const
{
    for (auto const& [known, replacement] : replacements) {
        const bool isName =
            name.starts_with(known) && (name.size() == known.size() || name[known.size()] == '`');
        if (isName)
            return buffer = replacement + std::string(name.substr(known.size()));
    }
    return name;
}
