#include "Editing/Syntax/TemplateOperators.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Resources/CharacterSyntax.h"

#include <array>

namespace {

constexpr std::array Operators = {FractionTemplate, SubscriptTemplate, SuperscriptTemplate,
                                  UnderscriptTemplate, OverscriptTemplate};

// Both slots stand for the next operand.
BoxSlot makePattern(BoxTypeNumber type)
{
    const auto slot = [] { return BasicBox::createPlain(u"#", SymbolLexInfo); };
    return CreateBoxAround(type, slot(), slot());
}

}

void InitTemplateOperators()
{
    static std::array<LexicalInfo, Operators.size()> classes;
    for (std::size_t i = 0; i < Operators.size(); ++i) {
        LexicalInfo const* const listed = LexicalInfoFor(Operators[i].character);
        if (!listed)
            continue;
        classes[i] = *listed;
        classes[i].pattern = makePattern(Operators[i].type).release(); // for as long as the program runs
        AddCharacterClass(Operators[i].character, &classes[i]);
    }
}
