// Every fixture NAME.box of a folder, a sheet of formulas (Boxes/Inspection/FormulaSheet.h), is laid out and
// compared with NAME.dump beside it, and must read back as the same boxes. A folder's source names it:
//
//     INSTANTIATE_TEST_SUITE_P(Layout, BoxFixture, test::boxFixtures("Layout"), test::fixtureName);
#pragma once

#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Support/BoxText.h"
#include "Support/Fixtures.h"

namespace test {

inline auto boxFixtures(std::string const& folder)
{
    return testing::ValuesIn(fixtures(folder, ".box"));
}

}

class BoxFixture : public testing::TestWithParam<std::filesystem::path>
{
protected:
    static void SetUpTestSuite() { test::loadBoxes(); }

    FormulaSheet const sheet{test::readFile(GetParam())};
};

TEST_P(BoxFixture, IsLaidOutAsBefore)
{
    test::expectDump(GetParam(), sheet.dump());
    for (SheetFormula const& formula : sheet.formulas()) {
        const std::string faults = formula.box ? CheckBoxTree(*formula.box, BoxState::LaidOut) : "";
        EXPECT_EQ(faults, "") << formula.source;
    }
}

TEST_P(BoxFixture, ReadsBackAsTheSameBoxes)
{
    for (SheetFormula const& formula : sheet.formulas()) {
        if (!formula.box)
            continue;
        const std::string expression = test::expressionText(*formula.box), text = test::boxText(*formula.box);
        const BoxSlot fromExpression = BoxFromBoxExpr(ReadExprThroughLoopback(*formula.box).get());
        const BoxSlot fromText = test::boxFromText(text);
        ASSERT_TRUE(fromExpression && fromText) << formula.source;
        EXPECT_EQ(test::expressionText(*fromExpression), expression) << formula.source;
        EXPECT_EQ(test::expressionText(*fromText), expression) << formula.source << "\nwritten as " << text;
        EXPECT_EQ(test::boxText(*fromExpression), text) << formula.source;
    }
}
