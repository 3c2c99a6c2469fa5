#include "Resources/ExpressionCache.h"

#include "Expressions/Links/FileLinks.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/ShellState.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/VersionInformation.h"
#include "Resources/CacheFiles.h"

#include <unistd.h>

namespace {

// What tells that a cache was made from this source by this build.
struct CacheHeader
{
    std::string source;
    long build;
    long stamp;

    explicit CacheHeader(std::string const& path)
        : source(path), build(FEGetCacheId()), stamp(CacheStamp(path))
    {}

    bool write(SYLink* link) const
    {
        return SYPutByteString(link, reinterpret_cast<unsigned char const*>(source.data()),
                               int(source.size())) &&
               SYPutLongInteger(link, build) && SYPutLongInteger(link, stamp);
    }

    bool isNextOn(SYLink* link) const
    {
        const unsigned char* bytes = nullptr;
        int length = 0;
        if (!SYGetByteString(link, &bytes, &length, ' '))
            return false;
        const bool isSame =
            source == std::string_view(reinterpret_cast<char const*>(bytes), std::size_t(length));
        SYDisownByteString(link, bytes, length);
        long itsBuild = 0, itsStamp = 0;
        return isSame && SYGetLongInteger(link, &itsBuild) && itsBuild == build &&
               SYGetLongInteger(link, &itsStamp) && itsStamp == stamp;
    }
};

// The link closes its file, so it gets a descriptor of its own.
SYLinkHandle openLinkTo(FileReplacement const& replacement)
{
    FILE* const file = replacement.file() ? fdopen(dup(fileno(replacement.file())), "wb") : nullptr;
    SYLinkHandle link(file ? OpenFileLinkForWriting(ExprLinkEnvironment(), file) : nullptr);
    if (file && !link)
        std::fclose(file);
    return link;
}

}

SYLinkHandle ReadExpressionCache(std::string const& source)
{
    FILE* const file = FEOpenFile(CacheFileName(source, CacheKind::Expression).c_str(), "rb");
    SYLinkHandle link(file ? OpenFileLinkForReading(ExprLinkEnvironment(), file) : nullptr);
    if (file && !link)
        std::fclose(file);
    if (link && !CacheHeader(source).isNextOn(link.get()))
        link.reset();
    return link;
}

void WriteExpressionCache(std::string const& source, SYLink* expressions)
{
    const SYScopedMark mark(expressions);
    FileReplacement replacement(CacheFileName(source, CacheKind::Expression).c_str());
    SYLinkHandle link = openLinkTo(replacement);
    const bool isWritten = link && CacheHeader(source).write(link.get()) &&
                           SYTransferToEndOfLoopbackLink(link.get(), expressions) && SYFlush(link.get());
    link.reset();
    if (isWritten)
        replacement.commit();
    SYClearError(expressions);
    mark.seek();
}

ParserStatus ParseStreamWithCache(sNoteStream* stream, ParseMode modes, ParserOffsets* error, SYLink** link)
{
    const std::string path = GetNoteStreamName(stream);
    if (!CleanStartFlag)
        if (SYLinkHandle cached = ReadExpressionCache(path)) {
            *link = cached.release();
            return ParserStatus::Read;
        }
    const ParserStatus status = ParseNoteStreamToLink(stream, modes, error, nullptr, nullptr, link);
    if (status == ParserStatus::Read)
        WriteExpressionCache(path, *link);
    return status;
}
