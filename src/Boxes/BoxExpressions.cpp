#include "Boxes/BoxExpressions.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Platform/UserInterrupt.h"
#include "Synaptor/Handles.h"

#include <cctype>

namespace {

SYLinkHandle openLoopback()
{
    return SYLinkHandle(SYLoopbackOpen(ExprLinkEnvironment()));
}

// From here on the parser asks whether the user wants to stop.
constexpr long LongText = 1000;

bool isInterrupted(void*, long, long)
{
    return IsUserInterrupting();
}

}

BoxSlot BoxFromExpression(ExprObject const* expression, BoxContext context)
{
    if (!expression)
        return nullptr;
    const SYLinkHandle link = openLoopback();
    if (!expression->putToLink(link.get()))
        return nullptr;
    return ReadBoxFromLink(link.get(), {.context = context});
}

ExprRef ExpressionFromBox(Box const& box, BoxLinkWriting const& info, std::size_t sizeLimit)
{
    if (sizeLimit > 0 && box.bytes() > sizeLimit)
        return Symbol::Failed;
    const SYLinkHandle link = openLoopback();
    box.writeToLink(link.get(), info);
    return ReadExprFromLink(link.get());
}

BoxSlot ParseBoxFromTextStream(TextStream* stream, long& errorPosition, BoxContext context)
{
    RewindTextStream(stream);
    const bool isLong = GetTextStreamLength(stream) > LongText;
    const ParseMode modes = isLong ? ParseMode::All | ParseMode::Progress : ParseMode::All;
    ParserOffsets offsets;
    SYLink* parsed = nullptr;
    if (ParseTextStreamToLink(stream, modes, &offsets, isInterrupted, nullptr, &parsed) !=
        ParserStatus::Read) {
        errorPosition = offsets.first;
        return nullptr;
    }
    const SYLinkHandle link(parsed);
    return ReadBoxFromLink(link.get(), {.context = context});
}

BoxSlot ParseBoxText(std::u16string_view text, BoxContext context)
{
    const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w+"));
    WriteUnicodeToTextStream(stream.get(), text);
    long errorPosition = 0;
    return ParseBoxFromTextStream(stream.get(), errorPosition, context);
}
