// Plays a script of what a person does in the running program, from its start to its end. A fixture
// NAME.session stands in any folder of tests; Application-tests runs each in a process and a home of its own,
// and compares what shows after each line with NAME.dump. By hand:
//
//     tools/run-test build/test/tests/Application-tests --session FILE.session
//
//     = A title, which only stands there
//     : Cell["One", "Section"], Cell[BoxData["x"], "Input"]
//     "a+b" Shift-Left*2 !Copy !Style:"Text"
//     {Edit | Copy As | Plain Text}
//     @2 @2:90,10*2 @2:70,10-120,10 Shift-@3
//     [Find] "x" [Find Next] [Scope=Selection]
//     ?"Out[1]="
//
// Behind ":" stand the cells of a notebook that opens. Typed text stands in quotes, a command behind "!",
// with its argument behind a colon; menu items stand in braces. "@" clicks into a cell, at a place counted in
// points from its corner, or drags to another one. Brackets hold an item of the dialog in front, as it is
// labelled: a button is pressed, a field gets the caret, and in pop-ups and lists the text behind "=" is
// chosen. "?" waits until the text shows. "*2" repeats, which makes a double click.
//
// Steps come from timers of the main loop, so they reach modal dialogs and alerts too.
#pragma once

#include "Application/Startup.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/ShellState.h"
#include "Foundation/System/MainLoop.h"
#include "Menus/MenuBar.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Controls/MacControl.h"
#include "Platform/MacQuorvelline.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Support/Fixtures.h"
#include "Support/ShownState.h"

#include <cstdio>
#include <deque>
#include <functional>
#include <memory>
#include <QKeyEvent>
#include <QMenu>

namespace test {

class Session
{
public:
    // Plays from the moment that the program's main loop runs.
    explicit Session(std::string const& script)
    {
        for (std::size_t start = 0; start < script.size();) {
            const std::size_t end = std::min(script.find('\n', start), script.size());
            readLine(script.substr(start, end - start));
            start = end + 1;
        }
    }

    // Goes on with the lines that it gives, until an empty one.
    void continueWith(std::function<std::string()> source) { more = std::move(source); }

    void start()
    {
        GetStartupDirectories().executable = programPath("QuorKernel"); // kernels stand beside the program
        timer = GetMainLoop()->makeTimer([this] { playNext(); });
        timer->start(Moment, false);
    }

private:
    using Step = std::function<void()>;

    // In which windows open and answer, and until which something must have shown.
    static constexpr double Moment = 0.02;
    static constexpr int MostMoments = 1500;

    void readLine(std::string const& line)
    {
        steps.push_back([line] { say(line + '\n'); });
        if (line.empty() || line.front() == '=')
            return;
        if (line.front() == ':')
            steps.push_back([cells = line.substr(1)] { openCells(cells); });
        else
            readSteps(line);
        steps.push_back([] { say(shownState()); });
    }

    void readSteps(std::string_view line)
    {
        while (!(line = line.substr(std::min(line.find_first_not_of(' '), line.size()))).empty()) {
            std::size_t end = endOfStep(line);
            const std::string word(line.substr(0, end));
            line.remove_prefix(end);
            int count = 1;
            if (line.starts_with('*')) {
                end = std::min(line.find(' '), line.size());
                count = std::atoi(std::string(line.substr(1, end)).c_str());
                line.remove_prefix(end);
            }
            for (; count > 0; --count)
                steps.push_back([this, word] { play(word); });
        }
    }

    // What is quoted or in brackets may hold blanks.
    static std::size_t endOfStep(std::string_view line)
    {
        std::size_t end = 0;
        while (end < line.size() && line[end] != ' ' && (line[end] != '*' || end == 0)) {
            const char closing = line[end] == '"' ? '"' : line[end] == '[' ? ']' : line[end] == '{' ? '}' : 0;
            end = closing ? line.find(closing, end + 1) : end;
            if (end == line.npos)
                return line.size();
            ++end;
        }
        return end;
    }

    void playNext()
    {
        if (const std::string line = steps.empty() && more ? more() : std::string(); !line.empty())
            readLine(line);
        if (steps.empty()) {
            say("the program still runs\n");
            return MacQuorvelline::shared().quit();
        }
        // The step may open a dialog, whose loop then brings the next one.
        timer->start(Moment, false);
        if (!activateFrontWindow())
            return;
        const Step step = std::move(steps.front());
        steps.pop_front();
        step();
    }

    // Gives the front window the keyboard, as window managers do; answers whether it had it already.
    static bool activateFrontWindow()
    {
        QWidget* const modal = QApplication::activeModalWidget();
        MacWindow* const front = GetFrontMacWindow();
        QWidget* const wanted = modal ? modal : front ? front->toolkitWidget() : nullptr;
        if (!wanted || wanted->isActiveWindow() || (!modal && QGuiApplication::focusWindow()))
            return true;
        wanted->activateWindow();
        return false;
    }

    void play(std::string const& step)
    {
        const std::string inner = step.size() > 1 ? step.substr(1, step.size() - 2) : step;
        if (step.front() == '"')
            typeText(FromUTF8(inner));
        else if (step.front() == '!')
            runCommand(step.substr(1));
        else if (step.front() == '{')
            chooseMenuItem(QString::fromStdString(inner).split(" | "));
        else if (step.front() == '[')
            useItem(QString::fromStdString(inner));
        else if (step.front() == '?')
            waitFor(step.substr(2, step.size() - 3), MostMoments);
        else if (const std::size_t place = step.find('@'); place != step.npos)
            click(step.substr(place + 1), KeyPress(step.substr(0, place) + "a").modifiers);
        else
            pressKey(KeyPress(step), step);
    }

    static void say(std::string const& text)
    {
        std::fputs(text.c_str(), stdout);
        std::fflush(stdout);
    }

    static void openCells(std::string const& cells)
    {
        static int count = 0;
        const std::string path =
            std::filesystem::path(std::getenv("HOME")) / ("Notebook-" + std::to_string(++count) + ".nb");
        std::ofstream(path) << "Notebook[{" << cells << "}]\n";
        DispatchMenuCommand({.command = NMenuCommand::Open, .argument = MakeStringExpr(path.c_str())});
    }

    static void runCommand(std::string const& text)
    {
        const std::size_t colon = std::min(text.find(':'), text.size());
        MenuCommandRecord record{CommandNumberFromName(text.substr(0, colon))};
        if (colon < text.size())
            record.argument = ParseStringToExpr(text.substr(colon + 1));
        if (record.command == NMenuCommand::None)
            say("  no such command: " + text + '\n');
        else if (!DispatchMenuCommand(record))
            say("  refused: " + text + '\n');
    }

    static void sendKey(int key, Qt::KeyboardModifiers modifiers, QString const& text)
    {
        QWidget* const popUp = QApplication::activePopupWidget();
        QWindow* const window = popUp ? popUp->windowHandle() : QGuiApplication::focusWindow();
        if (!window)
            return say("  no window has the keyboard\n");
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, modifiers, text);
            SendToWindow(window, event);
        }
    }
    static void pressKey(MacEvent const& press, std::string const& name)
    {
        if (press.keyCode)
            sendKey(press.keyCode, ToKeyboardModifiers(press.modifiers), ToQString(press.text));
        else
            say("  no such key: " + name + '\n');
    }
    static void typeText(std::u16string_view text)
    {
        for (const QChar character : ToQString(text))
            sendKey(character.toUpper().unicode(), character.isUpper() ? Qt::ShiftModifier : Qt::NoModifier,
                    character);
    }

    static void chooseMenuItem(QStringList const& path)
    {
        QMenu* menu = nullptr;
        for (FERef<MacMenu> const& each : MenuBarMenus())
            if (plainTitle(each->toolkitMenu()->title()) == path.front())
                menu = each->toolkitMenu();
        for (QString const& title : path.mid(1)) {
            if (menu)
                Q_EMIT menu->aboutToShow();
            const QList<QAction*> actions = menu ? menu->actions() : QList<QAction*>();
            const auto found = std::ranges::find_if(
                actions, [&](QAction const* action) { return plainTitle(action->text()) == title; });
            if (found == actions.end())
                return say("  no such menu item: " + title.toStdString() + '\n');
            QAction* const action = *found;
            if (action->menu()) {
                menu = action->menu();
                continue;
            }
            const bool isEnabled = action->isEnabled();
            Q_EMIT menu->aboutToHide();
            return isEnabled ? action->trigger() : say("  disabled: " + title.toStdString() + '\n');
        }
    }

    static void useItem(QString const& text)
    {
        const QString title = text.section('=', 0, 0), value = text.section('=', 1);
        QWidget* const dialog = openDialog();
        for (QWidget* const widget : dialog ? dialog->findChildren<QWidget*>() : QList<QWidget*>()) {
            auto* const button = qobject_cast<QAbstractButton*>(widget);
            const QString name = button ? plainTitle(button->text()) : labelOf(*widget);
            if (!widget->isVisible() || name != title)
                continue;
            if (!widget->isEnabled())
                return say("  disabled: " + title.toStdString() + '\n');
            if (button)
                return button->click();
            widget->setFocus();
            if (!value.isEmpty())
                choose(*widget, value);
            return;
        }
        say("  no such item: " + title.toStdString() + '\n');
    }
    static void choose(QWidget& widget, QString const& value)
    {
        if (auto* const choice = qobject_cast<QComboBox*>(&widget)) {
            choice->setCurrentText(value);
            Q_EMIT choice->activated(choice->currentIndex());
        } else if (auto* const list = qobject_cast<QListWidget*>(&widget)) {
            for (QListWidgetItem* const item : list->findItems(value, Qt::MatchExactly))
                list->setCurrentItem(item);
        }
    }

    void waitFor(std::string const& text, int moments)
    {
        if (shownState().find(text) != std::string::npos)
            return;
        if (moments == 0)
            return say("  never shown: " + text + '\n');
        steps.push_front([=, this] { waitFor(text, moments - 1); });
    }

    // "2", "2:30,10" or "2:5,10-60,10": a cell, a place in it, another one to drag to.
    static void click(std::string const& place, std::uint16_t modifiers)
    {
        int number = 0, x = 90, y = 10, toX = 0, toY = 0;
        const int read = std::sscanf(place.c_str(), "%d:%d,%d-%d,%d", &number, &x, &y, &toX, &toY);
        auto* const window = dynamic_cast<NotebookWindow*>(GetFrontDocumentWindow());
        cellRecord* const cell = window && read > 0 ? findCell(*window->notebook(), number) : nullptr;
        if (!cell)
            return say("  no such cell: " + place + '\n');
        const auto send = [&](EventKind kind, int pointsRight, int pointsDown) {
            const NPoint corner = window->view().placeOf(*cell);
            const double scale = window->magnification();
            MacEvent event(kind);
            event.window = window;
            event.button = MouseButton::Primary;
            event.modifiers = modifiers;
            event.location =
                window->view().convertPoint({FixCoord((corner.x + pointsRight * FixCoordsPerPoint) * scale),
                                             FixCoord((corner.y + pointsDown * FixCoordsPerPoint) * scale)},
                                            nullptr);
            SendInput(event);
        };
        const bool isDrag = read == 5;
        send(EventKind::MouseDown, x, y);
        if (isDrag)
            send(EventKind::MouseDragged, toX, toY);
        send(EventKind::MouseUp, isDrag ? toX : x, isDrag ? toY : y);
    }
    static cellRecord* findCell(Notebook& notebook, int number)
    {
        for (cellRecord& cell : notebook.cells)
            if (--number == 0)
                return &cell;
        return nullptr;
    }

    std::deque<Step> steps;
    std::function<std::string()> more;
    std::unique_ptr<MainLoop::Timer> timer;
};

// In a process of its own: runs the program, and shows what the session makes of it.
inline int playSession(Session& played)
{
    qInstallMessageHandler([](QtMsgType, QMessageLogContext const&, QString const& message) {
        if (!message.startsWith("This plugin does not support"))
            std::fprintf(stderr, "%s\n", message.toStdString().c_str());
    });
    static Session* const session = &played;
    qAddPreRoutine([] {
        QMetaObject::invokeMethod(
            qApp, [] { session->start(); }, Qt::QueuedConnection);
    });
    std::string top = programPath(), option = "-topDirectory", name = "quorvelline";
    char* arguments[] = {name.data(), option.data(), top.data(), nullptr};
    std::printf("the program ends with status %d\n", RunProgram(3, arguments));
    return 0;
}

}
