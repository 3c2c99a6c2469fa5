#include "Foundation/System/MainLoop.h"
#include "Platform/Sound/DeviceThread.h"
#include "Platform/Sound/Speech.h"
#include "Platform/Sound/ToolkitSound.h"

#include <QTextToSpeech>
#include <QTimer>

#include <atomic>
#include <chrono>

namespace {

// To open the voice takes seconds, so it is busy from the first text on.
class ToolkitSpeaker final : public Speaker
{
public:
    ~ToolkitSpeaker() override
    {
        if (isOpen_)
            RunOnDeviceThread(DeviceThread::Speech, [this] { voice_.reset(); });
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
                voice_->stop();
        });
    }
    bool isBusy() const override { return isBusy_; }

private:
    // On the device's thread.
    void speak(QString const& text, int number)
    {
        if (number != lastText_)
            return;
        if (!voice_) {
            voice_ = std::make_unique<QTextToSpeech>();
            QObject::connect(voice_.get(), &QTextToSpeech::stateChanged, voice_.get(),
                             [this](QTextToSpeech::State state) { follow(state); });
            patience_ = new QTimer(voice_.get());
            patience_->setSingleShot(true);
            QObject::connect(patience_, &QTimer::timeout, voice_.get(), [this] { tell(true); });
        }
        spoken_ = number;
        hasBegun_ = false;
        // It also calls it an error that no voice speaks the user's own language.
        if (voice_->state() == QTextToSpeech::Error && voice_->availableLocales().isEmpty())
            return tell(false);
        patience_->start(longestTime(text));
        voice_->say(text);
    }
    // A voice whose service has gone reports nothing more.
    static std::chrono::seconds longestTime(QString const& text)
    {
        constexpr int start = 10, each = 1;
        return std::chrono::seconds(start + each * text.size());
    }
    // The end of a text that was stopped is reported when the next one is on its way.
    void follow(QTextToSpeech::State state)
    {
        if (state == QTextToSpeech::Speaking)
            hasBegun_ = true;
        else if (state == QTextToSpeech::Error || (state == QTextToSpeech::Ready && hasBegun_))
            tell(state == QTextToSpeech::Ready);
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
    int spoken_ = 0;
    bool hasBegun_ = false;
    std::unique_ptr<QTextToSpeech> voice_;
    QTimer* patience_ = nullptr; // the voice's
};

}

std::unique_ptr<Speaker> MakeToolkitSpeaker()
{
    return std::make_unique<ToolkitSpeaker>();
}
