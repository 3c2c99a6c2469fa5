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

// At another rate, with values in between.
void appendAtRate(Sound::Channel& target, Sound::Channel const& added, double step)
{
    constexpr double mostSamples = 1 << 27;
    const auto count = std::size_t(std::min(double(added.size()) / step, mostSamples));
    target.reserve(target.size() + count);
    for (std::size_t i = 0; i < count; ++i) {
        const double position = double(i) * step;
        const auto index = std::min(std::size_t(position), added.size() - 1);
        const float here = added[index], next = added[std::min(index + 1, added.size() - 1)];
        target.push_back(here + (next - here) * float(position - double(index)));
    }
}

}

Sound::Sound(double rate, std::vector<Channel> channels, std::string stored)
    : rate(isRate(rate) ? rate : 1),
      channels(isRate(rate) ? withoutGaps(std::move(channels)) : std::vector<Channel>()),
      length(longest(this->channels)), stored(std::move(stored))
{}

CountedRef<Sound> SoundOfSamples(ExprObject const& samples, double rate)
{
    if (!isRate(rate))
        return nullptr;
    std::vector<Sound::Channel> channels;
    if (samples.arrayShape(2, ElementTest::Any))
        for (int i = 1; i <= samples.length(); ++i)
            channels.push_back(channelOf(*samples.part(i)));
    else
        channels.push_back(channelOf(samples));
    return CountedRef<Sound>::make(rate, std::move(channels));
}

CountedRef<Sound> JoinSounds(std::span<CountedRef<Sound> const> sounds)
{
    const auto first =
        std::ranges::find_if(sounds, [](CountedRef<Sound> const& each) { return !each->isEmpty(); });
    if (first == sounds.end())
        return sounds.empty() ? CountedRef<Sound>() : sounds.front();
    std::vector<Sound::Channel> channels = (*first)->channels;
    std::size_t length = (*first)->length;
    bool isJoined = false;
    for (CountedRef<Sound> const& sound : std::span(std::next(first), sounds.end())) {
        if (sound->isEmpty())
            continue;
        for (std::size_t i = 0; i < channels.size(); ++i) {
            channels[i].resize(length);
            appendAtRate(channels[i], sound->channels[std::min(i, sound->channels.size() - 1)],
                         sound->rate / (*first)->rate);
        }
        length = longest(channels);
        isJoined = true;
    }
    return isJoined ? CountedRef<Sound>::make((*first)->rate, std::move(channels)) : *first;
}
