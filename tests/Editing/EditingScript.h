// Scripts of keys, commands and clicks on a formula. A fixture NAME.keys holds cases, divided by empty lines:
//
//     = A fraction in a sum
//     : a+b
//     "x" Command-/ "2"
//     Left*3 Shift-Right
//     width: 200
//     !ExpandSelection @:10,5 @:1.5-3.5
//
// Behind ":" stands the formula, a box expression or typed text, with the caret before it; without any it is
// empty. "width: 200" breaks it into lines, "style: Output" shows it as such cells do. Each further line
// holds steps (docs/steps.md) and is shown with the boxes and the selection that they leave; one that ends in
// "?" also with their places.
#pragma once

#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/FormulaPlayer.h"
#include "TreeText.h"

#include <cstdlib>
#include <string>
#include <string_view>

namespace test {

inline std::string editorText(FormulaEditor& editor)
{
    return treeText(*editor.root().content(), &editor.selection());
}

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
        std::string faults;
        if (line.starts_with("style: "))
            editor = std::make_unique<FormulaEditor>(nullptr,
                                                     DefaultSheetStyle(std::string(line.substr(7)).c_str()));
        else if (line.starts_with("width: "))
            editor->setWidth(PointsToFixCoord(std::atof(std::string(line.substr(7)).c_str())));
        else if (line.front() == ':')
            editor->setContent(
                ReadFormula(line.substr(std::min<std::size_t>(2, line.size())), DefaultSheetStyle("Input")));
        else
            faults = FormulaPlayer(*editor).play(line.substr(0, line.size() - showsPlaces));
        dump += "\n    " + editorText(*editor) + '\n' + faults;
        if (showsPlaces)
            dump += DumpBoxTree(editor->root());
        dump += CheckBoxTree(editor->root(), BoxState::LaidOut);
    }
    return dump;
}

}
