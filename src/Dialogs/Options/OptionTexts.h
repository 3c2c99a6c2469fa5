// What the option inspector calls options, their categories and their values.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandTypes.h"

#include <span>
#include <string>

// A category is known by the number of its text. The options of those that come first reach furthest.
struct OptionCategory
{
    int id, parent, depth;
};
constexpr int TopOptionCategory = 1020, HiddenOptionCategory = 1172, FirstInternalOptionCategory = 1173;
// Each is followed by the ones below it.
extern const std::span<const OptionCategory> OptionCategoryTable;

std::u16string GetCategoryDisplayName(int category);

// Whether people see the option at all, and whether in a list without categories.
bool IsOptionVisible(CommandOrOption option);
bool IsOptionShown(CommandOrOption option);

// As it is written; that of a sub-option without the name of its group, unless it needs that to be told from
// others around it.
std::u16string GetOptionDisplayName(CommandOrOption option, bool isAmongAll);
// Large and small letters are the same, and blanks don't count.
bool IsNameOfOption(CommandOrOption option, std::u16string_view text);
// A search for the text finds what holds it, in capitals or not; the empty text is in all.
bool TitleMatches(std::u16string_view title, std::u16string_view text);
// By any of its names.
bool OptionMatches(CommandOrOption option, std::u16string_view text);
bool CategoryMatches(int category, std::u16string_view text);

// What people see of a value has its meaning in their language behind it.
std::u16string GetOptionValueDisplay(std::u16string text);

// All options with their levels and values, as text for who writes about them.
std::string WriteOptionSchema(bool withInternalOptions);
