// What the front end does for kernels: each request is a function of its name, which waits for the answer.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"

namespace {

using Data = FullFormEvaluationData;

ExprRef request(ExprObject const* call, Data&)
{
    Kernel::running().dynamics.noteFrontEndRead();
    return Kernel::running().ask("CallPacket", {call});
}

// What the program answers itself.
ExprRef askForValue(ExprObject const* call, Data&)
{
    Kernel::running().dynamics.noteFrontEndRead();
    return Kernel::running().ask("CallPacket", {MakeFunctionExpr("EvaluatePacket", call)});
}

ExprRef leave(ExprObject const*, Data&)
{
    return nullptr;
}

constexpr char const* Requests[] = {
    // Which notebooks and cells there are.
    "Notebooks", "SelectedNotebook", "SetSelectedNotebook", "InputNotebook", "EvaluationNotebook",
    "SetEvaluationNotebook", "ButtonNotebook", "ClipboardNotebook", "MessagesNotebook", "EvaluationCell",
    "ButtonCell", "NotebookInformation", "CellInformation",
    // Notebooks as a whole.
    "NotebookCreate", "NotebookCreateReturnObject", "NotebookOpen", "NotebookOpenReturnObject",
    "NotebookLocate", "NotebookLocateReturnResult", "NotebookClose", "NotebookSave", "NotebookPut",
    "NotebookPutReturnObject", "NotebookGet", "NotebookPrint", "SetNotebookStatusLine", "CreatePalettePacket",
    // What stands in them.
    "NotebookRead", "NotebookWrite", "NotebookApply", "CellPrint", "NotebookDelete", "ObjectPut", "ObjectGet",
    "NotebookFind", "NotebookFindReturnObject", "GetCellTagsPacket", "SelectionAddCellTags",
    "SelectionRemoveCellTags",
    // Selections.
    "SelectionMove", "SelectionCreateCell", "SelectionCellCreateCell", "SelectionDuplicateCell",
    "SelectionEvaluate", "SelectionEvaluateCreateCell", "SelectionSetStyle", "SelectionAnimate",
    // Options.
    "ChildObject", "ObjectChildren", "ObjectChildCount", "NextSiblingObject", "PreviousSiblingObject",
    "ParentObject", "SelectObject", "SelectedObject", "OutputCellObject", "Options", "FullOptions",
    "AbsoluteOptions", "LocalOptions", "LocalAbsoluteOptions", "SetOptions", "RemoveOptions",
    "SetLocalOptions",
    // The program and its user.
    "FrontEndToken", "Version", "VersionNumber", "FileBrowse", "DirectoryBrowse", "ChooseColor", "BeepPacket",
    "SpeakTextPacket", "CurrentlySpeakingPacket", "SimulateMouseMove", "SimulateMouseClick",
    "SimulateMouseDrag", "SimulateKeyPress", "SimulatedEventPending", "FindFileOnPath", "ToFileName"};

constexpr char const* Objects[] = {"NotebookObject", "CellObject", "NotebookInterfaceObject",
                                   "NotebookSelection", "FrontEndObject"};

}

void RegisterFrontEndRequests()
{
    std::vector<FunctionRow> rows;
    for (char const* const name : Requests)
        rows.push_back({name, request});
    for (char const* const name : Objects)
        rows.push_back({name, leave});
    rows.push_back({"CurrentValue", askForValue});
    rows.push_back({"AbsoluteCurrentValue", askForValue});
    RegisterFunctions(rows);
}
