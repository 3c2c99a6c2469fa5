// What dialogs hold, and where. The rows stand in resources/dialogs.tsv.
#pragma once

#include "Platform/Dialogs/DialogItems.h"

#include <cstdint>
#include <span>

enum class DialogItemKind : std::uint8_t
{
    Button,
    HelpButton, // opens the dialog's topic by itself
    CheckBox,
    RadioButton,
    FirstRadioButton, // begins a group of its own
    Field,
    PasswordField,
    SearchField,
    TextArea,
    Message, // a text of any length that can be selected
    Text,
    Value, // a label, and what the program puts behind it
    PopUp,
    List,
    View, // a place for what the dialog makes itself
    ProgressBar
};

// Rows and columns count from 1; column 0 is the whole row.
struct DialogPlace
{
    std::int8_t row, firstColumn, lastColumn;

    friend bool operator==(DialogPlace const&, DialogPlace const&) = default;
};
// In the line of buttons at the bottom.
constexpr DialogPlace DialogStart{-1, 0, 0}, DialogEnd{-2, 0, 0};

struct DialogItemRow
{
    int item;
    DialogItemKind kind;
    DialogPlace place;
    char const* text; // of a field or list its label
};

struct DialogRow
{
    DialogID id;
    char const* title;
    char const* helpTopic; // may be empty
    std::span<const DialogItemRow> items;
};

extern const std::span<const DialogRow> DialogRows;
// Null for an id without a row.
DialogRow const* FindDialogRow(DialogID id);
DialogItemRow const* FindDialogItemRow(DialogID id, int item);
