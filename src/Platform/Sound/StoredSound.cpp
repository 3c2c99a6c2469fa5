// Sound resources: modifiers, commands, and for a command that plays samples their header and the samples.
// Numbers begin with their highest byte.
#include "Platform/Sound/Sound.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

constexpr std::uint16_t PlaySamples = 0x8050, BufferSamples = 0x8051;
constexpr std::uint8_t StandardHeader = 0, ExtendedHeader = 0xFF;
constexpr double RateUnit = 65536; // rates are fixed-point numbers, below 65,536
constexpr std::size_t StandardSize = 22, ExtendedSize = 64;

class Bytes
{
public:
    explicit Bytes(std::string_view all) : all(all) {}

    // 0 for what lies outside.
    std::uint32_t number(std::size_t at, int size) const
    {
        if (at > all.size() || all.size() - at < std::size_t(size))
            return 0;
        std::uint32_t value = 0;
        for (int i = 0; i < size; ++i)
            value = value << 8 | std::uint8_t(all[at + std::size_t(i)]);
        return value;
    }
    std::string_view part(std::size_t at, std::uint64_t size) const
    {
        return at <= all.size() && size <= all.size() - at ? all.substr(at, std::size_t(size))
                                                           : std::string_view();
    }

private:
    std::string_view all;
};

void append(std::string& bytes, std::uint32_t value, int size)
{
    while (--size >= 0)
        bytes.push_back(char(value >> (8 * size)));
}

std::size_t commandsOffset(Bytes const& resource)
{
    constexpr std::size_t modifierSize = 6;
    switch (resource.number(0, 2)) {
    case 1:
        return 6 + modifierSize * resource.number(2, 2);
    case 2:
        return 6;
    default:
        return 0;
    }
}

// Where the header of the samples stands; 0 when nothing plays any.
std::size_t headerOffset(Bytes const& resource)
{
    constexpr std::size_t commandSize = 8;
    const std::size_t commands = commandsOffset(resource);
    if (commands == 0)
        return 0;
    const std::uint32_t count = resource.number(commands - 2, 2);
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t command = commands + i * commandSize;
        const std::uint32_t kind = resource.number(command, 2);
        if (kind == PlaySamples || kind == BufferSamples)
            return resource.number(command + 4, 4);
    }
    return 0;
}

std::vector<Sound::Channel> separate(std::string_view samples, std::size_t count, int bits)
{
    const std::size_t size = std::size_t(bits) / 8, frames = samples.size() / size / count;
    const Bytes bytes(samples);
    std::vector<Sound::Channel> channels(count, Sound::Channel(frames));
    for (std::size_t frame = 0; frame < frames; ++frame)
        for (std::size_t channel = 0; channel < count; ++channel) {
            const std::uint32_t value = bytes.number((frame * count + channel) * size, int(size));
            channels[channel][frame] =
                bits == 8 ? float(int(value) - 128) / 128 : float(std::int16_t(value)) / 32768;
        }
    return channels;
}

std::vector<Sound::Channel> samplesOf(Bytes const& resource, std::size_t header)
{
    const std::uint32_t encoding = resource.number(header + 20, 1);
    if (encoding == StandardHeader) {
        const std::string_view samples = resource.part(header + StandardSize, resource.number(header + 4, 4));
        return samples.empty() ? std::vector<Sound::Channel>() : separate(samples, 1, 8);
    }
    const std::uint32_t channels = resource.number(header + 4, 4), frames = resource.number(header + 22, 4);
    const std::uint32_t bits = resource.number(header + 48, 2);
    constexpr std::uint32_t mostChannels = 64;
    if (encoding != ExtendedHeader || channels == 0 || channels > mostChannels || (bits != 8 && bits != 16))
        return {};
    const std::string_view samples =
        resource.part(header + ExtendedSize, std::uint64_t(frames) * channels * (bits / 8));
    return samples.empty() ? std::vector<Sound::Channel>() : separate(samples, channels, int(bits));
}

std::uint8_t inEightBits(float sample)
{
    return std::uint8_t(std::lround(128 + 127 * std::clamp(sample, -1.0F, 1.0F)));
}

Sound::Channel halved(Sound::Channel const& channel)
{
    Sound::Channel half(channel.size() / 2);
    for (std::size_t i = 0; i < half.size(); ++i)
        half[i] = (channel[2 * i] + channel[2 * i + 1]) / 2;
    return half;
}

}

CountedRef<Sound> SoundFromStored(std::string stored)
{
    const Bytes resource(stored);
    const std::size_t header = headerOffset(resource);
    const double rate = resource.number(header + 8, 4) / RateUnit;
    std::vector<Sound::Channel> channels;
    if (header != 0)
        channels = samplesOf(resource, header);
    return CountedRef<Sound>::make(rate, std::move(channels), std::move(stored));
}

std::string StoredSound(Sound const& sound)
{
    if (!sound.stored.empty())
        return sound.stored;
    std::string resource;
    constexpr std::uint32_t sampledSynthesizer = 5, initialization = 0xA0;
    append(resource, 1, 2);
    append(resource, 1, 2);
    append(resource, sampledSynthesizer, 2);
    append(resource, initialization, 4);
    if (sound.channels.empty()) {
        append(resource, 0, 2);
        return resource;
    }
    Sound::Channel samples = sound.channels.front();
    double rate = sound.rate;
    for (; rate >= RateUnit; rate /= 2)
        samples = halved(samples);

    append(resource, 1, 2);
    append(resource, BufferSamples, 2);
    append(resource, 0, 2);
    append(resource, std::uint32_t(resource.size()) + 4, 4);

    append(resource, 0, 4);
    append(resource, std::uint32_t(samples.size()), 4);
    append(resource, std::uint32_t(rate * RateUnit), 4);
    append(resource, 0, 4);
    append(resource, 0, 4);
    append(resource, StandardHeader, 1);
    constexpr std::uint32_t middleC = 60;
    append(resource, middleC, 1);
    for (const float sample : samples)
        resource.push_back(char(inEightBits(sample)));
    append(resource, 0, 2); // older readers begin two bytes later
    return resource;
}
