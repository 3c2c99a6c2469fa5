#include "Platform/Toolkit/SystemDialog.h"

#include "Foundation/Assertions.h"
#include "Foundation/NoLoopScope.h"
#include "Platform/EventLoop.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <QApplication>
#include <QDialog>
#include <QWindow>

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
    QWidget const* const below = isShown ? parent->toolkitWidget() : QApplication::activeWindow();
    if (below)
        dialog.windowHandle()->setTransientParent(below->windowHandle());
    dialog.setWindowModality(isShown && !blocksAll ? Qt::WindowModal : Qt::ApplicationModal);
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    PostTickleEvent(); // for what has waited
    return isAccepted;
}

bool IsSystemDialogOpen()
{
    const auto* const modal = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    return modal && modal->windowModality() == Qt::ApplicationModal;
}
