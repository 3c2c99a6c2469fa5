// What a text is that comes from another program.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct CellStyle;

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

// How the desktop writes fractions: 1.5 or 1,5.
char16_t FractionMarkOfDesktop();
// Columns with tabs, and lines that are a number each, become a list; comma and point mean what they do on
// the desktop. Any other text stays as it is.
std::u16string ListOfValues(std::u16string text, char16_t fractionMark = FractionMarkOfDesktop());
// The same for what goes into a text cell of that style: only code in a language that writes
// [[1, 2.5e-3], [3, 4]] gets a list.
std::u16string ListOfValuesInText(std::u16string text, CellStyle const* style);

// The entries of a table from a spreadsheet, row by row; none where the text has no columns. As code each is
// a number or a string.
std::vector<std::vector<std::u16string>> EntriesOfTable(std::u16string_view text, bool isCode);
