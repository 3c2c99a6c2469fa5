#include "Platform/Sound/SoundOutput.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/Sound/ToolkitSound.h"

#include <algorithm>

namespace {

struct Loudness
{
    float left, right;
};

// The channels of a sound stand side by side, from left to right; one alone is heard on both sides.
Loudness loudnessOf(std::size_t channel, std::size_t count)
{
    const float place = count > 1 ? float(channel) / float(count - 1) : 0.5F;
    return {std::min(1.0F, 2 * (1 - place)), std::min(1.0F, 2 * place)};
}

// Adds the channel from a position on, with values in between where the rates differ.
void addChannel(Sound::Channel const& channel, double position, double step, Loudness loudness,
                std::span<float> samples)
{
    const std::size_t count = channel.size();
    for (std::size_t i = 0; i + 1 < samples.size(); i += 2, position += step) {
        const auto index = std::size_t(position);
        if (index >= count)
            return;
        const float here = channel[index], next = index + 1 < count ? channel[index + 1] : here;
        const float value = here + (next - here) * float(position - double(index));
        samples[i] += value * loudness.left;
        samples[i + 1] += value * loudness.right;
    }
}

}

SoundOutput::SoundOutput(std::unique_ptr<SoundDevice> device) : device(std::move(device))
{}

SoundOutput::~SoundOutput()
{
    device->stop();
}

SoundOutput& SoundOutput::shared()
{
    static Everlasting<SoundOutput> only(MakeToolkitSoundDevice());
    return *only;
}

void SoundOutput::play(CountedRef<Sound> sound, SoundMode mode)
{
    if (!sound || sound->isEmpty())
        return;
    if (mode == SoundMode::Preemptive || mode == SoundMode::Interrupt)
        stop();
    releaseEnded();
    {
        const std::lock_guard lock(mutex);
        const bool waits = mode == SoundMode::Wait && !voices.empty();
        voices.push_back({std::move(sound), 0, waits ? State::Waiting : State::Playing});
    }
    device->start(*this);
}

void SoundOutput::play(std::vector<CountedRef<Sound>> const& sounds, SoundMode mode)
{
    for (CountedRef<Sound> const& sound : sounds) {
        play(sound, mode);
        if (mode != SoundMode::Overlay)
            mode = SoundMode::Wait;
    }
}

void SoundOutput::remove(Sound const& sound)
{
    const std::lock_guard lock(mutex);
    std::erase_if(voices, [&](Voice const& voice) { return voice.sound == &sound; });
}

void SoundOutput::stop()
{
    device->stop();
    const std::lock_guard lock(mutex);
    voices.clear();
}

bool SoundOutput::isPlaying() const
{
    if (device->isRunning())
        return true;
    const std::lock_guard lock(mutex);
    return std::ranges::any_of(voices, [](Voice const& voice) { return voice.state != State::Ended; });
}

// Sounds that wait begin with the very sample with which those before them have ended.
std::size_t SoundOutput::read(std::span<float> samples)
{
    const std::lock_guard lock(mutex);
    std::ranges::fill(samples, 0.0F);
    const std::size_t pairs = samples.size() / 2;
    std::size_t done = 0;
    while (done < pairs) {
        std::size_t reached = 0;
        for (Voice& voice : voices)
            if (voice.state == State::Playing)
                reached = std::max(reached, mix(voice, samples.subspan(2 * done, 2 * (pairs - done))));
        done += reached;
        if (done < pairs && !startNext())
            break;
    }
    for (float& sample : samples.first(2 * done))
        sample = std::clamp(sample, -1.0F, 1.0F);
    if (std::ranges::any_of(voices, [](Voice const& voice) { return voice.state == State::Ended; }))
        askForRelease();
    return done;
}

bool SoundOutput::startNext()
{
    const auto next = std::ranges::find(voices, State::Waiting, &Voice::state);
    if (next == voices.end())
        return false;
    next->state = State::Playing;
    return true;
}

std::size_t SoundOutput::mix(Voice& voice, std::span<float> samples)
{
    Sound const& sound = *voice.sound;
    constexpr double slowest = 1; // else a damaged one would hold up those that wait for ever
    const double step = std::max(sound.rate, slowest) / SoundDevice::Rate,
                 left = (double(sound.length) - voice.position) / step;
    const std::size_t pairs = samples.size() / 2;
    const std::size_t reached = left >= double(pairs) ? pairs : std::size_t(std::ceil(std::max(left, 0.0)));
    for (std::size_t i = 0; i < sound.channels.size(); ++i)
        addChannel(sound.channels[i], voice.position, step, loudnessOf(i, sound.channels.size()),
                   samples.first(2 * reached));
    voice.position += double(reached) * step;
    if (voice.position >= double(sound.length))
        voice.state = State::Ended;
    return reached;
}

void SoundOutput::deviceFailed()
{
    const std::lock_guard lock(mutex);
    for (Voice& voice : voices)
        voice.state = State::Ended;
    askForRelease();
}

void SoundOutput::askForRelease()
{
    if (MainLoop* const loop = GetMainLoop(); loop && !isReleaseAsked.exchange(true))
        loop->call([self = std::weak_ptr(self)] {
            if (const auto output = self.lock())
                (*output)->releaseEnded();
        });
}

void SoundOutput::releaseEnded()
{
    isReleaseAsked = false;
    const std::lock_guard lock(mutex);
    std::erase_if(voices, [](Voice const& voice) { return voice.state == State::Ended; });
}
