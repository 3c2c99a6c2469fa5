#include "Platform/Toolkit/SystemDialog.h"

#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventLoop.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QMessageBox>
#include <QPointer>
#include <QSettings>
#include <QStandardPaths>
#include <QWindow>
#include <unistd.h>

namespace {

bool isAwayFromHome = false;

// A disk of this computer, too, may keep whoever writes waiting.
bool isHomeInReach()
{
    const std::string home = QDir::homePath().toStdString();
    return IsInReach(home) && EndsSoon([home] { AwaitWriting(home); });
}

void keepSettingsIn(QString const& folder)
{
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, folder);
}

}

void AwaitWriting(std::string const& folder)
{
    const int file = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600);
    if (file >= 0)
        close(file);
}

HomeOfDialogs::HomeOfDialogs() : isAway_(!isAwayFromHome && !isHomeInReach())
{
    if (!isAway_)
        return;
    isAwayFromHome = true;
    keepSettingsIn(QStringLiteral("/dev/null"));
    // It is the home folder from the start on.
    std::error_code none;
    workingFolder_ = std::filesystem::current_path(none);
    std::filesystem::current_path(folder().toStdString(), none);
}

HomeOfDialogs::~HomeOfDialogs()
{
    if (!isAway_)
        return;
    isAwayFromHome = false;
    keepSettingsIn(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation));
    // The system goes back there once the disk answers.
    CallOnThread([folder = workingFolder_] {
        std::error_code none;
        std::filesystem::current_path(folder, none);
    });
}

QString HomeOfDialogs::folder()
{
    return isAwayFromHome ? QStringLiteral("/var/tmp") : QDir::homePath(); // which a restart leaves alone
}

HomeOfNewDialog::HomeOfNewDialog() : home_(isAwayFromHome ? qgetenv("HOME") : QByteArray())
{
    if (!home_.isNull())
        qputenv("HOME", "/");
}

HomeOfNewDialog::~HomeOfNewDialog()
{
    if (!home_.isNull())
        qputenv("HOME", home_);
}

bool MayUseHome()
{
    if (isHomeInReach())
        return true;
    ReportError(TextResource::cannotOpenFile, QDir::homePath().toStdString(), std::strerror(ETIMEDOUT));
    return false;
}

bool RunSystemDialog(QDialog& dialog, DesktopWindow* parent, bool blocksAll)
{
    if (!CheckThat(!NoLoopScope::isOpen()))
        return false;
    const CallbackScope callback;
    const ModalScope modal;
    // No widget of the program becomes the dialog's parent: it would take the dialog along when it closes.
    dialog.winId();
    if (dialog.windowTitle().isEmpty()) // a question; lists of windows would say that it has no name
        dialog.windowHandle()->setTitle(QCoreApplication::applicationName());
    const bool isShown = parent && parent->isVisible();
    if (isShown && !parent->isActive())
        parent->select();
    const QPointer<QWidget> below = isShown ? parent->toolkitWidget() : QApplication::activeWindow();
    if (below)
        dialog.windowHandle()->setTransientParent(below->windowHandle());
    // Who waits for an earlier dialog has its answer only after this one's: nobody may give it meanwhile.
    const bool blocksOne = isShown && !blocksAll && !ModalScope::isNested();
    dialog.setWindowModality(blocksOne ? Qt::WindowModal : Qt::ApplicationModal);
    if (!qobject_cast<QMessageBox*>(&dialog)) // a question is answered by who has seen it
        InputQueue::shared().handKeysTo(dialog.windowHandle());
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    // When a question closes together with the dialog that has asked it, some desktops choose any window.
    QWidget const* const active = QApplication::activeWindow();
    if (below && (!active || active == &dialog))
        below->activateWindow();
    RequestIdlePass(); // for what has waited
    return isAccepted;
}

bool IsSystemDialogOpen()
{
    const auto* const modal = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    return modal && modal->windowModality() == Qt::ApplicationModal;
}
