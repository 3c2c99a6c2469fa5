// Texts that are long before they are written, such as photographs. A stream may only note where they belong,
// so that nobody copies them more than once.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

struct TextStream;

struct LongText
{
    std::size_t place; // in the text around it
    std::shared_ptr<std::string const> text;
};

// Of a stream in memory, until it closes. Without a list it writes them out.
void SetTextStreamLongTexts(TextStream* stream, std::vector<LongText>* longTexts);
// Nothing changes it.
void WriteLongTextToTextStream(TextStream* stream, std::shared_ptr<std::string const> text);
