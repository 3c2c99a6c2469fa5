// Speech, beeps and sounds of kernels. Sounds themselves come as EmitSound.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/PacketNumbers.h"
#include "Platform/EventUtilities.h"
#include "Platform/Sound/Speech.h"

namespace {

void ignore(PacketCall&)
{}

void speak(PacketCall& call)
{
    SpeechEngine::shared().speak(LinkTextToUnicode(call.text().c_str()));
}

void isSpeaking(PacketCall& call)
{
    call.reply(SpeechEngine::shared().isSpeaking() ? Symbol::True : Symbol::False);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SpeakTextPacket, speak, 1},
    {PacketCommand::SetSpeechParametersPacket, ignore},
    {PacketCommand::CurrentlySpeakingPacket, isSpeaking, 0, true},
    {PacketCommand::BeepPacket, [](PacketCall&) { Beep(); }},
    // These say of no sound which one.
    {PacketCommand::PlaySoundPacket, ignore},
    {PacketCommand::PlaySoundFilePacket, ignore},
};

}

void InitSoundPackets()
{
    AddPacketHandlers(Handlers);
}
