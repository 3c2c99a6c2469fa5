// Plays a script of what a person does in the running program, from its start to its end. A fixture
// NAME.session stands in any folder of tests; Application-tests runs each in a process and a home of its own,
// and compares what shows after each line with NAME.dump. By hand:
//
//     tools/run-test build/test/tests/Application-tests --session FILE.session
//
// docs/steps.md tells what a line can hold. Behind ":" stand the cells of a notebook that opens.
//
// Steps come from timers of the main loop, so they reach modal dialogs and alerts too.
#pragma once

#include "Application/Startup.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/Threads.h"
#include "Foundation/Ticks.h"
#include "Menus/MenuBar.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Application.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Steps.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Support/Fixtures.h"
#include "Support/Patience.h"
#include "Support/ShownState.h"

#include <cstdio>
#include <deque>
#include <functional>
#include <memory>
#include <QKeyEvent>
#include <QMenu>

namespace test {

class Session final : private StepPlayer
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
        installDocumentation();
        timer = GetMainLoop()->makeTimer([this] { playNext(); });
        timer->start(Moment, false);
    }

private:
    // In which windows open and answer, and until which something must have shown.
    static constexpr double Moment = 0.02;
    static constexpr int MostMoments = int(double(Patience.count()) / Moment);

    // A small add-on of the user's own.
    static void installDocumentation()
    {
        const std::filesystem::path folder = std::filesystem::path(GetStartupDirectories().userBase) /
                                             "Applications/Knots/Documentation/English";
        std::filesystem::create_directories(folder);
        std::filesystem::copy(sourcePath("tests/Dialogs/Documentation"), folder,
                              std::filesystem::copy_options::recursive |
                                  std::filesystem::copy_options::overwrite_existing);
    }

    void readLine(std::string const& line)
    {
        steps.push_back([line] { say(line + '\n'); });
        if (line.empty() || line.front() == '=')
            return;
        if (line.front() == ':') {
            steps.push_back([cells = line.substr(1)] { openCells(cells); });
            steps.push_back([this] { awaitKeyboard(50); });
        } else
            for (Step step : ReadSteps(line))
                for (int count = std::exchange(step.count, 1); count > 0; --count)
                    steps.push_back([this, step] { play(step); });
        steps.push_back([] { say(shownState()); });
    }

    void playNext()
    {
        ++ticks;
        if (const std::string line = steps.empty() && more ? more() : std::string(); !line.empty())
            readLine(line);
        if (steps.empty()) {
            say("the program still runs\n");
            return Application::shared().quit();
        }
        // The step may open a dialog, whose loop then brings the next one.
        timer->start(Moment, false);
        if (!activateFrontWindow())
            return;
        const std::function<void()> step = std::move(steps.front());
        steps.pop_front();
        step();
    }

    // Gives the front window the keyboard, as window managers do; answers whether it had it already.
    static bool activateFrontWindow()
    {
        QWidget* const modal = QApplication::activeModalWidget();
        DesktopWindow* const front = GetFrontNonFloatingWindow(); // palettes never take the keyboard
        QWidget* const wanted = modal ? modal : front ? front->toolkitWidget() : nullptr;
        if (!wanted || wanted->isActiveWindow() || (!modal && QGuiApplication::focusWindow()))
            return true;
        wanted->activateWindow();
        return false;
    }

    // A new window takes it from a dialog in a while, unless the dialog has come with it.
    void awaitKeyboard(int moments)
    {
        if (moments > 0 && openDialog() && !QApplication::activeModalWidget())
            steps.push_front([=, this] { awaitKeyboard(moments - 1); });
    }

    static void say(std::string const& text)
    {
        std::fputs(text.c_str(), stdout);
        std::fflush(stdout);
    }
    void complain(std::string const& fault) override { say("  " + fault + '\n'); }

    static void openCells(std::string const& cells)
    {
        static int count = 0;
        const std::string path =
            std::filesystem::path(std::getenv("HOME")) / ("Notebook-" + std::to_string(++count) + ".nb");
        std::ofstream(path) << "Notebook[{" << cells << "}]\n";
        RunUserCommand({.command = CommandOrOption::Open, .argument = MakeStringExpr(path.c_str())});
    }

    void command(CommandRecord const& record) override
    {
        if (!RunUserCommand(record))
            complain("refused: " + std::string(CommandName(record.command)));
    }

    void sendKey(int key, Qt::KeyboardModifiers modifiers, QString const& text)
    {
        QWidget* const popUp = QApplication::activePopupWidget();
        QWindow* window = popUp ? popUp->windowHandle() : QGuiApplication::focusWindow();
        // It gets the keyboard back a moment after a menu has closed.
        if (DesktopWindow* const front = GetFrontNonFloatingWindow(); front && !window)
            window = front->toolkitWidget()->windowHandle();
        if (!window)
            return complain("no window has the keyboard");
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, modifiers, text);
            SendToWindow(window, event);
        }
    }
    void key(DesktopEvent const& event) override
    {
        sendKey(event.keyCode, ToKeyboardModifiers(event.modifiers), ToQString(event.text));
    }
    void type(std::u16string_view text) override
    {
        const QString character = ToQString(text);
        sendKey(character.toUpper().front().unicode(),
                character.front().isUpper() ? Qt::ShiftModifier : Qt::NoModifier, character);
    }

    void chooseMenuItem(std::string const& item) override
    {
        const QStringList path = QString::fromStdString(item).split(" | ");
        QMenu* menu = nullptr;
        for (CountedRef<DesktopMenu> const& each : MenuBarMenus())
            if (plainTitle(each->toolkitMenu()->title()) == path.front())
                menu = each->toolkitMenu();
        for (QString const& title : path.mid(1)) {
            if (menu)
                Q_EMIT menu->aboutToShow();
            const QList<QAction*> actions = menu ? menu->actions() : QList<QAction*>();
            const auto found = std::ranges::find_if(
                actions, [&](QAction const* action) { return plainTitle(action->text()) == title; });
            if (found == actions.end())
                return complain("no such menu item: " + title.toStdString());
            QAction* const action = *found;
            if (action->menu()) {
                menu = action->menu();
                continue;
            }
            const bool isEnabled = action->isEnabled();
            Q_EMIT menu->aboutToHide();
            return isEnabled ? action->trigger() : complain("disabled: " + title.toStdString());
        }
    }

    void useDialogItem(std::string const& item) override
    {
        const QString text = QString::fromStdString(item);
        const QString title = text.section('=', 0, 0), value = text.section('=', 1);
        QWidget* const dialog = openDialog();
        for (QWidget* const widget : dialog ? dialog->findChildren<QWidget*>() : QList<QWidget*>()) {
            auto* const button = qobject_cast<QAbstractButton*>(widget);
            const QString name = button ? plainTitle(button->text()) : labelOf(*widget);
            if (!widget->isVisible() || name != title)
                continue;
            if (!widget->isEnabled())
                return complain("disabled: " + title.toStdString());
            if (button)
                return button->click();
            widget->setFocus();
            if (!value.isEmpty())
                choose(*widget, value);
            return;
        }
        complain("no such item: " + title.toStdString());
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

    void waitFor(std::string const& text) override { waitFor(text, MostMoments); }
    void waitFor(std::string const& text, int moments)
    {
        if ((shownState() + shownMessage()).find(text) != std::string::npos)
            return;
        if (moments == 0)
            return complain("never shown: " + text);
        steps.push_front([=, this] { waitFor(text, moments - 1); });
    }

    void press(StepPress const& press, int) override
    {
        const CountedRef<NotebookWindow> window(dynamic_cast<NotebookWindow*>(GetFrontDocumentWindow()));
        Cell* const pressed = window ? window->notebook()->cells.at(press.cell - 1) : nullptr;
        if (!pressed || press.from.isCharacter)
            return complain("no such place");
        const LiveRef<Cell> cell = *pressed; // a link shows others in its place
        Point corner;
        const auto send = [&](EventKind kind, StepPlace const& place) {
            if (cell)
                corner = window->view().placeOf(*cell);
            const double scale = window->magnification();
            DesktopEvent event(kind);
            event.window = window.get();
            event.button = MouseButton::Primary;
            event.modifiers = press.modifiers;
            event.time = ticks;
            event.location =
                window->view().convertPoint({FixCoord((corner.x + place.x * FixCoordsPerPoint) * scale),
                                             FixCoord((corner.y + place.y * FixCoordsPerPoint) * scale)},
                                            nullptr);
            SendInput(event);
        };
        send(EventKind::MouseDown, press.from);
        if (press.to)
            send(EventKind::MouseDragged, *press.to);
        send(EventKind::MouseUp, press.to.value_or(press.from));
    }

    std::deque<std::function<void()>> steps;
    std::function<std::string()> more;
    std::unique_ptr<MainLoop::Timer> timer;
    // One for each step: two clicks are a double click on a slow machine, too.
    std::uint32_t ticks = TickCount();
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
    eventually([] { return RunningThread::count() == 0; });
    return 0;
}

}
