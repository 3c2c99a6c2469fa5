// The answers where no kernel is: of programs without evaluation, and of tests, which answer what they need.
#pragma once

#include "Boxes/EvaluationServices.h"

class NoKernels : public EvaluationServices
{
public:
    Kernel* kernelForCell(Cell const&) const override { return nullptr; }
    int kernelNumberAt(EvaluationContext const&) const override { return 0; }

    FunctionInfo const* functionInfo(EvaluationContext const&, std::string_view, bool*) const override
    {
        return nullptr;
    }
    bool hasSymbols(EvaluationContext const&) const override { return false; }

    void requestValue(EvaluationContext const&, ExprObject const*) const override {}
    bool awaitValues(Cell&) const override { return false; }
    void evaluateLater(int, ExprObject const*) const override {}
    ExprRef evaluateAndWait(EvaluationContext const&, ExprObject const*, CodeAuthor) const override
    {
        return nullptr;
    }
    void runAction(EvaluationContext const&, ExprObject const*, CodeAuthor,
                   ActionMethod const&) const override
    {}
    bool isTrusted(Notebook const&) const override { return false; }
    void whenTrusted(EvaluationContext const&, ExprObject const*, std::function<void()>) const override {}
    bool convertCell(Cell&, std::string_view) const override { return false; }
    bool awaitConversion(Cell&, std::string_view) const override { return false; }

    bool offerEvent(Notebook&, Cell*, DesktopEvent const&) const override { return false; }
    bool offerCommand(Notebook&, CommandRecord const&) const override { return false; }
    bool offerClosing(Notebook&) const override { return false; }

    int objectNumber(Place const&) const override { return 0; }
    Box* referredBox(ExprObject const*) const override { return nullptr; }
    void forgetBox(Box&) const override {}
    void addUpdateRequest(EvaluationContext const&, AutoUpdateTime const&) const override {}
    DebuggerState debuggerState(Place const&) const override { return {}; }

    bool isCopy(Notebook const*) const override { return false; }
    bool hasRunningEvaluation(Notebook const&) const override { return false; }
    void dequeueCell(Cell&) const override {}
    void cellChanged(Cell&) const override {}
    void notebookOpened(Notebook&) const override {}
    void keepValues(Notebook&) const override {}
    void notebookClosed(Notebook const&) const override {}
};
