// Trees of boxes as short text: a row is {a + b}, any other box with children Type{...}. What the parser put
// in shows as it is meant: □ for an empty operand, × for a product, ␣ for space, ↵ for a line break; ■ is a
// placeholder.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Selection.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <string>
#include <vector>

namespace test {

class TreeText
{
public:
    // With a selection the caret is "|", and a range stands between "«" and "»".
    explicit TreeText(Selection const* selection = nullptr) : selection(selection) {}

    std::string text;

    void add(Box const& box, int position = 0)
    {
        if (box.children().empty()) {
            for (const Unicode c : box.characters()) {
                mark(position++);
                addCharacter(c);
            }
            mark(position);
            return;
        }
        mark(position);
        if (!box.is(BoxTypeNumber::RowBox))
            text += box.type().name;
        text += '{';
        for (int i = 0; i < box.childCount(); ++i) {
            if (i > 0)
                text += ' ';
            if (Box const* const child = box.child(i))
                add(*child, position + box.characterOffsetToChild(i));
            else
                text += "null";
        }
        text += '}';
        mark(position + box.characterCount);
    }

private:
    void mark(int position)
    {
        if (!selection || selection->type <= SelectNone)
            return;
        if (selection->isCaret()) {
            if (position == selection->left() && !std::exchange(isBegun, true))
                text += '|';
            return;
        }
        // A range ends as early as it can and begins as late.
        if (position == selection->right() && isBegun && !std::exchange(isEnded, true))
            text += "»";
        if (position == selection->left() && !std::exchange(isBegun, true))
            text += "«";
    }

    void addCharacter(Unicode c)
    {
        if (c == EmptyOperandCharacter)
            text += "□";
        else if (c == PlaceholderCharacter)
            text += "■";
        else if (c == ImplicitTimesCharacter)
            text += "×";
        else if (c == ' ' || c == '\t' || c == TypedSpaceCharacter || c == SpaceTimesCharacter)
            text += "␣";
        else if (c == '\n' || c == IndentingNewlineCharacter)
            text += "↵";
        else if (c == InvisibleQuoteCharacter)
            text += "'";
        else
            text += ToUTF8({&c, 1});
    }

    Selection const* selection;
    bool isBegun = false, isEnded = false;
};

inline std::string treeText(Box const& box, Selection const* selection = nullptr)
{
    TreeText text(selection);
    text.add(box);
    return std::move(text.text);
}

// All characters, with those that the parser put in.
inline std::u16string charactersIn(Box const& box)
{
    std::u16string text;
    std::vector<Box const*> waiting = {&box};
    while (!waiting.empty()) {
        Box const& next = *waiting.back();
        waiting.pop_back();
        if (next.childCount() == 0)
            text += next.characters();
        for (int i = next.childCount(); i-- > 0;)
            waiting.push_back(next.child(i));
    }
    std::ranges::replace(text, SpaceTimesCharacter,
                         TypedSpaceCharacter); // between numbers a space shows a sign
    return text;
}
inline std::u16string typedText(Box const& box)
{
    std::u16string text = charactersIn(box);
    std::erase_if(text, [](Unicode c) { return c == EmptyOperandCharacter || c == ImplicitTimesCharacter; });
    return text;
}

}
