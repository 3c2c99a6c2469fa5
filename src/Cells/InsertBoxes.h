// What palettes, menus and kernels put at a notebook's selection: templates with placeholders, inline cells,
// and expressions that become boxes.
#pragma once

#include "Boxes/BoxSlot.h"

class ExprObject;
class Notebook;
struct sCellStyle;

struct TemplateUse
{
    bool takesPrevious = false; // the expression before the caret goes into the template
    bool selectsAll = false;    // of it afterwards, else its first placeholder
};
// Fills the template with what is selected and puts it there; between cells a new one is made for it. False,
// after a message, where no content is.
bool TemplateSubstitute(Notebook& notebook, BoxSlot box, TemplateUse use = {});

// What is selected becomes a typeset cell inside of the content, or a placeholder does, and is selected in
// there.
bool MakeInlineCellAtSelection(Notebook& notebook);

// List[…] of texts, styled boxes, values and cells as one row; anything else in it is left out. A text alone
// is one too. Null for any other expression.
BoxSlot BoxRowFromExpression(ExprObject const* expression, sCellStyle* style);
