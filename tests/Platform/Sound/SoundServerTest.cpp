// A real sound server and a real voice, which run for the length of a test and play into nothing.
#include "Platform/Sound/SoundOutput.h"
#include "Platform/Sound/Speech.h"
#include "Platform/Sound/ToolkitSound.h"
#include "Platform/Waiting.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <future>
#include <gtest/gtest.h>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <thread>

namespace {

class SoundServer : public testing::Test
{
protected:
    SoundServer()
    {
        qputenv("XDG_RUNTIME_DIR", folder.path().toUtf8());
        qputenv("PULSE_RUNTIME_PATH", folder.path().toUtf8());
        server.start(QStringLiteral("pulseaudio"),
                     {QStringLiteral("-n"), QStringLiteral("--exit-idle-time=-1"), QStringLiteral("-L"),
                      QStringLiteral("module-null-sink"), QStringLiteral("-L"),
                      QStringLiteral("module-native-protocol-unix")});
    }
    ~SoundServer() override
    {
        server.terminate();
        server.waitForFinished();
    }
    bool isReady() { return server.waitForStarted() && appears("native"); }
    // Within ten seconds; no event tells of it.
    bool appears(char const* name) const
    {
        const QString path = folder.filePath(QString::fromLatin1(name));
        for (int i = 0; i < 500 && !QFile::exists(path); ++i)
            runFor(20);
        return QFile::exists(path);
    }

    const QTemporaryDir folder;
    QProcess server;
};

// Of a sound that grows louder to its end.
float loudestHeard(SoundOutput& output)
{
    QProcess recorder;
    recorder.start(QStringLiteral("parec"),
                   {QStringLiteral("--format=float32le"), QStringLiteral("--rate=48000"),
                    QStringLiteral("--latency-msec=20"), QStringLiteral("--device=null.monitor")});
    recorder.waitForReadyRead();
    Sound::Channel rising(4800);
    for (std::size_t i = 0; i < rising.size(); ++i)
        rising[i] = 0.1F + 0.8F * float(i) / float(rising.size());
    output.play(CountedRef<Sound>::make(48000.0, std::vector<Sound::Channel>{rising}), SoundMode::Wait);
    EXPECT_TRUE(runUntil([&] { return !output.isPlaying(); }));
    runFor(300);
    recorder.kill();
    recorder.waitForFinished();
    const QByteArray heard = recorder.readAllStandardOutput();
    std::vector<float> samples(std::size_t(heard.size()) / sizeof(float) + 1);
    std::memcpy(samples.data(), heard.constData(), (samples.size() - 1) * sizeof(float));
    return std::ranges::max(samples);
}

TEST_F(SoundServer, PlaysWhileTheProgramIsBusyAndEndsWithItsServer)
{
    if (!isReady())
        GTEST_SKIP() << "no sound server here";
    SoundOutput output(MakeToolkitSoundDevice());
    EXPECT_GT(loudestHeard(output), 0.88F)
        << "the server holds the last tenth of a second when it has read all";
    const auto tone =
        CountedRef<Sound>::make(8000.0, std::vector<Sound::Channel>{Sound::Channel(4000, 0.5F)});
    const auto start = std::chrono::steady_clock::now();
    output.play(tone, SoundMode::Wait);
    output.play(tone, SoundMode::Wait);
    while (output.isPlaying() && std::chrono::steady_clock::now() - start < test::Patience) {
    }
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    EXPECT_GT(taken.count(), 0.9);
    EXPECT_LT(taken, test::Patience);

    const auto longTone =
        CountedRef<Sound>::make(8000.0, std::vector<Sound::Channel>{Sound::Channel(800000, 0.5F)});
    output.play(longTone, SoundMode::Wait);
    output.play(longTone, SoundMode::Wait);
    runFor(300);
    EXPECT_TRUE(output.isPlaying());
    server.kill();
    server.waitForFinished();
    EXPECT_TRUE(runUntil([&] { return !output.isPlaying(); }));
}

// One voice alone: to list all that there are takes seconds.
class Voice : public SoundServer
{
protected:
    Voice()
    {
        const QString socket = folder.filePath(QStringLiteral("voice"));
        qputenv("SPEECHD_ADDRESS", "unix_socket:" + socket.toUtf8());
        QDir(folder.path()).mkdir(QStringLiteral("modules"));
        write("speechd.conf", "AudioOutputMethod \"pulse\"\nDefaultModule espeak\n"
                              "AddModule \"espeak\" \"sd_generic\" \"espeak.conf\"\n");
        write("modules/espeak.conf",
              "GenericExecuteSynth \"printf %s \\'$DATA\\' | espeak-ng -v en --stdin --stdout | paplay\"\n"
              "AddVoice \"en\" \"MALE1\" \"en\"\nDefaultVoice \"en\"\n");
        if (!isReady())
            return;
        service.start(QStringLiteral("speech-dispatcher"),
                      {QStringLiteral("-s"), QStringLiteral("-t"), QStringLiteral("0"), QStringLiteral("-S"),
                       socket, QStringLiteral("-P"), folder.filePath(QStringLiteral("voice.pid")),
                       QStringLiteral("-L"), folder.path(), QStringLiteral("-C"), folder.path()});
        isThere = service.waitForStarted() && appears("voice");
    }
    ~Voice() override
    {
        service.terminate();
        service.waitForFinished();
    }
    void write(char const* name, std::string_view text) const
    {
        std::ofstream(folder.filePath(QString::fromLatin1(name)).toStdString()) << text;
    }
    double secondsUntilSilent()
    {
        const auto start = std::chrono::steady_clock::now();
        EXPECT_TRUE(runUntil([this] { return !engine.isSpeaking(); }));
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }

    QProcess service;
    bool isThere = false;
    SpeechEngine engine{MakeToolkitSpeaker()};
};

TEST_F(Voice, SpeaksEveryTextToItsEnd)
{
    if (!isThere)
        GTEST_SKIP() << "no voice here";
    constexpr double shortest = 1; // of the five words
    engine.speak(u"one two three four five");
    engine.speak(u" ");
    engine.speak(u"one two three four five");
    EXPECT_GT(secondsUntilSilent(), 2 * shortest);

    engine.speak(u"one two three four five six seven eight nine ten");
    runFor(500);
    engine.stop();
    EXPECT_FALSE(engine.isSpeaking());
    engine.speak(u"one two three four five");
    EXPECT_GT(secondsUntilSilent(), shortest) << "the end of what was stopped is not that of the next";

    // As at the end of the program, which must not wait for a stream that the voice reads.
    EXPECT_TRUE(EndSound());
    const auto isFlushed = std::make_shared<std::promise<void>>();
    std::thread([isFlushed] {
        std::fflush(nullptr);
        isFlushed->set_value();
    }).detach();
    EXPECT_EQ(isFlushed->get_future().wait_for(test::Patience), std::future_status::ready);
}

}
