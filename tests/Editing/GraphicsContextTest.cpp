#include "Editing/Selecting/GraphicsContext.h"
#include "Boxes/BoxKinds.h"
#include "Boxes/BoxTree.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/TextToBoxes.h"

#include <gtest/gtest.h>

namespace {

using enum BoxTypeNumber;

// Has the characters of its type and is never laid out.
class Holder : public ConcreteBox<Holder, SingleChildBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void format(BoxSlot&, CellStyle*, int, FormatPass*) override {}
};

// From the outside in, around three letters.
BoxSlot nested(std::vector<BoxTypeNumber> types)
{
    BoxSlot box = TokenizeAndCreate(u"abc");
    for (; !types.empty(); types.pop_back()) {
        BoxSlot outer = std::make_unique<Holder>(types.back(), nullptr);
        outer->takeChildren({&box, 1});
        outer->recomputeMarks();
        box = std::move(outer);
    }
    return box;
}

Selection selectionOf(Box& root, Box* box)
{
    Selection selection(&root, nullptr);
    const int start = box->characterOffsetInAncestor(&root);
    selection.setSegment(start, start + box->characterCount);
    selection.box = box;
    return selection;
}

TEST(GraphicsContext, IsThatOfTheInnermostContainer)
{
    struct Case
    {
        std::vector<BoxTypeNumber> around;
        BoxTypeNumber container;
        BoxContext context;
    };
    const Case cases[] = {
        {{GraphicsBox}, GraphicsBox, BoxContext::Graphics2D},
        {{GraphicsBox, GraphicsComplexBox, GraphicsGroupBox}, GraphicsGroupBox, BoxContext::Graphics2D},
        {{GraphicsBox, GraphicsComplexBox, InsetBox, Graphics3DBox}, InsetBox, BoxContext::Graphics3D}};
    for (Case const& each : cases) {
        const BoxSlot root = nested(each.around);
        const Selection selection = selectionOf(*root, BoxFirstLeaf(root.get()));
        SCOPED_TRACE(each.around.size());
        Box const* const container = EnclosingGraphicsContainer(selection);
        EXPECT_TRUE(container && container->is(each.container));
        EXPECT_EQ(ContextOfSelectedBoxes(selection), each.context);
    }
}

}
