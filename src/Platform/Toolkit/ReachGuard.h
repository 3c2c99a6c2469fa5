// Keep the toolkit's dialogs from waiting for what is silent: they do so on the main thread, whatever is
// typed or pressed. For the platform's own sources only.
#pragma once

#include <functional>
#include <QObject>
#include <QString>
#include <string>

class QCompleter;
class QDialog;
class QDir;
class QLineEdit;

// While that is silent which the dialog would ask, all that can be done is to leave. Lives as long as the
// dialog.
class SilenceGuard : public QObject
{
public:
    explicit SilenceGuard(QDialog& dialog);
    bool eventFilter(QObject* receiver, QEvent* event) final;

protected:
    virtual bool mayPress(QWidget const& pressed, QEvent const& event) const = 0;
    // Says it over the dialog.
    void tell(std::string const& why) const;

private:
    QDialog& dialog_;
    mutable std::string told_; // since the last press
};

// Against a silent disk.
class ReachGuard final : public SilenceGuard
{
public:
    // The field takes the name of a file, which counts from the folder.
    ReachGuard(QDialog& dialog, QLineEdit* field, std::function<QDir()> folder);

    // Otherwise the user is told.
    bool answers(QString const& name) const;
    // What is typed stays, whatever it names. The toolkit looks at each name that it hears of.
    void letToolkitHear(bool isToHear) const;

private:
    bool mayPress(QWidget const& pressed, QEvent const& event) const override;

    QLineEdit* const field_;
    QCompleter* const completer_;
    const std::function<QDir()> folder_;
};
