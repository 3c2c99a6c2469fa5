#include "Boxes/Wrappers/SyntaxForm.h"

#include "Boxes/Box.h"
#include "Editing/Syntax/TextToBoxes.h"

#include <algorithm>
#include <string_view>

namespace {

bool isOperator(LexicalInfo const* lexInfo)
{
    return lexInfo->type() < eOperand;
}

}

LexicalInfo const* SyntaxFormClass(FullFormPlusCache const* option)
{
    using namespace std::string_view_literals;
    char const* const form = option ? option->textValue() : nullptr;
    if (!form || form == "Automatic"sv)
        return nullptr;
    BoxSlot box = CreateBoxFromCString(std::string_view(form));
    if (box->getLexInfo() == DefaultLexInfo)
        box = TokenizeAndCreate(box->characters(), nullptr, {.resolvesEscapes = true, .isGroup = true});
    LexicalInfo const* const whole = box->getLexInfo();
    if (isOperator(whole) || !box->is(BoxTypeNumber::RowBox))
        return whole;
    const std::span<BoxSlot> parts = box->children();
    const auto found =
        std::ranges::find_if(parts, [](BoxSlot const& part) { return isOperator(part->getLexInfo()); });
    return found == parts.end() ? whole : (*found)->getLexInfo();
}
