#include "Platform/KeyEventTranslation.h"
#include "Options/CommandTable.h"

#include <gtest/gtest.h>

namespace {

std::string commandsOf(char const* key, KeyContext context = KeyContext::Plain)
{
    std::string text;
    for (CommandRecord const& record : TranslateKeyEvent(0, context, KeyPress(key)))
        text += CommandName(record.command) + (record.text.isEmpty() ? "" : ':' + record.text.toUTF8()) + ' ';
    return text;
}

TEST(KeyEventTranslation, FindsCommandsByKeyModifiersAndContext)
{
    struct
    {
        char const* key;
        KeyContext context;
        char const* commands;
    } const cases[] = {
        {"Left", KeyContext::Plain, "MovePrevious "},
        {"Shift-Left", KeyContext::Plain, "SelectPrevious "},
        {"Command-Left", KeyContext::Plain, "MovePreviousWord "},
        {"Command-Left", KeyContext::Graphics, "NudgeLeft "}, // the narrower rule
        {"Left", KeyContext::GraphicsElements, "NudgeLeft "},
        {"Left", KeyContext::Graphics, "MovePrevious "},
        {"Option-Left", KeyContext::Plain, ""},
        {"Command-/", KeyContext::Plain, "Fraction "},
        {"Shift-Command-^", KeyContext::Plain, "Superscript "}, // typed with Shift, named without
        {"Command-Home", KeyContext::Plain, "SelectAll MovePreviousLine "},
        {"Command-Home", KeyContext::EditableBox, "SelectAll MovePrevious "},
        {"a", KeyContext::Plain, "InsertChar:a "},
        {"Shift-A", KeyContext::Plain, "InsertChar:A "},
        {"Space", KeyContext::Plain, "InsertChar:  "},
        {"Command-a", KeyContext::Plain, ""}, // a menu's
        {"Option-a", KeyContext::Plain, ""},
        {"F25", KeyContext::Plain, ""},
    };
    for (auto const& each : cases)
        EXPECT_EQ(commandsOf(each.key, each.context), each.commands) << each.key;
}

TEST(KeyEventTranslation, LeavesOtherEventsAlone)
{
    DesktopEvent event = KeyPress("a");
    event.kind = EventKind::KeyUp;
    EXPECT_TRUE(TranslateKeyEvent(0, KeyContext::Plain, event).empty());
    event.kind = EventKind::TextTyped; // composed text
    event.text = String(u"\u00E4\u00F6");
    const auto commands = TranslateKeyEvent(0, KeyContext::Plain, event);
    ASSERT_EQ(commands.size(), 1u);
    EXPECT_EQ(commands[0].count, 2);
}

}
