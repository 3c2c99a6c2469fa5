// What the program answers to kernels, all rooms together.
#include "Dialogs/DialogCommands.h"
#include "Kernels/Evaluation.h"
#include "Kernels/Packets/ServedPackets.h"
#include "Menus/MenuBar.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"

#include <gtest/gtest.h>

TEST(Packets, AreServedOrHaveAnAnswer)
{
    InitEvaluation();
    InitMenus();
    InitDialogCommands();
    for (int number = 1; number < PacketCommandCount; ++number) {
        const auto packet = PacketCommand(number);
        const bool holdsOthers =
            packet == PacketCommand::CallPacket ||
            (packet >= PacketCommand::CompoundExpression && packet <= PacketCommand::KernelExecute);
        if (!*PacketName(packet) || holdsOthers)
            continue;
        EXPECT_NE(HasPacketHandler(packet), AnswerToUnserved(packet) != nullptr) << PacketName(packet);
    }
}
