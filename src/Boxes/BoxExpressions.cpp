#include "Boxes/BoxExpressions.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Streams/NoteStream.h"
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

BoxSlot BoxFromBoxExpr(ExprObject const* expression, BoxContext context)
{
    if (!expression)
        return nullptr;
    const SYLinkHandle link = openLoopback();
    if (!expression->putToLink(link.get()))
        return nullptr;
    return SynaptorReadBox(link.get(), {.context = context});
}

ExprRef ReadExprThroughLoopback(Box const& box, BoxToSynaptorInfo const& info, std::size_t sizeLimit)
{
    if (sizeLimit > 0 && box.bytes() > sizeLimit)
        return Symbol::Failed;
    const SYLinkHandle link = openLoopback();
    box.writeToSynaptor(link.get(), info);
    return ReadExprFromLink(link.get());
}

BoxSlot ParseBoxFromNoteStream(sNoteStream* stream, long& errorPosition, BoxContext context)
{
    RewindNoteStream(stream);
    const bool isLong = GetNoteStreamLength(stream) > LongText;
    const ParseMode modes = isLong ? ParseMode::All | ParseMode::Progress : ParseMode::All;
    ParserOffsets offsets;
    SYLink* parsed = nullptr;
    if (ParseNoteStreamToLink(stream, modes, &offsets, isInterrupted, nullptr, &parsed) !=
        ParserStatus::Read) {
        errorPosition = offsets.first;
        return nullptr;
    }
    const SYLinkHandle link(parsed);
    return SynaptorReadBox(link.get(), {.context = context});
}

BoxSlot ParseBoxText(std::u16string_view text, BoxContext context)
{
    const NoteStreamHandle stream(OpenNoteStream(true, nullptr, false, "w+"));
    WriteUnicodeToNoteStream(stream.get(), text);
    long errorPosition = 0;
    return ParseBoxFromNoteStream(stream.get(), errorPosition, context);
}
