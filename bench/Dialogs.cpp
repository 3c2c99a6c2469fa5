// bench on desk
// The option inspector with all options, and a search in a large documentation.
#include "Bench.h"

#include "Dialogs/Help/HelpIndex.h"
#include "Dialogs/Options/OptionInspector.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Support/NotebookScript.h"

#include <cstdlib>
#include <filesystem>

namespace {

constexpr int Entries = 20'000;

template <class Work>
double milliseconds(Work work)
{
    return 1000 * bench::secondsFor(work, 1);
}

void measureInspector()
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["Text", "Text"], Cell[BoxData["x"], "Input", Background -> RGBColor[1, 0, 0]])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    window->drawNow();
    SelectBracket(*notebook, *notebook->cells.at(0));
    CellStyle* const style =
        SetCellStyleString(GetGlobalCellStyle(), StyleOption::OptionInspectorSettingsViewAs, "Alphabetical");
    ApplyGlobalOptionChanges(style);
    ItemDialog* dialog = nullptr;
    bench::limit("open the inspector with all options", milliseconds([&] {
                     OpenOptionInspector(OptionScope::Selection);
                     dialog = FindDialogWindow(DialogID::OptionInspector);
                     dialog->drawNow();
                 }),
                 100, "ms");
    double longest = 0;
    for (int i = 0; i < 40; ++i)
        longest = std::max(longest, milliseconds([&] {
                               SelectBracket(*notebook, *notebook->cells.at(i % 2));
                               UpdateVisibleDialogs(true);
                               dialog->drawNow();
                           }));
    bench::limit("follow a click in the notebook", longest, 8, "ms");
}

void measureHelp()
{
    HelpIndex index;
    const int top = index.add(HelpIndex::None, {HelpNode::Category, "Help"});
    const std::string file = std::filesystem::temp_directory_path() / "bench-help.txt";
    {
        std::ofstream names(file);
        for (int i = 0; i < Entries; ++i) {
            const std::string name = "Entry" + std::to_string(i * 7919 % Entries) + "OfTheDocumentation";
            index.add(top, {0, name});
            names << name << '\n';
        }
    }
    index.end(top);
    bench::keep(index.find("x"));
    const std::string grep = "grep -i 'nowhere' " + file + " >/dev/null";
    bench::compare(
        "search 20,000 entries, beside grep -i", 1, [&] { bench::keep(index.find("nowhere")); },
        [&] { bench::keep(std::system(grep.c_str())); });
    std::filesystem::remove(file);
}

}

int main()
{
    measureInspector();
    measureHelp();
}
