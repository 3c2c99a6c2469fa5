// Bytes that the image formats read and write one by one, and that come and go in blocks.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <functional>
#include <span>
#include <utility>

// Where bytes go, and where they come from: how many there were, 0 at the end.
using ByteSink = std::function<void(std::span<const std::uint8_t> bytes)>;
using ByteSource = std::function<std::size_t(std::span<std::uint8_t> room)>;

class ByteWriter
{
public:
    static constexpr std::size_t MostRoom = 4096;

    explicit ByteWriter(ByteSink sink) : sink_(std::move(sink)) {}
    ~ByteWriter() { flush(); }
    ByteWriter(ByteWriter const&) = delete;
    ByteWriter& operator=(ByteWriter const&) = delete;

    // Room for so many bytes, at most MostRoom. What was written there counts once `wrote` names its end.
    std::uint8_t* room(std::size_t size)
    {
        if (std::size_t(buffer_.data() + buffer_.size() - end_) < size)
            flush();
        return end_;
    }
    void wrote(std::uint8_t* end) { end_ = end; }

    void put(std::uint8_t byte)
    {
        std::uint8_t* const at = room(1);
        *at = byte;
        wrote(at + 1);
    }
    void put(std::initializer_list<std::uint8_t> bytes)
    {
        for (const std::uint8_t byte : bytes)
            put(byte);
    }
    // The low bytes of a value, most significant first.
    void putNumber(std::uint32_t value, int size)
    {
        while (--size >= 0)
            put(std::uint8_t(value >> (8 * size)));
    }
    void flush()
    {
        sink_({buffer_.data(), end_});
        end_ = buffer_.data();
    }

private:
    ByteSink sink_;
    std::array<std::uint8_t, 65536> buffer_;
    std::uint8_t* end_ = buffer_.data();
};

class ByteReader
{
public:
    explicit ByteReader(ByteSource source) : source_(std::move(source)) {}
    ByteReader(ByteReader const&) = delete;
    ByteReader& operator=(ByteReader const&) = delete;

    bool isAtEnd() { return next_ == end_ && !refill(); }
    // -1 at the end.
    int get() { return isAtEnd() ? -1 : *next_++; }
    // Past the end every byte reads as 255.
    std::uint32_t getNumber(int size)
    {
        std::uint32_t value = 0;
        while (--size >= 0)
            value = value << 8 | std::uint8_t(get());
        return value;
    }
    // False when the end came first; the rest is 255 then.
    bool read(std::uint8_t* bytes, std::size_t size)
    {
        while (size > 0) {
            if (isAtEnd()) {
                std::memset(bytes, 255, size);
                return false;
            }
            const std::size_t part = std::min(size, std::size_t(end_ - next_));
            std::memcpy(bytes, next_, part);
            next_ += part;
            bytes += part;
            size -= part;
        }
        return true;
    }
    // So many bytes in one piece, without a copy where the block holds them all; `spare` has room for them.
    const std::uint8_t* take(std::size_t size, std::uint8_t* spare)
    {
        if (std::size_t(end_ - next_) < size) {
            read(spare, size);
            return spare;
        }
        return std::exchange(next_, next_ + size);
    }
    bool skip(std::size_t size)
    {
        while (size > 0) {
            if (isAtEnd())
                return false;
            const std::size_t part = std::min(size, std::size_t(end_ - next_));
            next_ += part;
            size -= part;
        }
        return true;
    }

private:
    bool refill()
    {
        const std::size_t size = source_(buffer_);
        next_ = buffer_.data();
        end_ = next_ + size;
        return size > 0;
    }

    ByteSource source_;
    std::array<std::uint8_t, 65536> buffer_;
    const std::uint8_t* next_ = buffer_.data();
    const std::uint8_t* end_ = buffer_.data();
};
