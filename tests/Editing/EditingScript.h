// Scripts of keys, commands and clicks on a formula. A fixture NAME.keys holds cases, divided by empty lines:
//
//     = A fraction in a sum
//     : a+b
//     "x" Command-/ "2"
//     Left*3 Shift-Right
//     !ExpandSelection click:10,5 drag:1.5-3.5
//
// Behind ":" stands the formula, a box expression or typed text, with the caret before it; without any it is
// empty. "@ width 200" breaks it into lines, "@ style Output" shows it as such cells do. Each further line is
// carried out and then shown with the boxes and the selection that it leaves; one that ends in "?" also with
// their places. Typed text stands in quotes, a command behind "!"; "*3" repeats.
#pragma once

#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/FormulaEditor.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/KeyEventTranslation.h"
#include "TreeText.h"

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

namespace test {

inline std::string editorText(FormulaEditor& editor)
{
    return treeText(*editor.root().content(), &editor.selection());
}

class EditingScript
{
public:
    explicit EditingScript(FormulaEditor& editor) : editor(editor) {}

    // False, and what was wrong, for a step that is none.
    void run(std::string_view line)
    {
        while (!(line = line.substr(std::min(line.find_first_not_of(' '), line.size()))).empty()) {
            const std::size_t end =
                line.front() == '"' ? line.find('"', 1) + 1 : std::min(line.find(' '), line.size());
            step(line.substr(0, end));
            line.remove_prefix(end);
        }
    }

    // "10,5" counts points from the formula's corner. "2.75" lies in the character behind the second, at
    // three quarters of its width.
    NPoint pointOf(std::string const& place)
    {
        double x = 0, y = 0;
        if (std::sscanf(place.c_str(), "%lf,%lf", &x, &y) == 2)
            return {PointsToFixCoord(x) + editor.origin.x, PointsToFixCoord(y) + editor.origin.y};
        const double character = std::atof(place.c_str());
        Selection selection(&editor.root(), nullptr);
        selection.setRange(int(character), int(character) + 1);
        selection.computeGeometry();
        const NRect rect = selection.screenBounds();
        const double part = character - int(character);
        return {rect.left + FixCoord(part * (rect.right - rect.left)) + editor.origin.x,
                (rect.top + rect.bottom) / 2 + editor.origin.y};
    }

    std::string faults;

private:
    void step(std::string_view step)
    {
        if (step.front() == '"') {
            for (const char16_t c : FromUTF8(step.substr(1, step.size() - 2)))
                editor.typeText({&c, 1});
            return;
        }
        int count = 1;
        if (const std::size_t star = step.rfind('*'); star != step.npos && star > 0) {
            count = std::atoi(std::string(step.substr(star + 1)).c_str());
            step = step.substr(0, star);
        }
        if (step.front() == '!')
            command(step.substr(1), count);
        else if (const std::size_t colon = step.find(':'); colon != step.npos)
            mouse(step.substr(0, colon), step.substr(colon + 1), count);
        else
            key(step, count);
    }

    void command(std::string_view name, int count)
    {
        const NMenuCommand command = CommandNumberFromName(name);
        if (command == NMenuCommand::None)
            faults += "no such command: " + std::string(name) + '\n';
        editor.doCommand(command, count);
    }

    void key(std::string_view name, int count)
    {
        const MacEvent event = KeyPress(name);
        if (!event.keyCode)
            faults += "no such key: " + std::string(name) + '\n';
        for (int i = 0; i < count; ++i)
            editor.handleEvent(event);
    }

    // click:PLACE, drag:PLACE-PLACE, or either with "Shift-" before it; "*2" makes it a double click.
    void mouse(std::string_view action, std::string_view places, int count)
    {
        MacEvent event(EventKind::MouseDown);
        event.button = MouseButton::Primary;
        if (action.starts_with("Shift-")) {
            event.modifiers = ShiftKey;
            action.remove_prefix(6);
        }
        const std::size_t dash = std::min(places.find('-'), places.size());
        if ((action != "click" && action != "drag") || (dash < places.size()) != (action == "drag"))
            faults += "no such step: " + std::string(action) + '\n';
        const auto send = [&](EventKind kind) {
            event.kind = kind;
            editor.handleEvent(event);
        };
        event.location = pointOf(std::string(places.substr(0, dash)));
        for (event.clickCount = 1; event.clickCount < count; ++event.clickCount) {
            send(EventKind::MouseDown);
            send(EventKind::MouseUp);
        }
        send(EventKind::MouseDown);
        if (dash < places.size()) {
            event.location = pointOf(std::string(places.substr(dash + 1)));
            send(EventKind::MouseDragged);
        }
        send(EventKind::MouseUp);
    }

    FormulaEditor& editor;
};

// Each line of the fixture with what came of it.
inline std::string runEditingScripts(std::string_view text)
{
    std::string dump;
    std::unique_ptr<FormulaEditor> editor;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        dump += line;
        if (line.empty() || line.front() == '=') {
            if (!line.empty())
                editor = std::make_unique<FormulaEditor>();
            dump += '\n';
            continue;
        }
        if (!editor)
            editor = std::make_unique<FormulaEditor>();
        const bool showsPlaces = line.ends_with('?');
        EditingScript script(*editor);
        if (line.starts_with("@ style "))
            editor = std::make_unique<FormulaEditor>(nullptr,
                                                     DefaultSheetStyle(std::string(line.substr(8)).c_str()));
        else if (line.starts_with("@ width "))
            editor->setWidth(PointsToFixCoord(std::atof(std::string(line.substr(8)).c_str())));
        else if (line.front() == ':')
            editor->setContent(
                ReadFormula(line.substr(std::min<std::size_t>(2, line.size())), DefaultSheetStyle("Input")));
        else
            script.run(line.substr(0, line.size() - showsPlaces));
        dump += "\n    " + editorText(*editor) + '\n' + script.faults;
        if (showsPlaces)
            dump += DumpBoxTree(editor->root());
        dump += CheckBoxTree(editor->root(), BoxState::LaidOut);
    }
    return dump;
}

}
