// Tags as people type them, and the call forms that show while they type.
#include "Notebook/Dialogs/CellTagsDialog.h"
#include "Notebook/Input/FunctionTemplate.h"
#include "Notebook/Notebook.h"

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

TEST(FunctionTemplate, MarksTheArgument)
{
    const auto marked = [](std::u16string_view form, int argument) {
        const ExprRef row = MarkedCallForm(form, argument);
        ExprObject const* const parts = row->part(1);
        return parts->length() == 3 ? std::string(parts->part(2)->text(1)) : "";
    };
    constexpr std::u16string_view plot = u"Plot[f, {x, min, max}]";
    EXPECT_EQ(marked(plot, 0), "f");
    EXPECT_EQ(marked(plot, 1), "{x, min, max}");
    EXPECT_EQ(marked(plot, 2), "") << "one too many";
    EXPECT_EQ(marked(u"Plus[x, y\u2026]", 5), "y\\:2026");
    EXPECT_EQ(marked(u"", 0), "");
}
