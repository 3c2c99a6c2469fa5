#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Platform/Sound/DeviceThread.h"
#include "Platform/Sound/SoundOutput.h"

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
ExprRef emitSound(ExprObject const* call, FullFormEvaluationData& data)
{
    if (call->length() < 1 || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    ExprObject const& sounds = *call->part(1);
    SoundMode mode = modeNamed(call->length() > 1 ? call->part(2) : nullptr);
    if (!sounds.isList())
        SoundOutput::shared().play(SoundOfExpression(sounds), mode);
    for (int i = 1; sounds.isList() && i <= sounds.length(); ++i) {
        SoundOutput::shared().play(SoundOfExpression(*sounds.part(i)), mode);
        // They take the place of what played before, not of each other.
        if (mode != SoundMode::Overlay)
            mode = SoundMode::Wait;
    }
    return Symbol::Null;
}

}

FERef<Sound> SoundOfExpression(ExprObject const& expression)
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

void EndSound()
{
    SoundOutput::shared().stop();
    EndDeviceThread();
}
