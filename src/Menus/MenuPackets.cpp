#include "Menus/MenuPackets.h"

#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Packets/PacketCall.h"
#include "Menus/MenuBar.h"
#include "Menus/MenuSpecification.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/PacketNumbers.h"

#include <string_view>

namespace {

bool isSymbol(ExprObject const& expression, std::string_view name)
{
    return expression.isSymbol() && name == expression.text();
}

// One specification for the menu bar, or a list with one for each bar: None leaves it as it is, Automatic and
// what is missing bring the built-in one back.
void resetMenus(PacketCall& call)
{
    if (call.argumentsLeft() == 0)
        return;
    const ExprRef given = call.argument();
    const bool isList = given->isList() && given->length() > 0;
    for (const MenuBarKind kind : {MenuBarKind::Main, MenuBarKind::Context, MenuBarKind::System}) {
        ExprObject const* const part = isList ? given->part(int(kind) + 1) : nullptr;
        if (!isList && kind != MenuBarKind::System)
            ReplaceMenus(kind, kind == MenuBarKind::Main ? given.get() : nullptr);
        else if (isList && !(part && isSymbol(*part, "None")))
            ReplaceMenus(kind, part && !isSymbol(*part, "Automatic") ? part : nullptr);
    }
}

bool isForThisLanguage(ExprObject const& languages)
{
    char const* const language = GetCellStyleString(GetGlobalCellStyle(), StyleOption::Language);
    for (int i = 1; language && i <= languages.length(); ++i)
        if (char const* const name = languages.text(i); name && std::string_view(name) == language)
            return true;
    return false;
}

// A kernel can't know what the user calls it: a name that nobody has is its own.
String evaluatorFor(Kernel const& adder, String const& named)
{
    const bool isOwn = named != u"Automatic" && !IsConfigured(named.toInternedLinkText(), {}) &&
                       IsConfigured(adder.name, {});
    return isOwn ? String(adder.name) : named;
}

// Perhaps for some languages alone; behind the name of a list, or for the menu of plug-ins.
void addMenuCommands(PacketCall& call)
{
    constexpr int most = 3;
    if (call.argumentsLeft() > most || (call.argumentsLeft() == most && !isForThisLanguage(*call.argument())))
        return;
    CommandOrOption list = CommandOrOption::None;
    if (call.argumentsLeft() == 2)
        list = CommandNumberFromName(call.text());
    std::vector<MenuSpecification> items = ReadMenuItems(*call.argument());
    ChangeKernelNames(items, [&](String const& named) { return evaluatorFor(*call.kernel, named); });
    AddMenuItems(list == CommandOrOption::None ? CommandOrOption::MenuListPlugInCommands : list, items);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::ResetMenusPacket, resetMenus},
    {PacketCommand::AddMenuCommands, addMenuCommands, 1},
};

}

void InitMenuPackets()
{
    AddPacketHandlers(Handlers);
}
