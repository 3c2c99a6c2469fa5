// A large operator of which the font has one size only, such as one in a text font that draws its own
// operators: in a formula by itself it is set in a larger size, and it is centred on the axis of the font
// around it. Those that the formula font has in several sizes are stretched signs (Layout/Spans/SpanBox.h).
//
// It is a token in every other way, and has the tokens' type.
#pragma once

#include "Boxes/Tokens/BasicBox.h"

class LargeOperatorBox final : public ConcreteBox<LargeOperatorBox, BasicBox>
{
public:
    using ConcreteBox::ConcreteBox;

    bool draw(int x, int y, int position, DrawingWalk& data) override;

private:
    void measure() override;

    FixCoord verticalShift = 0; // of the character's baseline, downward
};
