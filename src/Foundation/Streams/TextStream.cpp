#include "Foundation/Streams/TextStream.h"

#include "Containers/Array.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Streams/CharacterView.h"
#include "Foundation/Streams/TextStreamState.h"
#include "Foundation/System/Processes.h"

#include <cstring>

namespace {

Array<TextStream*> openStreams;

TextStream* registered(std::unique_ptr<TextStream> stream, std::string_view mode, Font* targetFont)
{
    stream->isWritable = mode.find_first_of("wa+") != mode.npos;
    if (targetFont) {
        stream->targetFont = GetStreamFonts().fontForWriting(targetFont);
        stream->encoding = &GetStreamFonts().encodingOf(stream->targetFont);
        stream->encodingKind = stream->encoding->kind();
        stream->updateCopying();
    }
    openStreams.add(stream.get());
    return stream.release();
}

}

void TextStream::flush(bool final)
{
    if (pending.isEmpty())
        return;
    if (lineWidth < 0) {
        sink.write(pending.text());
        pending.removeFront(pending.text().size());
        cutter.startLine();
        return;
    }
    const bool isOneByte = encodingKind == CharacterSetKind::SingleByte;
    breaks.clear();
    int done = 0;
    if (isOneByte) {
        done = cutter.findBreaks(pending, lineWidth, final, breaks);
    } else {
        const CharacterView view(pending, encodingKind);
        done = view.byteAt(cutter.findBreaks(view.characters(), lineWidth, final, breaks));
        for (LineCut& lineBreak : breaks)
            lineBreak.place = view.byteAt(lineBreak.place);
    }
    writeLines(pending.text().substr(0, std::size_t(done)));
    pending.removeFront(std::size_t(done));
    // A long stretch that cannot be broken is not looked at again for every piece that is added to it.
    pendingLimit = std::max(PendingRoom, 2 * pending.text().size());
}

void TextStream::writeLines(std::string_view text)
{
    if (breaks.empty()) {
        sink.write(text);
        return;
    }
    const std::size_t charSize = encodingKind == CharacterSetKind::Unicode ? 2 : 1;
    const std::size_t longestEnd = charSize * (2 + LineCutter::DeepestIndentation);
    const std::size_t most = text.size() + breaks.size() * longestEnd;
    if (lines.size() < most)
        lines.resize(most);
    char* to = lines.data();
    const auto put = [&to, charSize](char c) {
        *to = '\0';
        to += charSize;
        to[-1] = c;
    };
    std::size_t written = 0;
    for (LineCut const& lineBreak : breaks) {
        const std::size_t place = std::size_t(lineBreak.place);
        to = std::copy_n(text.data() + written, place - written, to);
        written = place;
        if (lineBreak.isContinued)
            put('\\');
        put('\n');
        for (int i = 0; i < lineBreak.indentation; ++i)
            put(' ');
    }
    to = std::copy(text.begin() + std::ptrdiff_t(written), text.end(), to);
    sink.write({lines.data(), std::size_t(to - lines.data())});
}

TextStream* OpenTextStream(bool useMemory, const char* path, bool isCommand, const char* mode,
                           Font* targetFont)
{
    if (useMemory || !path)
        return registered(std::make_unique<TextStream>(), mode, targetFont);
    if (isCommand) {
        FILE* const input = OpenShellCommand(path, "w");
        return input ? registered(std::make_unique<TextStream>(input, true), "w", targetFont) : nullptr;
    }
    FILE* const file = OpenFileStream(path, mode);
    return file ? registered(std::make_unique<TextStream>(file, false), mode, targetFont) : nullptr;
}

TextStream* OpenTextStreamOnData(ByteArray* data, const char* mode)
{
    return registered(std::make_unique<TextStream>(data), mode, nullptr);
}

std::unique_ptr<ByteArray> CloseTextStream(TextStream* stream, bool truncate)
{
    if (!stream)
        return nullptr;
    const std::unique_ptr<TextStream> closing(stream);
    openStreams.remove(stream);
    stream->flush();
    stream->sink.close(truncate && stream->isWritable);
    return stream->sink.takeBuffer();
}

void TextStreamCloser::operator()(TextStream* stream) const
{
    CloseTextStream(stream);
}

bool IsTextStreamInMemory(const TextStream* stream)
{
    return stream->sink.isInMemory();
}
