#include "Boxes/Wrappers/SyntaxForm.h"

#include "Boxes/Box.h"
#include "Editing/Syntax/TextToBoxes.h"

#include <algorithm>
#include <string_view>

namespace {

bool isOperator(LexicalClass const* lexicalClass)
{
    return lexicalClass->type() < OperandToken;
}

}

LexicalClass const* SyntaxFormClass(OptionValue const* option)
{
    using namespace std::string_view_literals;
    char const* const form = option ? option->textValue() : nullptr;
    if (!form || form == "Automatic"sv)
        return nullptr;
    BoxSlot box = CreateBoxFromText(std::string_view(form));
    if (box->getLexicalClass() == DefaultLexicalClass)
        box = TokenizeAndCreate(box->characters(), nullptr, {.resolvesEscapes = true, .isGroup = true});
    LexicalClass const* const whole = box->getLexicalClass();
    if (isOperator(whole) || !box->is(BoxTypeNumber::RowBox))
        return whole;
    const std::span<BoxSlot> parts = box->children();
    const auto found =
        std::ranges::find_if(parts, [](BoxSlot const& part) { return isOperator(part->getLexicalClass()); });
    return found == parts.end() ? whole : (*found)->getLexicalClass();
}
