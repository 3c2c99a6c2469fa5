#include "Foundation/System/MainLoop.h"
#include "Platform/Sound/DeviceThread.h"
#include "Platform/Sound/Speech.h"
#include "Platform/Sound/ToolkitSound.h"

#include <libspeechd.h>
#include <QLocale>
#include <QThread>
#include <QTimer>

#include <atomic>
#include <chrono>

namespace {

struct CloseVoice
{
    void operator()(SPDConnection* voice) const { spd_close(voice); }
};

// The desktop's speech service, which begins with the first text.
class ToolkitSpeaker final : public Speaker
{
public:
    ~ToolkitSpeaker() override
    {
        if (isOpen_)
            FinishOnDeviceThread(DeviceThread::Speech, [this] { close(); });
    }

    void say(std::u16string text) override
    {
        isOpen_ = isBusy_ = true;
        CallOnDeviceThread(DeviceThread::Speech,
                           [this, text = QString::fromUtf16(text.data(), qsizetype(text.size())),
                            number = ++lastText_] { speak(text, number); });
    }
    void stop() override
    {
        if (!isBusy_)
            return;
        isBusy_ = false;
        ++lastText_;
        CallOnDeviceThread(DeviceThread::Speech, [this] {
            if (voice_)
                spd_cancel(voice_.get());
        });
    }
    bool isBusy() const override { return isBusy_; }

private:
    // On the device's thread.
    void speak(QString const& text, int number)
    {
        if (number != lastText_)
            return;
        spoken_ = number;
        // The service may have ended since the last text, and begins anew.
        for (int attempt = 0; attempt < 2; ++attempt) {
            message_ = open() ? spd_say(voice_.get(), SPD_TEXT, text.toUtf8().constData()) : -1;
            if (message_ >= 0) {
                patience_->start(longestTime(text));
                return;
            }
            close();
        }
        tell(false);
    }
    bool open()
    {
        if (voice_)
            return true;
        voice_.reset(
            spd_open2("quorvelline", "notebook", nullptr, SPD_MODE_THREADED, nullptr, true, nullptr));
        if (!voice_)
            return false;
        patience_ = std::make_unique<QTimer>();
        patience_->setSingleShot(true);
        QObject::connect(patience_.get(), &QTimer::timeout, patience_.get(), [this] { tell(true); });
        // The library's thread reads until then, and holds its stream.
        QObject::connect(QThread::currentThread(), &QThread::finished, patience_.get(), [this] { close(); });
        speaking = this;
        voice_->callback_end = messageEnded;
        spd_set_notification_on(voice_.get(), SPD_END);
        spd_set_language(voice_.get(), QLocale::system().bcp47Name().toUtf8().constData());
        return true;
    }
    void close()
    {
        patience_.reset();
        voice_.reset();
        if (speaking == this)
            speaking = nullptr;
    }
    // A voice whose service has gone reports nothing more.
    static std::chrono::seconds longestTime(QString const& text)
    {
        constexpr int start = 10, each = 1;
        return std::chrono::seconds(start + each * text.size());
    }
    // The library's thread tells it, perhaps before `speak` knows the number.
    static void messageEnded(std::size_t message, std::size_t, SPDNotificationType)
    {
        CallOnDeviceThread(DeviceThread::Speech, [message] {
            if (speaking && speaking->message_ == int(message))
                speaking->tell(true);
        });
    }
    // What was stopped meanwhile has nothing to tell.
    void tell(bool isReady)
    {
        if (patience_)
            patience_->stop();
        if (MainLoop* const loop = GetMainLoop())
            loop->call([this, isReady, number = spoken_] {
                if (number != lastText_)
                    return;
                isBusy_ = false;
                changed(isReady);
            });
    }

    std::atomic<bool> isBusy_ = false;
    std::atomic<int> lastText_ = 0;
    bool isOpen_ = false; // for the main thread
    // The rest for the device's.
    int spoken_ = 0, message_ = -1;
    std::unique_ptr<SPDConnection, CloseVoice> voice_;
    std::unique_ptr<QTimer> patience_;
    static inline ToolkitSpeaker* speaking = nullptr; // whose texts the service reports
};

}

std::unique_ptr<Speaker> MakeToolkitSpeaker()
{
    return std::make_unique<ToolkitSpeaker>();
}
