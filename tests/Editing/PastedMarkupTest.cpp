#include "Boxes/NoKernels.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionReports.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

namespace {

constexpr StyleOption KernelMessages = StyleOption::MessageOptionsKernelMessageAction;

// Starts when it is needed, gives the same answer to everything, and changes an option meanwhile.
class OneAnswer final : public NoKernels, public OptionFrontEndServices
{
public:
    explicit OneAnswer(ExprRef answer) : answer(std::move(answer))
    {
        SetEvaluationServices(this);
        SetFrontEndServices(this);
    }
    ~OneAnswer() override
    {
        SetEvaluationServices(nullptr);
        SetFrontEndServices(&usual);
    }

    int kernelNumberAt(EvaluationContext const&) const override { return int(isStarted); }
    ExprRef evaluateAndWait(EvaluationContext const&, ExprObject const*, CodeAuthor) const override
    {
        isStarted = true;
        return nullptr;
    }
    ExprRef evaluateInKernel(EvaluationData&, ExprObject const* expression) const override
    {
        asked = ExprToString(expression);
        messageAction = MessageActionsOf(GetGlobalCellStyle(), KernelMessages);
        ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), StyleOption::Editable, false));
        return answer;
    }

    mutable bool isStarted = false;
    mutable std::string asked;
    mutable MessageAction messageAction = MessageAction::None;

private:
    ExprRef const answer;
    FrontEndServices const& usual = GetFrontEndServices();
};

class PastedMarkup : public testing::Test
{
protected:
    void TearDown() override { ApplyGlobalOptionChanges(before); }

    CellStyle* const before = GetGlobalCellStyle();
    const MessageAction messageAction = MessageActionsOf(before, KernelMessages);
};

TEST_F(PastedMarkup, NeedsAKernel)
{
    EXPECT_EQ(PasteTeX(u"x^2"), nullptr);
    EXPECT_EQ(GetPendingError().number, 297);
}

TEST_F(PastedMarkup, BecomesBoxes)
{
    const OneAnswer kernel(ParseStringToExpr(R"(SuperscriptBox["x", "2"])"));
    const BoxSlot boxes = PasteTeX(u"x^{2}\"");
    ASSERT_TRUE(boxes);
    EXPECT_EQ(test::expressionText(*boxes), R"(SuperscriptBox["x", "2"])");
    EXPECT_EQ(kernel.asked, R"(Convert`TeX`TeXToBoxes["x^{2}\""])");
    // The kernel's messages are kept out of the notebook meanwhile, and nothing else is put back.
    EXPECT_EQ(kernel.messageAction, MessageAction::Beep | MessageAction::PrintToConsole);
    EXPECT_EQ(MessageActionsOf(GetGlobalCellStyle(), KernelMessages), messageAction);
    EXPECT_FALSE(GetCellStyleBool(GetGlobalCellStyle(), StyleOption::Editable));
}

TEST_F(PastedMarkup, IsNothingWhenItCannotBeConverted)
{
    const OneAnswer kernel(MakeSymbolExpr("$Failed"));
    EXPECT_EQ(PasteMathML(u"<math/>"), nullptr);
    EXPECT_EQ(kernel.asked, R"(FrontEnd`ProcessPastedMathMLIntoBoxes["<math/>"])");
}

// A page can name the characters that begin a box in a text.
TEST_F(PastedMarkup, BringsNoBoxesThatAct)
{
    for (std::u16string const text :
         {u"\"\uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0\"", u"\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0"}) {
        const OneAnswer kernel(
            MakeFunctionExpr("RowBox", MakeListExpr(MakeStringExpr("x"), MakeStringExprFromUnicode(text))));
        EXPECT_EQ(PasteMathML(u"<math/>"), nullptr);
        EXPECT_EQ(PasteTeX(u"x"), nullptr);
    }
}

}
