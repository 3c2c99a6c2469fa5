#include "Notebook/Inspection/NotebookSteps.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/NoteCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Up to the next space that stands in no quotes.
std::size_t endOfStep(std::string_view steps)
{
    bool isQuoted = false;
    std::size_t end = 0;
    for (; end < steps.size() && (isQuoted || steps[end] != ' '); ++end)
        isQuoted ^= steps[end] == '"';
    return end;
}

std::u16string quotedText(std::string_view step)
{
    const std::size_t start = step.find('"') + 1;
    return FromUTF8(step.substr(start, step.rfind('"') - start));
}

std::string runCommand(Notebook& notebook, std::string_view step)
{
    const std::size_t colon = std::min(step.find(':'), step.size());
    MenuCommandRecord record{CommandNumberFromName(step.substr(0, colon))};
    if (record.command == NMenuCommand::None)
        return "no such command: " + std::string(step) + '\n';
    if (colon < step.size())
        record.argument = ParseStringToExpr(std::string(step.substr(colon + 1)));
    DoNoteCommand(notebook, record);
    return {};
}

std::string runStep(Notebook& notebook, std::string_view step)
{
    switch (step.front()) {
    case '"':
        for (const char16_t character : quotedText(step))
            NoteTypeText(notebook, {&character, 1});
        return {};
    case '~': {
        const std::u16string text = quotedText(step);
        ComposeText(notebook, step.starts_with("~=") ? ComposedText{text, {}} : ComposedText{{}, text});
        return {};
    }
    case '!':
        return runCommand(notebook, step.substr(1));
    default:
        break;
    }
    const MacEvent event = KeyPress(step);
    if (!event.keyCode)
        return "no such key: " + std::string(step) + '\n';
    NoteKey(notebook, event);
    return {};
}

}

std::string RunNotebookSteps(Notebook& notebook, std::string_view steps)
{
    std::string faults;
    while (!(steps = steps.substr(std::min(steps.find_first_not_of(' '), steps.size()))).empty()) {
        const std::size_t end = endOfStep(steps);
        std::string_view step = steps.substr(0, end);
        steps.remove_prefix(end);
        int count = 1;
        const std::size_t star = step.rfind('*');
        if (star != step.npos && star > 0 && step.back() != '"') {
            count = std::atoi(std::string(step.substr(star + 1)).c_str());
            step = step.substr(0, star);
        }
        for (; count > 0; --count)
            faults += runStep(notebook, step);
    }
    return faults;
}
