#include "OptionFixture.h"

#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"

namespace test {

std::string writtenRules(sCellStyle const* style)
{
    sNoteStream* const stream = OpenNoteStream(true, nullptr, false, "w");
    SetNoteStreamLineWidth(stream, -1);
    bool needComma = false;
    WriteCellStyleToNoteStream(style, {stream, nullptr}, needComma);
    const std::unique_ptr<NData> data = CloseNoteStream(stream);
    std::string text(data->text());
    for (std::size_t end; (end = text.find(",\n")) != std::string::npos;)
        text.replace(end, 2, ", ");
    return text;
}

}
