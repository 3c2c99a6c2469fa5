#include "Resources/VersionTexts.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Resources/Dates.h"
#include "Resources/SystemQueries.h"
#include "Resources/TextResources.h"

namespace {

std::string buildDate(TextResource format)
{
    const BuildDate date = GetBuildDate();
    return FormatDate(format, DatePartsOfDay(date.year, date.month, date.day));
}

std::string versionString(std::string_view version)
{
    const std::string date = buildDate(TextResource::versionDateFormat);
    const MessageArgument arguments[] = {version, GetSystemID(), date};
    return FormatMessageText(GetTextResourceString(TextResource::versionFormat), arguments);
}

}

std::string GetFrontEndVersionString()
{
    return versionString(GetShortVersionString());
}
