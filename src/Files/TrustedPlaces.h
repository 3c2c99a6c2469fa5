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
// Others have written it, and the user has not agreed to what it does. The program's own pages are his.
bool IsFromElsewhere(Notebook const& notebook);

// Such a notebook says so in its file, as its own NotebookSecurityOptions, and stays one wherever the file
// goes. Null for any other.
ExprObject const* MarkOfOthers(Notebook const& notebook);
// The same in the comments of files without options.
constexpr std::string_view WrittenMarkOfOthers = "NotebookSecurityOptions->{\"TrustByDefault\"->False}";
// Wherever the mark stands: cells that came to harm cannot hide it.
bool IsMarkedAsForeign(std::string_view text);
