#include "Expressions/ErrorScopes.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"

#include <gtest/gtest.h>

namespace {

struct Receiver : ErrorReceiver
{
    void receiveError(ErrorMessage const& message) override { messages.push_back(message); }
    ErrorList messages;
};

ErrorMessage messageNumbered(int number)
{
    return {MakeStringExpr("text"), number};
}

TEST(ErrorScopes, TheInnermostObjectKeepsItsMessages)
{
    Receiver outer, inner;
    EXPECT_FALSE(IsInErrorScope());
    {
        const ErrorScope outerScope(&outer);
        {
            const ErrorScope innerScope(&inner);
            DispatchErrorMessage(messageNumbered(1));
            const ErrorScope console(nullptr);
            DispatchErrorMessage(messageNumbered(2));
            EXPECT_TRUE(IsInErrorScope());
        }
        DispatchErrorMessage(messageNumbered(3));
    }
    EXPECT_FALSE(IsInErrorScope());
    EXPECT_EQ(inner.messages, ErrorList{messageNumbered(1)});
    EXPECT_EQ(outer.messages, ErrorList{messageNumbered(3)});
}

TEST(ErrorScopes, BoxContentGoesIntoTheMessagesWindow)
{
    static ExprRef shown;
    SetMessageCellWriter([](ExprRef message, bool) { shown = std::move(message); });
    DispatchErrorMessage({MakeFunctionExpr("BoxData", MakeStringExpr("x")), 1});
    SetMessageCellWriter(nullptr);
    EXPECT_EQ(shown, MakeStringExpr("x"));
    shown = nullptr;
}

TEST(ErrorLists, AreKeptAndShownAsExpressions)
{
    ErrorList messages;
    EXPECT_FALSE(ErrorListToExpr(messages));
    EXPECT_FALSE(ErrorListToMessageCellExpr(messages));
    EXPECT_TRUE(ErrorListFromExpr(nullptr).empty());

    messages = {{MakeStringExpr("abc"), 7}, {MakeFunctionExpr("BoxData", MakeSymbolExpr("b")), 8}};
    EXPECT_EQ(ExprToString(ErrorListToExpr(messages).get()), "{{7, \"abc\"}, {8, BoxData[b]}}");
    EXPECT_EQ(ErrorListFromExpr(ErrorListToExpr(messages).get()), messages);
    EXPECT_EQ(ExprToString(ErrorListToMessageCellExpr(messages).get()),
              "Cell[BoxData[{\"abc\", \"\\n\", b}], \"Output\", Background->RGBColor[0.87, 0.66, 0.89], "
              "ShowStringCharacters->True]");

    const auto contentLength = [&](int count) {
        messages.assign(std::size_t(count), messageNumbered(1));
        return ErrorListToMessageCellExpr(messages)->part(1, 1)->length();
    };
    EXPECT_EQ(contentLength(10), 19);
    EXPECT_EQ(contentLength(11), 21);
    EXPECT_EQ(contentLength(12), 21);
}

TEST(ErrorLists, MessagesLeaveOutTheContextOfTheCell)
{
    const ErrorMessage message = MakeErrorMessage(MakeFunctionExpr("Global`f", MakeSymbolExpr("Other`x")), 3);
    EXPECT_EQ(ExprToString(message.expression.get()), "f[Other`x]");
}

}
