// Which files the user trusts, by the places that the options NotebookSecurityOptions name.
#pragma once

#include <string>
#include <string_view>

class ExprObject;
class Notebook;

// The nearest named place around the file counts. From other files the user has to allow what runs by itself.
bool IsInTrustedPlace(std::string const& path);
// Whoever could write there could as well change the program.
bool IsPartOfProgram(std::string const& path);
// Whether what is in the notebook was read from such a place, or is the user's own.
bool IsFromTrustedPlace(Notebook const& notebook);
// The same, or the user has agreed to what it does. Others open no files, and cannot hide what they are.
bool MayReachOut(Notebook const& notebook);
// Whether what it holds may act, as far as it can be told without kernels.
bool IsCodeTrusted(Notebook const& notebook);

// Code that is not trusted says so in its file, as the notebook's own NotebookSecurityOptions, and stays so
// wherever the file goes. Null for a notebook without such code.
ExprObject const* MarkOfForeignCode(Notebook& notebook);
// Wherever the mark stands: cells that came to harm cannot hide it.
bool IsMarkedAsForeign(std::string_view text);
