#include "Boxes/BoxTree.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/ErrorBox.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Expressions/MakeExpr.h"
#include "Options/GlobalStyles.h"

#include <gtest/gtest.h>

namespace {

// A structure with characters before, between and behind its children, which stand one below the other.
class PileBox : public ConcreteBox<PileBox, FixedChildrenBox<3>>
{
public:
    using ConcreteBox::ConcreteBox;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override
    {
        FormatFrame frame(slot, style, offset, info);
        if (!frame.needsFormat())
            return;
        ++layouts;
        frame.formatChildren();
        setMetrics(0, 0, 0);
        for (BoxSlot const& part : children()) {
            width = std::max(width, part->width);
            descent += part->ascent + part->descent;
        }
    }
    Point pointOffsetToChild(int index) const override
    {
        FixCoord y = child(index)->ascent;
        for (int i = 0; i < index; ++i)
            y += child(i)->ascent + child(i)->descent;
        return {0, y};
    }

    int layouts = 0;
};

BoxSlot word(std::string_view text)
{
    return BasicBox::createPlain(std::u16string(text.begin(), text.end()), SymbolLexicalClass);
}

BoxSlot pile(BoxSlot a, BoxSlot b, BoxSlot c)
{
    BoxSlot box = std::make_unique<PileBox>(BoxTypeNumber::UnderoverscriptBox, nullptr);
    BoxSlot parts[] = {std::move(a), std::move(b), std::move(c)};
    box->takeChildren(parts);
    box->recomputeMarks();
    return box;
}

BoxSlot nested(int depth)
{
    BoxSlot box = word("x");
    for (int i = 0; i < depth; ++i)
        box = pile(std::move(box), word("a"), word("b"));
    return box;
}

TEST(BoxTreeTest, CountsCharactersAndWalks)
{
    const BoxSlot box = pile(word("ab"), pile(word("c"), word("d"), word("e")), word("f"));
    EXPECT_EQ(box->characterCount, 14);
    EXPECT_EQ(FlattenTree(box.get()), u"\uF3A1ab\uF3A1\uF3A1c\uF3A1d\uF3A1e\uF3A1\uF3A1f\uF3A1\uFFFF");
    Box* const e = box->child(1)->child(2);
    EXPECT_EQ(e->characterOffsetInAncestor(), 9);
    EXPECT_EQ(e->characterOffsetInAncestor(box->child(1)), 5);
    EXPECT_EQ(BoxLastLeaf(box.get()), box->child(2));

    std::string order;
    const auto visit = [&order](Box const& each, int position, bool) {
        order += std::to_string(position) + (&each == &StructureToken() ? "s " : "b ");
        return false;
    };
    box->find(0, true, visit);
    EXPECT_EQ(order, "0s 1b 3s 4b 11s 12b 13s ");
    order.clear();
    box->find(14, false, visit);
    EXPECT_EQ(order, "14s 13b 12s 11b 4s 3b 1s ");
}

TEST(BoxTreeTest, CopiesAndDestroysTreesOfAnyDepth)
{
    const BoxSlot deep = nested(50000);
    const BoxSlot copy = deep->clone();
    EXPECT_EQ(copy->characterCount, deep->characterCount);
    EXPECT_EQ(copy->child(0)->parent, copy.get());
    EXPECT_GT(copy->bytes(), 50000 * sizeof(PileBox));
}

TEST(BoxTreeTest, LaysOutOnlyWhatChanged)
{
    BoxSlot root = pile(pile(word("a"), word("b"), word("c")), word("d"), word("e"));
    CellStyle* const style = GetBaseCellStyle();
    FormatBox(root, style);
    auto& outer = static_cast<PileBox&>(*root);
    auto& inner = static_cast<PileBox&>(*root->child(0));
    EXPECT_EQ(outer.layouts + inner.layouts, 2);
    FormatBox(root, style);
    EXPECT_EQ(outer.layouts + inner.layouts, 2);
    root->child(1)->invalidateFormat();
    FormatBox(root, style);
    EXPECT_EQ(outer.layouts, 2);
    EXPECT_EQ(inner.layouts, 1);
}

TEST(BoxTreeTest, KeepsWhatIsNestedTooDeeply)
{
    BoxSlot root = nested(FormatDepthLimit + 20);
    const int characters = root->characterCount;
    FormatBox(root, GetBaseCellStyle());
    Box* notice = root.get();
    for (int depth = 1; depth < FormatDepthLimit; ++depth)
        notice = notice->child(0);
    notice = notice->child(0);
    EXPECT_TRUE(notice->is(BoxTypeNumber::ErrorBox));
    EXPECT_GT(notice->width, 0);
    for (Box* box = notice->parent; box; box = box->parent)
        box->recomputeMarks();
    EXPECT_EQ(characters, root->characterCount) << "the caret behind it would move";
    // It comes back when there is room for it.
    BoxSlot part = std::move(root->child(0)->child(0)->children()[0]);
    for (int i = 0; i < 100; ++i)
        part = std::move(part->children()[0]);
    part->setNeedsFormatRecursive();
    FormatBox(part, GetBaseCellStyle());
    EXPECT_EQ(BoxFirstLeaf(part.get())->characterCount, 1);
    EXPECT_GT(characters, part->characterCount);
}

TEST(BoxTreeTest, KeepsErrorsWithTheirBoxes)
{
    const ErrorMessage message = {MakeStringExpr("wrong"), 7};
    BoxSlot box = pile(word("a"), nested(1), word("c"));
    AddBoxError(*box->child(1), BoxErrorKind::Reading, message);
    AddBoxError(*box->child(1), BoxErrorKind::Layout, message);
    const BoxSlot copy = box->clone();
    EXPECT_EQ(CollectBoxErrors(*copy).size(), 2u);
    RemoveBoxErrors(*copy->child(1), BoxErrorKind::Reading);
    EXPECT_EQ(CollectBoxErrors(*copy).size(), 1u);
    EXPECT_EQ(CollectBoxErrors(*box).size(), 2u);
    // Laying out begins anew, and only when something is laid out.
    FormatBox(box, GetBaseCellStyle());
    EXPECT_EQ(CollectBoxErrors(*box).size(), 1u);
}

}
