// Which family of the platform a font record means, and what is known about it.
#pragma once

#include <optional>
#include <string>

struct Font;

// The name that the program's own few glyphs go by.
inline constexpr const char* InternalFontFamily = "QuorvellineInternal";

// What the record says of its font's character, else what the user's font properties say of the family.
struct FontCharacter
{
    std::optional<bool> isMonospaced;
    std::optional<bool> isSerifed;

    auto operator<=>(FontCharacter const&) const = default;
};
FontCharacter GetFontCharacter(const Font* font);

// The record's family when it is installed; else the one that the user's substitutions name, the one that the
// system gives for the name, or one of the same character.
std::string const& PlatformFamily(const char* family, FontCharacter const& character);
void ForgetPlatformFamilies();
