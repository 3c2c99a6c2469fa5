#include "Platform/Toolkit/ReachGuard.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/TextResources.h"

#include <cerrno>
#include <cstring>
#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QDialog>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPushButton>
#include <QToolTip>
#include <QUrl>
#include <QValidator>

namespace {

class NameInReach final : public QValidator
{
public:
    explicit NameInReach(ReachGuard& guard) : QValidator(&guard), guard_(guard) {}

    State validate(QString& name, int&) const override
    {
        guard_.letToolkitHear(guard_.answers(name));
        return Acceptable;
    }

private:
    ReachGuard const& guard_;
};

// The folder or file that a press on a list means.
QString pathUnder(QWidget const& pressed, QEvent const& event)
{
    auto const* const list = qobject_cast<QAbstractItemView const*>(pressed.parentWidget());
    auto const* const press = dynamic_cast<QMouseEvent const*>(&event);
    if (!list || !press)
        return {};
    const QVariant place = list->indexAt(press->position().toPoint()).data(QFileSystemModel::FilePathRole);
    return place.typeId() == QMetaType::QUrl ? place.toUrl().toLocalFile() : place.toString();
}

bool isReturn(QEvent const& event)
{
    auto const* const key = dynamic_cast<QKeyEvent const*>(&event);
    return key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter);
}

bool isWithin(QWidget const* widget, QDialog const& dialog)
{
    while (widget && widget != &dialog)
        widget = widget->parentWidget();
    return widget;
}

bool isToLeave(QDialog const& dialog, QWidget const& pressed, QEvent const& event)
{
    auto const* const key = dynamic_cast<QKeyEvent const*>(&event);
    auto const* const buttons = dialog.findChild<QDialogButtonBox*>();
    return (key && key->key() == Qt::Key_Escape) ||
           (buttons && buttons->button(QDialogButtonBox::Cancel) == &pressed);
}

}

SilenceGuard::SilenceGuard(QDialog& dialog) : QObject(&dialog), dialog_(dialog)
{
    qApp->installEventFilter(this);
}

void SilenceGuard::tell(std::string const& why) const
{
    told_ = why;
    QToolTip::showText(dialog_.mapToGlobal(dialog_.rect().center()), QString::fromStdString(why), &dialog_);
}

bool SilenceGuard::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isPress = event->type() == QEvent::KeyPress || event->type() == QEvent::Shortcut ||
                         event->type() == QEvent::MouseButtonPress ||
                         event->type() == QEvent::MouseButtonDblClick;
    if (isPress)
        told_.clear();
    else if (event->type() == QEvent::MouseButtonRelease && !told_.empty())
        tell(told_); // it has just taken the tip away
    auto* const widget = isPress ? qobject_cast<QWidget*>(receiver) : nullptr;
    return isWithin(widget, dialog_) && !isToLeave(dialog_, *widget, *event) && !mayPress(*widget, *event);
}

ReachGuard::ReachGuard(QDialog& dialog, QLineEdit* field, std::function<QDir()> folder)
    : SilenceGuard(dialog), field_(field), completer_(field ? field->completer() : nullptr),
      folder_(std::move(folder))
{
    if (completer_)
        completer_->setParent(&dialog); // a field deletes its own once it has none
    if (field)
        field->setValidator(new NameInReach(*this));
}

void ReachGuard::letToolkitHear(bool isToHear) const
{
    if (field_->signalsBlocked() != isToHear)
        return;
    field_->blockSignals(!isToHear);
    field_->setCompleter(isToHear ? completer_ : nullptr);
    if (!isToHear && completer_)
        completer_->setWidget(field_); // its list may be handing on the very key
}

bool ReachGuard::answers(QString const& name) const
{
    const bool isAtHome = name.startsWith(QLatin1Char('~'));
    const std::string path = (isAtHome ? QDir::homePath() : folder_().absoluteFilePath(name)).toStdString();
    if (IsInReach(path))
        return true;
    const std::string format = GetTextResourceString(TextResource::cannotOpenFile);
    const MessageArgument arguments[] = {path, std::strerror(ETIMEDOUT)};
    tell(FormatMessageText(format, arguments));
    return false;
}

bool ReachGuard::mayPress(QWidget const& pressed, QEvent const& event) const
{
    const bool isTyped = &pressed == field_ && !isReturn(event);
    if (field_ && field_->signalsBlocked() && !isTyped) {
        const QString name = field_->text();
        if (answers(name)) {
            letToolkitHear(true);
            Q_EMIT field_->textChanged(name);
        } else if (isReturn(event)) {
            return false;
        }
    }
    return isTyped || (answers({}) && answers(pathUnder(pressed, event)));
}
