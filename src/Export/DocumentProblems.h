// What readers of a printed or converted notebook would stumble over, for those who see no window.
#pragma once

class Notebook;

// Once it is drawn: on standard error, boxes that could not be read, characters that no font here has, and
// numbers that refer to nothing. Fonts in whose place others stand, and styles that the sheet lacks, are
// named too, and are no problem.
void ReportDocumentProblems(Notebook& notebook);
