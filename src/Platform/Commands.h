// Every command of the program is one record, wherever it comes from, and finds its function by its number.
// Rooms add their functions as rows of a table when the program starts.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/DistantRef.h"
#include "Foundation/String.h"
#include "Options/CommandTypes.h"
#include "Options/GlobalStyles.h"
#include "Platform/WindowRef.h"

#include <span>
#include <string_view>
#include <vector>

class Clipboard;
class Notebook;

struct CommandRecord
{
    CommandOrOption command{};
    int count = 1; // how often; of InsertChar, how many characters
    String text{}; // of InsertChar
    OptionScope scope = OptionScope::Selection;
    ExprRef argument{};             // null when none was given
    String evaluator{};             // of KernelExecute; empty for the notebook's own
    Clipboard* clipboard = nullptr; // null for the application's
    bool isFromUser = false;        // by menu, key or toolbar

    // The argument, where it is a word or a text; else empty.
    std::string_view keyword() const;
};

// A command on its way. What it does may run loops in which its window closes, so ask anew before each step.
struct CommandCall
{
    CommandRecord record;
    WindowRef window;
    DistantRef<Notebook> withoutWindow{};

    // What the command is for; null for none.
    Notebook* notebook() const;
};

enum class ItemMark
{
    None,
    On,
    Mixed // for a part of what is selected
};

// One command, or all from the first to the last.
struct CommandRange
{
    constexpr CommandRange(CommandOrOption command) : first(command), last(command) {}
    constexpr CommandRange(CommandOrOption first, CommandOrOption last) : first(first), last(last) {}

    CommandOrOption first, last;
};

// All there is to say about a command beside its row in resources/commands/commands.tsv:
//
//     constexpr CommandHandler Handlers[] = {
//         {CommandOrOption::CellSplit, splitCell},
//         {.commands = CommandOrOption::ShowPageBreaks, .run = togglePageBreaks, .mark = markOfPageBreaks},
//     };
struct CommandHandler
{
    CommandRange commands;
    bool (*run)(CommandCall& call); // whether it did anything
    // Asked when there is what the table says that the command needs.
    bool (*canRun)(CommandCall const& call) = nullptr;
    // Whether what the command sets holds already.
    ItemMark (*mark)(CommandCall const& call) = nullptr;
    // For an item that says what it would do now; empty where the menu's own title holds.
    String (*title)(CommandCall const& call) = nullptr;
};
// A command that has a row already keeps it, and the second one is reported.
void AddCommandHandlers(std::span<const CommandHandler> handlers);
bool HasCommandHandler(CommandOrOption command);

// What menus and dialogs show of a command.
bool CanRunCommand(CommandCall const& call);
ItemMark MarkOfCommand(CommandCall const& call);
String TitleOfCommand(CommandCall const& call);

// For what the user does, by menu, key or toolbar: finds out whose command it is and whether it can run now,
// and beeps when not. Answers whether somebody took it.
bool RunUserCommand(CommandRecord record);
// For packets, buttons and code. Without a window it is for the front document.
bool RunCommand(DesktopWindow* window, CommandRecord const& record);
// Only its function: nobody is asked before, and nobody told.
bool RunCommandHandler(CommandCall& call);

// What the dispatcher asks the documents.
class CommandRules
{
public:
    virtual ~CommandRules() = default;

    // Whose document the user works in; null for none.
    virtual DesktopWindow* documentWindow() const;
    // Whether there is what the table says that the command needs: a selection, something to paste, a file.
    virtual bool hasWhatItNeeds(CommandCall const&) const { return true; }
    // Answers whether an event function took the command.
    virtual bool offerToEventFunctions(CommandCall const&) { return false; }
};
// Null restores those that forbid nothing.
void SetCommandRules(CommandRules* rules);
CommandRules& GetCommandRules();

// Menus whose items change with what is open, installed or selected are asked for when they open.
struct MenuListItem
{
    String title; // empty for a separator
    CommandRecord record{};
    String key{}; // as the table of keys has it, "Option-1"
    bool isMarked = false;
    bool isEnabled = true;
    std::vector<MenuListItem> submenu{};
    char16_t letter = 0;     // that chooses it in the open menu; the menu finds one for the others
    bool isDocument = false; // chosen by a digit, so that it takes no command's letter
};
struct MenuListHandler
{
    CommandOrOption list;
    std::vector<MenuListItem> (*items)(DesktopWindow* window);
};
void AddMenuListHandlers(std::span<const MenuListHandler> handlers);
// Empty for a list that nobody answers.
std::vector<MenuListItem> GetMenuListItems(CommandOrOption list, DesktopWindow* window);
