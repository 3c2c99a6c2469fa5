#include "Expressions/Links/ArgumentCounts.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"

namespace {

void reportExactly(int count, char const* name, int expected)
{
    if (count == 1)
        ReportErrorOfObject(TextResource::GeneralArgr, name, expected);
    else if (expected == 1)
        ReportErrorOfObject(TextResource::GeneralArgx, name, count);
    else
        ReportErrorOfObject(TextResource::GeneralArgrx, name, count, expected);
}

void reportAtLeast(int count, char const* name, int least)
{
    if (count == 1)
        ReportErrorOfObject(TextResource::GeneralArgmu, name, least);
    else
        ReportErrorOfObject(TextResource::GeneralArgm, name, count, least);
}

void reportRange(int count, char const* name, int least, int most)
{
    const bool areTwo = most == least + 1;
    if (count == 1)
        ReportErrorOfObject(areTwo ? TextResource::GeneralArgtu : TextResource::GeneralArgbu, name, least,
                            most);
    else
        ReportErrorOfObject(areTwo ? TextResource::GeneralArgt : TextResource::GeneralArgb, name, count,
                            least, most);
}

}

bool CheckArgumentCount(int count, char const* name, int least, int most)
{
    if (count >= least && (most == 0 || count <= most))
        return true;
    if (most == 0)
        reportAtLeast(count, name, least);
    else if (least == most)
        reportExactly(count, name, most);
    else
        reportRange(count, name, least, most);
    return false;
}
