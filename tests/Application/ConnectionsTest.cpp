// Whatever the tables name does something, all rooms together.
#include "Application/ProgramCommands.h"
#include "Application/Quitting.h"
#include "Application/WindowArrangement.h"
#include "Dialogs/DialogCommands.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Evaluation.h"
#include "Kernels/Packets/ServedPackets.h"
#include "Menus/MenuBar.h"
#include "Menus/MenuSpecification.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"
#include "Platform/Commands.h"
#include "Resources/ResourceExpressions.h"
#include "Support/Fixtures.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

class Connections : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        InitEvaluation();
        InitMenus();
        InitDialogCommands();
        InitProgramCommands();
        InitQuitCommands();
        InitWindowCommands();
    }
};

void expectFunctions(MenuSpecification const& menu)
{
    const bool isServed =
        menu.kind != MenuSpecification::Kind::Item || HasCommandHandler(menu.record.command);
    EXPECT_TRUE(isServed) << ToUTF8(menu.title.view());
    for (MenuSpecification const& item : menu.items)
        expectFunctions(item);
}

}

TEST_F(Connections, PacketsAreServedOrHaveAnAnswer)
{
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

// A command that files and kernels know, and that does nothing, says so in the table.
TEST_F(Connections, CommandsHaveAFunction)
{
    std::istringstream table(test::readFile(test::sourcePath("resources/commands/commands.tsv")));
    std::string name, kind, keywords, needs, argument, meaning;
    int count = 0;
    while (std::getline(table, name, '\t') && std::getline(table, kind, '\t') &&
           std::getline(table, keywords, '\t') && std::getline(table, needs, '\t') &&
           std::getline(table, argument, '\t') && std::getline(table, meaning)) {
        if (kind != "menu" && kind != "kernel and menu" && kind != "editing")
            continue;
        ++count;
        EXPECT_NE(HasCommandHandler(CommandNumberFromName(name)), meaning.starts_with("nothing")) << name;
    }
    EXPECT_GT(count, 200);
}

TEST_F(Connections, MenuItemsHaveAFunction)
{
    for (const TextResource menus : {TextResource::MenuSetup, TextResource::ContextMenuSetup}) {
        const std::optional<MenuSpecification> menu =
            ReadMenuSpecification(GetResourceExpression(menus).get());
        ASSERT_TRUE(menu);
        expectFunctions(*menu);
    }
}
