#include "Foundation/System/MainLoop.h"
#include "Platform/Sound/DeviceThread.h"
#include "Platform/Sound/Speech.h"
#include "Platform/Sound/ToolkitSound.h"

#include <QTextToSpeech>

#include <atomic>

namespace {

// To open the voice takes seconds, so it is busy from the first text on.
class ToolkitSpeaker final : public Speaker
{
public:
    ~ToolkitSpeaker() override
    {
        if (isOpen_)
            RunOnDeviceThread([this] { voice_.reset(); });
    }

    void say(std::u16string text) override
    {
        isOpen_ = isBusy_ = true;
        CallOnDeviceThread([this, text = QString::fromUtf16(text.data(), qsizetype(text.size())),
                            number = ++lastText_] { speak(text, number); });
    }
    void stop() override
    {
        if (!isBusy_)
            return;
        isBusy_ = false;
        ++lastText_;
        CallOnDeviceThread([this] {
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
        }
        spoken_ = number;
        if (voice_->state() == QTextToSpeech::Error)
            return tell(false);
        voice_->say(text);
    }
    void follow(QTextToSpeech::State state)
    {
        if (state == QTextToSpeech::Ready || state == QTextToSpeech::Error)
            tell(state == QTextToSpeech::Ready);
    }
    // What was stopped meanwhile has nothing to tell.
    void tell(bool isReady)
    {
        GetMainLoop()->call([this, isReady, number = spoken_] {
            if (number != lastText_)
                return;
            isBusy_ = false;
            changed(isReady);
        });
    }

    std::atomic<bool> isBusy_ = false;
    std::atomic<int> lastText_ = 0;
    bool isOpen_ = false; // for the main thread
    int spoken_ = 0;      // for the device's
    std::unique_ptr<QTextToSpeech> voice_;
};

}

std::unique_ptr<Speaker> MakeToolkitSpeaker()
{
    return std::make_unique<ToolkitSpeaker>();
}
