// Keeps the toolkit's dialogs from looking at a silent disk: they do so on the main thread, whatever is typed
// or pressed. For the platform's own sources only.
#pragma once

#include <functional>
#include <QObject>
#include <QString>

class QDialog;
class QDir;
class QLineEdit;

// While the folder of the dialog is silent, all that can be done is to leave. Lives as long as the dialog.
class ReachGuard final : public QObject
{
public:
    // The field takes the name of a file, which counts from the folder.
    ReachGuard(QDialog& dialog, QLineEdit* field, std::function<QDir()> folder);

    // Otherwise the user is told.
    bool answers(QString const& name) const;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    QDialog& dialog_;
    const std::function<QDir()> folder_;
};
