// Notebooks whose cells are evaluated by the stand-in kernel, as when the program runs.
#pragma once

#include "Expressions/ParseExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "Kernels/Evaluation.h"
#include "Kernels/KernelService.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Support/AfterEachTest.h"
#include "Support/Folders.h"
#include "Support/NotebookScript.h"
#include "Support/Patience.h"

#include <chrono>

namespace test {

inline void connectKernels()
{
    loadDocuments();
    static const bool isConnected = [] {
        GetStartupDirectories().executable = programPath("QuorKernel");
        InitEvaluation();
        afterEachTest.emplace_back([] { // the next one knows none of its letters
            if (Kernel* const kernel = FindKernel(InternText("Local"), Launch::Never))
                QuitKernel(*kernel, true);
        });
        ApplyGlobalOptionChanges(SetCellStyleDouble(
            GetGlobalCellStyle(), StyleOption::DynamicEvaluationTimeout, double(Patience.count())));
        return true;
    }();
    (void)isConnected;
}

inline void configureKernel(std::string const& name, std::string const& settings)
{
    const ExprRef names =
        ParseStringToExpr("EvaluatorNames -> {\"" + name + "\" -> {" + settings + "}}", TextEncoding::Bytes);
    ExprObject const* const rules[] = {names.get()};
    ApplyGlobalOptionChanges(ReadCellStyleFromExprs(rules, GetGlobalCellStyle()));
}

// False when the test loses its patience.
inline bool serveUntil(std::function<bool()> const& isDone)
{
    const auto end = std::chrono::steady_clock::now() + Patience;
    while (!isDone()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        ServiceKernels();
    }
    return true;
}

inline bool evaluateAll(Notebook& notebook)
{
    EvaluateSelectedCells(notebook, {.wholeNotebook = true});
    return serveUntil([&] { return !HasEvaluation(notebook); });
}

inline LiveOwner<Notebook> makeEvaluated(std::string_view cells)
{
    connectKernels();
    LiveOwner<Notebook> notebook = makeNotebook(cells);
    evaluateAll(*notebook);
    return notebook;
}

}
