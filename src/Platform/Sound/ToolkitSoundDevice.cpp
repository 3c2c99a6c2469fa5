#include "Platform/Sound/DeviceThread.h"
#include "Platform/Sound/SoundDevice.h"
#include "Platform/Sound/ToolkitSound.h"

#include <QAudioDevice>
#include <QAudioSink>
#include <QIODevice>
#include <QMediaDevices>

#include <algorithm>
#include <atomic>
#include <cstring>

namespace {

// What the sink reads from. The sink drops what the server still holds when there is no more to read, so
// silence follows the last sound.
class SourceReader final : public QIODevice
{
public:
    explicit SourceReader(SoundSource& source) : source_(source) { open(ReadOnly); }

    bool isSequential() const override { return true; }
    qint64 bytesAvailable() const override { return 1 << 20; }

protected:
    qint64 readData(char* data, qint64 size) override
    {
        constexpr std::size_t pairSize = 2 * sizeof(float);
        const std::size_t pairs = std::size_t(size) / pairSize;
        const std::size_t read = source_.read({reinterpret_cast<float*>(data), 2 * pairs});
        if (read > 0)
            silence_ = SilenceBehind;
        const std::size_t silent = std::min(pairs - read, silence_);
        silence_ -= silent;
        std::memset(data + read * pairSize, 0, silent * pairSize);
        return qint64((read + silent) * pairSize);
    }
    qint64 writeData(char const*, qint64) override { return -1; }

private:
    static constexpr auto SilenceBehind = std::size_t(SoundDevice::Rate / 4);

    SoundSource& source_;
    std::size_t silence_ = 0; // that is left, in pairs of samples
};

class ToolkitSoundDevice final : public SoundDevice
{
public:
    ~ToolkitSoundDevice() override
    {
        if (isRunning_)
            FinishOnDeviceThread(DeviceThread::Sound, [this] { end(); });
    }

    void start(SoundSource& source) override
    {
        isRunning_ = true;
        CallOnDeviceThread(DeviceThread::Sound, [this, &source] { play(source); });
    }
    void stop() override
    {
        if (isRunning_)
            RunOnDeviceThread(DeviceThread::Sound, [this] { end(); });
    }
    bool isRunning() const override { return isRunning_; }

private:
    // All below on the device's thread.
    void play(SoundSource& source)
    {
        if (sink_ && sink_->state() == QAudio::ActiveState)
            return;
        end();
        const QAudioDevice output = QMediaDevices::defaultAudioOutput();
        if (output.isNull())
            return source.deviceFailed();
        QAudioFormat format;
        format.setSampleRate(int(Rate));
        format.setChannelCount(2);
        format.setSampleFormat(QAudioFormat::Float);
        reader_ = std::make_unique<SourceReader>(source);
        sink_ = std::make_unique<QAudioSink>(output, format);
        QObject::connect(
            sink_.get(), &QAudioSink::stateChanged, reader_.get(),
            [this, &source](QAudio::State state) { follow(source, state); }, Qt::QueuedConnection);
        isRunning_ = true;
        sink_->start(reader_.get());
    }
    // It is idle when the last sample was heard, unless another sound has begun since.
    void follow(SoundSource& source, QAudio::State state)
    {
        if (!sink_ || state == QAudio::ActiveState || sink_->state() == QAudio::ActiveState)
            return;
        const bool hasFailed = sink_->error() != QAudio::NoError && sink_->error() != QAudio::UnderrunError;
        end();
        if (hasFailed)
            source.deviceFailed();
    }
    void end()
    {
        if (sink_)
            sink_->reset();
        sink_.reset();
        reader_.reset();
        isRunning_ = false;
    }

    std::atomic<bool> isRunning_ = false;
    std::unique_ptr<SourceReader> reader_;
    std::unique_ptr<QAudioSink> sink_;
};

}

std::unique_ptr<SoundDevice> MakeToolkitSoundDevice()
{
    return std::make_unique<ToolkitSoundDevice>();
}
