#include "Cells/Typeset/CodeNumbers.h"

#include "Boxes/Box.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Text/CharacterClasses.h"

#include <algorithm>
#include <string>

namespace {

bool isMarkedNumber(Box const& box)
{
    if (!box.is(BoxTypeNumber::NumberBox) && !box.is(BoxTypeNumber::BasicBox))
        return false;
    const std::u16string_view text = box.characters();
    return !text.empty() && IsASCIIDigit(text[0]) && text.find(u"^^") == text.npos &&
           (text.find(u'`') != text.npos || text.find(u"*^") != text.npos);
}

std::u16string inCode(std::u16string_view number, bool isOtherLanguage)
{
    const std::size_t power = number.find(u"*^");
    std::u16string text(number.substr(0, std::min(number.find(u'`'), power)));
    if (isOtherLanguage && text.ends_with(u'.'))
        text += u'0';
    if (power != number.npos)
        text.append(isOtherLanguage ? u"e" : u"*^").append(number.substr(power + 2));
    return text;
}

bool isBrace(Box const& box, std::u16string_view brace)
{
    return box.is(BoxFlag::Leaf) && box.characters() == brace;
}

// Others have sets or blocks in braces, in which values lose their order. A brace without another stands
// before cases.
bool isListInBraces(Box const& row)
{
    const auto holds = [&](std::u16string_view brace) {
        return std::ranges::any_of(row.children(),
                                   [&](BoxSlot const& child) { return child && isBrace(*child, brace); });
    };
    return holds(u"{") && holds(u"}");
}

void rewrite(BoxSlot& slot, CellStyle* style)
{
    if (slot->is(BoxTypeNumber::TextBox)) {
        slot = TokenizeAndCreate(WithoutLineMarks(static_cast<TextBox&>(*slot).writtenText()), style);
        return;
    }
    const bool isOtherLanguage = IsOtherLanguage(style);
    if (isMarkedNumber(*slot)) {
        slot = CreateBoxFromText(inCode(slot->characters(), isOtherLanguage), style);
        return;
    }
    const bool isList = isOtherLanguage && isListInBraces(*slot);
    for (BoxSlot& child : slot->children())
        if (child && isList && isBrace(*child, u"{"))
            child = CreateBoxFromText(u"[", style);
        else if (child && isList && isBrace(*child, u"}"))
            child = CreateBoxFromText(u"]", style);
        else if (child)
            rewrite(child, style);
    slot->recomputeMarks(); // numbers have more characters than they showed
}

}

BoxSlot WithValuesOfCode(Box const& root, CellStyle* style)
{
    const auto isWrittenOtherwise = [isOtherLanguage = IsOtherLanguage(style)](Box const& box) {
        return isMarkedNumber(box) || box.is(BoxTypeNumber::TextBox) ||
               (isOtherLanguage && isListInBraces(box));
    };
    if (!FindOuterBox(root, 0, root.characterCount, isWrittenOtherwise))
        return nullptr;
    BoxSlot written = root.clone();
    rewrite(written, style);
    return written;
}
