#include "OptionFixture.h"

#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"

namespace test {

std::string writtenRules(CellStyle const* style)
{
    TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
    SetTextStreamLineWidth(stream, -1);
    bool needComma = false;
    WriteCellStyle(style, {stream, nullptr}, needComma);
    const std::unique_ptr<ByteArray> data = CloseTextStream(stream);
    std::string text(data->text());
    for (std::size_t end; (end = text.find(",\n")) != std::string::npos;)
        text.replace(end, 2, ", ");
    return text;
}

}
