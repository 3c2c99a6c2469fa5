// Every command of the program is one record, wherever it comes from, and finds its function by its number.
// Rooms add their functions as rows of a table when the program starts.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/NString.h"
#include "Options/CommandTypes.h"
#include "Options/GlobalStyles.h"
#include "Platform/WindowRef.h"

#include <span>
#include <vector>

class Clipboard;
class Notebook;

struct MenuCommandRecord
{
    NMenuCommand command{};
    int count = 1;  // how often; of InsertChar, how many characters
    NString text{}; // of InsertChar
    OptionScope scope = OptionScope::Selection;
    ExprRef argument{};             // null when none was given
    NString evaluator{};            // of KernelExecute; empty for the notebook's own
    Clipboard* clipboard = nullptr; // null for the application's
    bool isFromUser = false;        // by menu, key or toolbar
};

// A command on its way. What it does may run loops in which its window closes, so ask anew before each step.
struct CommandCall
{
    MenuCommandRecord record;
    WindowRef window;

    // What the window shows now; null without one.
    Notebook* notebook() const;
};

struct CommandHandler
{
    NMenuCommand first, last;
    bool (*run)(CommandCall& call); // whether it did anything
};
// A number that has a function already keeps it, and the second one is reported.
void AddCommandHandlers(std::span<const CommandHandler> handlers);
bool HasCommandHandler(NMenuCommand command);

// For what the user does, by menu, key or toolbar: finds out whose command it is and whether it can run now,
// and beeps when not. Answers whether somebody took it.
bool DispatchMenuCommand(MenuCommandRecord record);
// For packets, buttons and code. Without a window it is for the front document.
bool DoMenuCommand(MacWindow* window, MenuCommandRecord const& record);

// What the dispatcher asks the documents.
class CommandRules
{
public:
    virtual ~CommandRules() = default;

    // Whose document the user works in; null for none.
    virtual MacWindow* documentWindow() const;
    // Whether there is what the command needs: a selection, something to paste, a file.
    virtual bool canRun(CommandCall const&) const { return true; }
    // Answers whether an event function took the command.
    virtual bool offerToEventFunctions(CommandCall const&) { return false; }
};
// Null restores those that forbid nothing.
void SetCommandRules(CommandRules* rules);
CommandRules& GetCommandRules();

// Menus whose items change with what is open, installed or selected are asked for when they open.
struct MenuListItem
{
    NString title; // empty for a separator
    MenuCommandRecord record{};
    NString key{}; // as the table of keys has it, "Option-1"
    bool isMarked = false;
    bool isEnabled = true;
    std::vector<MenuListItem> submenu{};
};
struct MenuListHandler
{
    NMenuCommand list;
    std::vector<MenuListItem> (*items)(MacWindow* window);
};
void AddMenuListHandlers(std::span<const MenuListHandler> handlers);
// Empty for a list that nobody answers.
std::vector<MenuListItem> GetMenuListItems(NMenuCommand list, MacWindow* window);
