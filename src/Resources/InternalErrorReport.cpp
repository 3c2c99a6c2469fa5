#include "Resources/InternalErrorReport.h"

#include "Expressions/ErrorScopes.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Resources/SystemQueries.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

void replaceFirst(std::string& text, std::string_view old, std::string_view replacement)
{
    if (const std::size_t place = text.find(old); place != std::string::npos)
        text.replace(place, old.size(), replacement);
}

void replaceAll(std::string& text, std::string_view old, std::string_view replacement)
{
    std::size_t place = 0;
    while ((place = text.find(old, place)) != std::string::npos) {
        text.replace(place, old.size(), replacement);
        place += replacement.size();
    }
}

// "Box|cpp|12"
std::string placeOfFailure(AssertionFailure const& failure)
{
    std::string place = std::string(failure.file) + '|' + std::to_string(failure.line);
    replaceFirst(place, ".c", "|c");
    replaceFirst(place, ".h", "|h");
    return BytesToLinkText(place.c_str());
}

ExprRef failureReport(AssertionFailure const& failure)
{
    const std::string place = placeOfFailure(failure);
    std::string placeInLink = place;
    std::ranges::replace(placeInLink, '|', '-');
    std::string link = GetTextResourceString(TextResource::internalErrorLink);
    replaceFirst(link, "`version`", GetShortVersionString());
    replaceFirst(link, "`systemid`", SystemNameWord);
    replaceFirst(link, "`assertfileinfo`", placeInLink);

    std::string report = GetTextResourceString(TextResource::internalErrorReport);
    replaceFirst(report, "`assertfileinfo`", place);
    replaceAll(report, "`hyperlink`", link);
    return ParseStringToExpr(report, TextEncoding::Bytes, UnparsedAsNull);
}

}

void ReportAssertionFailure(AssertionFailure const& failure)
{
    static bool isReporting = false;
    const EntryGuard entry(isReporting);
    if (!entry)
        return;
    const bool isConsoleOnly = !IsStartupComplete() || GetMessageServices().isNestedModalLoop();
    const ExprRef report = isConsoleOnly ? nullptr : failureReport(failure);
    if (!report || !InsertMessageCell(MessageContent(report.get()), true))
        ReportInternalErrorMessage(failure);
}
