#include "Notebook/Input/FunctionTemplate.h"

#include "Notebook/Notebook.h"

#include <gtest/gtest.h>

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
