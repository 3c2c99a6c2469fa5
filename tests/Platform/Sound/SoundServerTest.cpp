// The one test with a real sound server, which runs for its length and plays into nothing.
#include "Platform/Sound/SoundOutput.h"
#include "Platform/Sound/ToolkitSound.h"
#include "Platform/Waiting.h"

#include <chrono>
#include <gtest/gtest.h>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

namespace {

class SoundServer : public testing::Test
{
protected:
    SoundServer()
    {
        test::desktop();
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
    bool isReady()
    {
        return server.waitForStarted() &&
               runUntil([this] { return QFile::exists(folder.filePath(QStringLiteral("native"))); }, 10000);
    }

    const QTemporaryDir folder;
    QProcess server;
};

TEST_F(SoundServer, PlaysToTheEndWhileTheProgramIsBusy)
{
    if (!isReady())
        GTEST_SKIP() << "no sound server here";
    SoundOutput output(MakeToolkitSoundDevice());
    const auto tone = FERef<Sound>::make(8000.0, std::vector<Sound::Channel>{Sound::Channel(4000, 0.5F)});
    const auto start = std::chrono::steady_clock::now();
    output.play(tone, SoundMode::Wait);
    output.play(tone, SoundMode::Wait);
    while (output.isPlaying() && std::chrono::steady_clock::now() - start < std::chrono::seconds(20)) {
    }
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    EXPECT_GT(taken.count(), 0.9);
    EXPECT_LT(taken.count(), 20);
}

}
