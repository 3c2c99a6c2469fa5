#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Platform/Sound/DeviceThread.h"
#include "Platform/Sound/SoundOutput.h"
#include "Platform/Sound/Speech.h"

namespace {

SoundMode modeNamed(ExprObject const* name)
{
    const std::string_view word = name && name->isString() ? name->text() : "";
    return word == "Overlay"      ? SoundMode::Overlay
           : word == "Preemptive" ? SoundMode::Preemptive
           : word == "Interrupt"  ? SoundMode::Interrupt
                                  : SoundMode::Wait;
}

// EmitSound[sound or sounds, "mode"]
ExprRef emitSound(ExprObject const* call, EvaluationData& data)
{
    if (call->length() < 1 || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    ExprObject const& sounds = *call->part(1);
    const SoundMode mode = modeNamed(call->length() > 1 ? call->part(2) : nullptr);
    std::vector<CountedRef<Sound>> all;
    if (!sounds.isList())
        all.push_back(SoundOfExpression(sounds));
    for (int i = 1; sounds.isList() && i <= sounds.length(); ++i)
        all.push_back(SoundOfExpression(*sounds.part(i)));
    SoundOutput::shared().play(all, mode);
    return Symbol::Null;
}

}

CountedRef<Sound> SoundOfExpression(ExprObject const& expression)
{
    constexpr double usualRate = 8192;
    if (!expression.hasHead("SampledSoundList") || expression.length() < 1)
        return nullptr;
    ExprObject const* rate = expression.length() > 1 ? expression.part(2) : nullptr;
    if (rate && rate->isList())
        rate = rate->part(1);
    return SoundOfSamples(*expression.part(1), rate ? rate->realValue() : usualRate);
}

void InitSound()
{
    RegisterEvaluatorFunction("EmitSound", emitSound);
}

bool EndSound()
{
    SoundOutput::shared().stop();
    SpeechEngine::shared().stop();
    return EndDeviceThreads();
}
