// Texts that are read aloud, one after the other.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>

// A voice: the machine's, or a test's.
class Speaker
{
public:
    virtual ~Speaker() = default;

    virtual void say(std::u16string text) = 0;
    virtual void stop() = 0;
    virtual bool isBusy() const = 0;
    // Called on the main thread: with true when the voice has ended a text, with false when there is none.
    std::function<void(bool isReady)> changed;
};

class SpeechEngine
{
public:
    explicit SpeechEngine(std::unique_ptr<Speaker> speaker);
    static SpeechEngine& shared();

    void speak(std::u16string text);
    // Also forgets the texts that wait.
    void stop();
    // Also between two texts.
    bool isSpeaking() const { return speaker->isBusy() || !waiting.empty(); }

private:
    void speakNext();
    void follow(bool isReady);

    std::unique_ptr<Speaker> const speaker;
    std::deque<std::u16string> waiting;
    bool hasFailed = false;
};
