#include "Platform/Dialogs/DesktopAlert.h"

#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/Dialogs/UnattendedCall.h"
#include "Platform/Toolkit/AltLetters.h"
#include "Platform/Toolkit/SystemDialog.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QGridLayout>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {

constexpr std::array ButtonTitles = {
    TextResource::AlertButton1,  TextResource::AlertButton2,  TextResource::AlertButton3,
    TextResource::AlertButton4,  TextResource::AlertButton5,  TextResource::AlertButton6,
    TextResource::AlertButton7,  TextResource::AlertButton8,  TextResource::AlertButton9,
    TextResource::AlertButton10, TextResource::AlertButton11, TextResource::AlertButton12,
    TextResource::AlertButton13, TextResource::AlertButton14, TextResource::AlertButton15,
};

QString titleOf(AlertButton button)
{
    return ToQString(String(GetTextResourceString(ButtonTitles.at(std::size_t(button) - 1))));
}

QMessageBox::ButtonRole roleOf(AlertButton button, DesktopAlert const& alert)
{
    if (button == alert.cancelButton)
        return QMessageBox::RejectRole;
    if (button == AlertButton::DiscardChanges)
        return QMessageBox::DestructiveRole;
    return button == alert.defaultButton ? QMessageBox::AcceptRole : QMessageBox::ActionRole;
}

// Letters press buttons with Alt alone, and blanks those that Tab or an arrow has led to. A question can come
// up in the midst of a sentence or a formula, where these keys are typed, too: they lead after a pause, and
// only until somebody types on.
class QuestionBox final : public QMessageBox
{
public:
    using QMessageBox::QMessageBox;

    bool eventFilter(QObject* button, QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress) {
            constexpr int pause = 700; // milliseconds
            constexpr std::array leading = {Qt::Key_Tab,   Qt::Key_Backtab, Qt::Key_Left,
                                            Qt::Key_Right, Qt::Key_Up,      Qt::Key_Down};
            auto const& pressed = *static_cast<QKeyEvent*>(event);
            const bool leads = std::ranges::find(leading, pressed.key()) != leading.end();
            const bool isBlank = pressed.key() == Qt::Key_Space;
            if (leads)
                isLed_ = isLed_ || sinceTyped_.hasExpired(pause);
            else if (isTyped(pressed) && !(isBlank && isLed_))
                leadBack();
            if (!isLed_ && (leads || isBlank))
                return true;
        }
        return QMessageBox::eventFilter(button, event);
    }

protected:
    void showEvent(QShowEvent* event) override
    {
        sinceTyped_.start();
        QMessageBox::showEvent(event);
    }
    void keyPressEvent(QKeyEvent* event) override
    {
        if (!isTyped(*event))
            QMessageBox::keyPressEvent(event);
    }

private:
    static bool isTyped(QKeyEvent const& event)
    {
        return !(event.modifiers() & (Qt::AltModifier | Qt::ControlModifier)) && !event.text().isEmpty() &&
               event.text().at(0).isPrint();
    }
    void leadBack()
    {
        isLed_ = false;
        sinceTyped_.start();
        if (defaultButton())
            defaultButton()->setFocus();
    }

    QElapsedTimer sinceTyped_; // or since the question has come up
    bool isLed_ = false;
};

// Below the question, above the buttons.
void addQuoted(QMessageBox& box, QString const& text)
{
    constexpr int lines = 6;
    auto* const grid = qobject_cast<QGridLayout*>(box.layout());
    auto* const buttons = box.findChild<QDialogButtonBox*>();
    if (!grid || !buttons)
        return;
    auto* const field = new QPlainTextEdit(text, &box);
    field->setReadOnly(true);
    field->setTabChangesFocus(true);
    field->setFixedHeight(lines * field->fontMetrics().lineSpacing());
    const int row = grid->rowCount();
    grid->removeWidget(buttons);
    grid->addWidget(field, row, 0, 1, grid->columnCount());
    grid->addWidget(buttons, row + 1, 0, 1, grid->columnCount());
}

}

AlertButton DesktopAlert::run() const
{
    const AlertButton closing = cancelButton != AlertButton::None ? cancelButton : defaultButton;
    if (IsNobodyThere()) {
        UnattendedCall::noteQuestion(message.toUTF8());
        std::fprintf(stderr, "%s [%s]\n", message.toUTF8().c_str(), titleOf(closing).toUtf8().constData());
        return closing;
    }
    constexpr QMessageBox::Icon icons[] = {QMessageBox::Information, QMessageBox::Warning,
                                           QMessageBox::Information, QMessageBox::Critical};
    QuestionBox box(icons[int(icon)], QString(), ToQString(message));
    // Names and texts from files are shown as they are.
    box.setTextFormat(Qt::PlainText);
    box.setInformativeText(ToQString(explanation));
    QSet<QChar> taken;
    for (const AlertButton each : {defaultButton, cancelButton, otherButton}) {
        if (each == AlertButton::None)
            continue;
        QPushButton* const button = box.addButton(WithAltLetter(titleOf(each), taken), roleOf(each, *this));
        button->setProperty("answer", int(each));
        button->installEventFilter(&box);
        if (each == defaultButton)
            box.setDefaultButton(button);
        if (each == closing)
            box.setEscapeButton(button);
    }
    if (help && HasDialogHelp(*help)) {
        QAbstractButton* const button = box.addButton(titleOf(AlertButton::Help), QMessageBox::HelpRole);
        button->disconnect();
        QObject::connect(button, &QAbstractButton::clicked, &box, [this] { OpenDialogHelp(*help); });
    }
    if (!quoted.isEmpty())
        addQuoted(box, ToQString(quoted));
    RunSystemDialog(box, parent, blocksAll);
    const QAbstractButton* const clicked = box.clickedButton();
    return clicked ? AlertButton(clicked->property("answer").toInt()) : closing;
}

AlertButton AskWarning(Warning const& warning, std::u16string_view message, std::u16string_view explanation)
{
    const bool hasOption = warning.option != StyleOption::None;
    const auto isOn = [](StyleOption option) { return GetCellStyleBool(GetGlobalCellStyle(), option); };
    if (warning.isSkipped || (hasOption && !isOn(warning.option)))
        return AlertButton::YesByDefault;
    DesktopAlert alert{.message = String(message), .explanation = String(explanation)};
    alert.defaultButton = AlertButton::YesByDefault;
    alert.cancelButton = AlertButton::No;
    if (hasOption && isOn(StyleOption::MessageOptionsAllowDisablingWarnings))
        alert.otherButton = AlertButton::DontShowAgain;
    alert.parent = warning.parent;
    const AlertButton answer = alert.run();
    if (answer == AlertButton::DontShowAgain)
        ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), warning.option, false));
    return answer;
}

bool AgreesToLoss(DesktopWindow* parent, String const& question)
{
    const DesktopAlert alert{.message = question,
                             .defaultButton = AlertButton::No,
                             .otherButton = AlertButton::Yes,
                             .parent = parent};
    return alert.run() == AlertButton::Yes;
}

String FormatAlertText(TextResource text, MessageArguments arguments)
{
    return text == TextResource::noMessage
               ? String()
               : String(FormatMessageText(GetTextResourceString(text), arguments));
}
