#include "Resources/ExpressionCache.h"

#include "Expressions/Links/FileLinks.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/VersionInformation.h"
#include "Resources/CacheFiles.h"
#include "Resources/FileDigest.h"

#include <array>
#include <cstdlib>

namespace {

// What tells that a cache was made from this source by this build.
struct CacheHeader
{
    std::string source;
    long build;
    long stamp;

    explicit CacheHeader(std::string const& path) : source(path), build(GetCacheID()), stamp(CacheStamp(path))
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

// Stands in front of what a link wrote. A file that was cut short or damaged would give other expressions.
struct Seal
{
    std::uint64_t length = 0, digest = 0;

    Seal() = default;
    explicit Seal(std::string_view content) : length(content.size()), digest(DigestOfBytes(content)) {}
    friend bool operator==(Seal const&, Seal const&) = default;
};

// What `write` puts on a link to a file; nothing when it fails.
template <class Write>
std::string writtenOverLink(Write write)
{
    char* bytes = nullptr;
    std::size_t size = 0;
    FILE* const memory = open_memstream(&bytes, &size);
    SYLinkHandle link(OpenFileLinkForWriting(ExprLinkEnvironment(), memory));
    const bool isOpen = link != nullptr;
    const bool isWritten = isOpen && write(link.get()) && SYFlush(link.get());
    link.reset(); // closes its file
    if (memory && !isOpen)
        std::fclose(memory);
    std::string content = isWritten ? std::string(bytes, size) : std::string();
    std::free(bytes);
    return content;
}

// Whether the file holds all that was written; then it stands behind the seal.
bool isIntact(FILE* file)
{
    Seal seal;
    if (std::fread(&seal, sizeof seal, 1, file) != 1)
        return false;
    std::string content;
    std::array<char, 65536> block;
    for (std::size_t count; (count = std::fread(block.data(), 1, block.size(), file)) > 0;)
        content.append(block.data(), count);
    return seal == Seal(content) && std::fseek(file, sizeof seal, SEEK_SET) == 0;
}

}

SYLinkHandle ReadExpressionCache(std::string const& source)
{
    FILE* const file = OpenFileStream(CacheFileName(source, CacheKind::Expression).c_str(), "rb");
    if (!file)
        return nullptr;
    SYLinkHandle link(isIntact(file) ? OpenFileLinkForReading(ExprLinkEnvironment(), file) : nullptr);
    if (!link)
        std::fclose(file);
    else if (!CacheHeader(source).isNextOn(link.get()))
        link.reset();
    return link;
}

void WriteExpressionCache(std::string const& source, SYLink* expressions)
{
    const SYScopedMark mark(expressions);
    const std::string content = writtenOverLink([&](SYLink* link) {
        return CacheHeader(source).write(link) && SYTransferToEndOfLoopbackLink(link, expressions);
    });
    SYClearError(expressions);
    mark.seek();
    if (content.empty())
        return;
    const Seal seal(content);
    FileReplacement replacement(CacheFileName(source, CacheKind::Expression).c_str());
    FILE* const file = replacement.file();
    if (file && std::fwrite(&seal, sizeof seal, 1, file) == 1 &&
        std::fwrite(content.data(), 1, content.size(), file) == content.size())
        replacement.commit();
}
