// Sound files of the form RIFF WAVE. Numbers begin with their lowest byte.
#include "Platform/Sound/Sound.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <span>

static_assert(std::endian::native == std::endian::little);

namespace {

enum class Encoding : std::uint16_t
{
    Integers = 1,
    Floats = 3,
    Extensible = 0xFFFE // the true one stands behind
};

struct WaveFormat
{
    Encoding encoding;
    std::uint16_t channels;
    std::uint32_t rate;
    std::uint32_t bytesPerSecond;
    std::uint16_t bytesPerFrame;
    std::uint16_t bits;
};
static_assert(sizeof(WaveFormat) == 16);

template <class T>
T valueAt(std::string_view bytes, std::size_t at)
{
    T value{};
    if (at <= bytes.size() && bytes.size() - at >= sizeof(T))
        std::memcpy(&value, bytes.data() + at, sizeof(T));
    return value;
}

// The content of the first chunk of that name; what a file has lost at its end is cut off.
std::string_view chunk(std::string_view file, std::string_view name)
{
    constexpr std::size_t firstChunk = 12, headSize = 8;
    for (std::size_t at = firstChunk; at + headSize <= file.size();) {
        const std::size_t size = valueAt<std::uint32_t>(file, at + 4);
        if (file.substr(at, 4) == name)
            return file.substr(at + headSize, size);
        at += headSize + size + (size & 1);
    }
    return {};
}

float sampleAt(std::string_view data, std::size_t at, Encoding encoding, int bits)
{
    if (encoding == Encoding::Floats)
        return bits == 64 ? float(valueAt<double>(data, at)) : valueAt<float>(data, at);
    switch (bits) {
    case 8:
        return float(valueAt<std::uint8_t>(data, at) - 128) / 128;
    case 16:
        return float(valueAt<std::int16_t>(data, at)) / 32768;
    case 24:
        return float(std::int32_t(std::uint32_t(valueAt<std::uint16_t>(data, at)) << 8 |
                                  std::uint32_t(valueAt<std::uint8_t>(data, at + 2)) << 24)) /
               2147483648.0F;
    default:
        return float(valueAt<std::int32_t>(data, at)) / 2147483648.0F;
    }
}

bool isKnown(WaveFormat const& format)
{
    const int bits = format.bits;
    const bool hasSize =
        format.encoding == Encoding::Floats
            ? bits == 32 || bits == 64
            : format.encoding == Encoding::Integers && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
    return hasSize && format.channels > 0 && format.rate > 0 &&
           format.bytesPerFrame == format.channels * bits / 8;
}

template <class T>
void append(std::string& bytes, T value)
{
    bytes.append(reinterpret_cast<char const*>(&value), sizeof(T));
}

}

CountedRef<Sound> SoundFromWave(std::string_view bytes)
{
    if (bytes.substr(0, 4) != "RIFF" || bytes.size() < 12 || bytes.substr(8, 4) != "WAVE")
        return nullptr;
    const std::string_view head = chunk(bytes, "fmt "), data = chunk(bytes, "data");
    auto format = valueAt<WaveFormat>(head, 0);
    if (format.encoding == Encoding::Extensible)
        format.encoding = valueAt<Encoding>(head, 24);
    if (!isKnown(format))
        return nullptr;
    const std::size_t frames = data.size() / format.bytesPerFrame, size = format.bits / 8;
    std::vector<Sound::Channel> channels(format.channels, Sound::Channel(frames));
    for (std::size_t frame = 0; frame < frames; ++frame)
        for (std::size_t channel = 0; channel < channels.size(); ++channel)
            channels[channel][frame] =
                sampleAt(data, frame * format.bytesPerFrame + channel * size, format.encoding, format.bits);
    return CountedRef<Sound>::make(double(format.rate), std::move(channels));
}

std::string WaveOfSound(Sound const& sound)
{
    // A file tells the size of a frame in 16 bits.
    constexpr std::size_t mostChannels = 0xFFFF / sizeof(std::int16_t);
    const std::span written(sound.channels.data(), std::min(sound.channels.size(), mostChannels));
    const std::size_t channels = std::max<std::size_t>(written.size(), 1);
    const auto size = std::uint32_t(sound.length * channels * sizeof(std::int16_t));
    const auto rate = std::uint32_t(std::clamp(std::round(sound.rate), 1.0, 4e9 / double(2 * channels)));
    std::string file = "RIFF";
    append(file, std::uint32_t(36 + size));
    file += "WAVEfmt ";
    append(file, std::uint32_t(sizeof(WaveFormat)));
    append(file, WaveFormat{Encoding::Integers, std::uint16_t(channels), rate,
                            std::uint32_t(rate * 2 * channels), std::uint16_t(2 * channels), 16});
    file += "data";
    append(file, size);
    for (std::size_t frame = 0; frame < sound.length; ++frame)
        for (Sound::Channel const& channel : written) {
            const float sample = frame < channel.size() ? std::clamp(channel[frame], -1.0F, 1.0F) : 0;
            append(file, std::int16_t(std::lround(32767 * sample)));
        }
    return file;
}
