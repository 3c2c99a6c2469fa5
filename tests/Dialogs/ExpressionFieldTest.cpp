#include "Dialogs/ExpressionField.h"

#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Text/UTF8.h"

#include <gtest/gtest.h>

#include <cstdio>

TEST(ExpressionFields, ReadTheCharactersThatTheyShow)
{
    for (unsigned row = 0; row < 0x32; ++row) {
        std::string text = R"({a\:03b1, \:0416, "\\)";
        for (unsigned i = 0; i < 0x100; ++i) {
            char escape[] = "\\:0000";
            std::snprintf(escape, sizeof escape, "\\:%04x", row * 0x100 + i);
            text += escape;
        }
        ExprRef const written = ParseStringToExpr(text + "\"}", TextEncoding::Bytes, UnparsedAsNull);
        ASSERT_TRUE(written) << row;
        const std::string shown = ToUTF8(ExpressionToType(written.get()));
        ExprRef const read = ParseStringToExpr(shown, TextEncoding::Bytes, UnparsedAsNull);
        ASSERT_TRUE(read) << shown;
        EXPECT_EQ(ExprToString(read.get()), ExprToString(written.get()));
    }
}
