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

// Sentences, which would lose their lines and signs as code.
bool IsProse(std::u16string_view text);

// Measured values, as spreadsheets and files have them: rows of numbers, with their columns' names above or
// without. They become a list of rows, or of numbers where each has a line. Remarks and settings above
// three rows or more are left out. Any other text stays as it is. Lines like 12,5 may be two columns or one:
// the user's own way to write fractions tells.
char16_t UsersFractionMark();
std::u16string ListOfValues(std::u16string text, char16_t usersMark = UsersFractionMark());
// The same for what goes into a text cell of that style: it is left alone unless the text is code in a
// language that writes [[1, 2.5e-3], [3, 4]]. That would calculate with the names, so these go.
std::u16string ListOfValuesInText(std::u16string text, CellStyle const* style);

// The text of a table in which 1/8 is a number, as these read it: that of a notebook. In one from elsewhere
// it may be a day, and 2025/26 is a year in both.
std::u16string WithFractionSlashes(std::u16string table);

// The entries of a table from a spreadsheet, row by row; none where the text has no columns. As code each is
// a number or a string.
std::vector<std::vector<std::u16string>> EntriesOfTable(std::u16string_view text, bool isCode);
