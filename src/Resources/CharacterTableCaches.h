// The parsed character tables as packed files. A cache with another stamp, or one that was cut short, is
// refused.
#pragma once

#include "Resources/FontMapping.h"
#include "Resources/UnicodeNames.h"

#include <optional>

std::optional<UnicodeNames> ReadUnicodeNamesCache(std::string const& path, std::uint32_t stamp);
bool WriteUnicodeNamesCache(std::string const& path, std::uint32_t stamp, UnicodeNames const& names);

std::optional<FontMappingTable> ReadFontMappingCache(std::string const& path, std::uint32_t stamp);
bool WriteFontMappingCache(std::string const& path, std::uint32_t stamp, FontMappingTable const& table);
