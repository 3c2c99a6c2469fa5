// Boxes as text and from text.
#pragma once

#include "Boxes/BoxExpressions.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Support/Boxes.h"
#include "Synaptor/Synaptor.h"

#include <gtest/gtest.h>

namespace test {

inline std::string boxText(Box const& box)
{
    const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    box.writeToTextStream(stream.get(), {});
    return std::string(GetTextStreamText(stream.get()));
}
inline BoxSlot boxFromText(std::string_view text)
{
    const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w+"));
    WriteRawBytesToTextStream(stream.get(), text.data(), int(text.size()));
    long errorPosition = -1;
    BoxSlot box = ParseBoxFromTextStream(stream.get(), errorPosition);
    EXPECT_EQ(errorPosition, -1) << text;
    return box;
}
inline std::string expressionText(Box const& box)
{
    return ExprToString(ExpressionFromBox(box).get());
}
// What the kernel gets to evaluate.
inline std::string inputText(Box const& box)
{
    return ExprToString(ExpressionFromBox(box, {.isInput = true}).get());
}
// The content of a cell, BoxData[…], as it comes from a file.
inline BoxSlot cellFromText(std::string_view text)
{
    SYLink* link = nullptr;
    EXPECT_EQ(ParseTextToLink(text, {}, nullptr, &link), ParserStatus::Read) << text;
    BoxSlot box = ReadBoxDataFromLink(link, BoxFormatVersion());
    SYClose(link);
    return box;
}

}
