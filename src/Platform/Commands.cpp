#include "Platform/Commands.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventTracker.h"
#include "Platform/MenuRefresh.h"
#include "Platform/Toolkit/SystemDialog.h"
#include "Platform/Toolkit/TextFieldCommands.h"

#include <algorithm>
#include <array>
#include <new>

namespace {

// For each command the number of its function in the list, 0 for none.
struct HandlerTable
{
    std::vector<CommandHandler> handlers;
    std::array<std::uint16_t, CommandOrOptionCount> numbers{};
};

HandlerTable& handlerTable()
{
    static Everlasting<HandlerTable> only;
    return *only;
}

std::vector<MenuListHandler>& listHandlers()
{
    static Everlasting<std::vector<MenuListHandler>> only;
    return *only;
}

CommandHandler const* handlerOf(CommandOrOption command)
{
    const int index = int(command);
    if (index < 0 || index >= CommandOrOptionCount || handlerTable().numbers[index] == 0)
        return nullptr;
    return &handlerTable().handlers[handlerTable().numbers[index] - 1];
}

CommandRules*& installedRules()
{
    static CommandRules* rules = nullptr;
    return rules;
}

bool refuse()
{
    GetMessageServices().beep();
    return false;
}

bool isAllowed(CommandCall const& call)
{
    CommandHandler const* const handler = handlerOf(call.record.command);
    return GetCommandRules().hasWhatItNeeds(call) && (!handler || !handler->canRun || handler->canRun(call));
}

// Trackers may close the window: then nothing more is to be done.
bool runCommand(CommandCall& call)
{
    const bool hasWindow = bool(call.window);
    if (EventTrackerList::shared().trackCommand(call.window.get(), call.record, TrackerPhase::Before))
        return true;
    if (hasWindow && !call.window)
        return true;
    if (RunCommandHandler(call))
        return true;
    return !(hasWindow && !call.window) &&
           EventTrackerList::shared().trackCommand(call.window.get(), call.record, TrackerPhase::After);
}

bool dispatchToDocument(CommandRecord const& record)
{
    CommandRules& rules = GetCommandRules();
    CommandCall call{record, rules.documentWindow()};
    const bool hasWindow = bool(call.window);
    if (!isAllowed(call))
        return refuse();
    if (rules.offerToEventFunctions(call) || (hasWindow && !call.window))
        return true;
    return runCommand(call);
}

}

std::string_view CommandRecord::keyword() const
{
    char const* const text = argument ? argument->text() : nullptr;
    return text ? text : "";
}

Notebook* CommandCall::notebook() const
{
    return window ? window->notebook() : withoutWindow.get();
}

void AddCommandHandlers(std::span<const CommandHandler> handlers)
{
    HandlerTable& table = handlerTable();
    for (CommandHandler const& handler : handlers) {
        table.handlers.push_back(handler);
        for (CommandOrOption command = handler.commands.first; command <= handler.commands.last;
             command = command + 1) {
            std::uint16_t& number = table.numbers[std::size_t(command)];
            if (number == 0)
                number = std::uint16_t(table.handlers.size());
            else
                RecordErrorQuietly(kUntranslatedMessage, "The command %s has two functions.",
                                   CommandName(command));
        }
    }
}

bool HasCommandHandler(CommandOrOption command)
{
    return handlerOf(command) != nullptr;
}

bool CanRunCommand(CommandCall const& call)
{
    return HasCommandHandler(call.record.command) && isAllowed(call);
}

ItemMark MarkOfCommand(CommandCall const& call)
{
    CommandHandler const* const handler = handlerOf(call.record.command);
    return handler && handler->mark ? handler->mark(call) : ItemMark::None;
}

String TitleOfCommand(CommandCall const& call)
{
    CommandHandler const* const handler = handlerOf(call.record.command);
    return handler && handler->title ? handler->title(call) : String();
}

bool RunUserCommand(CommandRecord record)
{
    record.isFromUser = true;
    ResetMessageCounts();
    if (DoTextFieldCommand(record.command))
        return true;
    if (IsSystemDialogOpen())
        return refuse();
    auto* const dialog = dynamic_cast<DesktopDialog*>(GetFocusWindow());
    return dialog ? dialog->doCommand(record) || refuse() : dispatchToDocument(record);
}

bool RunCommand(DesktopWindow* window, CommandRecord const& record)
{
    CommandCall call{record, window ? window : GetCommandRules().documentWindow()};
    return runCommand(call);
}

bool RunCommandHandler(CommandCall& call)
{
    CommandHandler const* const handler = handlerOf(call.record.command);
    if (!handler)
        return false;
    // The row may move when others are added meanwhile.
    const auto run = handler->run;
    bool isDone = false;
    try {
        isDone = run(call);
    } catch (std::bad_alloc const&) { // by now most of what it took is free again
        ReportError(TextResource::outOfMemory);
    }
    InvalidateMenus(MenuRefresh::Enabling);
    return isDone;
}

DesktopWindow* CommandRules::documentWindow() const
{
    return GetFrontNonFloatingWindow();
}

void SetCommandRules(CommandRules* rules)
{
    installedRules() = rules;
}

CommandRules& GetCommandRules()
{
    static CommandRules permissive;
    return installedRules() ? *installedRules() : permissive;
}

void AddMenuListHandlers(std::span<const MenuListHandler> handlers)
{
    listHandlers().insert(listHandlers().end(), handlers.begin(), handlers.end());
}

std::vector<MenuListItem> GetMenuListItems(CommandOrOption list, DesktopWindow* window)
{
    const auto found = std::ranges::find(listHandlers(), list, &MenuListHandler::list);
    return found == listHandlers().end() ? std::vector<MenuListItem>() : found->items(window);
}
