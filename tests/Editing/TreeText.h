// Trees of boxes as short text: a row is {a + b}, any other box with children Type{...}. What the parser put
// in shows as it is meant: □ for an empty operand, × for a product, ␣ for space, ↵ for a line break.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"

#include <string>

namespace test {

inline void appendTree(std::string& text, Box const& box)
{
    if (box.children().empty()) {
        for (const Unicode c : box.characters()) {
            if (c == EmptyOperandCharacter)
                text += "□";
            else if (c == ImplicitTimesCharacter)
                text += "×";
            else if (c == ' ' || c == '\t')
                text += "␣";
            else if (c == '\n')
                text += "↵";
            else if (c == InvisibleQuoteCharacter)
                text += "'";
            else
                text += ToUTF8({&c, 1});
        }
        return;
    }
    if (!box.is(BoxTypeNumber::RowBox))
        text += box.type().name;
    text += '{';
    bool isFirst = true;
    for (BoxSlot const& child : box.children()) {
        if (!isFirst)
            text += ' ';
        isFirst = false;
        if (child)
            appendTree(text, *child);
        else
            text += "null";
    }
    text += '}';
}

inline std::string treeText(Box const& box)
{
    std::string text;
    appendTree(text, box);
    return text;
}

}
