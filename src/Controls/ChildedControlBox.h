// Controls with content of their own: the label of a button, what a panel holds, the text of a field.
#pragma once

#include "Controls/ControlBox.h"

// At least as high as a line, so that controls with different labels line up.
NRect ContentBounds(Box const& content, double leastLines = 1);

class ChildedControlBox : public ControlBox
{
public:
    using ControlBox::ControlBox;

    std::span<BoxSlot> children() override { return slots; }
    using Box::children;
    NPoint xyOffsetToChild(int) const override
    {
        return {contentPlace.left + contentStart.x, contentPlace.top + contentStart.y};
    }

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override
    {
        return IsolationBox::replace(slot, left, right, replacement, selected, update);
    }
    bool equal(Box const& other, bool isStrict, bool ignoresCase) const override;
    std::span<BoxSlot const> writtenChildren() const override { return children(); }
    std::vector<ExprRef> writtenArguments() const override { return {}; }

protected:
    void measureContent(ControlFrame& frame) override;
    // Gives the control the size asked for, or that of the content, and aligns the content in it.
    void placeContent(ControlFrame const& frame) { placeContent(frame, contentBounds()); }
    // The same with room for as much as the bounds.
    void placeContent(ControlFrame const& frame, NRect const& bounds);
    void alignContent(NPoint size);
    virtual NRect contentBounds() const { return ContentBounds(*child()); }

private:
    NPoint contentStart; // its origin, from the top left corner of its place
};
