// Tables of edits: a box, a range of its characters, what is put there, and what comes of it.
#pragma once

#include "Boxes/BoxExpressions.h"
#include "Boxes/FormatPass.h"
#include "Editing/ReplaceCharacters.h"
#include "Expressions/WriteExpr.h"
#include "Options/GlobalStyles.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>
#include <span>
#include <string>

namespace test {

inline constexpr char Placeholder[] = "\\[Placeholder]";

// "#" stands for a placeholder.
inline BoxSlot laidOut(std::string text)
{
    for (std::size_t at; (at = text.find('#')) != text.npos;)
        text.replace(at, 1, Placeholder);
    BoxSlot box = ParseBoxText(std::u16string(text.begin(), text.end()));
    FormatBox(box, GetBaseCellStyle());
    return box;
}

inline std::string shown(Box const* box)
{
    std::string text = box ? ExprToString(ExpressionFromBox(*box).get()) : "";
    for (std::size_t at; (at = text.find(Placeholder)) != text.npos;)
        text.replace(at, sizeof Placeholder - 1, "#");
    std::erase(text, '"');
    return text;
}

// What stands there after the edit. Where the box does not take it, "<" and ">" stand around what it leaves
// when it is split, between what goes to the line before and behind.
struct Outcome
{
    std::string boxes;
    int start, length;
};

inline Outcome edit(std::string const& before, int left, int right, std::string const& inserted)
{
    BoxSlot box = laidOut(before);
    BoxSlot replacement = inserted.empty() ? nullptr : laidOut(inserted);
    CharacterRange selected;
    if (box->replace(box, left, right, replacement, selected, nullptr))
        return {shown(box.get()), selected.start, selected.length};
    SplitLine line;
    int shift = 0;
    Box& whole = *box;
    const BoxSlot rest =
        whole.splitAround(std::move(box), left, right, line, std::move(replacement), shift, {});
    return {shown(line.leftBox()) + "<" + shown(rest.get()) + ">" + shown(line.rightBox()), left + shift, 0};
}

struct EditCase
{
    char const* before;
    int left, right;
    char const* inserted;
    Outcome after;
};

inline void checkEdits(std::span<EditCase const> cases)
{
    for (EditCase const& each : cases) {
        const Outcome after = edit(each.before, each.left, each.right, each.inserted);
        EXPECT_EQ(after.boxes, each.after.boxes) << each.before;
        EXPECT_EQ(after.start, each.after.start) << each.before;
        EXPECT_EQ(after.length, each.after.length) << each.before;
    }
}

}
