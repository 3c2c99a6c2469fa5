// bench on canvas
// Sounds that play at once, and what sound and speech add to the start of the program.
#include "Bench.h"

#include "Platform/Sound/SoundOutput.h"

#include <cmath>
#include <cstdlib>
#include <sys/resource.h>

namespace {

class SilentDevice final : public SoundDevice
{
public:
    void start(SoundSource& asked) override { source = &asked; }
    void stop() override { source = nullptr; }
    bool isRunning() const override { return source != nullptr; }
    SoundSource* source = nullptr;
};

CountedRef<Sound> tone(double rate)
{
    Sound::Channel samples(std::size_t(2 * rate));
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.05F * std::sin(float(i) / 20);
    return CountedRef<Sound>::make(rate, std::vector<Sound::Channel>{std::move(samples)});
}

// Of the processor, to start a program that does nothing but load these libraries.
double milliseconds(std::string const& libraries)
{
    const auto spent = [] {
        rusage usage;
        getrusage(RUSAGE_CHILDREN, &usage);
        return 1e3 * double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
               1e-3 * double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec);
    };
    const std::string command = "LD_PRELOAD='" + libraries + "' /bin/true";
    const double before = spent();
    if (std::system(command.c_str()) != 0)
        std::abort();
    return spent() - before;
}

}

int main()
{
    constexpr int count = 16;
    auto* const device = new SilentDevice;
    SoundOutput output{std::unique_ptr<SoundDevice>(device)};
    std::vector<CountedRef<Sound>> sounds;
    for (int i = 0; i < count; ++i)
        sounds.push_back(tone(8000 + 2500 * i));
    std::vector<float> second(std::size_t(2 * SoundDevice::Rate));
    double best = 1e300;
    for (int i = 0; i < 20; ++i) {
        output.stop();
        output.play(sounds, SoundMode::Overlay);
        best = std::min(best, bench::bestOf(1, [&] { device->source->read(second); }));
    }
    bench::limit("a second of 16 sounds of different rates", 1000 * best, 5, "ms");

    const std::string others =
        "libQt6Widgets.so.6 libQt6PrintSupport.so.6 libQt6Network.so.6 libQt6DBus.so.6";
    double without = 1e300, with = 1e300;
    for (int i = 0; i < 60; ++i) {
        without = std::min(without, milliseconds(others));
        with = std::min(with, milliseconds(others + " libQt6Multimedia.so.6 libQt6TextToSpeech.so.6"));
    }
    bench::limit("a start with sound and speech, beyond one without", with - without, 10, "ms");
}
