// The base of dialogs that stay open and go from place to place in the notebook in front.
#pragma once

#include "Foundation/LiveRef.h"
#include "Platform/Dialogs/ItemDialog.h"

class Notebook;

class SearchDialog : public ItemDialog
{
public:
    // Scrolls to what is selected there, and goes out of its way.
    void showSelection(Notebook& notebook);

protected:
    using ItemDialog::ItemDialog;

    // Null without one.
    static LiveRef<Notebook> frontNotebook();
};
