// While the arguments of a function are typed, its call form shows below them, with the present argument
// marked.
#pragma once

#include "Notebook/View/Tooltip.h"

#include <string>

class FunctionTemplate
{
public:
    explicit FunctionTemplate(Notebook& notebook) : notebook(notebook), tooltip(notebook) {}

    // The user has typed the character, or moved the caret when it is 0. Brackets and commas begin it.
    void follow(char16_t typed);
    void hide();
    // A kernel answers the request of that number with "Plot[f, {x, min, max}]".
    void receive(int request, std::u16string_view form);

private:
    void begin(std::string const& function);
    void show();

    Notebook& notebook;
    Tooltip tooltip;
    std::string name; // of the function, as link text; empty when nothing is followed
    int argument = 0; // from 0
    std::u16string form;
    Point place; // on the desktop
    int request = 0;
};

// As boxes, with the argument of that number in bold.
ExprRef MarkedCallForm(std::u16string_view form, int argument);
