// The kernel of notebooks in maxima's own language. Maxima reads, evaluates and keeps all that is typed; this
// kernel shows its answers, and does for the front end what has nothing to do with the language.
#pragma once

#include "QuorKernel/Kernel.h"
#include "QuorKernel/MaximaProcess.h"

#include <map>

class MaximaKernel : public Kernel
{
public:
    MaximaKernel(SYEnvironment* environment, SYLink* link);

    // What maxima answers to a request of resources/Algebra/session.lisp; null while it evaluates.
    ExprRef ask(std::string_view request, std::vector<std::string> const& texts);
    void tell(std::string_view request, std::string const& text);
    bool isFunction(std::string const& name);
    bool isCalled(ExprObject const* name) const override;
    // Where it looks for files, and writes them.
    void goTo(std::string const& path);

private:
    void startAlgebra() override;
    void enterExpression(ExprObject const* content) override;
    void enterText(ExprObject const* content) override;
    void evaluateAndReturn(ExprObject const* content) override;

    void answerInput(std::function<std::string()> const& lines);
    void evaluateLines(std::string const& lines);
    [[nodiscard]] bool sendInput(std::string const& lines);
    ExprRef nextAnswer(std::function<void()> const& waitALittle);
    bool takeArrived();
    void showPrinted(std::size_t end);
    void show(ExprObject const* answer);
    void showPicture(std::string const& file);
    void answerQuestion(ExprObject const* question);
    void stop();
    void restart(char const* reason);

    // Variables that the front end shows or sets have the same values here and there.
    void fetchValues(std::vector<std::string> const& names);
    void sendChangedValues(std::vector<std::string> const& names);

    MaximaProcess maxima{{"session.lisp", "serve-session"}};
    // What maxima prints has a mark wherever an answer comes, and each answer one at its end. The key in them
    // is known to no file that maxima prints.
    std::string const key;
    MaximaProcess::Written arrived;
    std::string folder;
    std::map<std::string, ExprRef> shared;
    bool isBusy = false;
};
