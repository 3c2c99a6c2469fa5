// Controls with content of their own: the label of a button, what a panel holds, the text of a field.
#pragma once

#include "Controls/ControlBox.h"

// At least as high as a line, so that controls with different labels line up.
Rect ContentBounds(Box const& content, double leastLines = 1);

class ControlWithContent : public ControlBox
{
public:
    using ControlBox::ControlBox;

    std::span<BoxSlot> children() override { return slots; }
    using Box::children;
    Point pointOffsetToChild(int) const override
    {
        return {contentPlace.left + contentStart.x, contentPlace.top + contentStart.y};
    }

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override
    {
        return IsolationBox::replace(slot, left, right, replacement, selected, update);
    }
    bool equal(Box const& other, BoxComparison how) const override;
    std::span<BoxSlot const> writtenChildren() const override { return children(); }
    std::vector<ExprRef> writtenArguments() const override { return {}; }

protected:
    void measureContent(ControlFrame& frame) override;
    // Gives the control the size asked for, or that of the content, and aligns the content in it.
    void placeContent(ControlFrame const& frame) { placeContent(frame, contentBounds()); }
    // The same with room for as much as the bounds, and never less than is needed.
    void placeContent(ControlFrame const& frame, Rect const& bounds, Point needed = {});
    void alignContent(Point size);
    virtual Rect contentBounds() const { return ContentBounds(*child()); }

private:
    Point contentStart; // its origin, from the top left corner of its place
};
