// What a text is that comes from another program.
#pragma once

#include <string_view>

enum class PastedTextKind
{
    Plain,
    CellExpression, // a Cell, or a list of them
    NotebookExpression,
    MathML,
    LinearSyntax,
    TeX
};
PastedTextKind ClassifyPastedText(std::string_view text);

// Sentences, which would lose their lines and signs as code.
bool IsProse(std::u16string_view text);
