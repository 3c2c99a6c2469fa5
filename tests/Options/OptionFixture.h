// What the tests of this folder share: styles are set up, and expressions come from text.
#pragma once

#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Options/EvaluationContext.h"
#include "Support/Styles.h"
#include "Support/StyleWith.h"

#include <gtest/gtest.h>

namespace test {

inline ExprRef expr(char const* text)
{
    return ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
}

inline std::string text(ExprObject const* expression)
{
    return expression ? ExprToString(expression) : "nothing";
}
inline std::string text(ExprRef const& expression)
{
    return text(expression.get());
}

class OptionsTest : public testing::Test
{
protected:
    void SetUp() override { SetFrontEndServices(&services); }
    void TearDown() override { SetFrontEndServices(nullptr); }

    CellStyle* styleOf(char const* rules, CellStyle* base = nullptr)
    {
        return styleWith(base ? base : GetBaseCellStyle(), rules);
    }

    OptionValueRef value(CommandOrOption option, char const* written)
    {
        EvaluationContext context;
        OptionValueRequest request;
        request.option = option;
        return MakeOptionValue(context, expr(written).get(), request);
    }

private:
    const OptionFrontEndServices services;
};

// The rules that a style sets, as they are written to a file, on one line.
std::string writtenRules(CellStyle const* style);

}
