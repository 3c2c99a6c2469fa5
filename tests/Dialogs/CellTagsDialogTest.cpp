#include "Dialogs/CellTagsDialog.h"

#include <gtest/gtest.h>

using Tags = std::vector<std::string>;

TEST(CellTagsText, HoldsAnyTag)
{
    EXPECT_EQ(TagsFromText(u" a,  b c ,,"), (Tags{"a", "b c"}));
    EXPECT_EQ(TagsFromText(u"\"a, b\", c"), (Tags{"a, b", "c"}));
    for (Tags const& tags : {Tags{"a", "b c"}, Tags{"a, b"}, Tags{"say \"no\"", " blank "}, Tags{"\\:03B1"}})
        EXPECT_EQ(TagsFromText(TagsToText(tags)), tags);
    EXPECT_EQ(TagsToText({"\\:03B1"}), u"\u03b1");
}
