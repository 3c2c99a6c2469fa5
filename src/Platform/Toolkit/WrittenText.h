#pragma once

#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <algorithm>

// What people write into a field, or paste there from anywhere. Only the program itself brings linear syntax.
class WrittenText
{
public:
    void begin(std::u16string_view given)
    {
        hasOperators = std::ranges::any_of(given, IsLinearSyntaxCharacter);
    }
    String read(QString const& written) const
    {
        const String text = ToString(written);
        return hasOperators ? text : String(WithSpelledOperators(text.view()));
    }

private:
    bool hasOperators = false;
};
