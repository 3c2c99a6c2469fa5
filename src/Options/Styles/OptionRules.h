// Chosen options of a style as rules: what the kernel gets when it asks for them by name.
#pragma once

#include "Options/NoteCommandData.h"

#include <span>
#include <string_view>

struct sCellStyle;

// The place of the rule whose left side is a string or symbol of that name, from 1; 0 when there is none.
int PlaceOfRule(ExprObject const* rules, std::string_view name);

struct OptionRulesRequest
{
    bool absolute = false; // the values in force, without Dynamic and without parts that refer to others
    bool onlySet = true;   // only what the style sets itself
    bool withNames = true;
};

// Answers how many rules these are. An option group is one rule; properties that no style has, such as
// CellTags, have their empty value.
int WriteOptionRules(sCellStyle const* style, std::span<NMenuCommand const> options,
                     OptionRulesRequest const& request, RuleWriter const& writer);
