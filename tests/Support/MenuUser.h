// Chooses every item of the menu bar with each kind of thing selected, while nobody answers questions. What
// the program does wrong then is a line that begins with "wrong": a check that fails, a caret that nobody
// sees, a notebook that Undo does not give back.
#pragma once

#include "Boxes/EvaluationServices.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellGeometry.h"
#include "Editing/Undo.h"
#include "Files/Opening/Documents.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Notebook/CellGroups.h"
#include "Support/FailedAssertions.h"
#include "Support/Session.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QTimer>
#include <sstream>

namespace test {

class MenuUser
{
public:
    // All in one step of the session.
    std::string operator()()
    {
        const QScopedValueRollback<bool> alone(NoDialogMode, true);
        gatherFailedAssertions();
        for (Place const& place : Places) {
            open(place);
            for (std::string const& item : items())
                choose(item, place);
        }
        std::printf("%d items were chosen\n", chosen);
        return {};
    }

    // Of long lists that are alike the first ones will do.
    static std::vector<std::string> items()
    {
        std::vector<std::string> paths;
        for (CountedRef<DesktopMenu> const& menu : MenuBarMenus()) {
            QMenu& top = *menu->toolkitMenu();
            collect(top, plainTitle(top.title()).toStdString(), paths);
        }
        return paths;
    }

private:
    static constexpr char const* Cells =
        R"(Notebook[{Cell["One", "Section"], Cell["Words of a text.", "Text"],
           Cell[BoxData[RowBox[{"alpha", "+", FractionBox["beta", "gamma"]}]], "Input"],
           Cell[BoxData[GraphicsBox[{LineBox[{{0, 0}, {1, 1}}]}]], "Output"], Cell["Last of all.", "Text"],
           Cell[CellGroupData[{Cell["Two", "Section"], Cell["Hidden words.", "Text"]}, Closed]]}])";

    struct Place
    {
        char const* name;
        void (*select)(Notebook& notebook);
    };
    static Cell& cell(Notebook& notebook, int index) { return *notebook.cells.at(index); }
    static constexpr Place Places[] = {
        {"a caret", [](Notebook& notebook) { SelectContent(notebook, cell(notebook, 1), 3, 3); }},
        {"a word", [](Notebook& notebook) { SelectContent(notebook, cell(notebook, 1), 0, 5); }},
        {"a formula", [](Notebook& notebook) { SelectContent(notebook, cell(notebook, 2), 0, 5); }},
        {"a graphic", [](Notebook& notebook) { SelectContent(notebook, cell(notebook, 3), 0, 1); }},
        {"cells",
         [](Notebook& notebook) {
             const LiveRef<Cell> cells[] = {cell(notebook, 1), cell(notebook, 2)};
             SelectCells(notebook, cells);
         }},
        {"a closed group", [](Notebook& notebook) { SelectBracket(notebook, cell(notebook, 5), 1); }},
        {"a gap",
         [](Notebook& notebook) { SelectGap(notebook, cell(notebook, 1), NotebookSelection::BelowCell); }},
    };

    // They go through the steps themselves, open the group around what they find, or get an answer of the
    // kernel that is a step of its own.
    static bool mayStay(std::string const& item)
    {
        constexpr std::string_view staying[] = {"Edit | Undo", "Edit | Redo", "Edit | Find",
                                                "Evaluation | Evaluate"};
        return std::ranges::any_of(staying, [&](std::string_view each) { return item.starts_with(each); });
    }
    static bool isLeftOut(std::string const& item)
    {
        return item.ends_with("| Quit") || item.ends_with("| Close") || item.ends_with("| Close All");
    }

    // Where windows are made or kernels have answered, the notebook begins anew.
    void open(Place const& place)
    {
        closeOthers(nullptr);
        LiveOwner<Notebook> made = MakeUntitledNotebook();
        ReadNotebookText(*made, CountedRef<StoredText>::make(Cells), ContentOrigin::ofUser());
        notebook = made.get();
        ShowNotebook(std::move(made));
        place.select(*notebook);
        before = fileText();
    }
    // How a window stands and how large it shows its notebook is no change of that.
    std::string fileText() const
    {
        std::string text;
        std::istringstream lines(
            WriteNotebookText(*notebook, {.copiesStored = false, .writesFileOutlineCache = false}));
        for (std::string line; std::getline(lines, line);)
            if (!line.starts_with("Window") && !line.starts_with("Magnification"))
                text += line + '\n';
        return text;
    }
    static void closeOthers(Notebook const* kept)
    {
        CloseDialogsOfOwner(nullptr);
        for (DesktopWindow* const window :
             MatchingWindows(NotebookWindows | PaletteWindows | OtherWindows | HiddenWindowsToo))
            if (Notebook* const other = WindowNotebook(window); other && other != kept)
                CloseNotebook(other);
    }

    static void collect(QMenu& menu, std::string const& path, std::vector<std::string>& paths)
    {
        constexpr int most = 24;
        Q_EMIT menu.aboutToShow();
        int count = 0;
        for (QAction* const action : menu.actions()) {
            const std::string item = path + " | " + plainTitle(action->text()).toStdString();
            if (action->menu())
                collect(*action->menu(), item, paths);
            else if (!action->isSeparator() && ++count <= most && !isLeftOut(item))
                paths.push_back(item);
        }
        Q_EMIT menu.aboutToHide();
    }
    static QAction* find(std::string const& item)
    {
        const QStringList path = QString::fromStdString(item).split(" | ");
        for (CountedRef<DesktopMenu> const& each : MenuBarMenus()) {
            QMenu* menu = each->toolkitMenu();
            if (plainTitle(menu->title()) != path.front())
                continue;
            QAction* found = nullptr;
            for (QString const& title : path.mid(1)) {
                Q_EMIT menu->aboutToShow();
                const QList<QAction*> actions = menu->actions();
                const auto same = std::ranges::find_if(
                    actions, [&](QAction const* action) { return plainTitle(action->text()) == title; });
                found = same == actions.end() ? nullptr : *same;
                if (!found || !found->menu())
                    break;
                menu = found->menu();
            }
            return found;
        }
        return nullptr;
    }

    void choose(std::string const& item, Place const& place)
    {
        QAction* const action = find(item);
        if (!action || !action->isEnabled())
            return;
        ++chosen;
        triggerAndCloseMenus(*action);
        const auto wrong = [&](std::string const& fault) {
            std::printf("wrong: %s with %s selected: %s\n", item.c_str(), place.name, fault.c_str());
        };
        if (const std::string failed = takeFailedAssertions(); !failed.empty())
            wrong(failed);
        if (notebook && isCaretHidden())
            wrong("nobody would see what is typed");
        if (notebook && !isUndone() && !mayStay(item))
            wrong("Undo leaves " + difference());
        if (!notebook || GetEvaluationServices().hasRunningEvaluation(*notebook) || fileText() != before) {
            open(place);
        } else {
            closeOthers(notebook.get());
            place.select(*notebook);
        }
    }
    bool isCaretHidden() const
    {
        if (!notebook->selection.content)
            return false;
        Cell const& place = OutermostCell(*notebook->selection.anchorCell);
        return place.isHidden || CellIsClosed(place);
    }
    // The items of a menu that comes up, as that with possible names, are nobody's choice.
    static void triggerAndCloseMenus(QAction& action)
    {
        QTimer closing;
        QObject::connect(&closing, &QTimer::timeout, [] {
            if (QWidget* const menu = QApplication::activePopupWidget())
                menu->close();
        });
        closing.start(10);
        action.trigger();
    }
    bool isUndone()
    {
        constexpr int most = 3;
        for (int i = 0; i < most && fileText() != before; ++i)
            notebook->changes().undo();
        return fileText() == before;
    }
    std::string difference()
    {
        const std::string now = fileText();
        const std::size_t start = std::size_t(std::ranges::mismatch(now, before).in1 - now.begin());
        return now.substr(start > 30 ? start - 30 : 0, 150);
    }

    LiveRef<Notebook> notebook;
    std::string before;
    int chosen = 0;
};

}
