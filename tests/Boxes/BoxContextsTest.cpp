#include "Boxes/BoxContexts.h"

#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

namespace {

std::string converted(char16_t const* box, BoxContext from, BoxContext to)
{
    return test::expressionText(*ConvertBoxToContext(ParseBoxText(box, from), to));
}

TEST(BoxContextsTest, LeadsFromOneToAnother)
{
    using enum BoxContext;
    EXPECT_EQ(converted(u"\"x\"", Typeset, Typeset), "\"x\"");
    EXPECT_EQ(converted(u"\"x\"", Typeset, Graphics2D), "InsetBox[\"x\"]");
    EXPECT_EQ(converted(u"\"x\"", Typeset, GraphicsRoot), "GraphicsBox[InsetBox[\"x\"]]");
    EXPECT_EQ(converted(u"PointBox[{0, 0}]", Graphics2D, GraphicsRoot), "GraphicsBox[PointBox[{0, 0}]]");
    EXPECT_EQ(converted(u"Point3DBox[{0, 0, 0}]", Graphics3D, Graphics2D),
              "InsetBox[Graphics3DBox[Point3DBox[{0, 0, 0}]]]");
    EXPECT_EQ(converted(u"InsetBox[\"x\", {0, 0}]", Graphics2D, Typeset), "\"x\"");
    EXPECT_EQ(converted(u"StyleBox[InsetBox[\"x\", {0, 0}], FontSize -> 18]", Graphics2D, Typeset),
              "StyleBox[\"x\", FontSize->18]");
}

TEST(BoxContextsTest, TakesDirectivesAlong)
{
    BoxSlot point = ParseBoxText(u"PointBox[{0, 0}]", BoxContext::Graphics2D);
    CellStyle* const plain = CellStyleWithNothingSet(GetBaseCellStyle());
    point->resolvedStyle = SetCellStyleBool(SetCellStyleBool(plain, StyleOption::Editable, false),
                                            StyleOption::DrawEdges, false);
    EXPECT_EQ(test::expressionText(*ConvertBoxToContext(std::move(point), BoxContext::GraphicsRoot)),
              "GraphicsBox[{EdgeForm[None], PointBox[{0, 0}]}]");
}

}
