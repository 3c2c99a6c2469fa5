#include "Platform/Toolkit/SystemDialog.h"

#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/EventLoop.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <cerrno>
#include <cstring>
#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QMessageBox>
#include <QPointer>
#include <QWindow>

bool MayUseHome()
{
    const std::string home = QDir::homePath().toStdString();
    if (IsInReach(home))
        return true;
    ReportError(TextResource::cannotOpenFile, home, std::strerror(ETIMEDOUT));
    return false;
}

bool RunSystemDialog(QDialog& dialog, MacWindow* parent, bool blocksAll)
{
    if (!FEAssert(!NoLoopScope::isOpen()))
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
    PostTickleEvent(); // for what has waited
    return isAccepted;
}

bool IsSystemDialogOpen()
{
    const auto* const modal = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    return modal && modal->windowModality() == Qt::ApplicationModal;
}
