// What a person sees of the running program, as text: the open question or dialog, else the front notebook.
#pragma once

#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookView.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/TextResources.h"
#include "Support/NotebookScript.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTextEdit>
#include <QTreeView>

namespace test {

// Without the marks of Alt letters and the colon that a label may end with.
inline QString plainTitle(QString title)
{
    title.remove(QLatin1Char('&'));
    return title.endsWith(QLatin1Char(':')) ? title.chopped(1) : title;
}

inline QString labelOf(QWidget const& control)
{
    for (auto* const label : control.window()->findChildren<QLabel*>())
        if (label->buddy() == &control)
            return plainTitle(label->text());
    return plainTitle(control.accessibleName());
}

// The first rows that show, each with its marks and texts.
inline QString rowsText(QTreeView const& tree)
{
    constexpr int most = 12;
    const QAbstractItemModel& model = *tree.model();
    QString text;
    int count = 0;
    for (QModelIndex row = model.index(0, 0); row.isValid(); row = tree.indexBelow(row), ++count) {
        if (count >= most)
            continue;
        text += row == tree.currentIndex().siblingAtColumn(0) ? "\n    * " : "\n      ";
        for (QModelIndex above = row.parent(); above.isValid(); above = above.parent())
            text += "  ";
        for (int column = 0; column < model.columnCount(); ++column) {
            const QModelIndex cell = row.siblingAtColumn(column);
            if (const QVariant mark = cell.data(Qt::CheckStateRole); mark.isValid())
                text += mark.toInt() == Qt::Checked ? "[x] " : "[ ] ";
            text += cell.data().toString() + (cell.data().toString().isEmpty() ? "" : "  ");
        }
        while (text.endsWith(QLatin1Char(' ')))
            text.chop(1);
        if (!(row.flags() & Qt::ItemIsEnabled))
            text += "   (disabled)";
    }
    return QString::number(count) + " rows" + text;
}

inline QString controlText(QWidget* widget)
{
    const auto labelled = [widget](QString const& value) { return labelOf(*widget) + ": " + value; };
    if (auto* const button = qobject_cast<QAbstractButton*>(widget)) {
        const QString title = plainTitle(button->text());
        if (title.isEmpty())
            return {};
        if (button->isCheckable())
            return (button->isChecked() ? "[x] " : "[ ] ") + title;
        return "(" + title + ")";
    }
    if (auto* const field = qobject_cast<QLineEdit*>(widget))
        return qobject_cast<QComboBox*>(field->parent()) ? QString() : labelled("\"" + field->text() + "\"");
    if (auto* const area = qobject_cast<QPlainTextEdit*>(widget))
        return area->isReadOnly() ? area->toPlainText() : labelled("\"" + area->toPlainText() + "\"");
    if (auto* const choice = qobject_cast<QComboBox*>(widget))
        return labelled("<" + choice->currentText() + ">");
    if (auto* const list = qobject_cast<QListWidget*>(widget)) {
        QStringList rows;
        for (int i = 0; i < list->count(); ++i)
            rows.push_back((list->item(i)->isSelected() ? "*" : "") + list->item(i)->text());
        return labelled("{" + rows.join(", ") + "}");
    }
    if (auto* const tree = qobject_cast<QTreeView*>(widget))
        return labelled(rowsText(*tree));
    auto* const label = qobject_cast<QLabel*>(widget);
    return label && !label->buddy() ? label->text() : QString();
}

inline std::string dialogText(QWidget& dialog)
{
    std::string text = "  [" + dialog.windowTitle().remove("[*]").toStdString() + "]\n";
    // Of the many things in a file dialog the name alone is the program's.
    if (auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit"))
        return text + (name->hasFocus() ? "  > " : "    ") + "\"" + name->text().toStdString() + "\"\n";
    for (QWidget* const widget : dialog.findChildren<QWidget*>()) {
        const QString item = widget->isVisible() ? controlText(widget) : QString();
        if (item.isEmpty())
            continue;
        text += widget->hasFocus() ? "  > " : "    ";
        text += item.toStdString() + (widget->isEnabled() ? "\n" : "   (disabled)\n");
    }
    return text;
}

// Without the mark of an evaluation, which goes some time after its last answer has come.
inline std::string lastingTitle(DesktopWindow const& window)
{
    std::string title = window.getTitle().toUTF8();
    const std::string mark = String(GetTextResourceString(TextResource::titleEvaluatingMark)).toUTF8();
    if (const std::size_t place = title.find(mark); place != title.npos)
        title.erase(place, mark.size());
    return title;
}

// The titles of all notebooks, from front to back, and the cells of the first that is no palette.
inline std::string documentsText()
{
    std::string text;
    bool hasCells = false;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows)) {
        Notebook& notebook = *WindowNotebook(window);
        const std::string title = lastingTitle(*window) + (notebook.isModified() ? " *" : "");
        text += "  [" + title + "]\n";
        if (std::exchange(hasCells, hasCells || !IsPaletteWindow(*window)) || !hasCells)
            continue;
        // A value that has just come moves the caret once it is laid out.
        if (auto* const shown = dynamic_cast<NotebookWindow*>(window))
            shown->view().update();
        text += cellsText(notebook, true);
    }
    return text.empty() ? "  no window\n" : text;
}

inline QWidget* openDialog()
{
    if (QWidget* const modal = QApplication::activeModalWidget())
        return modal;
    return dynamic_cast<DesktopDialog*>(GetFocusWindow()) ? GetFocusWindow()->toolkitWidget() : nullptr;
}

// What the program tells in the window that never takes the keyboard; empty while that is closed.
inline std::string shownMessage()
{
    DesktopWindow* const messages = FindDialogWindow(DialogID::Errors);
    return messages && messages->isVisible() ? dialogText(*messages->toolkitWidget()) : std::string();
}

inline std::string shownState()
{
    QWidget* const dialog = openDialog();
    return dialog ? dialogText(*dialog) : documentsText();
}

}
