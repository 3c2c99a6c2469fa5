#include "Editing/Syntax/TemplateOperators.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array Operators = {FractionTemplate, SubscriptTemplate, SuperscriptTemplate,
                                  UnderscriptTemplate, OverscriptTemplate};

// The operand before it, and a part that is still to be written.
BoxSlot makePattern(BoxTypeNumber type)
{
    return CreateBoxAround(type, BasicBox::createPlain(u"#", SymbolLexicalClass), MakePlaceholderToken());
}

}

LexicalClass const* TemplateClassOf(BoxTypeNumber scripts)
{
    const BoxTypeNumber first = scripts == BoxTypeNumber::SubsuperscriptBox    ? BoxTypeNumber::SubscriptBox
                                : scripts == BoxTypeNumber::UnderoverscriptBox ? BoxTypeNumber::UnderscriptBox
                                                                               : scripts;
    return LexicalClassFor(std::ranges::find(Operators, first, &TemplateOperator::type)->character);
}

void InitTemplateOperators()
{
    static std::array<LexicalClass, Operators.size()> classes;
    for (std::size_t i = 0; i < Operators.size(); ++i) {
        LexicalClass const* const listed = LexicalClassFor(Operators[i].character);
        if (!listed)
            continue;
        classes[i] = *listed;
        classes[i].pattern = makePattern(Operators[i].type).release(); // for as long as the program runs
        AddCharacterClass(Operators[i].character, &classes[i]);
    }
}
