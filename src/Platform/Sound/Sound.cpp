#include "Platform/Sound/Sound.h"

#include "Expressions/ExprObject.h"

#include <algorithm>
#include <cmath>

namespace {

bool isRate(double rate)
{
    return rate > 0 && std::isfinite(rate);
}

// Sums and differences of any two stay numbers.
std::vector<Sound::Channel> withoutGaps(std::vector<Sound::Channel> channels)
{
    constexpr float loudest = 1e6F;
    for (Sound::Channel& channel : channels)
        for (float& sample : channel)
            sample = std::isfinite(sample) ? std::clamp(sample, -loudest, loudest) : 0;
    return channels;
}

std::size_t longest(std::vector<Sound::Channel> const& channels)
{
    std::size_t length = 0;
    for (Sound::Channel const& channel : channels)
        length = std::max(length, channel.size());
    return length;
}

Sound::Channel channelOf(ExprObject const& samples)
{
    if (const std::span<double const> packed = samples.packedReals(); !packed.empty())
        return {packed.begin(), packed.end()};
    Sound::Channel channel;
    channel.reserve(std::size_t(samples.length()));
    for (int i = 1; i <= samples.length(); ++i)
        channel.push_back(float(samples.partReal(i)));
    return channel;
}

}

Sound::Sound(double rate, std::vector<Channel> channels, std::string stored)
    : rate(isRate(rate) ? rate : 1),
      channels(isRate(rate) ? withoutGaps(std::move(channels)) : std::vector<Channel>()),
      length(longest(this->channels)), stored(std::move(stored))
{}

FERef<Sound> SoundOfSamples(ExprObject const& samples, double rate)
{
    if (!isRate(rate))
        return nullptr;
    std::vector<Sound::Channel> channels;
    if (samples.arrayShape(2, ElementTest::Any))
        for (int i = 1; i <= samples.length(); ++i)
            channels.push_back(channelOf(*samples.part(i)));
    else
        channels.push_back(channelOf(samples));
    return FERef<Sound>::make(rate, std::move(channels));
}
