// Sheets of formulas whose drawing calls are compared: NAME.drawing with NAME.dump beside it.
#include "Boxes/Inspection/FormulaSheet.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Support/BoxText.h"
#include "Support/Fixtures.h"

namespace {

class FormulaDrawing : public testing::TestWithParam<std::filesystem::path>
{
protected:
};

TEST_P(FormulaDrawing, MakesTheSameCallsAsBefore)
{
    DumpGraphics dump;
    FormulaSheet(test::readFile(GetParam())).draw(dump);
    test::expectDump(GetParam(), dump.getText());
}

INSTANTIATE_TEST_SUITE_P(Layout, FormulaDrawing, testing::ValuesIn(test::fixtures("Layout", ".drawing")),
                         test::fixtureName);

}
