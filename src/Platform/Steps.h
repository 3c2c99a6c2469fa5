// What a person does, written down, for tests and for the programs that show a formula or a notebook. One
// language serves them all: docs/steps.md.
#pragma once

#include "Platform/Commands.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class DesktopEvent;

// Points from the corner, or a character and a part of its width.
struct StepPlace
{
    double x = 0, y = 0;
    bool isCharacter = false;
};

// A press of the mouse: a click, or a drag to another place.
struct StepPress
{
    int cell = 0;           // from 1; 0 for a formula that stands alone
    StepPlace from{90, 10}; // in the text of most cells
    std::optional<StepPlace> to{};
    std::uint16_t modifiers = 0;
};

struct Step
{
    enum Kind
    {
        Text,
        Word,     // no step: text that stands without quotes, or a mistyped key
        Composed, // by an input method, which may still change it
        Settled,
        Key,
        Command,
        Press,
        MenuItem,
        DialogItem,
        Wait
    };
    Kind kind;
    std::string text; // without the signs that make it a step
    int count = 1;
    StepPress press{};
};

std::vector<Step> ReadSteps(std::string_view text);

// Carries steps out. Whoever has something to try derives one.
class StepPlayer
{
public:
    // Who has a part of the program says whether a command belongs to it: others, and keys for them, are
    // told.
    using CommandTest = bool (*)(CommandOrOption command);
    explicit StepPlayer(CommandTest isHere = nullptr) : isHere(isHere) {}
    virtual ~StepPlayer() = default;

    // Answers what could not be done, each on a line.
    std::string play(std::string_view steps);

protected:
    void play(Step const& step);

    virtual void key(DesktopEvent const& event) = 0;
    virtual void type(std::u16string_view character) = 0;
    // As often as the record says.
    virtual void command(CommandRecord const& record) = 0;
    virtual void press(StepPress const& press, int clickCount) = 0;
    // Only some have these.
    virtual void compose(std::u16string_view text, bool isSettled);
    virtual void chooseMenuItem(std::string const& path);
    virtual void useDialogItem(std::string const& item);
    virtual void waitFor(std::string const& text);

    virtual void complain(std::string const& fault) { faults += fault + '\n'; }

private:
    void runCommand(Step const& step);
    void pressKey(Step const& step);
    // Of two clicks the second is a double click.
    void playOnce(Step const& step, int time);

    const CommandTest isHere;
    std::string faults;
};
