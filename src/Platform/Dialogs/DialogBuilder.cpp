#include "Platform/Dialogs/DialogBuilder.h"

#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/AltLetters.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <algorithm>
#include <QAbstractButton>
#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QStyle>
#include <ranges>
#include <utility>
#include <vector>

namespace {

constexpr ControlKind kindOf(DialogItemKind kind)
{
    switch (kind) {
    case DialogItemKind::Button:
    case DialogItemKind::HelpButton:
        return ControlKind::Button;
    case DialogItemKind::CheckBox:
        return ControlKind::CheckBox;
    case DialogItemKind::RadioButton:
    case DialogItemKind::FirstRadioButton:
        return ControlKind::RadioButton;
    case DialogItemKind::Field:
        return ControlKind::Field;
    case DialogItemKind::PasswordField:
        return ControlKind::PasswordField;
    case DialogItemKind::SearchField:
        return ControlKind::SearchField;
    case DialogItemKind::TextArea:
        return ControlKind::TextArea;
    case DialogItemKind::Message:
        return ControlKind::Message;
    case DialogItemKind::Text:
    case DialogItemKind::Value:
        return ControlKind::Text;
    case DialogItemKind::PopUp:
        return ControlKind::PopUp;
    case DialogItemKind::List:
        return ControlKind::List;
    case DialogItemKind::View:
        return ControlKind::Place;
    case DialogItemKind::ProgressBar:
        return ControlKind::ProgressBar;
    }
    return ControlKind::Text;
}

bool hasLabel(DialogItemRow const& row)
{
    switch (row.kind) {
    case DialogItemKind::Field:
    case DialogItemKind::PasswordField:
    case DialogItemKind::SearchField:
    case DialogItemKind::TextArea:
    case DialogItemKind::Value:
    case DialogItemKind::PopUp:
    case DialogItemKind::List:
    case DialogItemKind::View:
        return *row.text;
    default:
        return false;
    }
}

// Large controls have their labels above.
bool isLarge(DialogItemKind kind)
{
    return kind == DialogItemKind::TextArea || kind == DialogItemKind::List || kind == DialogItemKind::View;
}

// Others tell something themselves.
bool takesAnswer(DialogItemRow const& row)
{
    return kindOf(row.kind) != ControlKind::Button && kindOf(row.kind) != ControlKind::Message &&
           kindOf(row.kind) != ControlKind::Text && kindOf(row.kind) != ControlKind::ProgressBar;
}

class Builder
{
public:
    Builder(DesktopWindow& window, DialogRow const& dialog) : window_(window), dialog_(dialog) {}

    DialogControls build()
    {
        for (DialogItemRow const& row : dialog_.items)
            columns_ = std::max({columns_, int(row.place.firstColumn), int(row.place.lastColumn)});
        QWidget* const content = window_.contentView()->widget();
        auto* const all = new QVBoxLayout(content);
        all->addLayout(grid_ = new QGridLayout, 1);
        for (DialogItemRow const& row : dialog_.items)
            if (row.place != DialogStart && row.place != DialogEnd)
                addToGrid(row);
        if (std::ranges::any_of(dialog_.items, takesAnswer))
            all->addWidget(makeMessageLine());
        QHBoxLayout* const buttons = makeButtons();
        if (buttons->count() > 1)
            all->addLayout(buttons);
        else
            delete buttons;
        setTabOrder();
        return std::move(controls_);
    }

private:
    DesktopControl& addControl(DialogItemRow const& row)
    {
        auto control = CountedRef<DesktopControl>::make(window_.contentView(), kindOf(row.kind));
        control->setCommand(row.item);
        if (!hasLabel(row))
            control->setText(ToString(QString::fromUtf8(row.text)));
        if (auto* const button = qobject_cast<QPushButton*>(control->controlWidget()))
            button->setAutoDefault(true);
        if (auto* const button = qobject_cast<QAbstractButton*>(control->controlWidget());
            button && kindOf(row.kind) == ControlKind::RadioButton)
            groupFor(row)->addButton(button);
        return *(controls_[row.item] = std::move(control));
    }

    QButtonGroup* groupFor(DialogItemRow const& row)
    {
        if (!group_ || row.kind == DialogItemKind::FirstRadioButton)
            group_ = new QButtonGroup(window_.contentView()->widget());
        return group_;
    }

    // Each column of the table is one for labels and one for controls.
    void addToGrid(DialogItemRow const& row)
    {
        const int row0 = row.place.row, first = std::max(int(row.place.firstColumn), 1);
        const int last = row.place.firstColumn ? row.place.lastColumn : columns_;
        const int left = 2 * (first - 1), right = 2 * last - 1;
        DesktopControl const& made = addControl(row);
        QWidget* const control = made.widget();
        if (isLarge(row.kind) || row.kind == DialogItemKind::Message)
            grid_->setRowStretch(row0, 1);
        if (!hasLabel(row)) {
            // What has no text belongs to the box or button in front of it.
            if (!*row.text)
                made.controlWidget()->setAccessibleName(textInFront_);
            textInFront_ = QString::fromUtf8(row.text).remove(QLatin1Char(':'));
            grid_->addWidget(control, row0, left, 1, right - left + 1);
            return;
        }
        QLabel* const label = makeLabel(row);
        if (!isLarge(row.kind)) {
            grid_->addWidget(label, row0, left, Qt::AlignRight | Qt::AlignVCenter);
            grid_->addWidget(control, row0, left + 1, 1, right - left);
            return;
        }
        auto* const column = new QVBoxLayout;
        column->addWidget(label);
        column->addWidget(control, 1);
        grid_->addLayout(column, row0, left, 1, right - left + 1);
    }

    QLabel* makeLabel(DialogItemRow const& row)
    {
        auto* const label = new QLabel(QString::fromUtf8(row.text), window_.contentView()->widget());
        // Each control stands in a widget of its own, where screen readers don't find its label.
        QWidget* const control = controls_[row.item]->controlWidget();
        label->setBuddy(control);
        control->setAccessibleName(label->text().remove(QLatin1Char('&')));
        return label;
    }

    // Hidden until there is something to say.
    QWidget* makeMessageLine()
    {
        const auto line = CountedRef<DesktopControl>::make(window_.contentView(), ControlKind::Text);
        line->setVisible(false);
        controls_[MessageLine] = line;
        return line->widget();
    }

    // In the order that the desktop's own dialogs have.
    QHBoxLayout* makeButtons()
    {
        auto* const line = new QHBoxLayout;
        std::vector<QWidget*> atEnd;
        for (DialogItemRow const& row : dialog_.items) {
            if (row.place == DialogStart)
                line->addWidget(addControl(row).widget());
            else if (row.place == DialogEnd)
                atEnd.push_back(addControl(row).widget());
        }
        line->addStretch(1);
        const QWidget* const content = window_.contentView()->widget();
        const int habit = content->style()->styleHint(QStyle::SH_DialogButtonLayout, nullptr, content);
        if (habit == QDialogButtonBox::MacLayout || habit == QDialogButtonBox::GnomeLayout)
            std::ranges::reverse(atEnd);
        for (QWidget* const button : atEnd)
            line->addWidget(button);
        return line;
    }

    void setTabOrder() const
    {
        QWidget* before = nullptr;
        for (DialogItemRow const& row : dialog_.items) {
            DesktopControl const& control = *controls_.at(row.item);
            // The widget around it leads to it, too, and would do so later once more.
            for (QWidget* const next : {control.widget(), control.controlWidget()}) {
                if (before)
                    QWidget::setTabOrder(before, next);
                before = next;
            }
        }
    }

    DesktopWindow& window_;
    DialogRow const& dialog_;
    DialogControls controls_;
    QGridLayout* grid_ = nullptr;
    QButtonGroup* group_ = nullptr;
    QString textInFront_;
    int columns_ = 1;
};

}

DialogControls BuildDialog(DesktopWindow& window, DialogRow const& dialog)
{
    return Builder(window, dialog).build();
}

void PutViewInPlace(DesktopControl& place, DesktopView& view)
{
    QWidget* const inside = place.controlWidget();
    QWidget* const shown = view.widget();
    if (!inside || !shown)
        return;
    place.addChild(&view);
    auto* const layout = new QHBoxLayout(inside);
    layout->setContentsMargins({});
    layout->addWidget(shown);
    QWidget* const focused = shown->focusProxy() ? shown->focusProxy() : shown;
    QWidget::setTabOrder(inside, focused);
    inside->setFocusProxy(focused);
    inside->setFocusPolicy(focused->focusPolicy());
    focused->setAccessibleName(inside->accessibleName());
}

void AssignAltLetters(DesktopWindow& window)
{
    QSet<QChar> taken;
    for (QWidget* const widget : window.contentView()->widget()->findChildren<QWidget*>()) {
        if (!widget->isVisibleTo(window.contentView()->widget()) ||
            widget->property(WithoutAltLetter).toBool())
            continue;
        if (auto* const button = qobject_cast<QAbstractButton*>(widget))
            button->setText(WithAltLetter(button->text(), taken));
        else if (auto* const label = qobject_cast<QLabel*>(widget);
                 label && label->buddy() && label->buddy()->focusPolicy() & Qt::TabFocus)
            label->setText(WithAltLetter(label->text(), taken));
    }
}

QWidget* LabelOfControl(DesktopControl const& control)
{
    for (QLabel* const label : control.window()->contentView()->widget()->findChildren<QLabel*>())
        if (label->buddy() && label->buddy() == control.controlWidget())
            return label;
    return nullptr;
}
