// Runs the PostScript that graphics cells of old notebooks consist of: a part of the language, and the
// operators that such pictures are written with. It knows no files and no programs. Its calls stand on a
// stack of its own, so that a program can pause anywhere and any number of them run in turns.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "PostScript/PlotFrame.h"
#include "PostScript/PSGraphics.h"
#include "PostScript/PSNames.h"
#include "PostScript/PSReader.h"

#include <chrono>
#include <optional>

// A procedure that runs, once or in rounds.
struct PSCall
{
    enum class Rounds : std::uint8_t
    {
        One,
        Counted,  // `repeat`, and `loop` without an end
        Stepped,  // `for`: each round begins with the value
        Elements, // `forall`: each round begins with an element, or the two of a dictionary's entry
    };

    std::span<PSObject const> body;
    std::size_t next = 0;
    Rounds rounds = Rounds::One;
    double value = 0, step = 1, limit = 0;
    PSObject container{};
    std::uint32_t elementsInRound = 1;
};

class PostScriptInterpreter
{
public:
    struct Settings : PSGraphics::Settings
    {
        bool keepsAspectRatio = false; // of the data
        bool onlyMeasures = false;     // ends as soon as the aspect ratio is known
        std::size_t memory = PSMemory::Most;
        double longestCall = 10; // seconds of a processor, for what one word of the text sets off
    };

    // Draws into a page of this size, in points, whose top left corner is the origin; without a drawing
    // object nothing is drawn. The text must outlive the run.
    PostScriptInterpreter(std::string_view program, Graphics* canvas, FloatPoint const& page,
                          Settings const& settings);
    ~PostScriptInterpreter() { graphics.finish(); }
    PostScriptInterpreter(PostScriptInterpreter const&) = delete;
    PostScriptInterpreter& operator=(PostScriptInterpreter const&) = delete;

    // Goes on for so many seconds; true at the end of the program. In a whole run, pauses that the program
    // makes are left out.
    bool run(double seconds, bool isWhole);
    // What ended it before its time.
    std::optional<PostScriptException> const& getError() const { return error; }

    // For the operators.
    void execute(PSObject const& object);
    void call(std::span<PSObject const> procedure) { call({.body = procedure}); }
    void call(PSCall const& call);
    // Leaves the innermost loop; outside of loops, procedures do nothing until the next loop has ended.
    void exit();
    void openProcedure();
    void closeProcedure();
    void finish() { isFinished = true; }

    PSMemory memory;
    PSNames names;
    PSStack stack;
    PSReader reader;
    PSGraphics graphics;
    PlotFrame plot;
    Settings const settings;

    // The clock that pictures pace themselves with.
    using Clock = std::chrono::steady_clock;
    Clock::time_point timerStart = Clock::now();
    std::optional<Clock::time_point> waitsUntil;

private:
    void step();
    void stepCall();
    bool beginRound(PSCall& call);

    std::vector<PSCall> calls;
    int openProcedures = 0;
    bool isExiting = false;
    bool isFinished = false;
    std::optional<PostScriptException> error;
    Clock::duration ranFor{}, callBegan{};
    std::chrono::nanoseconds const workedBefore; // the thread
};

// The lengths and the offset are multiplied by a factor; the list stays as it is.
void SetPostScriptDash(PostScriptInterpreter& ps, std::span<PSObject const> lengths, double offset,
                       double factor);
