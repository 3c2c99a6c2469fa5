#include "Platform/Toolkit/TextFieldCommands.h"

#include "Options/CommandNumbers.h"

#include <QApplication>
#include <QLineEdit>
#include <QPlainTextEdit>

namespace {

constexpr struct
{
    CommandOrOption command;
    void (*inField)(QLineEdit&);
    void (*inText)(QPlainTextEdit&);
} Commands[] = {
    {CommandOrOption::Undo, [](QLineEdit& field) { field.undo(); },
     [](QPlainTextEdit& text) { text.undo(); }},
    {CommandOrOption::Redo, [](QLineEdit& field) { field.redo(); },
     [](QPlainTextEdit& text) { text.redo(); }},
    {CommandOrOption::Cut, [](QLineEdit& field) { field.cut(); }, [](QPlainTextEdit& text) { text.cut(); }},
    {CommandOrOption::Copy, [](QLineEdit& field) { field.copy(); },
     [](QPlainTextEdit& text) { text.copy(); }},
    {CommandOrOption::Paste, [](QLineEdit& field) { field.paste(); },
     [](QPlainTextEdit& text) { text.paste(); }},
    {CommandOrOption::Clear, [](QLineEdit& field) { field.insert(QString()); },
     [](QPlainTextEdit& text) { text.textCursor().removeSelectedText(); }},
    {CommandOrOption::SelectAll, [](QLineEdit& field) { field.selectAll(); },
     [](QPlainTextEdit& text) { text.selectAll(); }},
};

}

bool DoTextFieldCommand(CommandOrOption command)
{
    auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    auto* const text = qobject_cast<QPlainTextEdit*>(QApplication::focusWidget());
    for (auto const& known : Commands) {
        if (known.command != command || !(field || text))
            continue;
        if (field)
            known.inField(*field);
        else
            known.inText(*text);
        return true;
    }
    return false;
}
