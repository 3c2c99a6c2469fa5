// What a person would call wrong with a dialog at first sight: texts that are cut, and controls on top of
// each other.
#pragma once

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <string>
#include <vector>

namespace test {

inline std::string nameOf(QWidget const& control)
{
    auto const* const button = qobject_cast<QAbstractButton const*>(&control);
    auto const* const label = qobject_cast<QLabel const*>(&control);
    return (button ? button->text() : label ? label->text() : control.accessibleName()).toStdString();
}

inline std::vector<QWidget*> controlsOf(QWidget& dialog)
{
    std::vector<QWidget*> controls;
    for (QWidget* const widget : dialog.findChildren<QWidget*>()) {
        const auto is = [](QObject* object) {
            return qobject_cast<QLabel*>(object) || qobject_cast<QAbstractButton*>(object) ||
                   qobject_cast<QLineEdit*>(object) || qobject_cast<QComboBox*>(object) ||
                   qobject_cast<QAbstractScrollArea*>(object);
        };
        const auto isPart = [&] {
            for (QWidget* around = widget->parentWidget(); around && around != &dialog;
                 around = around->parentWidget())
                if (is(around))
                    return true;
            return false;
        };
        if (widget->isVisibleTo(&dialog) && is(widget) && !isPart())
            controls.push_back(widget);
    }
    return controls;
}

inline std::string faultsOfLook(QWidget& dialog)
{
    std::string faults;
    std::vector<std::pair<QWidget*, QRect>> places;
    for (QWidget* const control : controlsOf(dialog)) {
        const QRect place(control->mapTo(&dialog, QPoint()), control->size());
        const auto* const label = qobject_cast<QLabel*>(control);
        const QSize least = label && label->wordWrap() ? QSize(0, control->heightForWidth(control->width()))
                                                       : control->minimumSizeHint();
        if (control->width() < least.width() || control->height() < least.height())
            faults += "cut: " + nameOf(*control) + '\n';
        if (!dialog.rect().contains(place))
            faults += "outside: " + nameOf(*control) + '\n';
        for (auto const& [other, taken] : places)
            if (taken.intersects(place))
                faults += nameOf(*control) + " lies on " + nameOf(*other) + '\n';
        places.emplace_back(control, place);
    }
    return faults;
}

// What the toolkit's own dialogs look like is not the program's.
inline bool isOwnDialog(QWidget const& dialog)
{
    return !dialog.inherits("QDialog") || qobject_cast<QMessageBox const*>(&dialog);
}

}
