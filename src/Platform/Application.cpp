#include "Platform/Application.h"
#include "Platform/Exchange/ClipboardManager.h"
#include "Platform/Exchange/ExchangedData.h"

#include "Foundation/Assertions.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Mounts.h"
#include "Foundation/NoLoopScope.h"
#include "Images/PixelBuffer.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/DeadKeys.h"
#include "Platform/Toolkit/DesktopStyle.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ReadableView.h"
#include "Platform/Toolkit/StrayClicks.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/WindowOrder.h"

#include <algorithm>
#include <clocale>
#include <QApplication>
#include <QDir>
#include <QFileOpenEvent>
#include <QIcon>
#include <QImageReader>
#include <QSessionManager>
#include <QThread>
#include <QThreadPool>
#include <QTimer>
#include <QWidget>
#include <unistd.h>

namespace {

constexpr int MostImageMegabytes = int(PixelBuffer::MostBytes >> 20);

// What the desktop wants of the application itself: to open documents, and to end with the session.
class DesktopRequests final : public QObject
{
public:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::FileOpen)
            openFile(static_cast<QFileOpenEvent*>(event)->file());
        else if (event->type() == QEvent::Quit)
            quit();
        else
            return false;
        return true;
    }

    void follow(QApplication& application)
    {
        QObject::connect(&application, &QGuiApplication::commitDataRequest, this,
                         [this](QSessionManager& session) { save(session); });
        QObject::connect(&application, &QGuiApplication::saveStateRequest, this, rememberFiles);
    }

private:
    static Application::Handlers const& handlers() { return Application::shared().handlers(); }

    static void openFile(QString const& path)
    {
        DesktopEvent open(EventKind::OpenDocuments);
        open.setParameter(EventParameter::Paths, std::vector{path.toStdString()});
        Application::shared().handleEvent(open);
    }

    void save(QSessionManager& session)
    {
        if (handlers().keepDocuments)
            handlers().keepDocuments();
        if (!handlers().saveForLogOut || !session.allowsInteraction())
            return;
        const CallbackScope scope;
        const bool isSaved = handlers().saveForLogOut();
        session.release();
        if (!isSaved)
            session.cancel();
    }

    static void rememberFiles(QSessionManager& session)
    {
        QStringList words{QCoreApplication::applicationFilePath()};
        if (handlers().openFiles)
            for (std::string const& path : handlers().openFiles())
                words.push_back(QString::fromStdString(path));
        session.setRestartCommand(words);
    }

    static void quit()
    {
        if (handlers().quit)
            handlers().quit();
        else
            Application::shared().quit();
    }
};

QtMessageHandler printMessage = nullptr;

// Without its display the toolkit ends the program at once. What it writes before is the only sign of that.
void followMessage(QtMsgType type, QMessageLogContext const& context, QString const& message)
{
    // Without a display it says so of every window, and without a session, as under cron, that it has no
    // folder for it; scripts want to see what went wrong.
    if (message.startsWith(u"This plugin does not support") || message.startsWith(u"QStandardPaths: "))
        return;
    // The toolkit would abort with advice to install the program again.
    if (type == QtFatalMsg && message.contains(u"no Qt platform plugin")) {
        std::fputs("There is no display here that could show a window.\n", stderr);
        _exit(1);
    }
    printMessage(type, context, message);
    const bool isEnd =
        message.startsWith(u"The X11 connection broke") || message.startsWith(u"The Wayland connection");
    if (auto* const keep = Application::shared().handlers().keepDocuments;
        isEnd && keep && QThread::currentThread() == qApp->thread())
        keep();
}

// What is left when all documents are closed has to stay in reach.
bool showsDocument()
{
    return std::ranges::any_of(WindowOrder::all(), [](DesktopWindow const* window) {
        return window->isVisible() && !window->hasAttribute(HideInBackground);
    });
}

// While the user works in another program; not for the moment between two of our own windows.
void followForeground(QApplication& application)
{
    constexpr int MomentMilliseconds = 250;
    QObject::connect(&application, &QGuiApplication::applicationStateChanged, &application, [&application] {
        QTimer::singleShot(MomentMilliseconds, &application, [] {
            const bool areShown =
                QGuiApplication::applicationState() == Qt::ApplicationActive || !showsDocument();
            for (DesktopWindow* const window : WindowOrder::all())
                window->showInForeground(areShown);
        });
    });
}

}

struct Application::Toolkit
{
    Toolkit(int& argumentCount, char** arguments) : application(argumentCount, arguments)
    {
        followForeground(application);
        desktopRequests.follow(application);
    }

    QApplication application;
    DesktopRequests desktopRequests;
    StrayClicks strayClicks;
};

Application::Application() = default;
Application::~Application() = default;

Application& Application::shared()
{
    // The toolkit's own statics end before ours would.
    static Everlasting<Application> only;
    return *only;
}

// There the toolkit does not look for pointers and icons. It does so on the main thread, when they are first
// shown.
static bool isOnDiskOfOthers(QString const& folder)
{
    return !folder.startsWith(QLatin1Char(':')) && !MountOfOthers(folder.toStdString()).empty();
}

void Application::initialize(int& argumentCount, char** arguments)
{
    if (toolkit_)
        return;
    QCoreApplication::setApplicationName(QStringLiteral("Quorvelline"));
    QGuiApplication::setDesktopFileName(QStringLiteral("org.quorvelline.FrontEnd"));
    printMessage = qInstallMessageHandler(followMessage);
    if (isOnDiskOfOthers(QDir::homePath())) {
        KeepCompositions();
        if (!qEnvironmentVariableIsSet("XCURSOR_PATH"))
            qputenv("XCURSOR_PATH", "/usr/share/icons:/usr/share/pixmaps");
    }
    toolkit_ = std::make_unique<Toolkit>(argumentCount, arguments);
    UseDesktopStyle();
    QStringList icons = QIcon::themeSearchPaths();
    if (icons.removeIf(isOnDiskOfOthers) > 0)
        QIcon::setThemeSearchPaths(icons);
    // The toolkit has set the user's locale; the program's numbers have points.
    std::setlocale(LC_NUMERIC, "C");
    QApplication::setQuitOnLastWindowClosed(false);
    QImageReader::setAllocationLimit(MostImageMegabytes);
    // The toolkit would divide every small area that it fills among all processors, which takes longer.
    QThreadPool::globalInstance()->setMaxThreadCount(1);
    toolkit_->application.installEventFilter(&InputQueue::shared());
    toolkit_->application.installEventFilter(&toolkit_->strayClicks);
    toolkit_->application.installNativeEventFilter(&DeadKeys::shared());
    toolkit_->application.installEventFilter(&toolkit_->desktopRequests);
    ServeScreenReaders();
    StartToolkitLoop();
}

void Application::setIcon(std::string const& path)
{
    QGuiApplication::setWindowIcon(QIcon(QString::fromStdString(path)));
}

bool Application::areKeysHeld(std::uint16_t modifiers) const
{
    return (ToEventModifiers(QGuiApplication::queryKeyboardModifiers()) & modifiers) == modifiers;
}

void Application::setHandlers(Handlers const& handlers)
{
    handlers_ = handlers;
}

int Application::run()
{
    CheckThat(!NoLoopScope::isOpen());
    const int status = QApplication::exec();
    RenderPromisedData(std::chrono::seconds(1)); // the user has gone on to something else
    HandToClipboardManager(std::chrono::seconds(5));
    return status;
}

void Application::quit(int status)
{
    QCoreApplication::exit(status);
}

bool Application::handleEvent(DesktopEvent& event)
{
    std::vector<std::string> paths;
    std::string data;
    switch (event.kind) {
    case EventKind::OpenDocuments:
        if (handlers_.openDocuments && event.getParameter(EventParameter::Paths, paths))
            handlers_.openDocuments(paths);
        return true;
    case EventKind::ConsoleData:
        if (handlers_.consoleData && event.getParameter(EventParameter::Data, data))
            handlers_.consoleData(data);
        return true;
    case EventKind::StatusText:
        if (handlers_.statusText)
            handlers_.statusText(event.window, event.text);
        return true;
    case EventKind::ModifiersChanged:
        if (handlers_.modifiersChanged)
            handlers_.modifiersChanged();
        return true;
    default:
        return false;
    }
}

void Application::setFrontmost(bool allWindows)
{
    DesktopWindow* const front = GetFrontNonFloatingWindow();
    if (allWindows)
        for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
            if (window->isVisible() && window != front)
                window->toolkitWidget()->raise();
    if (front)
        front->select();
}
