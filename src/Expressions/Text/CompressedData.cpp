#include "Expressions/Text/CompressedData.h"

#include "Expressions/Text/Base64.h"
#include "Foundation/ByteArray.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <new>

namespace {

constexpr std::string_view Mark = "1:";
using Room = std::array<std::uint8_t, 16 * 1024>;

// A zlib stream being written; what comes out goes to `take` in pieces.
class Deflater
{
public:
    Deflater()
    {
        if (deflateInit(&stream, Z_DEFAULT_COMPRESSION) != Z_OK)
            throw std::bad_alloc();
    }
    ~Deflater() { deflateEnd(&stream); }
    Deflater(Deflater const&) = delete;
    Deflater& operator=(Deflater const&) = delete;

    template <class Take>
    void add(std::string_view bytes, Take take, bool isLast = false)
    {
        Room room;
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
        stream.avail_in = uInt(bytes.size());
        do {
            stream.next_out = room.data();
            stream.avail_out = uInt(room.size());
            deflate(&stream, isLast ? Z_FINISH : Z_NO_FLUSH);
            take(std::string_view(reinterpret_cast<char*>(room.data()), room.size() - stream.avail_out));
        } while (stream.avail_out == 0);
    }

private:
    z_stream stream{};
};

class Reader
{
public:
    explicit Reader(std::string_view source) : text(source)
    {
        if (inflateInit(&inflater) != Z_OK)
            throw std::bad_alloc();
        hasEnded = !skipMark();
    }
    ~Reader() { inflateEnd(&inflater); }
    Reader(Reader const&) = delete;
    Reader& operator=(Reader const&) = delete;

    std::size_t read(std::uint8_t* bytes, std::size_t size)
    {
        std::size_t count = 0;
        while (count < size && hasMore()) {
            const std::size_t taken = std::min(size - count, available - position);
            std::copy_n(uncompressed.data() + position, taken, bytes + count);
            position += taken;
            count += taken;
        }
        return count;
    }

    bool hasMore()
    {
        while (position == available && !hasEnded)
            fill();
        return position < available;
    }

private:
    // In front of the data stand at most an opening quote and line ends.
    bool skipMark()
    {
        int c;
        do
            c = text.nextCharacter();
        while (c >= 0 && Base64Value(c) < 0);
        return c == Mark[0] && text.nextCharacter() == Mark[1];
    }

    void fill()
    {
        if (inflater.avail_in == 0) {
            inflater.next_in = compressed.data();
            inflater.avail_in = uInt(text.read(compressed));
        }
        const bool hasInput = inflater.avail_in > 0;
        inflater.next_out = uncompressed.data();
        inflater.avail_out = uInt(uncompressed.size());
        const int result = inflate(&inflater, Z_NO_FLUSH);
        position = 0;
        available = uncompressed.size() - inflater.avail_out;
        hasEnded = result != Z_OK || (!hasInput && available == 0);
    }

    Base64Reader text;
    z_stream inflater{};
    Room compressed, uncompressed;
    std::size_t position = 0, available = 0; // in the uncompressed bytes
    bool hasEnded = false;
};

}

CompressedBytes ReadCompressedText(std::string_view text)
{
    const auto reader = std::make_shared<Reader>(text);
    return [reader](std::span<std::uint8_t> room) { return reader->read(room.data(), room.size()); };
}

std::string WriteCompressedText(std::function<void(BytesToCompress const&)> const& write,
                                std::string_view lineEnd, int lineLength)
{
    std::string text(Mark);
    Deflater deflater;
    Base64Lines lines(lineLength, lineEnd);
    const auto add = [&](std::string_view bytes, bool isLast) {
        deflater.add(
            bytes, [&](std::string_view compressed) { lines.add(compressed, text); }, isLast);
    };
    write([&](std::span<std::uint8_t const> bytes) {
        add({reinterpret_cast<char const*>(bytes.data()), bytes.size()}, false);
    });
    add({}, true);
    lines.finish(text);
    return text;
}

std::unique_ptr<ByteArray> CompressBytes(void const* bytes, int length)
{
    auto data = std::make_unique<ByteArray>();
    Deflater().add(
        {static_cast<char const*>(bytes), std::size_t(std::max(length, 0))},
        [&](std::string_view compressed) { data->append(compressed); }, true);
    return data;
}
