// The operators behind the commands for fractions and scripts. Nobody sees them: the parser finds the operand
// before them by precedence and builds the box.
#pragma once

#include "Boxes/BoxTypes.h"
#include "Foundation/Types.h"

struct LexicalClass;

struct TemplateOperator
{
    Unicode character;
    BoxTypeNumber type;
};
inline constexpr TemplateOperator FractionTemplate = {0xF350, BoxTypeNumber::FractionBox};
inline constexpr TemplateOperator SubscriptTemplate = {0xF353, BoxTypeNumber::SubscriptBox};
inline constexpr TemplateOperator SuperscriptTemplate = {0xF354, BoxTypeNumber::SuperscriptBox};
inline constexpr TemplateOperator UnderscriptTemplate = {0xF355, BoxTypeNumber::UnderscriptBox};
inline constexpr TemplateOperator OverscriptTemplate = {0xF356, BoxTypeNumber::OverscriptBox};

// How tightly scripts bind their base: the class of the operator that they are typed with.
LexicalClass const* TemplateClassOf(BoxTypeNumber scripts);

// Once the characters are loaded and the boxes registered.
void InitTemplateOperators();
