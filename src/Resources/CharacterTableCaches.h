// The parsed character tables as packed files. A cache with another stamp, or one that was cut short, is
// refused.
#pragma once

#include "Resources/CharacterDescriptions.h"
#include "Resources/UnicodeFontMapping.h"

#include <optional>

std::optional<CharacterDescriptions> ReadCharacterDescriptionsCache(std::string const& path,
                                                                    std::uint32_t stamp);
bool WriteCharacterDescriptionsCache(std::string const& path, std::uint32_t stamp,
                                     CharacterDescriptions const& names);

std::optional<FontMappingTable> ReadFontMappingCache(std::string const& path, std::uint32_t stamp);
bool WriteFontMappingCache(std::string const& path, std::uint32_t stamp, FontMappingTable const& table);
