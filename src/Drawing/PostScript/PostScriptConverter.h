// Turns PostScript of other programs into PDF. Such a text is a program: it runs on its own, beside this one,
// sees no files but those that it consists of, and gets little memory, time and room to write.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ConvertedPostScript
{
    // Empty when the program failed or was stopped.
    std::string pdf;
    // What was wrong with it, by the names of the error and the operator.
    std::string error;
};

// Tells the user why there is no picture.
void ReportFailure(ConvertedPostScript const& failed);

class ConverterRun;

// Pages are as large as the program's bounding box or, when it tells none, as all that it marks. Two run at a
// time; others begin when somebody waits for them, or asks again later.
class PostScriptConversion
{
public:
    explicit PostScriptConversion(std::string_view program);
    // Ends it.
    ~PostScriptConversion();

    // Whether it is over, when need be after waiting so many seconds, or however long it takes.
    bool isOver(double patience = 0);
    // Once it is over.
    ConvertedPostScript const& getResult() const { return result; }

private:
    std::size_t const hash;
    // Until its bounds are known.
    std::string program;
    std::unique_ptr<ConverterRun> run;
    ConvertedPostScript result;
};

// Waits for it. The function is asked now and then whether to stop.
ConvertedPostScript ConvertPostScriptToPDF(std::string_view program,
                                           std::function<bool()> const& isStopped = {});
// Each of these pages, which count from 1 and rise, as a PDF document of its own, with notes and forms as
// parts of what it shows; empty where that failed.
std::vector<std::string> SeparatePDFPages(std::string_view document, std::span<int const> pages,
                                          std::function<bool()> const& isStopped = {});
// That page as a program to include in others, in points from its lower left corner; empty when that failed.
std::string ConvertPDFPageToPostScript(std::string_view document, int page);

// In the same way a drawing of that form, which is none of this program's; empty when that failed. The other
// files are what it names, by their places below its own.
std::string ConvertSVGToPDF(std::string_view drawing, std::map<std::string, std::string> const& others = {});
