// Steps (docs/steps.md) on one formula.
#pragma once

#include "Editing/FormulaEditor.h"
#include "Platform/Steps.h"

class FormulaPlayer final : public StepPlayer
{
public:
    explicit FormulaPlayer(FormulaEditor& editor) : StepPlayer(hasCommand), editor(editor) {}

    // On the desktop.
    Point pointAt(StepPlace const& place);

private:
    static bool hasCommand(CommandOrOption command);
    void key(DesktopEvent const& event) override { editor.handleEvent(event); }
    void type(std::u16string_view character) override { editor.typeText(character); }
    void command(CommandRecord const& record) override { editor.doCommand(record.command, record.count); }
    void press(StepPress const& press, int clickCount) override;

    FormulaEditor& editor;
};
