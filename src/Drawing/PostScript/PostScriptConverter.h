// Turns PostScript of other programs into PDF. Such a text is a program: it runs on its own, with no access
// to files, with little memory and for a limited time.
#pragma once

#include <functional>
#include <string>
#include <string_view>

struct ConvertedPostScript
{
    // Empty when the program failed or was stopped.
    std::string pdf;
    // What it wrote, and what was wrong with it.
    std::string messages;
};

// The function is asked now and then whether to stop.
ConvertedPostScript ConvertPostScriptToPDF(std::string_view program,
                                           std::function<bool()> const& isStopped = {});
// One page as a picture for other documents; empty when that failed.
std::string ConvertPDFToEPS(std::string_view page);
