#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Platform/Sound/SoundOutput.h"
#include "Platform/Sound/Speech.h"
#include "Platform/Waiting.h"
#include "Support/Fuzz.h"

#include <cmath>

namespace {

using Channels = std::vector<Sound::Channel>;

// Plays when it is told, and keeps what was heard.
class TestDevice final : public SoundDevice
{
public:
    void start(SoundSource& asked) override { source = &asked; }
    void stop() override { source = nullptr; }
    bool isRunning() const override { return source != nullptr; }

    // What the left side hears of so many samples; it ends with the sounds.
    std::vector<float> hear(std::size_t count)
    {
        std::vector<float> pairs(2 * count), left;
        if (!source)
            return left;
        const std::size_t heard = source->read(pairs);
        for (std::size_t i = 0; i < heard; ++i)
            left.push_back(pairs[2 * i]);
        if (heard < count)
            source = nullptr;
        return left;
    }
    void fail() { std::exchange(source, nullptr)->deviceFailed(); }

private:
    SoundSource* source = nullptr;
};

CountedRef<Sound> soundOf(Sound::Channel samples, double rate = SoundDevice::Rate)
{
    return CountedRef<Sound>::make(rate, Channels{std::move(samples)});
}

class Sounds : public testing::Test
{
protected:
    TestDevice* device = new TestDevice;
    SoundOutput output{std::unique_ptr<SoundDevice>(device)};
};

TEST_F(Sounds, FollowEachOtherWithoutAGap)
{
    output.play(soundOf({0.1F, 0.2F}), SoundMode::Wait);
    output.play(soundOf({0.3F}), SoundMode::Wait);
    output.play(soundOf({0.4F, 0.5F}), SoundMode::Wait);
    EXPECT_EQ(device->hear(4), (std::vector<float>{0.1F, 0.2F, 0.3F, 0.4F}));
    EXPECT_TRUE(output.isPlaying());
    EXPECT_EQ(device->hear(4), (std::vector<float>{0.5F}));
    EXPECT_FALSE(output.isPlaying());
}

TEST_F(Sounds, PlayOverOthersOrInTheirPlace)
{
    output.play(soundOf({0.5F, 0.5F, 0.5F}), SoundMode::Wait);
    output.play(soundOf({0.25F, 1, 0.25F}), SoundMode::Overlay);
    EXPECT_EQ(device->hear(2), (std::vector<float>{0.75F, 1})) << "too loud ones are cut off";
    output.play(soundOf({0.1F}), SoundMode::Wait);
    output.play(soundOf({0.2F}), SoundMode::Interrupt);
    EXPECT_EQ(device->hear(4), (std::vector<float>{0.2F}));

    output.play({soundOf({0.1F}), soundOf({0.2F})}, SoundMode::Interrupt);
    EXPECT_EQ(device->hear(4), (std::vector<float>{0.1F, 0.2F})) << "but not in each other's";

    // One that goes leaves the others alone, and a sound heard once can be heard again.
    const CountedRef<Sound> first = soundOf({0.1F, 0.1F}), second = soundOf({0.2F, 0.2F});
    for (int times = 0; times < 2; ++times) {
        output.play(first, SoundMode::Overlay);
        output.play(second, SoundMode::Overlay);
        EXPECT_FLOAT_EQ(device->hear(1).at(0), 0.3F);
        output.remove(*first);
        EXPECT_EQ(device->hear(4), (std::vector<float>{0.2F}));
    }
}

TEST_F(Sounds, KeepTheirPitchAndPlace)
{
    output.play(soundOf({0, 1}, SoundDevice::Rate / 4), SoundMode::Wait);
    EXPECT_EQ(device->hear(9), (std::vector<float>{0, 0.25F, 0.5F, 0.75F, 1, 1, 1, 1}));
    // The second of two channels is at the right.
    output.play(CountedRef<Sound>::make(SoundDevice::Rate, Channels{{0.5F}, {1, 1}}), SoundMode::Wait);
    EXPECT_EQ(device->hear(9), (std::vector<float>{0.5F, 0}));
}

TEST_F(Sounds, AreAlwaysNumbers)
{
    constexpr float huge = 3e38F;
    for (int i = 0; i < 3; ++i)
        output.play(soundOf({huge, -huge, huge}, SoundDevice::Rate / 2), SoundMode::Overlay);
    for (const float sample : device->hear(6))
        EXPECT_LE(std::abs(sample), 1);
}

TEST_F(Sounds, EndHoweverSlowTheyAre)
{
    output.play(soundOf({0.5F}, 1e-300), SoundMode::Wait);
    EXPECT_EQ(device->hear(100'000).size(), std::size_t(SoundDevice::Rate));
}

TEST_F(Sounds, EndWithTheirDevice)
{
    const CountedRef<Sound> sound = soundOf({1, 1});
    output.play(sound, SoundMode::Wait);
    output.play(sound, SoundMode::Wait);
    device->fail();
    EXPECT_FALSE(output.isPlaying());
    runFor(0);
    EXPECT_EQ(sound->getRefCount(), 1);
}

TEST(EmitSound, AsksWhetherItMay)
{
    struct Services final : FrontEndServices
    {
        bool mayRun(EvaluationData&, ExprObject const*) const override { return isTrusted; }
        bool isTrusted = false;
    } services;
    SetFrontEndServices(&services);
    InitSound();
    EvaluationData data;
    const ExprRef call = MakeFunctionExpr("EmitSound", MakeListExpr());
    EXPECT_FALSE(EvaluateInFrontEnd(call.get(), data) == Symbol::Null);
    services.isTrusted = true;
    EXPECT_TRUE(EvaluateInFrontEnd(call.get(), data) == Symbol::Null);
    SetFrontEndServices(nullptr);
}

TEST(SoundSamples, AreReadFromExpressions)
{
    const ExprRef two = MakeListExpr(MakeListExpr({0.0, 1.0}), MakeListExpr({1.0, std::nan("")}));
    const CountedRef<Sound> sound = SoundOfSamples(*two, 8000);
    EXPECT_EQ(sound->channels, (Channels{{0, 1}, {1, 0}}));
    EXPECT_EQ(SoundOfSamples(*MakeListExpr(MakeIntegerExpr(1), MakeRealExpr(0.5)), 1)->channels,
              (Channels{{1, 0.5F}}));
    for (const double rate : {0.0, -1.0, double(INFINITY), double(NAN)}) {
        EXPECT_FALSE(SoundOfSamples(*two, rate));
        const Sound silent(rate, {{1}});
        EXPECT_TRUE(silent.isEmpty());
        EXPECT_TRUE(SoundFromStored(StoredSound(silent))->isEmpty());
    }
    const ExprRef list = MakeFunctionExpr("SampledSoundList", two, MakeListExpr({11025, 8}));
    EXPECT_EQ(SoundOfExpression(*list)->rate, 11025);
    EXPECT_EQ(SoundOfExpression(*MakeFunctionExpr("SampledSoundList", two))->rate, 8192);
}

TEST(SoundData, ComesBackAsItWas)
{
    Sound::Channel wave;
    for (int i = 0; i < 1000; ++i)
        wave.push_back(std::sin(float(i) / 10));
    for (const double rate : {8000.0, 44100.0, 96000.0}) {
        const CountedRef<Sound> back = SoundFromStored(StoredSound(*soundOf(wave, rate)));
        const std::size_t times = rate > 65535 ? 2 : 1;
        ASSERT_EQ(back->length, 1000 / times);
        EXPECT_DOUBLE_EQ(back->rate, rate / double(times));
        for (std::size_t i = 0; i < back->length; ++i)
            ASSERT_NEAR(back->channels[0][i], wave[i * times], 0.06) << i;
        EXPECT_EQ(StoredSound(*back), back->stored);
    }
    const CountedRef<Sound> stereo = CountedRef<Sound>::make(44100.0, Channels{wave, {0.5F, -1}});
    const CountedRef<Sound> back = SoundFromWave(WaveOfSound(*stereo));
    ASSERT_EQ(back->channels.size(), 2U);
    EXPECT_EQ(back->rate, 44100);
    EXPECT_NEAR(back->channels[0][999], wave[999], 1e-4);
    EXPECT_NEAR(back->channels[1][1], -1, 1e-4);
}

TEST(SoundData, IsJoinedAtTheRateOfTheFirst)
{
    const CountedRef<Sound> stereo = CountedRef<Sound>::make(2000.0, Channels{{1, 0}, {0.5F}}),
                            slower = CountedRef<Sound>::make(1000.0, Channels{{0, 1}}),
                            none = CountedRef<Sound>::make(500.0, Channels{});
    const CountedRef<Sound> all[] = {none, stereo, slower};
    const CountedRef<Sound> joined = JoinSounds(all);
    EXPECT_EQ(joined->rate, 2000);
    EXPECT_EQ(joined->channels, (Channels{{1, 0, 0, 0.5F, 1, 1}, {0.5F, 0, 0, 0.5F, 1, 1}}));
    EXPECT_EQ(JoinSounds(std::span(all).first(2)), stereo) << "it stays as it is";
    EXPECT_FALSE(JoinSounds({}));
}

TEST(SoundData, FitsIntoFilesWithAnyNumberOfChannels)
{
    const CountedRef<Sound> back = SoundFromWave(WaveOfSound(Sound(8000, Channels(40'000, {0.5F, 1}))));
    ASSERT_TRUE(back);
    EXPECT_EQ(back->channels.size(), 32'767u);
    EXPECT_EQ(back->length, 2u);
}

// Two channels of 16 bits with an extended header, as other programs have written them.
TEST(SoundData, IsReadInItsOtherForms)
{
    std::string data("\0\2\0\0\0\1\x80\x50\0\0\0\0\0\x0E", 14);
    data += std::string("\0\0\0\0\0\0\0\2\x1F\x40\0\0\0\0\0\0\0\0\0\0\xFF\x3C\0\0\0\1", 26) +
            std::string(22, '\0') + std::string("\0\x10", 2) + std::string(14, '\0') + "\x40" +
            std::string(1, '\0') + "\xC0" + std::string(1, '\0');
    const CountedRef<Sound> sound = SoundFromStored(data);
    EXPECT_EQ(sound->channels, (Channels{{0.5F}, {-0.5F}}));
    EXPECT_EQ(sound->rate, 8000);
}

TEST(SoundData, DoesNoHarmWhenDamaged)
{
    std::mt19937 random(7);
    const std::string stored = StoredSound(*soundOf(Sound::Channel(50, 0.5F))),
                      wave = WaveOfSound(*soundOf(Sound::Channel(50, 0.5F)));
    for (int i = 0; i < 3000; ++i) {
        const std::string damaged = test::damaged(stored, random);
        EXPECT_EQ(StoredSound(*SoundFromStored(damaged)),
                  damaged.empty() ? StoredSound(*SoundFromStored("")) : damaged);
        SoundFromWave(test::damaged(wave, random));
    }
}

struct TestSpeaker final : public Speaker
{
    void say(std::u16string text) override { said.push_back(std::move(text)), isTalking = true; }
    void stop() override { isTalking = false; }
    bool isBusy() const override { return isTalking; }
    void end(bool isReady = true)
    {
        isTalking = false;
        changed(isReady);
    }
    std::vector<std::u16string> said;
    bool isTalking = false;
};

TEST(Speech, SpeaksInOrderAndStopsAtOnce)
{
    auto* const voice = new TestSpeaker;
    SpeechEngine engine{std::unique_ptr<Speaker>(voice)};
    for (char16_t const* const text : {u"one", u"two", u"three"})
        engine.speak(text);
    voice->end();
    EXPECT_EQ(voice->said, (std::vector<std::u16string>{u"one", u"two"}));
    engine.stop();
    EXPECT_FALSE(engine.isSpeaking());
    engine.speak(u"four");
    voice->isTalking = false; // between two texts
    engine.speak(u"five");
    EXPECT_TRUE(engine.isSpeaking());
    EXPECT_EQ(voice->said.back(), u"five");
}

}
