// Every fixture NAME.box of a folder, a sheet of formulas (Boxes/Inspection/FormulaSheet.h), is laid out and
// compared with NAME.dump beside it, and must read back as the same boxes. A folder's source names it:
//
//     INSTANTIATE_TEST_SUITE_P(Layout, BoxFixture, test::boxFixtures("Layout"), test::fixtureName);
#pragma once

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"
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

namespace test {

// In an input cell, with the rows that the parser makes there.
inline BoxSlot parsedCell(Box const& formula)
{
    BoxSlot cell = MakeBoxDataBox(formula.clone());
    MarkBoxesForReparsing(*cell);
    FormatBox(cell, DefaultSheetStyle("Input"));
    return cell;
}

// Every character and every part of a structure, but for what the parser puts in.
inline std::string writtenText(Box const& cell)
{
    std::u16string text = FlattenTree(&cell);
    std::erase(text, EmptyOperandCharacter);
    return ToUTF8(text);
}

}

// f(x) is a call in the one form and a product in the other.
TEST_P(BoxFixture, IsTheSameAfterItHadAnotherForm)
{
    for (SheetFormula const& formula : sheet.formulas()) {
        if (!formula.box)
            continue;
        BoxSlot cell = test::parsedCell(*formula.box);
        const std::string before = test::expressionText(*cell);
        FormatBox(cell, DefaultSheetStyle("Input", "TraditionalForm"));
        FormatBox(cell, DefaultSheetStyle("Input"));
        EXPECT_EQ(test::expressionText(*cell), before) << formula.source;
    }
}

TEST_P(BoxFixture, HoldsItsStylesInASweep)
{
    class Holder : StyleHolder
    {
    public:
        explicit Holder(FormulaSheet const& sheet) : sheet(sheet) {}
        void markStylesInUse() override
        {
            for (SheetFormula const& formula : sheet.formulas())
                if (formula.box)
                    MarkBoxStylesInUse(*formula.box);
        }

    private:
        FormulaSheet const& sheet;
    };
    const Holder holder(sheet);
    SweepCellStyles();
    test::expectDump(GetParam(), sheet.dump());
    for (SheetFormula const& formula : sheet.formulas()) {
        if (!formula.box)
            continue;
        BoxSlot again = formula.box->clone();
        again->setNeedsFormatRecursive();
        FormatBox(again, again->inheritedStyle);
        EXPECT_EQ(test::boxText(*again), test::boxText(*formula.box)) << formula.source;
    }
}

TEST_P(BoxFixture, ReadsBackFromLinearSyntax)
{
    for (SheetFormula const& formula : sheet.formulas()) {
        if (!formula.box)
            continue;
        const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
        WriteBoxAsLinearSyntax(formula.box.get(), BoxTextMode::LinearSyntax, stream.get(), true);
        const std::string_view text = GetTextStreamText(stream.get());
        BoxSlot again = CreateBoxFromLinearSyntax(String(text), DefaultSheetStyle("Input"));
        FormatBox(again, DefaultSheetStyle("Input"));
        EXPECT_EQ(test::writtenText(*test::parsedCell(*again)),
                  test::writtenText(*test::parsedCell(*formula.box)))
            << formula.source << "\nwritten as " << text;
    }
}

TEST_P(BoxFixture, ReadsBackAsTheSameBoxes)
{
    for (SheetFormula const& formula : sheet.formulas()) {
        if (!formula.box)
            continue;
        const std::string expression = test::expressionText(*formula.box), text = test::boxText(*formula.box);
        const BoxSlot fromExpression = BoxFromExpression(ExpressionFromBox(*formula.box).get());
        const BoxSlot fromText = test::boxFromText(text);
        ASSERT_TRUE(fromExpression && fromText) << formula.source;
        EXPECT_EQ(test::expressionText(*fromExpression), expression) << formula.source;
        EXPECT_EQ(test::expressionText(*fromText), expression) << formula.source << "\nwritten as " << text;
        EXPECT_EQ(test::boxText(*fromExpression), text) << formula.source;
    }
}
