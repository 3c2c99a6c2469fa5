#include "Drawing/Fonts/Faces/SystemFonts.h"

#include "Foundation/Everlasting.h"

#include <fontconfig/fontconfig.h>
#include <map>

namespace {

struct SortedFonts
{
    explicit SortedFonts(FcFontSet* set) : set(set) {}
    ~SortedFonts()
    {
        if (set)
            FcFontSetDestroy(set);
    }
    SortedFonts(SortedFonts const&) = delete;
    SortedFonts& operator=(SortedFonts const&) = delete;

    FcFontSet* const set;
};

using SortedByStyle = std::map<std::tuple<std::string, bool, bool>, std::unique_ptr<SortedFonts>>;
SortedByStyle& sortedFonts()
{
    static Everlasting<SortedByStyle> only;
    return *only;
}

// To be destroyed by the caller.
FcPattern* patternOf(std::string const& family, FontStyle style)
{
    FcPattern* const pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    FcPatternAddInteger(pattern, FC_WEIGHT, style.isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern, FC_SLANT, style.isItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(pattern, FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    return pattern;
}

std::unique_ptr<SortedFonts> sortFonts(std::string const& family, FontStyle style)
{
    FcPattern* const pattern = patternOf(family, style);
    FcResult result;
    auto sorted = std::make_unique<SortedFonts>(FcFontSort(nullptr, pattern, FcTrue, nullptr, &result));
    FcPatternDestroy(pattern);
    return sorted;
}

}

std::string SystemFamilyFor(char32_t character, std::string const& family, FontStyle style)
{
    auto& sorted = sortedFonts()[{family, style.isBold, style.isItalic}];
    if (!sorted)
        sorted = sortFonts(family, style);
    for (int i = 0; sorted->set && i < sorted->set->nfont; ++i) {
        FcPattern* const font = sorted->set->fonts[i];
        FcCharSet* characters = nullptr;
        FcChar8* name = nullptr;
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) == FcResultMatch &&
            FcCharSetHasChar(characters, character) &&
            FcPatternGetString(font, FC_FAMILY, 0, &name) == FcResultMatch)
            return reinterpret_cast<const char*>(name);
    }
    return {};
}

std::string SystemPostScriptName(std::string const& family, FontStyle style)
{
    // The toolkit names the foundry behind some families, in brackets.
    FcPattern* const pattern = patternOf(family.substr(0, family.find(" [")), style);
    FcResult result;
    FcPattern* const font = FcFontMatch(nullptr, pattern, &result);
    FcChar8* text = nullptr;
    std::string name;
    if (font && FcPatternGetString(font, FC_POSTSCRIPT_NAME, 0, &text) == FcResultMatch)
        name = reinterpret_cast<const char*>(text);
    if (font)
        FcPatternDestroy(font);
    FcPatternDestroy(pattern);
    return name;
}

void ForgetSystemFonts()
{
    sortedFonts().clear();
}
