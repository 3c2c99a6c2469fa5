#include "Resources/ResourceStartup.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Options/FrontEndValues.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CacheFiles.h"
#include "Resources/Dates.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/InternalErrorReport.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/SystemQueries.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"

namespace {

template <std::string (*text)()>
ExprRef changingText(ExprObject const*, EvaluationData& data)
{
    data.constantResult = false;
    return MakeStringExpr(text());
}

template <auto text>
ExprRef nativeText(ExprObject const*, EvaluationData&)
{
    String characters;
    characters.setFromUTF8(text());
    return MakeStringExprFromUnicode(characters);
}

std::string today()
{
    return FormatToday(TextResource::versionDateFormat);
}

// The right side of the rule for this name in the resource of that name.
ExprRef frontEndResource(ExprObject const* request, EvaluationData&)
{
    if (request->length() != 2 || !request->part(1)->isString() || !request->part(2)->isString())
        return Symbol::Failed;
    const TextResource group = LookupTextResourceName(request->text(1));
    const ExprRef rules = GetTextResourceFile(group) ? GetResourceExpression(group) : ExprRef();
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i)
        if (rules->part(i)->isRule() && rules->part(i, 1) == request->part(2))
            return rules->part(i, 2);
    return Symbol::Failed;
}

}

bool InitTextResources()
{
    const TextResourcePlaces places{DirectoriesOfOption(StyleOption::PrivatePathsTextResources),
                                    InterfaceLanguage(),
                                    AppendPathComponent(CacheDirectory(), "ResourceMap.pbf")};
    MakeDirectories(CacheDirectory());
    if (!LoadTextResourceIndex(places, CleanStartFlag)) {
        ReportSeriousError(TextResource::noTextResources);
        return false;
    }
    // Questions would have buttons without names, of which one deletes work.
    if (const TextResource missing = FindMissingTextResource(); missing != TextResource()) {
        ReportSeriousError(missing);
        return false;
    }
    SetAssertionReporter(ReportAssertionFailure);
    return true;
}

void RegisterResourceValues()
{
    RegisterFrontEndValue("$VersionNumber", nativeText<GetShortVersionString>);
    RegisterFrontEndValue("FrontEnd`Date", changingText<today>);
    RegisterFrontEndValue("FrontEnd`Time", changingText<FormatTime>);
    RegisterFrontEndValue("FrontEnd`UserName", nativeText<GetUserName>);
    RegisterFrontEndValue("FrontEnd`UserFullName", nativeText<GetUserFullName>);
    RegisterFrontEndValue("FrontEnd`MachineName", nativeText<GetMachineName>);
    RegisterFrontEndValue("FEPrivate`FrontEndResource", frontEndResource);
}
