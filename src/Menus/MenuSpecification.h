// Menus as text people can edit:
//
//     Menu["File", {Item["New", "New", "Key" -> "Command-N"], Delimiter, MenuList["NotebooksMenu"], Menu[…]}]
//
// "Letter" -> "N" is the one that chooses the item in the open menu.
// An item's command is a name, perhaps with an argument, or an expression that is carried out. Menu["File"]
// within another menu is the one of that name in the menu bar.
#pragma once

#include "Platform/Commands.h"

#include <functional>
#include <optional>
#include <span>

struct MenuSpecification
{
    std::string name; // of a menu, as it is written
    String title;
    std::vector<MenuSpecification> items; // of a menu
    enum class Kind
    {
        Menu,
        Item,
        Delimiter,
        List // its items are asked for when the menu opens
    };
    Kind kind = Kind::Menu;
    CommandRecord record{};
    String key{};
    String letter{};
};

// None, after a message, for what is no Menu. An item that can't be read is reported and left out.
std::optional<MenuSpecification> ReadMenuSpecification(ExprObject const* expression);
// The items of a list, for a menu that is there.
std::vector<MenuSpecification> ReadMenuItems(ExprObject const& list);
// Of all items that name an evaluator, also within menus.
void ChangeKernelNames(std::span<MenuSpecification> items,
                       std::function<String(String const&)> const& changed);
