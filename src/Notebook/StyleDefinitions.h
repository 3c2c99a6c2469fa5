// The styles that a notebook defines itself, and notebooks that define styles for others: whoever uses a
// style sheet sees each change of its cells.
#pragma once

#include "Cells/Cell.h"
#include "Options/CellStyle.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

class Notebook;

// What it sets; nothing where the notebook says nothing of its own.
CellStyle* OwnStyleDefinition(Notebook& notebook, char const* name);
// Replaces what the notebook itself says about these names. What its sheet says stays below.
using DefinitionChange = std::function<CellStyle*(char const* name, CellStyle* defined)>;
void ChangeNotebookStyles(Notebook& notebook, std::span<char const* const> names,
                          DefinitionChange const& change);

// A cell for a style sheet, which sets nothing yet.
CellOwner NewStyleDefinition(Notebook& notebook, char const* name);

// The notebook's style as it is where that kernel calculates, with what the user has set for its notebooks.
CellStyle* NotebookStyleForKernel(Notebook& notebook, char const* kernel);

// How pages look and in which language the text is, is set in the notebook. A style sheet says it for all
// that have it, in its definition of notebooks.
CellStyle* DocumentStyle(Notebook& notebook);
CellStyle* OwnDocumentStyle(Notebook& notebook);
void SetOwnDocumentStyle(Notebook& notebook, CellStyle* style);

// Where its file lies; empty without one.
std::string FolderOfNotebook(Notebook const& notebook);
// The sheet on which its own definitions stand, as the notebook names it, or the first one that a style sheet
// takes over.
std::string StyleSheetOfNotebook(Notebook const& notebook);
// What a style sheet takes over from others, as definitions of a notebook; null for any other notebook.
ExprRef DefinitionsBelow(Notebook const& sheet);
// Whether the notebook is a style sheet.
bool HoldsDefinitions(Notebook const& notebook);
// Whether it is one whose cells look as what they take over says.
bool ShowsDefinitions(Notebook& notebook);
// The sheets on which the definitions in a style sheet stand, as it names them.
std::vector<std::string> SheetsBelow(Notebook const& sheet);
// Whether its sheet says that of notebooks.
bool IsSetBySheet(Notebook& notebook, CommandOrOption option);
// Whether the notebook itself says anything about styles, besides which sheet it has.
bool HasOwnStyleDefinitions(Notebook const& notebook);
// With Undo. What the notebook itself says about styles stays, until the sheet that it has is chosen again. A
// style sheet takes over what that one says.
void SetStyleSheetOfNotebook(Notebook& notebook, std::string const& name);
// The notebook's file is about to lie in that folder. A sheet beside the notebook that it would not find from
// there is named by its path.
void KeepStyleSheetFrom(Notebook& notebook, std::string const& folder);
// Makes the user's sheets, as they are found from that folder, part of the notebook, for readers without
// them.
void HoldStyleSheets(Notebook& notebook, std::string const& folder);

// After cells of a notebook have changed. When others take their styles from its file, they get the new ones.
void RefreshStyleSheetOf(Notebook& notebook);
// After the cells have been read or have changed.
void ShowDefinitionsOnThoseBelow(Notebook& notebook);
// The notebook that has changed them is closed, or reads its file again: what the file says holds.
void ForgetStyleSheetEdits(std::string const& path);

// A sheet has come into one of their folders, or another version of one: names may mean something else.
void FindStyleSheetsAgain();
// Looks for such versions, without waiting for the folders.
void FollowStyleSheetFiles();

void InitStyleSheetFiles();
