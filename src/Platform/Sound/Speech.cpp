#include "Platform/Sound/Speech.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Sound/ToolkitSound.h"

SpeechEngine::SpeechEngine(std::unique_ptr<Speaker> voice) : speaker(std::move(voice))
{
    speaker->changed = [this](bool isReady) { follow(isReady); };
}

SpeechEngine& SpeechEngine::shared()
{
    static Everlasting<SpeechEngine> only(MakeToolkitSpeaker());
    return *only;
}

void SpeechEngine::speak(std::u16string text)
{
    if (hasFailed || text.empty())
        return;
    waiting.push_back(std::move(text));
    speakNext();
}

void SpeechEngine::stop()
{
    waiting.clear();
    speaker->stop();
}

void SpeechEngine::speakNext()
{
    if (speaker->isBusy() || waiting.empty())
        return;
    std::u16string text = std::move(waiting.front());
    waiting.pop_front();
    speaker->say(std::move(text));
}

// Without a voice it is said once, and no text waits any more.
void SpeechEngine::follow(bool isReady)
{
    if (isReady)
        return speakNext();
    waiting.clear();
    if (!std::exchange(hasFailed, true))
        ReportError(TextResource::noSpeech);
}
