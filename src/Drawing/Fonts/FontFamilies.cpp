#include "Drawing/Fonts/FontFamilies.h"

#include "Drawing/Fonts/AbsentFonts.h"
#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/Threads.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <map>
#include <QFontDatabase>
#include <QFontInfo>
#include <set>

namespace {

// Anything but yes or no leaves the matter open.
std::optional<bool> stateOf(const ExprObject* value)
{
    if (value == BuiltinSymbol(Symbol::True))
        return true;
    return value == BuiltinSymbol(Symbol::False) ? std::optional(false) : std::nullopt;
}

std::optional<bool> stateOf(const Font* font, CommandOrOption option)
{
    const OptionValue* const value = GetFontOption(font, option);
    return value ? stateOf(value->value()) : std::nullopt;
}

// One of the user's properties of the family.
std::optional<bool> propertyOf(const char* family, const char* property)
{
    const CellStyle* const style = GetGlobalCellStyle();
    if (!style || !family)
        return {};
    return stateOf(CellStyleSubValue(style, CommandOrOption::DefaultFontProperties, family, property).get());
}

std::string substituteFor(const char* family)
{
    const CellStyle* const style = GetGlobalCellStyle();
    if (!style || !family)
        return {};
    const ExprRef value = CellStyleSubValue(style, CommandOrOption::FontSubstitutions, family);
    return value->isString() ? value->text() : "";
}

QString familyGivenFor(QString const& name)
{
    return QFontInfo(QFont(name)).family();
}

// The system knows that one family looks like another; for a name it never heard of it gives the same as for
// any such name.
std::string systemMatchFor(const char* family)
{
    const QString given = familyGivenFor(QString::fromUtf8(family));
    return given == familyGivenFor(QStringLiteral("no such family")) ? std::string() : given.toStdString();
}

// The system looks for milliseconds for a name that it never heard of, and a document may hold any number.
int unknownFamilies = 0;

bool isWorthAsking(std::string_view family)
{
    constexpr int mostUnknown = 500;
    if (unknownFamilies < mostUnknown)
        return true;
    static std::vector<std::string> const installed = GetInstalledFontFamilies();
    return std::ranges::binary_search(installed, family);
}

// Lines and pages are others then. Scripts hear of it at the end.
void tellOnceOfStandIn(std::string const& family)
{
    static std::set<std::string> told;
    const bool isHeard = !NoDialogMode && GetMainLoop();
    if (isHeard && !family.empty() && family != InternalFontFamily && told.insert(family).second)
        CallOnMainThread([family] {
            InsertMessageCell(MakeStringExprFromUnicode(FromUTF8(SentenceOnStandIn(family))), false);
        });
}

std::string findPlatformFamily(const char* family, FontCharacter const& character)
{
    const bool isAsked = isWorthAsking(family);
    if (isAsked && FontFace::isInstalled(family))
        return family;
    if (const std::string substitute = substituteFor(family); FontFace::isInstalled(substitute))
        return substitute;
    if (const std::string match = isAsked ? systemMatchFor(family) : std::string(); !match.empty())
        return match;
    ++unknownFamilies;
    tellOnceOfStandIn(family);
    if (character.isMonospaced.value_or(false))
        return "monospace";
    return character.isSerifed.value_or(true) ? "serif" : "sans-serif";
}

// Asking the platform takes its time, and fonts come in many colours.
std::map<std::pair<std::string, FontCharacter>, std::string> platformFamilies;

}

FontCharacter GetFontCharacter(const Font* font)
{
    FontCharacter character{stateOf(font, CommandOrOption::FontPropertiesFontMonospaced),
                            stateOf(font, CommandOrOption::FontPropertiesFontSerifed)};
    if (!character.isMonospaced)
        character.isMonospaced = propertyOf(font->family, "FontMonospaced");
    if (!character.isSerifed)
        character.isSerifed = propertyOf(font->family, "FontSerifed");
    return character;
}

std::string const& PlatformFamily(const char* family, FontCharacter const& character)
{
    const auto [place, isNew] = platformFamilies.try_emplace({family ? family : "", character});
    if (isNew)
        place->second = findPlatformFamily(family ? family : "", character);
    return place->second;
}

std::vector<std::string> AbsentFontFamilies()
{
    constexpr std::string_view usual[] = {"monospace", "serif", "sans-serif"};
    std::set<std::string> absent;
    for (auto const& [asked, given] : platformFamilies)
        if (!asked.first.empty() && asked.first != InternalFontFamily && asked.first != given &&
            std::ranges::find(usual, given) != std::end(usual))
            absent.insert(asked.first);
    return {absent.begin(), absent.end()};
}

std::string SentenceOnStandIn(std::string const& family)
{
    return "The font \"" + family + "\" is not installed, so another one stands in.";
}

void ForgetPlatformFamilies()
{
    platformFamilies.clear();
    unknownFamilies = 0;
}

std::vector<std::string> GetInstalledFontFamilies()
{
    // The toolkit tells makers apart, as in "Courier [Adobe]".
    std::set<std::string> families;
    for (QString const& family : QFontDatabase::families())
        families.insert(family.section(QLatin1String(" ["), 0, 0).toStdString());
    return {families.begin(), families.end()};
}

int GetTextRenderingMode()
{
    constexpr int Outlines = 1;
    const CellStyle* const style = GetGlobalCellStyle();
    const ExprObject* const parameters =
        style ? GetCellStyleExpr(style, StyleOption::MacintoshSystemParameters) : nullptr;
    return parameters && parameters->length() >= 2 ? parameters->partInteger(2) : Outlines;
}
